// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { read, write } from '@/framework/storage'
import { anySow } from '@/services/bizSearchParam'
import { open, phone, runHere } from '@/testPage'
import QX_market_content from '../pages/QX_market_content.vue'

/**
 * Calls of vi.mock are moved above the imports, so the object that the chart mock hands out has to
 * exist earlier still; vi.hoisted sees to that.
 */
const charts = vi.hoisted(() => ({
  openPie: vi.fn(),
  openBars: vi.fn(),
  closePies: vi.fn(),
  closeBars: vi.fn(),
}))
vi.mock('@phone/page')
vi.mock('@phone/charts', () => charts)

type Answer = object | null
/**
 * Answers for single half years, under keys such as "type 1 page 2". They go before those of
 * `answers`; a half year that is not entered here counts as a lost connection.
 */
const ofPage = new Map<string, Answer>()
/**
 * Built anew for each test, since some tests replace an answer with null. The parities 7, 8 and 9
 * are there to be summed into one box (2 + 3 + 4 = 9), while two stages have no sows at all.
 */
const farm = () => ({
  getSowlivestockData: {
    sowQty: 12,
    reserveSowQty: 5,
    gestationQty: 7,
    lactationSowQt: 0,
    nonpregnantSowQty: 0,
  } as Answer,
  getSowAgeData: [
    { fetus: 0, count: 5 },
    { fetus: 7, count: 2 },
    { fetus: 8, count: 3 },
    { fetus: 9, count: 4 },
  ] as Answer,
  getProductionSummaryReport: [
    { event: '配种', event_id: 30, month: 3, qty: 12 },
    { event: '返情', event_id: 40, month: 3, qty: 2 },
    { event: 'B超鉴定空怀', event_id: 40, month: 4, qty: 1 },
  ] as Answer,
})
let answers: ReturnType<typeof farm>
let asked: string[]

/**
 * A real timer of 30 ms, in which the stubbed request, the promises after it and the redrawing of
 * the page can all finish.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 30))
beforeEach(async () => {
  for (const key of ['QX_EP', 'QX_PigRecord'] as const) write(key, { api: 'http://farm' })
  answers = farm()
  ofPage.clear()
  asked = []
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname, searchParams } = new URL(address)
    // Other requests than getReport carry neither parameter and give "type null page null", which
    // no test enters in `ofPage`, so they fall through to `answers`.
    const page = `type ${searchParams.get('type')} page ${searchParams.get('pageId')}`
    const name = pathname.replace(/^.*\/|\.json$/g, '')
    asked.push(name === 'getReport' ? page : name)
    const data = ofPage.get(page) ?? answers[name as keyof typeof answers]
    // An answer set to null fails like a broken connection, not like a refusal by the back-end.
    if (!data) throw new Error('no network')
    return new Response(JSON.stringify({ result: 1, data }))
  })
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(private readonly heard: (entries: object[]) => void) {}
      /**
       * Tells a size as soon as something is observed, because happy-dom lays nothing out and
       * would have none to report.
       */
      observe = () => this.heard([{ contentRect: { width: 336, height: 300 } }])
    },
  )
  // Opening the page already asks for the stock report, so each test begins with
  // getSowlivestockData in `asked`.
  open(QX_market_content)
  await settled()
})

async function tap(text: string) {
  // Takes the first button in the document whose text begins so or whose label is exactly so. If
  // there is none, the click below throws and the test fails there.
  const found = [...document.querySelectorAll('button')].find(
    button => button.textContent!.trim().startsWith(text) || button.getAttribute('aria-label') === text,
  )
  found!.click()
  await settled()
}
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(found => found.textContent!.replace(/\s/g, ''))
const toasts = () => phone.toast.mock.calls.map(([text]) => text)

it('shows the sows by stage, and a stage without sows only in its box', async () => {
  const [[, pie]] = charts.openPie.mock.calls
  // Stages with 0 sows and the total `sowQty` get no slice, which leaves 5 and 7 of the 12.
  expect(pie.slices).toEqual([
    { title: '后备', color: '#ff764c', value: 5 },
    { title: '妊娠', color: '#ffe349', value: 7 },
  ])
  expect(textsOf('.boxes button')).toEqual(['后备5头', '妊娠7头', '哺乳0头', '空怀0头'])
  await tap('空怀')
  expect(read('searchParam')).toEqual({ ...anySow, milestoneIdList: '6,7,8,9' })
  expect(phone.openWindow).toHaveBeenLastCalledWith('QX_pig_search')
})

it('has a bar for each parity, but one box for all from the seventh on', async () => {
  await tap('胎龄')
  const [[, bars]] = charts.openBars.mock.calls
  // The bars follow the rows of the answer, four here, whereas the boxes always number eight and
  // show 0 for a parity without a row.
  expect(bars).toMatchObject({ labels: ['0胎', '7胎', '8胎', '9胎'], series: [{ values: [5, 2, 3, 4] }] })
  expect(textsOf('.boxes button').at(-1)).toBe('7胎及以上9头')
  await tap('3胎')
  expect(toasts()).toEqual(['还没有3胎次的猪'])
  expect(phone.openWindow).not.toHaveBeenCalled()
  await tap('7胎及以上')
  expect(read('searchParam')).toEqual({ ...anySow, parity: 7 })
})

it('follows the matings through the half years, also over the new year', async () => {
  const row = {
    month: 1,
    MonthWithYear: '2017-01',
    breed_times: 7,
    breed_succ_times: 6,
    breed_succ_rate: 85.7,
  }
  // September 2016 as first month gives 9, 10, 11, 12, 1, 2, so the row of month 1 fills the fifth
  // bar. Its 85.7 is cut to 85 there and stays whole in the table.
  ofPage.set('type 1 page 1', { MinMonth: '2016-09-01', MaxMonth: '2017-02-01', repOfMonth: [row] })
  ofPage.set('type 1 page 2', { MinMonth: '2016-03-01', MaxMonth: '2016-08-01', repOfMonth: [] })
  await tap('生产')
  expect(charts.openBars.mock.calls[0][1]).toMatchObject({
    labels: ['9月', '10月', '11月', '12月', '1月', '2月'],
    series: [{ values: [0, 0, 0, 0, 85, 0] }],
  })
  expect(textsOf('td')).toEqual(['2017-01', '7', '6', '85.7%'])
  // From page 1 a step forward would lead to page 0. That is refused before anything changes,
  // hence the chart must still be open.
  await tap('后六个月')
  expect(toasts()).toEqual(['不能请求更多数据了'])
  expect(charts.closeBars).not.toHaveBeenCalled()

  await tap('前六个月')
  expect(charts.closeBars).toHaveBeenCalled()
  // The range is shown for an empty half year as well, so the user can see which months have
  // nothing.
  expect(textsOf('.range')).toEqual(['从2016-03到2016-08'])
  expect(toasts()).toContain('还没有配种率信息')
  await tap('后六个月')
  // Going back asks for page 1 again, as no half year is kept.
  expect(asked.slice(-3)).toEqual(['type 1 page 1', 'type 1 page 2', 'type 1 page 1'])
})

it('asks for one report at a time, and again for one that did not come', async () => {
  answers.getSowAgeData = null
  // Not awaited on purpose: the click itself happens at once, so the second tap meets a request
  // that is still under way.
  void tap('胎龄')
  await tap('存栏')
  expect(toasts()).toContain('正在请求数据,请稍候')
  answers = farm()
  await tap('胎龄')
  expect(charts.openBars).toHaveBeenCalledOnce()
  // By now the report has been answered, and a further tap must send nothing: `asked` ends with
  // two requests for the parities, the failed one and the good one.
  await tap('胎龄')
  expect(asked).toEqual(['getSowlivestockData', 'getSowAgeData', 'getSowAgeData'])
})

it('shows the events of the year and the levels of a rate to whoever asks for them', async () => {
  const limit = { low: 80, up: 95 }
  // One empty row is enough to get a chart, with 0 for every month; without a row there would be a
  // notice and no lines to look at.
  ofPage.set('type 1 page 1', { MinMonth: '2017-01-01', MaxMonth: '2017-06-01', repOfMonth: [{}], limit })
  await tap('生产')
  runHere('showLimits')
  await settled()
  expect(charts.openBars.mock.calls.map(([, { lines }]) => lines)).toEqual([
    [],
    [
      { name: '及格线', value: 80 },
      { name: '优异线', value: 95 },
    ],
  ])
  await tap('胎龄')
  await runHere('showYear')
  await settled()
  // Two qualities of `yearRows` show here: "B超鉴定空怀" lands in the fifth column once "鉴定" is
  // dropped, and events that a month lacks become 0.
  expect(textsOf('td').join(' ')).toBe('3月 12 0 0 2 0 0 4月 0 0 0 0 1 0')
})
