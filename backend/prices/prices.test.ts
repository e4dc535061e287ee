/*
 * Follows one city's prices from samples to entered ones and back again, through the app's answer,
 * the table page and the chart.
 */
import { expect, it } from 'vitest'
import { testBackend } from '../core/testing'
import { enterPrice } from './book'
import { prices } from '.'

const CHANGSHA = '430100'

it('shows samples as such until somebody enters prices, and again two weeks later', async () => {
  const back = testBackend([prices], '2026-06-15')
  const farmer = back.login()
  const today = async () => (await farmer.get('/api/pigrecord/getPigPricing.json?')).data
  const page = async (url: string) => (await back.app.inject(url)).body

  expect(await today()).toMatchObject({ cityName: '长沙市(示例)', gbcode: CHANGSHA, date: '2026-06-15' })
  expect(await page(`/rest/pigTemperature/pricingList?gbcode=${CHANGSHA}`)).toContain('示例数据')

  // Entered on the 15th for all five kinds, 17.50 for kind 1 up to 21.50 for kind 5, so that no
  // sample is left in the table.
  for (const kind of [1, 2, 3, 4, 5]) enterPrice(back.ctx, CHANGSHA, kind, 16.5 + kind)
  // Fourteen days on, the entries still stand, and the date stays that of the entry.
  back.setDay('2026-06-29')
  expect(await today()).toEqual({
    cityName: '长沙市',
    gbcode: CHANGSHA,
    date: '2026-06-15',
    priceList: { 外三元: '17.50元/公斤', 内三元: '18.50元/公斤', 土杂: '19.50元/公斤' },
  })
  // 浏阳市 takes the price of its city.
  expect(await page('/chart/v1/getTendencyChart?gbcode=430181&type=3&kind=1')).toMatch(/17\.50(?!.*示例)/s)
  expect(await page(`/rest/pigTemperature/pricingList?gbcode=${CHANGSHA}`)).not.toContain('示例')

  // The fifteenth day is one too many, so samples return.
  back.setDay('2026-06-30')
  expect((await today()).cityName).toBe('长沙市(示例)')
  // A login with farm 0 finds no region.
  expect((await back.login('ORG_PG_ADMIN', 0).get('/api/pigrecord/getPigPricing.json')).data).toEqual({})
})
