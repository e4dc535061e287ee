import { get, gives } from './action'
import { Text } from './fields'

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

/** Pages: `pricePages.list?gbcode=`, `pricePages.chart?gbcode=&type=&kind=`. */
export const pricePages = {
  list: '/rest/pigTemperature/pricingList',
  share: '/rest/pigTemperature/pricingListShare',
  chart: '/chart/v1/getTendencyChart',
}

export const priceKinds: Record<number, string> = {
  1: '外三元',
  2: '内三元',
  3: '土杂',
  4: '玉米',
  5: '豆粕',
}
export const PRICES_OF_ALL_KINDS = 6
export const pricePeriods: Record<number, string> = { 3: '近一周', 2: '近一个月', 1: '近六个月' }
