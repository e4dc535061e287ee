/*
 * Walks through the windows of the app and checks that a page which loads again in the background
 * disturbs nobody. Each area of `walks` becomes one test; its steps either tap a text or hand the
 * page to `follows`. That function takes a snapshot with `seen`, then lets the page ask again over
 * a slow, a cut and an altered network, and compares what is in sight each time. The variable
 * `network` decides what happens to a request, while `settled` waits until traffic has died down,
 * so that snapshots aren't taken halfway. A separate test covers a tap made without a network.
 */
import type { Request, Route } from '@playwright/test'
import { expect, test, type Phone, type System } from './system'

// Its figures are those of a farm on which nobody else works.
test.use({ farm: 'untouched' })

/** Months in which the sample farm has records of each kind, and which aren't open yet. */
const past = new Date()
// Month and day are set together: from 30 April, going back two months alone would give 30
// February, which rolls over into March. In January this lands in November of the year before,
// which is why the year is read afterwards.
past.setMonth(past.getMonth() - 2, 1)
const year = past.getFullYear()
const month = String(past.getMonth() + 1).padStart(2, '0')
/**
 * For November 2024 the two forms are 24年11月 and 2024-11; the lists differ in which one they show.
 */
const SHORT = `${year % 100}年${month}月`
const LONG = `${year}-${month}`

/** A form: what was typed into it stays. */
const FORM = null
const SOW = /A0\d\d/
const mall = 'QX_mall/groupBuy/page'

/**
 * From a window to others: a text is tapped, and a pattern stands for something that the page now in sight has from the
 * back-end. "/" stands between a window and its page, where the names differ.
 */
type Walk = [window: string, ...steps: (string | RegExp | typeof FORM)[]]
/**
 * A pattern should match only the part that may change, because `follows` replaces exactly the
 * matched text in the answers of the back-end. Lookarounds keep units and labels out of it: in
 * 12头, `/\d\d(?=头)/` takes the 12 alone.
 */
const walks: Record<string, Walk[]> = {
  tabs: [
    ['QX_index_main', /示例回复/, '我的', /(?<=积分)\d+/],
    ['QX_market', /\d\d(?=头)/],
    ['QX_MsgList', /(?<=农历)..年/, '待配种', SOW, '耳标', '正常处理', FORM],
    ['QX_remindSet', /孕检/],
    ['QX_SubAcct', /1380000\d+/],
    ['QX_integral', /签到/],
    ['QX_signIn', /\d\d+/],
  ],
  community: [
    ['QX_index_main', '发现', /今天降温/, '今天降温', /今天降温/],
    ['QX_index_main', '发现', '专题 文章', /把猪场记录记全/, '把猪场记录记全', /有用/],
    ['QX_index_main', '发现', '收到', /示例/],
    ['dialogueList', /在这里留言/, '在这里留言', /在这里留言/],
  ],
  months: [
    ['QX_pig_BreedList', SHORT, '更多', /D0\d/],
    ['QX_pig_BornList', SHORT, SOW],
    ['QX_pig_WeaningList', SHORT, SOW, '添加记录', FORM],
    ['QX_pig_LeaveList', '死亡', LONG, /(?<=原因:)\S+/, '添加记录', FORM],
    ['QX_pig_MatingCheck', SHORT, SOW, '添加记录', FORM],
    ['QX_pig_Boardlist', LONG, SOW, '添加记录', SOW],
  ],
  herd: [
    ['QX_gestation', SOW],
    ['QX_infantList', '日龄', SOW, '断奶', FORM],
    ['QX_Pig_Eartag', SOW],
    ['QX_pig_search', '耳标', SOW, '详情', /D0\d/],
  ],
  pens: [
    [
      'QX_houseList',
      /保育1舍/,
      '管理',
      /\d\d(?=头)/,
      '转育肥',
      /\d\d(?=头)/,
      '转出',
      '调栏',
      /\d\d(?=头)/,
      '调整舍栏',
      /\d\d(?=头)/,
    ],
    ['QX_houseList', '管理', '转育肥', '转入', '已断奶', SOW],
    ['QX_houseList', '仔猪', /产房1舍/],
    ['QX_infantList', '转保育', SOW],
    ['QX_MsgList', '转育肥', /\d\d(?=头)/],
    ['QX_MsgList', '待出栏', /\d\d(?=头)/],
    ['AddPigs/addpig', '基本数据录入', FORM],
  ],
  health: [
    ['QX_illnessRecord', /腹泻/, '腹泻', /补液后/, '补液后', /补液后/],
    ['QX_imImList', /细小病毒/],
    ['QX_imRecord', /伪狂犬/],
    ['QX_imTasklist', /细小病毒/, '细小病毒', FORM],
    ['QX_imVaccine', /细小病毒/],
    ['QX_illnessAdd', '猪对象', SOW],
    ['QX_illnessAdd', '保育猪', '猪对象', '保育1舍', /\d\d(?=头)/],
  ],
  mall: [
    [
      `orderList/${mall}/orderList`,
      /示例/,
      '示例哺乳母猪料',
      /示例/,
      '示例哺乳母猪料',
      '立即购买',
      /示例/,
      '张三',
      /张三/,
    ],
    [`groupBuy/${mall}/groupBuy`, /示例/],
    ['QX_shoppingcart', /示例教槽料/],
    ['QX_useraddress', /张三/],
  ],
}

/** What the sample farm lacks. */
async function prepare(system: System) {
  // Runs at the start of every walk test, before the phone signs in. An entry that the back-end
  // doesn't accept stops the test here rather than at a later step.
  const { token } = await system.login('13800000001')
  const receiver = { name: '张三', addr: '星沙', mobile: '13800000001', provinceId: 430000, cityId: 430100 }
  for (const [path, body] of [
    ['/api/bulletin/v1/save-article-comment', { targetId: 1, speak: '有用' }],
    ['/api/store/addGoodsToCart?goodsId=1&qty=1'],
    ['/api/store/addReceiver', receiver],
  ] as const)
    expect(await system.request(path, token, body)).toMatchObject({ result: 1 })
}

/** Looks more often than is usual. */
const until = <Found>(look: () => Found | Promise<Found>, message?: string) =>
  expect.poll(look, { message, intervals: [50] })

/** The frames in sight, the front one first. */
const inSight = (phone: Phone) =>
  phone.page.evaluate(() =>
    [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-page]')]
      .filter(({ inert, style }) => !inert && style.visibility === 'visible')
      .sort((one, other) => Number(other.style.zIndex) - Number(one.style.zIndex))
      .map(({ dataset }) => dataset.page!),
  )
/** What a person sees: texts, what is typed and chosen, and how far each part is scrolled. */
async function seen(phone: Phone) {
  // The frame in front comes first and the order is kept, so two snapshots can be compared as
  // plain lists.
  const pages = (await inSight(phone)).map(name =>
    phone
      .on(name)
      .locator('body')
      .evaluate(body => {
        // The root element is included because a page that scrolls as a whole keeps its position
        // there, not on the body.
        const all = [body.parentElement!, ...body.querySelectorAll<HTMLInputElement>('*')]
        const chosen = '[aria-checked=true], [aria-pressed=true], [aria-selected=true], [aria-expanded=true]'
        return [
          (body as HTMLElement).innerText.replace(/\d+:\d+:\d+|\d+分(\d+秒)?|[\d.]+%/g, ''),
          ...all.flatMap(part => ('value' in part && part.value) || []),
          ...all.filter(part => part.matches(chosen)).map(({ textContent }) => `✓${textContent}`),
          ...all.map(({ scrollTop }) => scrollTop).filter(Boolean),
        ]
      }),
  )
  return (await Promise.all(pages)).flat()
}
/**
 * The frames are searched from front to back, and a tab wins over other text of the same name.
 * `isVisible` doesn't wait, so the retry around it does; the short click timeout lets a covered or
 * moving target be looked up afresh.
 */
async function tap(phone: Phone, text: string) {
  await expect(async () => {
    for (const name of await inSight(phone)) {
      const page = phone.on(name)
      const named = page.getByText(text).or(page.getByRole('button', { name: text }))
      for (const found of [page.getByRole('tab', { name: text }), named])
        if (await found.first().isVisible()) return found.first().click({ timeout: 2000 })
    }
    throw new Error(`no ${text}`)
  }).toPass({ timeout: 15_000 })
}

test('who taps is told that there is no network, and has the records as soon as there is one', async ({
  phone,
}) => {
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_BreedList')
  const month = phone.on('QX_pig_BreedList/content').locator('.month').nth(2)
  await month.waitFor()
  // The wait is set up before the phone looks again, otherwise a quick answer could pass
  // unnoticed. Only after that answer does the network go away, so that the failure belongs to the
  // tap.
  const loaded = phone.page.waitForResponse(/\/api\//)
  await phone.lookAgain()
  await loaded
  await phone.page.context().setOffline(true)
  await month.getByRole('button').first().click()
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  await phone.page.context().setOffline(false)
  await expect(month.getByText(SOW).first()).toBeVisible()
})

for (const [area, some] of Object.entries(walks))
  test(`${area}: a page that loads again by itself shows what has changed, and nothing else`, async ({
    phone,
    system,
  }) => {
    test.setTimeout(180_000)
    const requests = /:\d+\/api\//
    let underWay = 0
    let latest = 0
    // Gives a listener that adds `change` to the requests under way. Failed ones must be counted
    // down as well, since the cut network ends its requests that way and `settled` would otherwise
    // never see zero.
    const count = (change: number) => (request: Request) => {
      if (!requests.test(request.url())) return
      underWay += change
      latest = Date.now()
    }
    phone.page.on('request', count(1))
    phone.page.on('requestfinished', count(-1))
    phone.page.on('requestfailed', count(-1))
    const settled = () =>
      until(async () => {
        // The phone takes a moment to tell its pages that they are outdated.
        await phone.page.evaluate(() => new Promise(done => setTimeout(done, 150)))
        // A frame that is still loading restarts the clock, so the 200 ms of quiet begin when the
        // last one has been seen loading.
        if (await phone.page.locator('iframe.loading').count()) latest = Date.now()
        return underWay <= 0 && Date.now() - latest > 200
      }).toBe(true)

    type Network = (route: Route) => unknown
    let network: Network
    const held: Route[] = []
    const open: Network = route => route.continue()
    // Held requests get no answer until `follows` aborts them, which keeps the page waiting for as
    // long as the snapshot takes.
    const slow: Network = route => held.push(route)
    const cut: Network = route => route.abort()
    const changing =
      (old: RegExp, now: string): Network =>
      async route => {
        // The request really reaches the back-end and only the text of its answer is altered.
        // Nothing is saved, so the old figure returns once the network is open again.
        const response = await route.fetch()
        await route.fulfill({ response, body: (await response.text()).replace(old, now) })
      }
    // The handler looks up `network` for each request, so a plain assignment switches the
    // behaviour without a new route.
    await phone.page.route(requests, route => network(route))

    /** Somebody saves something on the front page, and the farm refuses it. */
    const enterInVain = async () => {
      // The address has `/refused` between the port and `/api/`, so `requests` doesn't match it:
      // it is neither counted nor sent through `network`, and gets its refusal from the route
      // below.
      const [front] = await inSight(phone)
      await phone.page.evaluate(name => {
        const page = document.querySelector<HTMLIFrameElement>(`iframe[data-page="${name}"]`)!.contentWindow!
        const entry = { method: 'POST', address: '/refused/api/ep/addPigBorn', headers: { token: 'A' } }
        window.phone!.call(page, 'touched', '[]')
        window.phone!.call(page, 'send', JSON.stringify([entry]), () => {})
      }, front)
    }
    await phone.page.route('**/refused/**', route => route.fulfill({ json: { result: 0, msg: '' } }))
    const messages = phone.page.locator('.toast, .dialog')

    async function follows(name: string, given: RegExp | typeof FORM) {
      const texts = async () => (await seen(phone)).join()
      // A pattern has to be in sight before anything is compared. A form has no such text; instead
      // a 7 goes into its first writable field, and must survive all that follows.
      if (given) await until(texts, name).toMatch(given)
      await settled()
      const [front] = await inSight(phone)
      const field = phone.on(front).locator('input:not([readonly]):visible')
      if (!given && (await field.count())) await field.first().fill('7')
      await expect(messages, name).toHaveCount(0)
      // Long parts are scrolled to the middle, so a page that jumps back to its top shows up in
      // the snapshot. With 1000 px of content in a height of 600, the position is 200.
      for (const frame of await inSight(phone))
        await phone
          .on(frame)
          .locator('body')
          .evaluate(body => {
            for (const part of [body.parentElement!, ...body.querySelectorAll('*')])
              if (part.scrollHeight > part.clientHeight + 100)
                part.scrollTop = (part.scrollHeight - part.clientHeight) / 2
          })
      await settled()
      const before = await seen(phone)

      network = slow
      await phone.lookAgain()
      // Only a page with data from the back-end must ask again; a form may stay silent.
      if (given) await until(() => held.length, `${name} asks again`).toBeGreaterThan(0)
      await phone.page.waitForTimeout(100)
      expect.soft(await seen(phone), `${name} on a slow network`).toEqual(before)
      network = cut
      // `splice(0)` empties the list while handing over its routes. The network is cut beforehand,
      // so a page that tries again at once fails too instead of being held.
      for (const route of held.splice(0)) await route.abort()
      await phone.page.waitForTimeout(100)
      expect.soft(await seen(phone), `${name} without a network`).toEqual(before)
      expect.soft(await messages.allInnerTexts(), `${name} without a network`).toEqual([])

      if (given) {
        // The first character is swapped: 12 becomes 92 and 腹泻 becomes 改泻. A pure number is
        // replaced only where it stands alone, so 12 is left as it is in 120 or 2024-12, while
        // other text is also replaced in its URL-encoded form.
        const text = given.exec(before.join())![0]
        const changed = (/\d/.test(text) ? '9' : '改') + text.slice(1)
        // The same digits within a date or a longer number aren't this figure.
        const old = new RegExp(
          /^\d+$/.test(text) ? `(?<![-.\\d])${text}(?![-.\\d])` : `${text}|${encodeURI(text)}`,
          'g',
        )
        network = changing(old, changed)
        await phone.lookAgain()
        await until(texts, `${name}, changed by somebody else`).toContain(changed)
        await settled()
        // With the new text turned back into the old one, the page must equal the snapshot. Any
        // other difference, such as a lost scroll position or choice, remains visible in the
        // comparison.
        const after = (await texts()).replaceAll(changed, text)
        expect.soft(after, `${name}, changed by somebody else`).toBe(before.join())
      }
      network = open
      // With the network open the altered text has to vanish again, so the page must return to the
      // snapshot even though an entry was refused in between, and without a message.
      await enterInVain()
      await settled()
      await until(() => seen(phone), `${name} after a refused entry`).toEqual(before)
      expect.soft(await messages.allInnerTexts(), name).toEqual([])
    }

    network = open
    await prepare(system)
    await phone.signIn('13800000001')
    for (const [window, ...steps] of some) {
      // The part before the first slash is the window and the rest its page:
      // `groupBuy/QX_mall/groupBuy/page/groupBuy` opens `groupBuy` with the page
      // `QX_mall/groupBuy/page/groupBuy`. Without a slash, one name serves for both.
      const [title, ...folders] = window.split('/')
      if (title !== 'QX_index_main') await phone.openWindow(title, folders.join('/') || title)
      let name = window
      try {
        for (const step of steps) {
          if (typeof step === 'string') {
            name += ` > ${step}`
            await tap(phone, step)
            // Requests may start a little after the tap, so the quiet period is counted from here.
            latest = Date.now()
          } else await follows(name, step)
        }
      } catch (error) {
        // A step that fails ends its own walk only. The soft expectation records the error under
        // the path walked so far, and the next walk still runs.
        expect.soft(String(error).slice(0, 1500), name).toBe('')
      }
      // A walk may have stopped while the network was slow or altered, so both are reset before
      // the next one starts from the main window.
      network = open
      held.length = 0
      await phone.page.evaluate(() => {
        const start = document.querySelector<HTMLIFrameElement>('iframe[data-page="QX_index_main"]')!
        // The loop variable `window` hides the global of that name from TypeScript, hence
        // `globalThis`.
        globalThis.window.phone!.call(start.contentWindow!, 'closeOtherWindows', '[]')
      })
    }
  })
