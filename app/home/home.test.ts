// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { dateAddDays } from '@/framework/dates'
import { ExStorage, read, write } from '@/framework/storage'
import { leave, open, phone, runHere } from '@/testPage'
import QX_index_content from './pages/QX_index_content.vue'

// Vitest hoists this call above the imports, so the page component already receives the mocked
// phone module when it is loaded.
vi.mock('@phone/page')
Object.assign(phone.here, { window: 'QX_index_main', popover: 'QX_index_content' })

/**
 * Both dates are taken once from the phone's clock as the module loads. Tests that need another
 * day write their own dates into the calendar answer.
 */
const device = dateAddDays(new Date(), 0)
const tomorrow = dateAddDays(new Date(), 1)
/**
 * The stages add up to the herd: 4 + 20 + 10 + 6 = 40 sows. The tile for suckling piglets is
 * expected to show 102, which is lactationChildQty 90 plus fullGrownQty 12.
 */
const figures = {
  sowQty: 40,
  reserveSowQty: 4,
  wait4deliverySowQty: 20,
  lactationSowQty: 10,
  nonpregnantSowQty: 6,
  lactationChildQty: 90,
  fullGrownQty: 12,
  childcareQty: 0,
  fattenQty: 0,
  activeDegree: 2,
}
/**
 * A function, so that a test may change its answers without touching those of the next. The keys
 * are also the pieces of address by which the fetch stub recognises a request. In a calendar day,
 * 30 holds the heads due for mating and 60 those due for farrowing. The casts to object let tests
 * put answers of another shape in their place.
 */
const farm = () => ({
  'get-sign-days': { result: 1, data: { isChecked: false, monthHits: 3, totalPoints: 20 } },
  ListPigBuildStateMilestone: {
    result: 1,
    data: {
      stateData: [{ id: 1, statusName: '健康' }],
      mileStoneData: [
        { id: 3, name: '妊娠' },
        { id: 6, name: '断奶空怀' },
      ],
      locationData: [{ id: 12, desc: '产房1舍', locType: 3 }],
    },
  },
  getHomeSummary: { result: 1, data: figures, alerts: {}, summary: [], diseaseReply: null } as object,
  getTodoCalendar: {
    result: 1,
    data: { currentDate: { date: device }, [device]: { 30: 3, 60: 0 }, [tomorrow]: { 0: 0 } },
  } as object,
  getPigPricing: { result: 1, data: {} } as object,
})
type Action = keyof ReturnType<typeof farm>
/** An answer of null is a network that is gone. */
let answers: Record<Action, object | null | Promise<object>>
/**
 * In the order of the calls, since tests compare it with LOAD by position.
 */
let asked: Action[]
/** The page asks as it opens; a test says what is answered before it lets the first load begin. */
let begin: (() => void) | null

// The addresses and the fetch stub have to be in place before the page opens, because it sends
// requests while opening. Those requests hang on the begun promise until hear() releases them,
// which gives each test time to replace answers first.
beforeEach(() => {
  for (const key of ['QX_EP', 'QX_PigRecord', 'QX_POINTS'] as const) write(key, { api: 'http://farm' })
  answers = farm()
  asked = []
  const begun = new Promise<void>(resolve => (begin = resolve))
  vi.stubGlobal('fetch', async (address: string) => {
    const action = (Object.keys(answers) as Action[]).find(name => address.includes(name))
    if (!action) throw new Error(address)
    asked.push(action)
    // During the held first load the answer is looked up after the wait, so a replacement made by
    // the test counts. Once begin is null it is looked up at the moment of the call, and a later
    // replacement no longer reaches that request.
    const answer = begin ? await begun.then(() => answers[action]) : answers[action]
    if (!answer) throw new Error('no network')
    // The answer may itself be a promise. Awaiting it here lets a test keep a single response back
    // and deliver it when it likes.
    return new Response(JSON.stringify(await answer))
  })
  open(QX_index_content)
})

/**
 * Waits in real time for requests and rendering to finish, so a test that fakes the clock must
 * leave setTimeout alone.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 30))
/**
 * Plays a message from another page: it lets the held requests go, then calls each handler that
 * was subscribed to the channel. From then on begin is null and requests are answered without
 * waiting.
 */
async function hear(channel: string, message = '') {
  begin?.()
  begin = null
  for (const [name, heard] of phone.subscribe.mock.calls) if (name === channel) heard(message as never)
  await settled()
}
const load = () => hear('indexPageLoad')
/**
 * White space is dropped, so a number and its caption in separate elements read as one text such
 * as "3头待配种".
 */
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(found => found.textContent!.replace(/\s/g, ''))
/**
 * The exclamation mark only quiets the type checker. Without a match the result is undefined,
 * which some tests rely on to show that a button is gone.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find(found => found.textContent!.includes(text))!

const LOAD: Action[] = [
  'get-sign-days',
  'ListPigBuildStateMilestone',
  'getHomeSummary',
  'getTodoCalendar',
  'getPigPricing',
]
/**
 * An answer that arrived but says no, unlike null, where fetch itself throws.
 */
const refusal = { result: 0, msg: '稍等' }

describe('the load chain', () => {
  it('asks for all at once, opens the footer and leaves the filter lists for all pages', async () => {
    await load()
    expect(asked).toEqual(LOAD)
    expect(phone.publish.mock.calls.map(([channel]) => channel)).toEqual([
      'refreshMsg',
      'changeLoadState',
      'QX_Me_InitPage',
    ])
    expect(read('conditionDatas')).toMatchObject({
      milestoneList: { dataArray: [{ value: 3 }, { title: '空怀', value: '6,7,8,9' }] },
      locationList: { dataArray: [{ title: '产房1舍', locaType: 3 }] },
    })
    expect(button('总母猪数').textContent).toContain('40头')
    expect(button('哺乳仔猪').textContent).toContain('102')
  })

  // A refused check-in or filter list still lets the herd figures through, while a lost connection
  // at either leaves "--". A calendar that is away costs no figures. In each case the loader must
  // be hidden at the end.
  it.each<[Action, 'refused' | 'away', sows: string]>([
    ['get-sign-days', 'refused', '40头'],
    ['get-sign-days', 'away', '--头'],
    ['ListPigBuildStateMilestone', 'refused', '40头'],
    ['ListPigBuildStateMilestone', 'away', '--头'],
    ['getHomeSummary', 'refused', '--头'],
    ['getHomeSummary', 'away', '--头'],
    ['getTodoCalendar', 'away', '40头'],
  ])('with %s %s it shows %s, and nobody waits', async (step, how, sows) => {
    answers[step] = how === 'refused' ? refusal : null
    await load()
    expect(button('总母猪数').textContent).toContain(sows)
    expect(document.querySelector('#Loader:not(.uhide)')).toBeNull()
  })

  // The same missing answer leaves "--头" after indexPageLoad, as the table above expects. The
  // refresh channel must not depend on it.
  it('brings the figures on a reload even when the points service is away', async () => {
    answers['get-sign-days'] = null
    await hear('QX_index_refresh')
    expect(button('总母猪数').textContent).toContain('40头')
  })

  it('knows no figure, no tick and no praise before an answer has come, and can be asked again', async () => {
    const unknown = () => [button('总母猪数').textContent, button('哺乳仔猪').textContent].join()
    answers.getHomeSummary = null
    await load()
    expect(unknown()).toMatch(/--头.*--/)
    expect(textsOf('.todo')[0]).toBe('--头待配种')
    expect(document.body.textContent).not.toContain('棒棒哒')

    answers = farm()
    button('点此重试').click()
    await settled()
    expect(unknown()).toMatch(/40头.*102/)
    expect(document.body.textContent).toContain('棒棒哒')
    expect(button('点此重试')).toBeUndefined()
  })

  // The pending promise must be set before the first reload and replaced before the second, so
  // each request holds its own answer. The second shows 41, then the first one's 40 arrives late
  // and has to be ignored.
  it('never shows an older answer after a newer one', async () => {
    const summary = (sowQty: number) => ({ ...farm().getHomeSummary, data: { ...figures, sowQty } })
    let answerLate = (_: object) => {}
    await load()
    answers.getHomeSummary = new Promise(resolve => (answerLate = resolve))
    void hear('QX_index_refresh')
    answers.getHomeSummary = summary(41)
    await hear('QX_index_refresh')
    answerLate(summary(40))
    await settled()
    expect(button('总母猪数').textContent).toContain('41头')
  })

  // The page from beforeEach was opened without the flag and has already sent requests. It is
  // therefore left, the record emptied and the page opened anew, so that the empty list at the end
  // speaks for the new page alone.
  it('leads a new account to its farm profile first', async () => {
    leave()
    asked = []
    ExStorage.Set('FirstModle', true)
    open(QX_index_content)
    await load()
    expect(phone.openWindow).toHaveBeenCalledWith('QX_pigfarm_manage')
    expect(phone.publish).toHaveBeenCalledWith('changeLoadState', 0)
    expect(asked).toEqual([])
  })

  // Loading twice shows that the administrator is asked once and not again at each load, and that
  // the viewer is never asked.
  it.each([
    ['ORG_PG_ADMIN', 1],
    ['ORG_PIG_VIEW', 0],
  ])('on a farm without pigs offers %s the import of a herd %i times', async (role_code, times) => {
    write('UserInfo', { Role: [{ role_code }] })
    ExStorage.Set('guideEnable', '1')
    answers.getHomeSummary = {
      result: 1,
      data: { ...figures, sowQty: 0 },
      alerts: {},
      Role: [{ role_code }],
    }
    await load()
    await load()
    expect(phone.confirm).toHaveBeenCalledTimes(times)
  })
})

describe('the circles', () => {
  const shown = () => textsOf('.todo').slice(0, 2)

  // The second answer has today with neither 30 nor 60 in it, and the circles must go on showing
  // what the first one brought.
  it('count what is due, and keep a day that the answer leaves out', async () => {
    await load()
    expect(shown()).toEqual(['3头待配种', '无生产'])
    answers.getTodoCalendar = { result: 1, data: { currentDate: { date: device }, [device]: { 0: 1 } } }
    await load()
    expect(shown()).toEqual(['3头待配种', '无生产'])
  })

  it("take today from the farm's clock and tomorrow from the phone's", async () => {
    const data = { currentDate: { date: '2020-01-31' }, '2020-01-31': { 30: 7 }, [tomorrow]: { 60: 5 } }
    answers.getTodoCalendar = { result: 1, data }
    await load()
    expect(shown()).toEqual(['7头待配种', '无生产'])
    // Number drops leading zeros, as the button's caption does: "04" becomes 4 in "4月".
    const [, month, day] = tomorrow.split('-').map(Number)
    button(`${month}月${day}日`).click()
    await settled()
    expect(shown()).toEqual(['无配种', '5头待生产'])
  })

  // Only Date is faked, because settled() needs a working setTimeout. Each day has one head more
  // than the day before, so the number tells which day is shown. March 31 is tapped on the 30th
  // and gives 2. It still gives 2 on the 31st, and on April 1 the circle moves on to 3.
  it('stay with the day that was tapped until it has passed', async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    const days = ['2026-03-30', '2026-03-31', '2026-04-01', '2026-04-02']
    const nextDay = async (day: number) => {
      vi.setSystemTime(`${days[day]}T08:00`)
      const due = days.map((date, heads) => [date, { 30: heads + 1 }] as const)
      const data = { currentDate: { date: days[day] }, ...Object.fromEntries(due) }
      answers.getTodoCalendar = { result: 1, data }
      await load()
      return shown()[0]
    }
    expect(await nextDay(0)).toBe('1头待配种')
    button('3月31日').click()
    await settled()
    expect(shown()[0]).toBe('2头待配种')
    expect(await nextDay(1)).toBe('2头待配种')
    expect(await nextDay(2)).toBe('3头待配种')
    vi.useRealTimers()
  })

  it("take over the calendar window's answer once instead of asking again", async () => {
    await load()
    asked = []
    write('toDoData', { result: 1, data: { currentDate: { date: device }, [device]: { 30: 12 } } })
    await load()
    expect(shown()[0]).toBe('12头待配种')
    expect(asked).not.toContain('getTodoCalendar')
    await load()
    expect(asked).toContain('getTodoCalendar')
  })

  // Two reloads overlap here. The 12 heads left in storage may serve the earlier one, but the
  // later one's own answer of 3 must be what stays.
  it('never go back to an answer that was left for an earlier load', async () => {
    await load()
    write('toDoData', { result: 1, data: { currentDate: { date: device }, [device]: { 30: 12 } } })
    void hear('QX_index_refresh')
    await hear('QX_index_refresh')
    expect(shown()[0]).toBe('3头待配种')
  })
})

it('a reload without a network leaves the reminders in sight, and one that nobody asked for all else', async () => {
  answers.getHomeSummary = { result: 1, data: figures, alerts: { 3: { rmdName: '返情', qty: 2 } } }
  await load()
  answers.getHomeSummary = null
  const before = document.body.innerHTML
  // Calls the handler that the page last gave to onOutdated, a reload without any request from the
  // user. It does ask for the summary a second time, yet its failure must leave the markup exactly
  // as it was.
  phone.onOutdated.mock.lastCall![0]()
  await settled()
  expect(asked.filter(action => action === 'getHomeSummary')).toHaveLength(2)
  expect(document.body.innerHTML).toBe(before)
  await hear('QX_index_refresh')
  expect(textsOf('.tiles:not(.waiting) .tile')).toEqual(['2头返情'])
})

// Reminders 7 and 12 are merged into one tile at the end: 1 + 4 = 5 heads. Integer keys of an
// object run in ascending order, hence 7 before 12 in openType whatever the order written here. A
// reminder with 0 heads keeps its tile.
it('reminders to feed more share one tile, which leads to their list', async () => {
  const alerts = {
    12: { rmdName: '哺乳母猪加料', qty: 4 },
    3: { rmdName: '返情', qty: 2 },
    7: { rmdName: '妊娠母猪增料', qty: 1 },
    8: { rmdName: '料槽检查', qty: 0 },
  }
  answers.getHomeSummary = { result: 1, data: figures, alerts }
  await load()
  expect(textsOf('.tile')).toEqual(['2头返情', '0头料槽检查', '5头母猪加料'])
  expect(read<{ reamnId: string }[]>('openType')!.map(({ reamnId }) => reamnId)).toEqual(['7', '12'])

  button('母猪加料').click()
  expect(phone.run).toHaveBeenLastCalledWith({ window: 'QX_index_main' }, 'openPop', 'QX_suckingPigPop')
  button('返情').click()
  expect(read('geStationname')).toMatchObject({ titleName: '返情', Qty: 2, type: '3', mileStone: 3 })
})

it('an answer without prices keeps the last ones', async () => {
  const priceList = { 外三元: '15.54元/公斤', 内三元: '', 土杂: '13.19元/公斤' }
  answers.getPigPricing = {
    result: 1,
    data: { cityName: '长沙市', date: device, gbcode: '430100', priceList },
  }
  await load()
  answers.getPigPricing = { result: 1, data: {} }
  await load()
  expect(document.body.textContent).toContain('长沙市-今日猪价')
  // A breed with an empty price is shown as "--". The s flag lets the dots run across line breaks
  // in the page's text.
  expect(document.body.textContent).toMatch(/15\.54.*外三元.*--.*内三元/s)
  expect(read('pricInfo')).toEqual({ cityName: '长沙市', datePric: device, gbcode: '430100' })
})

it.each([
  { of: 'an accepted', answer: { result: 1 }, opened: true },
  { of: 'a refused', answer: refusal, opened: false },
])('$of check-in from the strip', async ({ answer, opened }) => {
  await load()
  // Added under a further piece of address, since the stub throws for any request that it has no
  // key for.
  Object.assign(answers, { 'checkin/flgj': answer })
  button('立即签到').click()
  await settled()
  expect(phone.openWindow.mock.calls).toEqual(opened ? [['QX_signIn']] : [])
  expect(ExStorage.Get('firstsignIn')).toBe(opened ? '1' : '')
  expect(Boolean(button('立即签到'))).toBe(!opened)
  expect(phone.toast.mock.calls.flat().includes(refusal.msg)).toBe(!opened)
})

it('an advert over the whole screen is shown once after a start, and only when asked for', async () => {
  write('QX_CMS_ADV', { api: 'http://farm' })
  const advert = { success: true, result: { data: { show: true, advList: [] } } }
  Object.assign(answers, { 'getAdvertises/FULL_SCREEN': advert })
  await load()
  expect(ExStorage.Get('fullAdvInfo')).toBe('')

  runHere('showAdvert')
  await settled()
  expect(read('fullAdvInfo')).toEqual(advert)
  const shown = [{ window: 'QX_index_main' }, 'openPop', 'QX_AdPositionIdPOP']
  expect(phone.run).toHaveBeenLastCalledWith(...shown)
  // Forgets the first opening, so the last check sees only what the second request for the advert
  // causes.
  phone.run.mockClear()
  runHere('showAdvert')
  await settled()
  expect(phone.run).not.toHaveBeenCalled()
})

// The part before the comma chooses the page and the part after it becomes the identifier:
// "with_gift,S7" hands over skuSn S7. An unknown word opens nothing, so there is no first call and
// undefined is expected.
it.each([
  ['index,', ['groupBuy', 'QX_mall/groupBuy/page/groupBuy'], null],
  [
    'with_gift,S7',
    ['groupBuy', 'QX_mall/groupBuy/page/good_detail'],
    { skuSn: 'S7', activityType: 'with_gift' },
  ],
  [
    'group_on_article,12',
    ['QX_articleInfo', 'VAVOZE/discover/html/QX_articleInfo'],
    { articleId: '12', activityType: 'group_on' },
  ],
  ['qxmall_article_list', ['choiceness', 'VAVOZE/discover/html/QX_choiceness'], {}],
  ['nonsense,1', undefined, null],
])('a banner with the link %j opens %j', async (linkUrl, opened, data) => {
  write('QX_MARK', { api: 'http://farm' })
  const banner = { picUrl: '/pic/a.png', itemName: '开春团购', linkUrl }
  Object.assign(answers, { 'item-list-without-code': { result: 1, data: { obj: [banner] } } })
  await load()
  expect(document.querySelector('img[alt="开春团购"]')).toBeNull()
  runHere('showBanner')
  await settled()
  document.querySelector<HTMLElement>('img[alt="开春团购"]')!.click()
  expect(phone.openWindow.mock.calls[0]).toEqual(opened)
  // Null means that nothing was handed over. Data with fields is expected with an empty
  // activityInfo beside them, while an empty object is expected just as it is.
  expect(read<{ data: object }>('indexFor_QX_mall')?.data ?? null).toEqual(
    data && (Object.keys(data).length ? { ...data, activityInfo: {} } : {}),
  )
})
