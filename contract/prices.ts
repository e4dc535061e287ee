import { get, gives } from './action'
import { Text } from './fields'

export * from './pricePages'

/** Regional prices. Their list and chart are pages of their own, opened by address. */

/** `priceList` texts end in "元/公斤". An account without a farm gets an empty record. */
export interface PigPrices {
  /** Followed by "(示例)" while a sample price is among them. */
  cityName: string
  date: string
  gbcode: string
  priceList: { 外三元: string; 内三元: string; 土杂: string }
}
export const getPigPricing = get(
  '/api/pigrecord/getPigPricing',
  {},
  gives<{ data: PigPrices | Record<never, never> }>(),
)

export const sharePricingList = get(
  '/rest/pigTemperature/v1/share-pricing-list',
  { gbcode: Text },
  gives<{ data: { htmlUrl: string; title: string; userId: number } }>(),
)
