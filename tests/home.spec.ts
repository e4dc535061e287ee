/*
 * Checks the home tab and what hangs on it: its count of sows, its refreshing, its behaviour
 * without a network, an observer's rights and the text of adverts. Expected counts are fetched
 * from the server right after a sow is added, so they hold whatever the farm had before. The
 * screen is then compared with that number. Two tests interfere with the page itself, one by
 * moving its clock and one by cutting off requests.
 */
import { expect, test, type Phone, type System } from './system'

const shell = 'QX_index_main'
const home = (phone: Phone) => phone.on(`${shell}/QX_index_content`)

/** A pregnant sow of the sample farm; gives back how many sows it then has. */
async function registerSow(system: System, earTag1: string) {
  // The sow must be in before the summary is asked for, as the number given back is meant to
  // include her.
  await system.addSow(earTag1, 3, 30)
  const { token } = await system.login('13800000001')
  return (await system.request('/api/ep/getHomeSummary.json', token)).data.sowQty as number
}

test('a new sow counts on the home tab and is found by her ear tag', async ({ phone, system }) => {
  const sows = await registerSow(system, 'HOME1')
  await phone.signIn('13800000001')
  await expect(home(phone).getByRole('button', { name: '总母猪数' })).toContainText(`${sows}头`)

  await phone.on(shell).getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill('HOME1')
  await phone.on('search').getByRole('button', { name: '搜索' }).click()
  await expect(phone.on('QX_pig_search/content').getByText('HOME1')).toBeVisible()
  await phone.on('QX_pig_search').getByRole('button', { name: '返回' }).click()
  // Coming back from the result, the search window offers the term as a button of its own.
  await expect(phone.on('search').getByRole('button', { name: 'HOME1' })).toBeVisible()
})

test('what others enter is there when the phone wakes, and when the tab is seen again', async ({
  phone,
  system,
}) => {
  await phone.signIn('13800000001')
  const figure = home(phone).getByRole('button', { name: '总母猪数' })
  // Waits for the first load before any sow is added, so that the higher figure can only come from
  // a later one.
  await expect(figure).toContainText(/\d头/)
  // Only the event is sent; the page itself stays visible all along.
  const wake = () => phone.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  async function comeBack() {
    await phone.tab('管理')
    await phone.tab('首页')
  }
  for (const [earTag, look] of [
    ['HOME4', wake],
    ['HOME5', comeBack],
  ] as const) {
    const sows = await registerSow(system, earTag)
    // Each try wraps the clock once more, so the page is 60 seconds ahead at the first, 120 at the
    // second and so on, and the data on screen looks older each time. The short timeout inside
    // lets a failed look give way to the next try.
    await expect(async () => {
      await phone.page.evaluate(() => {
        const now = Date.now
        Date.now = () => now() + 60_000
      })
      await look()
      await expect(figure).toContainText(`${sows}头`, { timeout: 1000 })
    }).toPass()
  }
})

test('an observer sees the whole farm, but is not led into the import of a herd', async ({
  phone,
  system,
}) => {
  await registerSow(system, 'HOME3')
  await phone.signIn('13800000003')
  await phone.tab('我的')
  await expect(phone.on(`${shell}/QX_me_content`).getByText('观察员')).toBeVisible()
  await phone.tab('管理')
  const menu = phone.on(`${shell}/QX_manage_content`)
  await menu.getByText('添猪向导').click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  // The refusal holds for the wizard only: the window for a single sow still opens for an
  // observer.
  await menu.getByText('添加母猪').click()
  await expect(phone.on('QX_pig_manage').getByRole('heading', { name: '添加母猪' })).toBeVisible()
})

test('a network lost in the middle of the load leaves a tab that the next pull fills', async ({
  phone,
  system,
}) => {
  const sows = await registerSow(system, 'HOME2')
  let away = true
  // The flag is read at each request, so setting it to false later restores the network without
  // touching the route. The route is laid before signing in, to catch the first load.
  await phone.page.route('**/getHomeSummary*', route => (away ? route.abort() : route.continue()))
  await phone.signIn('13800000001')
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  await phone.tab('管理')
  await phone.tab('首页')
  const figure = home(phone).getByRole('button', { name: '总母猪数' })
  // Changing tabs has not filled the figure while requests still fail; the dashes stand for a
  // number that is not there.
  await expect(figure).toContainText('--头')

  away = false
  // The wheel acts where the mouse is, so it is placed on the tab first. Scrolling up from there
  // serves as the pull.
  await figure.hover()
  await phone.page.mouse.wheel(0, -500)
  await expect(figure).toContainText(`${sows}头`)
})

test('the text of an advert keeps its looks and its goods, and nothing in it can act', async ({ phone }) => {
  // Mixes what must stay (text, colour, links, the goods with their data attributes) with what
  // must go: scripts, handlers, a fixed position, an unknown data attribute and an id that is not
  // one of the goods.
  const content = `<h2 onclick="x()">新料</h2><script>x()</script><p style="color:red;position:fixed">每吨<b>3200</b>元</p>
    <marquee>快来</marquee><img src="/icon.svg" onerror="x()"><a href="javascript:x()">别点</a>
    <a href="/icon.svg">更多</a>
    <div id="qxmall_good_A1" data-begin="5" data-x="y"><i class="qxmall" data-sn="A1">仔猪料</i></div><p id="app">完</p>`
  await phone.enter()
  // Storage belongs to the address of the page, so the app has to be loaded before the advert is
  // put there.
  await phone.on('QX_login/content').getByText('注册新用户').waitFor()
  await phone.page.evaluate(
    detail => localStorage.setItem('advDetailInfo', detail),
    JSON.stringify({ result: { data: { content } } }),
  )
  await phone.openWindow('QX_advDetail')
  const text = phone.on('QX_advDetail/content').locator('.rich')
  await expect(text).toHaveText(/新料\s*每吨3200元\s*快来\s*别点\s*更多\s*仔猪料\s*完/)
  expect(await text.innerHTML()).not.toMatch(/script|onclick|onerror|position|data-x|id="app"/)
  await expect(text.locator('#qxmall_good_A1[data-begin="5"] .qxmall[data-sn="A1"]')).toHaveText('仔猪料')
  // Colour and position came in the same style attribute, so this shows that it is filtered and
  // not dropped as a whole.
  await expect(text.getByText('每吨')).toHaveCSS('color', 'rgb(255, 0, 0)')

  const opened = phone.page.waitForEvent('popup')
  await text.getByText('更多').click()
  expect((await opened).url()).toContain('/icon.svg')
})
