/*
 * Drives the lists from which sows are moved to another stage, each test as a different account.
 * Sows are added through the API before the log-in, under tags of their own, because the herd is
 * shared by the worker's tests. The tests then tick sows, fill in the window that opens and look
 * at what the list or form still holds. A sow that was dealt with must be gone from it, and a
 * refused one must stay.
 */
import { expect, test, type Phone } from './system'

/** The sow's stage ticks her; the list may have loaded again since. */
const sowIn = (phone: Phone, list: string, tag: string) =>
  phone.on(list).locator('article').filter({ hasText: tag })

test('a pregnant sow is checked and another farrows, from their list and back to it', async ({
  phone,
  system,
}) => {
  const long = 'EARTAG-OF-20-SIGNS-X'
  // The days decide the tab: 30 puts this sow under the early part of pregnancy, and 114 puts the
  // next one under the late part.
  await system.addSow(long, 3, 30)
  await system.addSow('DUE-1', 3, 114)
  await phone.signIn('13800000002')
  await phone.on('QX_index_main/QX_index_content').getByText('妊娠期').click()
  const window = phone.on('QX_gestation')
  const list = phone.on('QX_gestation/content')
  // The pattern wants a count that begins with 1 to 9, so this waits until the list has loaded.
  // The text is kept to tell later when the filter has taken effect.
  const all = await window.getByRole('heading', { name: /妊娠猪列表\([1-9]/ }).textContent()

  await list.getByRole('tab', { name: '妊娠前期' }).click()
  // Once the heading differs, the filtered list has replaced the full one, and a tick can't land
  // on a row that is about to vanish. The counts differ at least by DUE-1, which isn't in the
  // early part.
  await expect(window.getByRole('heading')).not.toHaveText(all!)
  await sowIn(phone, 'QX_gestation/content', long).getByRole('checkbox').click()
  await list.getByRole('button', { name: '孕检' }).click()
  const check = phone.on('QX_MatingCheckAdd/content')
  await expect(check.getByLabel('母猪耳标')).toHaveValue(long)
  await phone.pickHouse('QX_MatingCheckAdd', '妊娠1舍')
  await check.getByText('返情').first().click()
  await check.getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  await expect(sowIn(phone, 'QX_gestation/content', long)).toHaveCount(0)

  await list.getByRole('tab', { name: '妊娠后期' }).click()
  await sowIn(phone, 'QX_gestation/content', 'DUE-1').getByRole('checkbox').click()
  await list.getByRole('button', { name: '产仔' }).click()
  const farrowing = phone.on('QX_pig_BornAdd/content')
  await phone.pickHouse('QX_pig_BornAdd', '产房1舍')
  await farrowing.getByLabel('健仔').fill('2')
  await farrowing.getByRole('button', { name: '下一步' }).click()
  const weights = phone.on('QX_pigBornAddDetail/content')
  // The average weight in the popover has to be saved first; the button of the window below then
  // saves the farrowing itself.
  await phone.on('QX_pigBornAddDetail/avgWeigtPop').getByRole('button', { name: '保存' }).click()
  await weights.getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  await expect(sowIn(phone, 'QX_gestation/content', 'DUE-1')).toHaveCount(0)
  // No tick may outlive the two sows that left, or the next action would start with a wrong
  // choice.
  await expect(list.locator('[aria-checked=true]')).toHaveCount(0)
})

test('of twelve sows two have piglets and keep their stage, until their day is put right', async ({
  phone,
  system,
}) => {
  for (let number = 1; number <= 10; number++) await system.addSow(`STAGE${number}`, 6, 5)
  await system.addSow('STAGE11', 4, 10, 9)
  await system.addSow('STAGE12', 4, 10, 9)
  await phone.signIn('13800000001')
  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill('STAGE')
  await phone.page.keyboard.press('Enter')
  const herd = phone.on('QX_pig_search')
  // Choosing all before the twelve are loaded could take in only some of them.
  await expect(herd.getByText('12/12条')).toBeVisible()
  await herd.getByText('全选').click()
  await herd.getByRole('button', { name: '更多' }).click()
  await phone.on('QX_pig_search/QX_ExtendFuncPop').getByText('调整繁育期').click()

  const form = phone.on('QX_Pigmileage')
  await expect(form.getByRole('listitem')).toHaveCount(12)
  await form.getByText('阶段选择').click()
  await phone.on('QX_Pigmileage/QX_generalPop').getByText('妊娠').click()
  await form.getByText('妊娠开始日期').click()
  await phone.on('QX_Pigmileage/QX_DatePicker').getByText('确定').click()
  await form.getByRole('button', { name: '保存' }).click()
  const refused = phone.on('QX_Pigmileage/QX_weedDefeatedPOP')
  // Of the 12 sows, the 10 without piglets are changed and the 2 with 9 piglets each are refused.
  await expect(refused.getByRole('listitem')).toHaveCount(2)
  await refused.locator('.van-popup__close-icon').click()
  // A list of patterns also checks number and order: exactly these two lines may be left in the
  // form.
  await expect(form.getByRole('listitem')).toHaveText([/STAGE11/, /STAGE12/])
  await phone.leave('QX_Pigmileage')
})

test('an observer finds sows and litters, and changes none', async ({ phone }) => {
  await phone.signIn('13800000003')
  await phone.on('QX_index_main/QX_index_content').getByText('妊娠期').click()
  const list = phone.on('QX_gestation/content')
  await list.getByRole('checkbox').first().click()
  await list.getByRole('button', { name: '更多操作' }).click()
  await phone.on('QX_gestation/QX_gestationPop').getByText('添加产仔记录').click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  await expect(phone.on('QX_gestation/QX_gestationPop').getByText('添加产仔记录')).toBeVisible()
})
