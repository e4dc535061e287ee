/*
 * Checks the shell that holds the app's pages: how it opens, stacks and closes windows, asks
 * questions, shows toasts, handles the back key and copes with code or a network that fails. Pages
 * live in iframes and reach the shell through `window.parent.phone`. `inside` waits for such a
 * page, `call` speaks to the shell in its name, `heard` reads the answers and `windows` tells what
 * is in front. Since these calls skip the pages' own buttons, a test can send orders that a user
 * could hardly time.
 */
import type { Frame } from '@playwright/test'
import { expect, test, type Phone } from './system'

/** What a page does with the phone, from inside its frame; `heard` collects what comes back. */
async function inside(phone: Phone, title: string) {
  // Popovers have the window's name in front of their own, as in 'QX_SubAcctAdd/content'.
  const element = await phone.page.waitForSelector(`iframe[data-page="${title}"]`)
  const frame = (await element.contentFrame())!
  // A frame exists before its page has drawn anything; calls wait until the app has put something
  // in place.
  await frame.waitForSelector('#app > *')
  return frame
}
type Heard = Window & { heard: unknown[] }
/**
 * Sends all calls in one go, within a single turn of the page's script, so nothing can happen
 * between them on the page's side. The frame's own `window` goes along, which tells the shell who
 * is asking.
 */
const call = (frame: Frame, ...calls: [name: string, ...args: unknown[]][]) =>
  frame.evaluate(calls => {
    const page = window as unknown as Heard
    // Keeps the answers of earlier calls; a page that loads anew starts without any.
    page.heard ??= []
    for (const [name, ...args] of calls)
      window.parent.phone!.call(window, name as string, JSON.stringify(args), answer =>
        page.heard.push(answer),
      )
  }, calls)
const heard = (frame: Frame) => frame.evaluate(() => (window as unknown as Heard).heard)
/**
 * Covered windows are inert, so this names the front window and its popovers, in the order they
 * stand in the document.
 */
const windows = (phone: Phone) =>
  phone.page
    .locator('iframe:not([inert])')
    .evaluateAll(frames => frames.map(frame => (frame as HTMLElement).dataset.page))

test.beforeEach(async ({ phone }) => {
  await phone.open()
  // Later windows open above this page, so it has to be there first.
  await inside(phone, 'root')
})

test('a window that is open comes to the front with its state; closing it takes its popovers along', async ({
  phone,
}) => {
  await phone.openWindow('QX_SubAcctAdd')
  const field = phone.on('QX_SubAcctAdd/content').getByPlaceholder('请输入短信邀请码')
  await field.fill('123')
  await phone.openWindow('QX_userset')
  await inside(phone, 'QX_userset')
  await expect(field).toBeHidden()
  await phone.openWindow('QX_SubAcctAdd')
  await expect(field).toHaveValue('123')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  // The first call names a window that isn't open and must do nothing. The second comes from a
  // popover and closes the window around it, popover included.
  await call(form, ['closeWindow', 'notOpen'], ['closeWindow', 'QX_SubAcctAdd'])
  await expect.poll(() => windows(phone)).toEqual(['QX_userset'])
})

test('a window opened again under its name loads anew only for another page', async ({ phone }) => {
  const address = phone.on('address')
  const field = phone.on('address/content').getByPlaceholder('请输入短信邀请码')
  await phone.openWindow('address', 'QX_SubAcctAdd')
  await field.fill('123')
  // Another way to write the page that is open already, so the typed text has to survive.
  await phone.openWindow('address', 'session/QX_SubAcctAdd.html')
  await expect(field).toHaveValue('123')
  await phone.openWindow('address', 'QX_privacy')
  await expect(address.getByRole('heading', { name: '隐私政策' })).toBeVisible()
  // The frame's title has to follow the page that is shown in it now.
  await expect(phone.page.getByTitle('隐私政策'), 'screen readers hear the heading').toBeVisible()
  await expect.poll(() => windows(phone)).toEqual(['address'])
})

test('a page that closes its window late leaves the next one of that name open', async ({ phone }) => {
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  const own = 'QX_SubAcctAdd'
  // The first call ends the calling page's own window, the second opens a new one of the same
  // name. The last still comes from the old page, so it must not hit the new window.
  await call(form, ['closeWindow', own], ['openWindow', own, own], ['closeWindow', own])
  // Filling the field works only if the new window has stayed open.
  await phone.on('QX_SubAcctAdd/content').getByPlaceholder('请输入短信邀请码').fill('123')
})

test('a page that closes itself still finishes its script, in order, and hears nothing afterwards', async ({
  phone,
}) => {
  await phone.openWindow('QX_userset')
  const below = await inside(phone, 'QX_userset')
  await call(below, ['subscribe', 'news'])
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  // The calls after `closeWindow` still have to take effect, in this order, though their page is
  // already closing.
  await call(
    form,
    ['publish', 'news', 'first'],
    ['closeWindow', 'QX_SubAcctAdd'],
    ['publish', 'news', '"二"\u2028'],
    ['toast', '已保存', 2000, 5],
    ['openWindow', 'QX_privacy', 'QX_privacy'],
  )
  await expect(phone.toast('已保存')).toBeVisible()
  await inside(phone, 'QX_privacy')
  // The window awaited above was asked for after both messages, so no further waiting is needed.
  expect(await heard(below)).toEqual(['first', '"二"\u2028'])
})

test('questions asked together come one after another, each with its own answer; the typed field keeps the cursor', async ({
  phone,
}) => {
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  const field = phone.on('QX_SubAcctAdd/content').getByPlaceholder('请输入短信邀请码')
  // The questions take the focus away. It has to return by itself, since the typing at the end
  // goes to whatever has the focus.
  await field.focus()
  await call(
    form,
    ['toast', '亲,有点卡呢~', 9000, 5],
    ['confirm', '提示', '一', ['是', '否']],
    ['confirm', '', '二', ['以后', '现在'], 1],
    ['confirm', '', '三', ['甲', '乙', '丙']],
    ['confirm', '', '四', ['知道了']],
  )
  const buttons = phone.page.locator('.dialog button')
  // Given as '是', '否' but shown the other way round. The next question names index 1 as the one
  // that goes on, so its order stays.
  await expect(buttons, 'the one that goes on stands at the right').toHaveText(['否', '是'])
  // A toast gives way while a question is up.
  await expect(phone.toast('亲,有点卡呢~')).toBeHidden()
  await phone.press('否')
  await expect(buttons).toHaveText(['以后', '现在'])
  await phone.press('现在')
  // Back leaves a question, and no notice unread.
  for (const _ of [1, 2]) await phone.page.goBack()
  await phone.press('知道了')
  await expect(phone.page.locator('.dialog')).toHaveCount(0)
  // Answers are positions in the list as it was given: '否' is 1, '现在' is 1, and '知道了' is 0.
  // Leaving by back gives -1. The second back had no effect on the notice, or there would be no
  // button left to press.
  expect(await heard(form)).toEqual([1, 1, -1, 0])
  await phone.page.keyboard.type('88')
  await expect(field).toHaveValue('88')
})

test('back closes the front window, by the browser and by Escape, and never leaves the app', async ({
  phone,
}) => {
  for (const name of ['QX_privacy', 'QX_SubAcctAdd', 'QX_userset', 'QX_serviceAgreement']) {
    await phone.openWindow(name)
    await inside(phone, name)
    // Gives each window a user's touch, as browsers may skip history entries on back that were
    // added without one.
    await phone.on(name).getByRole('heading').first().click()
  }
  await phone.page.goBack()
  await expect.poll(() => windows(phone)).toEqual(['QX_userset'])
  await phone.page.keyboard.press('Escape')
  // The window had a popover before it was covered, and both are in front again.
  await expect.poll(() => windows(phone)).toEqual(['QX_SubAcctAdd', 'QX_SubAcctAdd/content'])
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  // From now on back is reported to the page and doesn't close its window. The toast shows that
  // the shell has dealt with the request.
  await call(form, ['takeBackKey'], ['toast', '接管', 2000, 5])
  await expect(phone.toast('接管')).toBeVisible()
  for (let press = 0; press < 10; press++) {
    await phone.page.goBack()
    await phone.page.waitForTimeout(100)
  }
  // One request is answered at each of the ten presses, and the window outlasts them all.
  await expect.poll(async () => (await heard(form)).length).toBe(10)
  expect(await windows(phone)).toEqual(['QX_SubAcctAdd', 'QX_SubAcctAdd/content'])
})

test('a page that has loaded again by itself says nothing until somebody does something', async ({
  phone,
}) => {
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  await call(form, ['hearOutdated'])
  // '返回' has to come last: its press also adds an answer to `heard`, which would upset the count
  // of `at + 1` in a later round.
  const touches: [string, () => Promise<unknown>][] = [
    ['键', () => phone.page.keyboard.press('Tab')],
    ['滚轮', () => phone.page.mouse.wheel(0, 10)],
    ['返回', () => phone.page.goBack()],
  ]
  // The wheel turns whatever lies under the pointer, so the pointer is put over the phone.
  await phone.page.mouse.move(200, 400)
  for (const [at, [touch, act]] of touches.entries()) {
    // Moves the clock on by 61 seconds and pretends that the app was looked at again. Each round
    // wraps the clock of the one before, so the third runs 183 seconds ahead.
    await phone.page.evaluate(() => {
      const now = Date.now
      Date.now = () => now() + 61_000
      document.dispatchEvent(new Event('visibilitychange'))
    })
    await expect.poll(async () => (await heard(form)).length).toBe(at + 1)
    await call(form, ['toast', '没有人问', 2000, 5])
    // Without this the press of back would close the window that the test still speaks through.
    if (touch === '返回') await call(form, ['takeBackKey'])
    await act()
    // A turn of the wheel takes a moment to arrive.
    await expect(async () => {
      await call(form, ['toast', touch, 2000, 5])
      await expect(phone.toast(touch)).toBeVisible({ timeout: 300 })
    }).toPass()
  }
})

test('a page that breaks while it starts, or does not exist, takes nothing else down', async ({ phone }) => {
  // Swaps the page's code for a component that throws while it is set up.
  await phone.page.route('**/assets/QX_copyright*.js', route =>
    route.fulfill({
      contentType: 'text/javascript',
      body: 'export default { setup() { throw new Error("broken") } }',
    }),
  )
  await phone.openWindow('QX_copyright')
  await expect(phone.on('QX_copyright').getByText('页面打开出错了')).toBeVisible()
  await phone.on('QX_copyright').getByText('返回').click()
  // A name without a page brings a toast and opens no window, so the start page is in front again.
  await phone.openWindow('QX_nowhere')
  await expect(phone.toast('该功能暂未开放')).toBeVisible()
  await expect.poll(() => windows(phone)).toEqual(['root'])
})

test('a page whose code did not come can be asked for again, in its place', async ({ phone }) => {
  const files = '**/assets/QX_SubAcctAdd_content*.js'
  await phone.page.route(files, route => route.abort())
  await phone.openWindow('QX_SubAcctAdd')
  const body = phone.on('QX_SubAcctAdd/content')
  await expect(body.getByText('页面没有加载出来，请检查网络')).toBeVisible()
  // The files have to be reachable before the retry.
  await phone.page.unroute(files)
  await body.getByRole('button', { name: '重试' }).click()
  await body.getByPlaceholder('请输入短信邀请码').fill('1')
  // The retry happens within the popover's frame, so the window around it keeps its header.
  await expect(phone.on('QX_SubAcctAdd').getByRole('heading')).toBeInViewport()
})

test('a question can follow another one at once, and lies above a body that changes', async ({ phone }) => {
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  const question = phone.on('QX_SubAcctAdd/QX_remindPop')
  // The question's texts travel through `localStorage` and have to be stored before the popover
  // opens.
  const ask = async (popTitle: string) => {
    const data = { popTitle, confirmTxt: '是', cancelTxt: '否' }
    await form.evaluate(text => localStorage.setItem('remindPop', text), JSON.stringify({ data }))
    await call(form, ['openPopover', 'QX_SubAcctAdd', 'QX_remindPop', 'QX_remindPop', {}])
  }
  await ask('第一问')
  await question.getByRole('button', { name: '是' }).click()
  // Asked right after the answer, without waiting for the first popover to go.
  await ask('第二问')
  await expect(question.getByText('第二问')).toBeVisible()
  // One that has faded out closes itself when the next one is open already.
  const place = ['QX_SubAcctAdd', 'QX_remindPop']
  // The old popover asks for its successor and then closes itself. That late close must hit the
  // old one, not the new one of the same name.
  await call(
    await inside(phone, place.join('/')),
    ['leavePopover'],
    ['openPopover', ...place, 'QX_remindPop', {}],
    ['closePopover', ...place],
  )
  // `ask` sets '是' and '否', so a button '取消' can belong only to the popover opened last.
  await expect(question.getByRole('button', { name: '取消' })).toBeVisible()
  // Puts another page into the body under the open question; the click on '取消' then fails if the
  // body has come to lie on top.
  await call(form, ['openPopover', 'QX_SubAcctAdd', 'content', 'QX_service', { top: 50 }])
  await expect(phone.on('QX_SubAcctAdd/content').getByText('热线电话')).toBeVisible()
  await question.getByRole('button', { name: '取消' }).click()
  await expect.poll(() => windows(phone)).toEqual(['QX_SubAcctAdd', 'QX_SubAcctAdd/content'])
})

test('a page that closes takes along what only it could end or answer', async ({ phone }) => {
  await phone.openWindow('QX_userset')
  const below = await inside(phone, 'QX_userset')
  await call(below, ['hearReturn'])
  await phone.openWindow('QX_SubAcctAdd')
  const form = await inside(phone, 'QX_SubAcctAdd/content')
  // The busy toast and the question with two answers need their page and have to go with it. The
  // notice with one button asks nothing, so it stays to be read.
  await call(
    form,
    ['busyToast', '正在上传'],
    ['confirm', '', '删除吗', ['是', '否']],
    ['confirm', '', '已保存', ['好的']],
  )
  await expect(phone.page.locator('.dialog')).toContainText('删除吗')
  await expect(phone.toast('正在上传')).toBeVisible()
  await call(form, ['run', 'QX_SubAcctAdd', '', 'window.closeSelf', []])
  await expect(phone.page.locator('.dialog')).toContainText('已保存')
  await expect(phone.toast('正在上传')).toBeHidden()
  await phone.press('好的')
  // The window below hears of the return once, though a popover and a window closed above it.
  expect(await heard(below)).toHaveLength(1)
})

test('on a desktop the app is one phone that keeps its size; on a phone it fills the screen', async ({
  phone,
}) => {
  // Sets the browser's size and measures the phone in it.
  const size = async (width: number, height: number) => {
    await phone.page.setViewportSize({ width, height })
    const box = await phone.page.locator('#phone').boundingBox()
    return [box!.width, box!.height]
  }
  expect(await size(1400, 900)).toEqual([390, 844])
  // The height stays 844 in a window of 700, as it was settled when the app opened; opening it
  // anew gives 700.
  expect(await size(1000, 700)).toEqual([390, 844])
  await phone.open()
  expect(await size(1000, 700)).toEqual([390, 700])
  expect(await size(360, 640)).toEqual([360, 640])
})

test('the second half of a fast double tap goes nowhere; a quick tap beside it counts', async ({ phone }) => {
  const arrow = (window: string) => phone.on(window).getByRole('button', { name: '返回', exact: true })
  await phone.openWindow('QX_userset')
  await phone.openWindow('QX_SubAcctAdd')
  await phone.openWindow('QX_privacy')
  // The window beneath has its arrow in the same place, so the second tap would close that one
  // too.
  await phone.doubleTap(arrow('QX_privacy'))
  await expect.poll(() => windows(phone)).toEqual(['QX_SubAcctAdd', 'QX_SubAcctAdd/content'])

  const form = await inside(phone, 'QX_SubAcctAdd/content')
  await call(form, ['confirm', '', '一', ['是', '否']], ['confirm', '', '二', ['是', '否']])
  // The second question stands where the first was, and must not be answered by the second tap.
  await phone.doubleTap(phone.page.locator('.dialog').getByText('否'), 60)
  await expect(phone.page.locator('.dialog')).toContainText('二')
  await phone.press('否')

  const field = phone.on('QX_SubAcctAdd/content').getByPlaceholder('请输入短信邀请码')
  // Measured while the field is in front, so that the tap can go to this point without waiting for
  // anything.
  const { x, y } = (await field.boundingBox())!
  await phone.openWindow('QX_privacy')
  await arrow('QX_privacy').click()
  await expect(field).toBeVisible()
  // A raw click right after closing: it falls elsewhere than the arrow, so it has to count.
  await phone.page.mouse.click(x + 5, y + 5)
  await expect(field).toBeFocused()
})

test('hasty fingers open one thing at a time, and choose nothing that they never saw', async ({ phone }) => {
  await phone.signIn('13800000001')
  await phone.tab('管理')
  const form = phone.on('QX_pig_BreedAdd/content')
  await phone.doubleTap(phone.on('QX_index_main/QX_manage_content').getByText('配种记录'))
  await expect.poll(() => windows(phone)).toEqual(['QX_pig_BreedList', 'QX_pig_BreedList/content'])
  await phone.doubleTap(phone.on('QX_pig_BreedList/content').getByRole('button', { name: '添加记录' }))
  await phone.doubleTap(form.getByText('母猪耳标'), 250)
  await expect.poll(() => windows(phone)).toEqual(['QX_pig_search', 'QX_pig_search/content'])
  await phone.doubleTap(phone.on('QX_pig_search').getByRole('button', { name: '返回' }))
  // The second tap must not have chosen a sow in the search that had just opened.
  await expect(form.getByLabel('母猪耳标')).toHaveValue('')
  await phone.doubleTap(form.getByLabel('配种日期'))
  await expect(phone.on('QX_pig_BreedAdd/QX_DatePicker').getByText('确定')).toBeVisible()
})

test('without a network every window still opens, with its header, its way back and a way to try again', async ({
  phone,
  system,
}) => {
  const code = new Set<string>()
  // Starts to listen before signing in, so that no file fetched from then on is missed.
  phone.page.on('requestfinished', request => code.add(new URL(request.url()).pathname))
  // As in Safari, which doesn't tell quiet moments.
  await phone.page.addInitScript(() => Reflect.deleteProperty(window, 'requestIdleCallback'))
  await phone.signIn('13800000001')
  await phone.tab('管理')
  // The phone fetches its pages' code ahead.
  const chunks = await system.request('/pages.json')
  // Lists the pages' files that haven't been fetched yet. Going offline earlier would leave
  // windows without their code.
  const missing = () =>
    Object.values(chunks as { file: string }[]).filter(({ file }) => !code.has(`/${file}`))
  await expect.poll(missing, { timeout: 30_000 }).toEqual([])
  await phone.page.context().setOffline(true)
  const menu = phone.on('QX_index_main/QX_manage_content')
  for (const [entry, window] of [
    ['配种记录', 'QX_pig_BreedList'],
    ['断奶记录', 'QX_pig_WeaningList'],
    ['离场记录', 'QX_pig_LeaveList'],
  ]) {
    await menu.getByText(entry, { exact: true }).click()
    // The window comes from code that is already there; just its records are missing, and the line
    // offers to ask again.
    await expect(phone.on(`${window}/content`).getByText('没有加载成功，点此重试')).toBeVisible()
    await phone.leave(window)
  }
})
