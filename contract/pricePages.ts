/** Pages that show regional prices, and what a price chart can show. */

/** `pricePages.list?gbcode=`, `pricePages.chart?gbcode=&type=&kind=`. */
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
