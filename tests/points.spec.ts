/*
 * Checks the points for a daily check-in and the rule about who may speak to the phone from
 * outside. The first test signs one account in on two phones, so that the second asks with a page
 * that is out of date. The second test serves made-up pages from other hosts, lets them all send
 * the same kind of message and looks at which one is passed on.
 */
import { expect, Phone, test } from './system'

const OPERATOR = '13800000002'
const SHELL = 'QX_index_main'
const celebration = (phone: Phone) => phone.on('QX_signIn/content').getByText('恭喜您! 今日签到成功')
const week = (phone: Phone) => phone.on('QX_signIn/content').locator('.done')

test('a check-in earns points once a day, whichever phone asks again', async ({ phone, system, browser }) => {
  // A context has its own storage, so the second phone has its own session.
  const context = await browser.newContext()
  // Some phones know the machine by another name.
  const other = new Phone(await context.newPage(), system.address.replace('127.0.0.1', 'localhost'))
  await other.signIn(OPERATOR)
  await other.on(SHELL).getByRole('tab', { name: '我的' }).click()
  const again = other.on(`${SHELL}/QX_me_content`).getByRole('button', { name: '签到' })
  // Read before the check-in. This page still offers '签到' when it is pressed later, so the server
  // has to refuse the second one.
  await expect(again).toHaveText('签到')

  await phone.signIn(OPERATOR)
  await phone.on(`${SHELL}/QX_index_content`).getByText('立即签到', { exact: true }).click()
  await expect(celebration(phone)).toBeVisible()
  await expect(week(phone)).toHaveText(['签 1天'])
  await expect(celebration(phone)).toBeHidden()
  await phone.on('QX_signIn').getByRole('button', { name: '返回' }).click()

  await again.click()
  await expect(other.toast('今天已经签到')).toBeVisible()
  await expect(week(other)).toHaveText(['签 1天'])
  await expect(celebration(other)).toBeHidden()
  await context.close()

  await phone.on(SHELL).getByRole('tab', { name: '我的' }).click()
  const mine = phone.on(`${SHELL}/QX_me_content`)
  await expect(mine.getByRole('button', { name: '已签到' })).toBeVisible()
  await mine.getByText('积分5').click()
  await expect(phone.on('QX_integral').getByRole('heading')).toHaveText('积分5')
  // A list with one pattern also demands exactly one movement, so the second attempt earned
  // nothing.
  await expect(phone.on('QX_integral/content').locator('.movement')).toHaveText([/^签到.*月.*日 ?\+5$/])

  // Names what is stored under the origin that isn't the shell's own, where the points page lives.
  // 'mytoken' must be there while that page is open and gone once it is left.
  const keys = async () => {
    const { origins } = await phone.page.context().storageState()
    const store = origins.find(({ origin }) => origin !== system.address)!.localStorage
    return store.map(({ name }) => name)
  }
  expect(await keys()).toContain('mytoken')
  await phone.on('QX_integral').getByRole('button', { name: '返回' }).click()
  await expect.poll(keys).not.toContain('mytoken')
})

test('only pages of this system may call the phone from outside, and only while they are there', async ({
  phone,
}) => {
  // Sends to '*', so whoever embeds the page gets the message and has to judge the sender.
  const tell = (message: string) =>
    `<p>here</p><script>parent.postMessage({ phoneCall: 'publish', args: '["news", "${message}"]' }, '*')</script>`
  const pages: Record<string, string> = {
    'http://foreign.test/': tell('foreign'),
    'http://points.test/leaves': "<script>location = 'http://foreign.test/'</script>",
    'http://points.test/': tell('points'),
  }
  await phone.page.route(/\.test\//, (route, request) =>
    route.fulfill({ contentType: 'text/html', body: pages[request.url()] }),
  )
  await phone.open()
  await phone.on('root').getByRole('button', { name: '点击进入' }).waitFor()
  // Keeps a handle on the live array in the page, so messages that come later show up at each
  // poll.
  const news = await phone.page.evaluateHandle(() => {
    const heard: string[] = []
    const start = document.querySelector<HTMLIFrameElement>('iframe[data-page="root"]')!.contentWindow!
    window.phone!.call(start, 'subscribe', '["news"]', (message: never) => heard.push(message))
    return heard
  })
  // The page that may speak comes last: once its message is in, the two earlier ones have had
  // their chance.
  for (const [name, address, ours] of [
    ['advert', 'http://foreign.test/', false],
    ['left', 'http://points.test/leaves', true],
    ['points', 'http://points.test/', true],
  ]) {
    await phone.page.evaluate(
      opening => {
        const start = document.querySelector<HTMLIFrameElement>('iframe[data-page="root"]')!.contentWindow!
        window.phone!.call(start, 'openPopover', JSON.stringify(opening))
      },
      ['root', name, address, {}, ours],
    )
    await expect(phone.on(`root/${name}`).getByText('here')).toBeVisible()
  }
  await expect.poll(() => news.jsonValue()).toEqual(['points'])
})
