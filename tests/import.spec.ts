/*
 * Walks the wizard that takes a farm's pigs in: ear tags for the sows of each stage, their figures
 * on a keypad page, then nursery and fattening pens, a preview and the sending. The helpers follow
 * that path, from openImport through setUpSows to press. What has been typed outlives a closed
 * app, and most tests leave halfway and check what is offered on return. Before the first keys in
 * a new window a test waits for its heading, since press doesn't wait for a key to appear.
 */
import { expect, test, type Phone } from './system'

/**
 * Needs the main window with its tabs in front. It returns the wizard's start window without
 * waiting for it; the caller's first click does that.
 */
async function openImport(phone: Phone) {
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('添猪向导').click()
  return phone.on('addpig')
}

/** The breed, and tags in a row for so many sows of each stage. */
async function setUpSows(phone: Phone, prefix: string, first: string, heads: Record<string, number>) {
  const setUp = phone.on('sowpig')
  await setUp.getByText('选择种类').click()
  await setUp.getByText('大白猪').click()
  await setUp.getByText('输入头数').click()
  // There is no starting value, so an empty heads object would throw. For four stages of 15 the
  // total is 60.
  const total = Object.values(heads).reduce((sum, count) => sum + count)
  await setUp.getByLabel('总头数').fill(String(total))
  await setUp.getByLabel('耳标开始序号').fill(first)
  await setUp.getByLabel('耳标前缀').fill(prefix)
  await setUp.getByRole('button', { name: '确定' }).click()
  // The stages take their tags in the order in which the object lists them, and each key must be
  // the very word that the page uses in its line.
  for (const [stage, count] of Object.entries(heads)) {
    await setUp.getByText(`请选择本次录入${stage}母猪头数`).click()
    // Looked up anew at each use, so it holds just the tags that aren't pressed at that moment.
    const free = setUp.locator('.tags button[aria-pressed="false"]')
    // A real click, which waits until the tags are on screen. The rest follow in one go inside the
    // page, on a list taken beforehand, so that tags which change while being pressed don't shift
    // it. For 15 sows that is 1 and then 14; for one sow the slice is empty.
    await free.first().click()
    await free.evaluateAll((tags, more) => {
      for (const tag of tags.slice(0, more)) (tag as HTMLElement).click()
    }, count - 1)
    await setUp.getByRole('button', { name: '确定' }).click()
  }
}

/** Presses the keys of a page one after the other, faster than a thumb. */
const press = (phone: Phone, window: string, ...keys: string[]) =>
  phone
    .on(window)
    .locator('.keys')
    .evaluate(async (board, keys) => {
      // The button is searched again for each key, by its whole trimmed text. The board itself is
      // found once per call, so a call should end with the key that leaves the window.
      for (const key of keys) {
        const button = [...board.querySelectorAll('button')].find(one => one.textContent!.trim() === key)
        // Without this a wrong name would surface as a bare null error; the board's text shows
        // which keys there were.
        if (!button) throw new Error(`no key ${key}: ${board.textContent}`)
        button.click()
        // Gives the page a turn to handle the click before the next key is looked for.
        await new Promise(resolve => setTimeout(resolve))
      }
    }, keys)

test('a herd is typed in, left in the middle, sent with a cut line, and mended where it was refused', async ({
  phone,
  system,
}) => {
  // These two tags lie within the row Z00 to Z59 that is typed in below, so exactly two of its
  // sows will be refused.
  await system.addSow('Z05', 3, 20)
  await system.addSow('Z20', 3, 20)
  await phone.signIn('13800000001')
  const start = await openImport(phone)
  await start.getByRole('button', { name: '基本数据录入' }).click()

  // 15 each in this order: Z00 to Z14, Z15 to Z29, Z30 to Z44 and Z45 to Z59. Z05 thus falls among
  // 引种后备 and Z20 among 妊娠.
  await setUpSows(phone, 'Z', '00', { 引种后备: 15, 妊娠: 15, 哺乳: 15, 空怀: 15 })
  await phone.on('sowpig').getByRole('button', { name: '下一步' }).click()

  await expect(phone.on('sow_reservenew').getByText('正在录入第1头')).toBeVisible()
  // Fourteen sows end with 下一条, and the fifteenth, below, with 下一步, which opens the next stage.
  for (let sow = 1; sow < 15; sow++) await press(phone, 'sow_reservenew', '9', '0', '下一条')
  await press(phone, 'sow_reservenew', '9', '0', '下一步')
  await expect(phone.on('sow_bornnew').getByText('正在录入第1头')).toBeVisible()
  for (let sow = 1; sow < 15; sow++) await press(phone, 'sow_bornnew', '4', '0', '下一项', '3', '下一条')
  await press(phone, 'sow_bornnew', '4', '0', '下一项', '3', '下一步')
  // The keypad has one key per character, so numbers are spread: '1.5' becomes 1, the point and 5.
  // The names of the longer keys stay whole.
  const lactating = [...'20', '下一项', '3', '下一项', ...'12', '下一项', ...'11', '下一项', ...'1.5']
  const feeding = phone.on('sow_feedingnew')
  await expect(feeding.getByText('正在录入第1头')).toBeVisible()
  // Stops after 10 of 15, so five lactating sows are still open when the app is left.
  for (let sow = 1; sow <= 10; sow++) await press(phone, 'sow_feedingnew', ...lactating, '下一条')

  // Somebody else needs the phone, and the app is closed.
  await phone.openWindow('QX_userset')
  await phone.on('QX_userset').getByText('注销').click()
  await phone.press('确定')
  await phone.signIn('13800000001')
  await (await openImport(phone)).getByRole('button', { name: '基本数据录入' }).click()
  // Accepts going on with what was typed before, which leads to the preview and not to an empty
  // start.
  await phone.press('确定')
  const preview = phone.on('datacommit')
  await expect(preview.getByText('共录入10头')).toBeVisible()
  await preview.getByText('还有5头哺乳母猪没有填写完整').click()
  // The link in the preview leads straight to the first sow without figures, the 11th.
  await expect(feeding.getByText('正在录入第11头')).toBeVisible()
  for (let sow = 11; sow < 15; sow++) await press(phone, 'sow_feedingnew', ...lactating, '下一条')
  await press(phone, 'sow_feedingnew', ...lactating, '下一步')
  await expect(phone.on('sow_weannew').getByText('正在录入第1头')).toBeVisible()
  for (let sow = 1; sow < 15; sow++) await press(phone, 'sow_weannew', '3', '下一项', '5', '下一条')
  await press(phone, 'sow_weannew', '3', '下一项', '5', '下一步')

  await phone.on('childcarePig').getByLabel('栏数').fill('2')
  await phone.on('childcarePig').getByRole('button', { name: '下一步' }).click()
  const pen = [...'15', '下一项', ...'40', '下一项', ...'12']
  await expect(phone.on('childcaretwoPig').getByText('保育1栏')).toBeVisible()
  await press(phone, 'childcaretwoPig', ...pen, '下一条', ...pen)
  await press(phone, 'childcaretwoPig', '下一步')
  await phone.on('fattenPig').getByLabel('栏数').fill('1')
  await phone.on('fattenPig').getByRole('button', { name: '下一步' }).click()
  await expect(phone.on('fattenPigtwo').getByText('育肥1栏')).toBeVisible()
  // In the last step the key is 提交, and it opens the preview.
  await press(phone, 'fattenPigtwo', ...pen, '提交')

  await expect(preview.getByText('育肥1栏')).toBeVisible()

  // Each answer to these requests is lost until the route is taken away below, so the app must
  // report a failure and keep everything for another attempt.
  await phone.loseAnswer('add*Guide', Infinity)
  const refused = phone.on('addFailure')
  const commit = preview.getByRole('button', { name: '提交' })
  await commit.click()
  await expect(phone.toast(/添加(母猪|保育、育肥)失败/)).toBeVisible()
  // Playwright removes a route by the pattern it was set with, so this one has to agree with what
  // loseAnswer registers.
  await phone.page.unroute('**/add*Guide*')
  // A request that follows its like within a second is dropped.
  await expect(async () => {
    // Presses only while the result isn't showing, and with short waits, so that toPass can soon
    // try again. 60 sows and 3 pens make 63 entries; without Z05 and Z20, 61 are accepted.
    if (!(await refused.getByText('61条').isVisible())) await commit.click({ timeout: 1000 })
    await expect(refused.getByText('61条')).toBeVisible({ timeout: 1500 })
  }).toPass()
  await expect(refused.getByText('耳标:Z20')).toBeVisible()
  await refused.getByRole('button', { name: '进入主界面' }).click()

  await (await openImport(phone)).getByRole('button', { name: '基本数据录入' }).click()
  await phone.press('确定')
  // Only the refused sows are left in the wizard, each with the reason next to it.
  await expect(preview.getByText(/耳标号Z\d+已存在/)).toHaveCount(2)
  // Z60 and Z61 follow the last tag of the row, Z59, so they are free. Each sow is mended in the
  // list of her own stage.
  for (const [stage, list, tag] of [
    ['引种后备', 'sow_reservedetails', 'Z60'],
    ['妊娠母猪', 'sow_borndetails', 'Z61'],
  ]) {
    await preview.locator('section', { hasText: stage }).getByRole('button', { name: '修改' }).click()
    await phone.on(list).getByRole('button', { name: '编辑' }).click()
    await phone.on(list).getByLabel('耳标').fill(tag)
    await phone.on(list).getByRole('button', { name: '保存' }).click()
    await phone.leave(list)
  }
  // Now only the two renamed sows are left to send, and the wizard can report full success.
  await commit.click()
  await expect(phone.on('addSucc').getByText('恭喜，您的猪只已添加成功。')).toBeVisible()
  await phone.on('addSucc').getByRole('button', { name: '完成并返回主界面' }).click()
  await expect(phone.on('QX_index_main').getByText('首页').first()).toBeVisible()
})

test('who can not complete two sows goes on to the pens, and finds the sows another day', async ({
  phone,
}) => {
  // Stops before the question about earlier entries, because its answer differs: 确定 goes on with
  // them, 重新录入 starts over.
  const begin = async () => (await openImport(phone)).getByRole('button', { name: '基本数据录入' }).click()
  // Loads the app again and waits for the home page, so that the next step doesn't start on a page
  // that is still loading.
  const closeApp = async () => {
    await phone.enter()
    await phone.on('QX_index_main/QX_index_content').getByText('总母猪数').waitFor()
  }
  // map passes on without its phone and adds an index as second argument, so this works only while
  // on needs no binding and isn't misled by the extra value.
  const [entry, preview, result] = ['sow_bornnew', 'datacommit', 'addSucc'].map(phone.on)
  const send = preview.getByRole('button', { name: '提交' })
  await phone.signIn('13800000001')
  await begin()
  await setUpSows(phone, 'U', '1', { 妊娠: 4 })
  await closeApp()
  await begin()
  await phone.press('确定')
  // The app was closed before any figure was typed, and the chosen tags alone are kept.
  await expect(phone.on('sowpig').getByText('耳(4头): U1、U2、U3、U4')).toBeVisible()
  await phone.on('sowpig').getByRole('button', { name: '下一步' }).click()

  const figures = [...'40', '下一项', '3']
  await expect(entry.getByText('耳标:U1')).toBeVisible()
  // U1 is complete, while U2 gets just her first figure before she is skipped. U3 is complete
  // again and U4 stays empty, which leaves two finished and two open.
  await press(phone, 'sow_bornnew', ...figures, '下一条', ...'50')
  await entry.getByRole('button', { name: '跳过' }).click()
  await expect(entry.getByText('耳标:U3')).toBeVisible()
  await press(phone, 'sow_bornnew', ...figures, '下一条')
  await entry.getByRole('button', { name: '跳过' }).click()
  await expect(phone.toast('还有母猪数据不完整')).toBeVisible()

  const pens = phone.on('childcarePig')
  await pens.getByLabel('栏数').fill('1')
  // The browser's back button has to return to the last sow, U4, as the app's own way back would.
  await phone.page.goBack()
  await expect(entry.getByText('耳标:U4')).toBeVisible()
  await phone.leave('sow_bornnew')
  await phone.on('sowpig').getByRole('button', { name: '跳过步骤' }).click()
  await pens.getByLabel('栏数').fill('1')
  await pens.getByRole('button', { name: '下一步' }).click()
  await expect(phone.on('childcaretwoPig').getByText('保育1栏')).toBeVisible()
  await press(phone, 'childcaretwoPig', ...'15', '下一项', ...'40', '下一项', ...'12', '下一步')
  await phone.leave('fattenPig')
  await phone.leave('childcaretwoPig')
  // Skipping the step must not throw away the pen that was already typed in; the preview still
  // counts it.
  await pens.getByRole('button', { name: '跳过步骤' }).click()
  await phone.on('fattenPig').getByRole('button', { name: '完成' }).click()

  await expect(preview.getByText('共录入2头')).toBeVisible()
  await expect(preview.getByText('共录入1栏')).toBeVisible()
  await expect(preview.getByText('还有2头妊娠母猪没有填写完整')).toBeVisible()
  // Sends U1, U3 and the pen. U2 and U4 stay behind, and the result page says so.
  await send.click()
  await expect(result.getByText('还有未提交的数据')).toBeVisible()

  await closeApp()
  await begin()
  // Starting over would delete the two open sows, so the app asks first, and after 取消 they must
  // still be there.
  await phone.press('重新录入')
  await expect(phone.page.getByText('还没有提交的2头母猪将被删除')).toBeVisible()
  await phone.press('取消')
  await phone.on('addpig').getByRole('button', { name: '基本数据录入' }).click()
  await phone.press('确定')
  await preview.getByText('继续录入').click()
  await expect(entry.getByText('耳标:U2')).toBeVisible()
  await expect(entry.locator('.cell').first()).toContainText('50')
  // U2 still has her 50 and entry resumes at the item that is missing, so a single 4 completes
  // her. Typed behind the 50 it would leave the second item empty and the count below at one. The
  // figures after it are for U4.
  await press(phone, 'sow_bornnew', '4', '下一条', ...figures)
  await entry.getByRole('button', { name: '下一步' }).click()
  await expect(preview.getByText('共录入2头')).toBeVisible()
  await send.click()
  await expect(result.getByText('恭喜，您的猪只已添加成功。')).toBeVisible()
  await expect(result.getByText('还有未提交的数据')).toBeHidden()
})

test('who left a sow unfinished and a pen empty comes back for more, and completes her another day', async ({
  phone,
}) => {
  const begin = async () => (await openImport(phone)).getByRole('button', { name: '基本数据录入' }).click()
  const [entry, pens, preview, result] = ['sow_bornnew', 'childcaretwoPig', 'datacommit', 'addSucc'].map(
    phone.on,
  )
  const sow = [...'40', '下一项', '3']
  const pen = [...'15', '下一项', ...'40', '下一项', ...'12']
  const skip = (page: typeof entry) => page.getByRole('button', { name: '跳过' }).click()
  // Expects to be at the fattening step and ends in the main window, where begin can start again.
  const sendAll = async () => {
    await phone.on('fattenPig').getByRole('button', { name: '完成' }).click()
    await preview.getByRole('button', { name: '提交' }).click()
    await result.getByRole('button', { name: '完成并返回主界面' }).click()
  }
  // Another road may have filled the pen.
  const isFull = phone.page.locator('.dialog', { hasText: '已有猪，录入到' })
  // Whether the notice comes depends on what is in the pen by then. The handler closes it whenever
  // it stands in the way of an action, so the steps need no branch for it.
  await phone.page.addLocatorHandler(isFull, () => phone.press('知道了'))
  await phone.signIn('13800000001')
  await begin()
  await setUpSows(phone, 'MORE', '1', { 妊娠: 2 })
  await phone.on('sowpig').getByRole('button', { name: '下一步' }).click()
  await expect(entry.getByText('耳标:MORE1')).toBeVisible()
  await press(phone, 'sow_bornnew', ...sow, '下一条')
  // MORE2 is left without figures, and further down the second of the two pens stays empty too.
  await skip(entry)
  await phone.on('childcarePig').getByLabel('栏数').fill('2')
  await phone.on('childcarePig').getByRole('button', { name: '下一步' }).click()
  await expect(pens.getByText('正在录入第1栏')).toBeVisible()
  await press(phone, 'childcaretwoPig', ...pen, '下一条')
  await skip(pens)
  await sendAll()

  await begin()
  // Opens a new round beside the unfinished one: MORE2 waits while MORE3 and MORE4 are entered and
  // sent.
  await phone.press('录入其他猪')
  await setUpSows(phone, 'MORE', '3', { 妊娠: 2 })
  await phone.on('sowpig').getByRole('button', { name: '下一步' }).click()
  await expect(entry.getByText('耳标:MORE3')).toBeVisible()
  await press(phone, 'sow_bornnew', ...sow, '下一条', ...sow, '下一步')
  await phone.on('childcarePig').getByRole('button', { name: '跳过步骤' }).click()
  await sendAll()

  await phone.tab('首页')
  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  // Lower case on purpose: the search has to find the tags written in capitals.
  await phone.on('search').getByRole('searchbox').fill('more')
  await phone.page.keyboard.press('Enter')
  const herd = phone.on('QX_pig_search/content').locator('article')
  // An array has to match in number and order, so this also shows that MORE2 hasn't reached the
  // herd.
  await expect(herd).toHaveText([/MORE1/, /MORE3/, /MORE4/])
  await phone.leave('QX_pig_search')
  await phone.leave('search')

  await begin()
  await phone.press('确定')
  // Just one message may remain, the one for MORE2; the pen that was left empty isn't reported as
  // unfinished.
  await expect(preview.getByText(/没有填写完整/)).toHaveText('还有1头妊娠母猪没有填写完整 继续录入')
  await preview.getByText('继续录入').click()
  await expect(entry.getByText('耳标:MORE2')).toBeVisible()
})

test('an observer is told that she may not, and loses nothing', async ({ phone }) => {
  await phone.signIn('13800000003')
  await openImport(phone)
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  // The same words are expected again after the submission. Unless the first toast is gone by
  // then, it could be taken for the second.
  await expect(phone.toast('抱歉 观察员无此权限')).toBeHidden()

  // Typed in while she still was an operator.
  await phone.page.evaluate(() => {
    const pen = { type: 3, colName: '保育1栏', count: '10', avgdays: '40', avgWeight: '12' }
    // Puts a pen directly into the browser's storage, under the key and in the form that the
    // wizard reads back, with the numbers as text.
    localStorage.setItem('childCareData', JSON.stringify([pen]))
  })
  // The menu turns an observer away, so the wizard's window is opened directly to get as far as
  // the submission.
  await phone.openWindow('addpig', 'AddPigs/addpig')
  await phone.on('addpig').getByRole('button', { name: '基本数据录入' }).click()
  await phone.press('确定')
  await phone.on('datacommit').getByRole('button', { name: '提交' }).click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  // The refusal must leave the entry where it was, ready for somebody who may send it.
  await expect(phone.on('datacommit').getByText('保育1栏')).toBeVisible()
})

test.describe('a new farm', () => {
  // Granted beforehand for this group alone, so that no permission prompt of the browser holds up
  // the setting up of the farm.
  test.use({ geolocation: { latitude: 28.25, longitude: 113.08 }, permissions: ['geolocation'] })

  test('is led to its first pigs, and asked again at the next start', async ({ phone, system }) => {
    await system.register('13900000011')
    await phone.enter()
    await phone.logIn('13900000011')
    await phone.setUpFarm()
    // The wizard is already open after setUpFarm, so openImport isn't needed here.
    await phone.on('addpig').getByRole('button', { name: '基本数据录入' }).click()
    await phone.leave('sowpig')
    await expect(phone.on('QX_index_main').getByText('首页').first()).toBeVisible()

    await phone.enter()
    // With no pigs entered, the next start asks again, and 现在 leads straight into the wizard.
    await phone.press('现在')
    await phone.on('addpig').getByRole('button', { name: '基本数据录入' }).click()
    await phone.on('sowpig').getByRole('button', { name: '跳过步骤' }).click()
    await phone.on('childcarePig').getByRole('button', { name: '跳过步骤' }).click()
    await phone.on('fattenPig').getByRole('button', { name: '完成' }).click()
    // All steps were skipped, so there is nothing to send and the way back to the wizard's start
    // is offered.
    await phone.press('返回添猪向导')
    await expect(phone.on('addpig').getByRole('button', { name: '关闭' })).toBeVisible()
    // The windows of the steps have to be removed on the way back, not merely covered by the start
    // window.
    await expect(phone.page.locator('iframe[data-page="sowpig"]')).toHaveCount(0)
  })
})
