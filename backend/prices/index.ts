/*
 * Answers the app's price requests and serves the web pages with the price table and the chart.
 * Region codes are looked up first, and an unknown one ends in empty data, a refusal or a 404
 * page. Prices come from the book, and wherever a sample is among them the answer says so.
 */
import {
  getPigPricing,
  priceKinds,
  pricePages,
  pricePeriods,
  PRICES_OF_ALL_KINDS,
  sharePricingList,
} from '@contract/prices'
import { cityByCode, placeByCode } from '@contract/regions'
import type { Context } from '../core/context'
import { html, sendPage } from '../core/html'
import { ownAddress } from '../core/origins'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { priceToday } from './book'
import { priceChart } from './chart'

/**
 * From the period type in the address to the number of days drawn.
 */
const DAYS: Record<number, number> = { 3: 7, 2: 30, 1: 180 }
const KINDS = Object.keys(priceKinds).map(Number)

/**
 * Finds districts as well as cities; undefined for an unknown code.
 */
const nameOf = (region: string) => placeByCode(region)?.name ?? cityByCode(region)?.name

export const prices: Service = (on, ctx, app) => {
  on.read(getPigPricing, (_input, who) => {
    const region = ctx.db
      .prepare<[number], string>('select region from farm where id = ?')
      .pluck()
      .get(who.farm)
    const city = cityByCode(region ?? '')
    // A login without a farm has no region and ends here too, with empty data instead of an error.
    if (!city) return { data: {} }
    const today = [1, 2, 3].map(kind => priceToday(ctx, city.code, kind))
    // One sample among the three marks the whole answer. Otherwise the date is that of the oldest
    // entry in use: entries of the 15th, 20th and 18th give the 15th. Sorting as text works
    // because the days are written year first.
    const isSample = today.some(price => !price.entered)
    const [first, second, third] = today.map(price => `${price.yuan.toFixed(2)}元/公斤`)
    return {
      data: {
        cityName: city.name + (isSample ? '(示例)' : ''),
        date: isSample ? ctx.today() : today.map(price => price.entered!).sort()[0],
        gbcode: city.code,
        priceList: { 外三元: first, 内三元: second, 土杂: third },
      },
    }
  })

  on.read(sharePricingList, ({ gbcode }, who) => {
    // A refusal throws, so a code that reaches the address below is a known one.
    const name = nameOf(gbcode) ?? refuse('没有该地区的价格')
    return {
      data: {
        htmlUrl: `${ownAddress(ctx)}${pricePages.share}?gbcode=${gbcode}`,
        title: `${name}${ctx.today()}猪价信息`,
        userId: who.account,
      },
    }
  })

  type Asked = { Querystring: { gbcode?: string; type?: string; kind?: string } }
  // Both addresses show the same table, and only for codes that cityByCode knows.
  for (const address of [pricePages.list, pricePages.share])
    app.get<Asked>(address, ({ query }, reply) => {
      const city = cityByCode(query.gbcode ?? '')
      if (!city) return sendPage(reply.code(404), '没有该地区的价格', html``)
      return sendPage(reply, `${city.name} ${ctx.today()} 价格`, priceTable(ctx, city))
    })

  app.get<Asked>(pricePages.chart, ({ query }, reply) => {
    const { gbcode = '' } = query
    const name = nameOf(gbcode)
    if (!name) return sendPage(reply.code(404), '没有该地区的价格', html``)
    // A missing or unknown kind means the chart of all kinds, and a missing or unknown type means
    // type 1, which is 180 days.
    const kind = priceKinds[Number(query.kind)] ? Number(query.kind) : PRICES_OF_ALL_KINDS
    const type = pricePeriods[Number(query.type)] ? Number(query.type) : 1
    return sendPage(reply, `${name} ${pricePeriods[type]}走势`, priceChart(ctx, gbcode, kind, DAYS[type]))
  })
}

function priceTable(
  ctx: Context,
  city: { code: string; name: string; districts: { code: string; name: string }[] },
) {
  // The city leads, followed by its districts. A district that bears the city's own code is left
  // out, as it would repeat the first row.
  const rows = [city, ...city.districts.filter(({ code }) => code !== city.code)].map(({ code, name }) => ({
    name,
    today: KINDS.map(kind => priceToday(ctx, code, kind)),
  }))
  // The note about the asterisk appears only if some cell carries one.
  const hasSamples = rows.some(({ today }) => today.some(price => !price.entered))
  return html`<style>
      table {
        font-size: 14px;
        font-variant-numeric: tabular-nums;
      }
      th,
      td {
        padding: 10px 3px;
        text-align: right;
        white-space: nowrap;
      }
      th:first-child,
      td:first-child {
        min-width: 3em;
        text-align: left;
        white-space: normal;
      }
    </style>
    <table>
      <tr>
        <th>地区</th>
        ${KINDS.map(kind => html`<th>${priceKinds[kind]}</th>`)}
      </tr>
      ${rows.map(
        ({ name, today }) =>
          html`<tr>
            <td>${name}</td>
            ${today.map(price => html`<td>${price.yuan.toFixed(2)}${price.entered ? '' : '*'}</td>`)}
          </tr>`,
      )}
    </table>
    <p class="note">单位：元/公斤${hasSamples ? '。带 * 的为示例数据，不是真实行情。' : ''}</p>`
}
