/** The farm's region, and which price chart its user looked at last. */
import { PRICES_OF_ALL_KINDS } from '@contract/pricePages'
import { read, write } from '@/framework/storage'

interface PriceRegion {
  cityName: string
  datePric: string
  gbcode: string
}
/** Left by the home tab. */
export const priceRegion = () => read<PriceRegion>('pricInfo')

export interface Trend {
  gbcode: string
  kind: number
  /** The period. */
  type: number
}
const HALF_A_YEAR = 1
const user = () => read<number>('userId')

/** The farm's city as a whole until this user has chosen something. */
export function lastTrend(): Trend {
  const last = read<Trend & { userId: number }>('lastdata')
  if (last && last.userId === user()) return last
  return { gbcode: priceRegion()?.gbcode ?? '', kind: PRICES_OF_ALL_KINDS, type: HALF_A_YEAR }
}
export const keepTrend = ({ gbcode, kind, type }: Trend) =>
  write('lastdata', { userId: user(), gbcode, kind, type })
