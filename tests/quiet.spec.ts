import type { Page, Request, Route } from '@playwright/test'
import { expect, test, type Phone } from './system'

/**
 * Pages that show records: the window, what is tapped on the way to them, and a text that comes from the back-end.
 * "/" stands between a window and its page, where the names differ.
 */
type Way = [window: string, taps: string[], text: string]
const toOrder = ['示例哺乳母猪料', '示例哺乳母猪料', '立即购买']
const ways: Record<string, Way[]> = {
  tabs: [
    ['QX_index_main', [], '示例回复'],
    ['QX_index_main', ['发现'], '示例'],
    ['QX_index_main', ['我的'], '165'],
    ['QX_market', [], '46'],
    ['QX_MsgList', [], '十一月'],
    ['QX_MsgList', ['待配种'], 'A0'],
    ['QX_remindSet', [], '孕检'],
    ['QX_SubAcct', [], '操作员'],
  ],
  records: [
    ['QX_pig_BreedList', ['26年11月', '更多'], 'D0'],
    ['QX_pig_BornList', ['26年11月'], 'A0'],
    ['QX_pig_WeaningList', ['26年11月'], 'A0'],
    ['QX_pig_LeaveList', ['死亡', '2026-11'], '腹泻'],
    ['QX_pig_MatingCheck', ['26年11月'], 'A0'],
    ['QX_pig_Boardlist', ['2026-11'], 'A0'],
    ['QX_pig_BoardWait', [], 'A0'],
  ],
  herd: [
    ['QX_gestation', [], 'A0'],
    ['QX_infantList', [], 'A0'],
    ['QX_Pig_Eartag', [], 'A0'],
    ['QX_pig_search', [], 'A0'],
    ['QX_pig_search', ['详情'], 'D0'],
    ['QX_houseList', [], '保育1舍'],
    ['QX_houseList', ['管理'], '31'],
    ['QX_houseList', ['管理', '转育肥'], '33'],
  ],
  health: [
    ['QX_illnessRecord', [], '腹泻'],
    ['QX_illnessRecord', ['腹泻'], '补液后'],
    ['QX_illnessRecord', ['腹泻', '补液后'], '补液后'],
    ['QX_imImList', [], '细小病毒'],
    ['QX_imRecord', [], '伪狂犬'],
    ['QX_imTasklist', [], '细小病毒'],
    ['QX_imTasklist', ['细小病毒'], ''],
    ['dialogueList', [], '在这里留言'],
    ['dialogueList', ['在这里留言'], '在这里留言'],
  ],
  buying: [
    ['orderList/QX_mall/groupBuy/page/orderList', toOrder, '示例'],
    ['orderList/QX_mall/groupBuy/page/orderList', [...toOrder, '张三'], '张三'],
  ],
  mall: [
    ['orderList/QX_mall/groupBuy/page/orderList', [], '示例'],
    ['orderList/QX_mall/groupBuy/page/orderList', ['示例教槽料'], '示例'],
    ['groupBuy/QX_mall/groupBuy/page/groupBuy', [], '示例'],
    ['QX_integral', [], '165'],
    ['QX_shoppingcart', [], ''],
    ['QX_useraddress', [], ''],
    ['QX_Pigservice', [], ''],
  ],
}

/** The frames in sight, the front one first. */
const inSight = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-page]')]
      .filter(({ inert, style }) => !inert && style.visibility === 'visible')
      .sort((one, other) => Number(other.style.zIndex) - Number(one.style.zIndex))
      .map(({ dataset }) => dataset.page!),
  )
/** What a person sees, and how far each part is scrolled. */
async function seen(phone: Phone) {
  const pages = (await inSight(phone.page)).map(name =>
    phone
      .on(name)
      .locator('body')
      .evaluate(body => [
        (body as HTMLElement).innerText.replace(/\d+:\d+:\d+|\d+分|\d+秒|[\d.]+%/g, ''),
        ...[body.parentElement!, ...body.querySelectorAll('*')]
          .map(({ scrollTop }) => scrollTop)
          .filter(Boolean),
      ]),
  )
  return (await Promise.all(pages)).flat()
}
async function tap(phone: Phone, text: string) {
  await expect(async () => {
    for (const name of await inSight(phone.page)) {
      const found = phone
        .on(name)
        .getByText(text)
        .or(phone.on(name).getByRole('button', { name: text }))
        .first()
      if (await found.isVisible()) return found.click({ timeout: 2000 })
    }
    throw new Error(`no ${text}`)
  }).toPass({ timeout: 15_000 })
}

for (const [area, pages] of Object.entries(ways))
  test(`${area}: a page that loads again by itself shows what has changed, and nothing else`, async ({
    phone,
  }) => {
    test.setTimeout(120_000)
    let underWay = 0
    const asks = (request: Request) => /:\d+\/api\//.test(request.url())
    phone.page.on('request', request => asks(request) && underWay++)
    phone.page.on('requestfinished', request => asks(request) && underWay--)
    phone.page.on('requestfailed', request => asks(request) && underWay--)
    const settled = async () => {
      await phone.page.waitForTimeout(250)
      await expect.poll(() => underWay).toBeLessThanOrEqual(0)
      await phone.page.waitForTimeout(150)
    }
    /** The phone was laid aside for a minute. */
    const lookAgain = () =>
      phone.page.evaluate(() => {
        const now = Date.now
        Date.now = () => now() + 61_000
        document.dispatchEvent(new Event('visibilitychange'))
      })
    const messages = phone.page.locator('.toast, .dialog')
    const requests = /:\d+\/api\//

    await phone.signIn('13800000001')
    for (const [window, taps, text] of pages) {
      const name = [window, ...taps].join(' > ')
      const [title, ...folders] = window.split('/')
      if (title !== 'QX_index_main') await phone.openWindow(title, folders.join('/') || title)
      try {
        for (const one of taps) await tap(phone, one)
        await expect.poll(async () => (await seen(phone)).join(), name).toContain(text)
        await settled()
        await expect(messages, name).toHaveCount(0)
        for (const frame of await inSight(phone.page))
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

        let goOn = () => {}
        const held = new Promise<void>(done => (goOn = done))
        const others: [string, (route: Route) => Promise<unknown>][] = [
          [
            'on a slow network',
            async route => {
              await held
              await route.continue()
            },
          ],
          ['without a network', route => route.abort()],
        ]
        for (const [network, answer] of others) {
          await phone.page.route(requests, answer)
          await lookAgain()
          await phone.page.waitForTimeout(400)
          expect.soft(await seen(phone), `${name} ${network}`).toEqual(before)
          goOn()
          await settled()
          expect.soft(await seen(phone), `${name} ${network}, afterwards`).toEqual(before)
          expect.soft(await messages.allInnerTexts(), `${name} ${network}`).toEqual([])
          await phone.page.unroute(requests)
        }

        if (text) {
          const changed = (/\d/.test(text[0]) ? '9' : '改') + text.slice(1)
          await phone.page.route(requests, async route => {
            const response = await route.fetch()
            const body = (await response.text())
              .replaceAll(text, changed)
              .replaceAll(encodeURI(text), encodeURI(changed))
            await route.fulfill({ response, body })
          })
          await lookAgain()
          await settled()
          const after = (await seen(phone)).join().replaceAll(changed, text)
          expect.soft(after, `${name}, changed by somebody else`).toBe(before.join())
          expect.soft((await seen(phone)).join(), `${name}, changed by somebody else`).toContain(changed)
          await phone.page.unroute(requests)
        }
      } catch (error) {
        expect.soft(String(error).slice(0, 300), name).toBe('')
      }
      await phone.page.evaluate(() => {
        const start = document.querySelector<HTMLIFrameElement>('iframe[data-page="QX_index_main"]')!
        globalThis.window.phone!.call(start.contentWindow!, 'closeOtherWindows', '[]')
      })
    }
  })
