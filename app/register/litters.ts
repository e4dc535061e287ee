/** The farm's litters, page by page. */
import { LitterStage } from '@contract/codes'
import type { NestRecord } from '@contract/herd'
import type { SubfieldRec } from '@contract/home'
import { say } from '@/framework/messages'
import { usePages } from '@/framework/paging'
import { ask } from '@/framework/requests'
import { sucklingLitter, weanedLitter, type Group } from '@/parts/groups'
import { bizPigRec } from '@/services/bizPigRec'

export interface Litter {
  id: number
  /** As its card shows it. */
  group: Group
  /** As other pages take it over. */
  record: Omit<NestRecord, 'childrenWeight'> | SubfieldRec
}

const SIZE = 10
const records = new bizPigRec()

interface Options {
  /** Of one house; without it of the whole farm. */
  locationId?: string
  /** Hears how many there are in all. */
  counted?(count: number): void
  keeps?(litter: Litter): boolean
}
interface Answer<Found> {
  result: number
  msg?: string
  data: { count: number; result: Found[] }
}
const useLitters = <Found>(
  askPage: (pageIndex: number) => Promise<Answer<Found>>,
  litterOf: (found: Found) => Litter,
  { counted, keeps }: Options,
) =>
  usePages<Litter>({
    first: 1,
    size: SIZE,
    keyOf: ({ id }) => id,
    keeps,
    async load(pageIndex) {
      const { result, msg, data } = await askPage(pageIndex)
      if (result !== 1) {
        say(msg)
        return null
      }
      counted?.(data.count)
      return data.result.map(litterOf)
    },
  })

/** Those at their sows' sides. */
export const useSucklingLitters = ({ locationId = '', ...options }: Options = {}) =>
  useLitters(
    pageIndex =>
      ask(records.getBornDetail_v2, {
        pageIndex,
        pageSize: SIZE,
        year_month: '',
        pigid: '',
        infantmileSton: LitterStage.Suckling,
        locationId,
      }),
    ({ childrenWeight: _, ...record }) => ({ id: record.nestId, group: sucklingLitter(record), record }),
    options,
  )

/** Those that are weaned and wait for a pen. */
export const useWeanedLitters = ({ locationId = '', ...options }: Options = {}) =>
  useLitters(
    pageIndex => ask(records.getSubfieldList, { pageIndex, pageSize: SIZE, todoDate: '', locationId }),
    record => ({ id: record.infantId, group: weanedLitter(record), record }),
    options,
  )
