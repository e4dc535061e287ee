/*
 * Drives the phone app through departures of pigs and checks which animals go, which are refused
 * and which records appear. Sows are put into the system first, then `phone` signs in and works
 * inside named frames, where a path such as `QX_pig_LeaveAdd/content` means a frame within a
 * window. Results are read from the server for the culled batch and from the list on the screen
 * for the sales. The last test signs in with an account that may read these lists but is refused
 * when it tries to add or change.
 */
import { expect, test, type Phone, type System } from './system'

const OWNER = '13800000001'

/** Leaves a record for the window that is opened next, as another page does. */
const handOver = (phone: Phone, key: string, record: object) =>
  phone.page.evaluate(([key, text]) => localStorage.setItem(key, text), [key, JSON.stringify(record)])

/**
 * Asks the server itself, so the result doesn't depend on what a page shows. The tag matches in
 * part: 'CULL' has to find CULL1 to CULL12, and a page of 50 holds all twelve.
 */
async function sowsNamed(system: System, EarTag1: string) {
  const { token } = await system.login(OWNER)
  const page = { pageIndex: 0, pageSize: 50, EarTag1 }
  const { data } = await system.request('/api/pigrecord/ListPig_v2.json', token, page)
  return data as { pigId: number; earTag1: string; milestoneName: string }[]
}

test('of twelve sows two have piglets and stay, the others are culled', async ({ phone, system }) => {
  for (let number = 1; number <= 10; number++) await system.addSow(`CULL${number}`, 6, 5)
  await system.addSow('CULL11', 4, 10, 9)
  await system.addSow('CULL12', 4, 10, 9)
  const sows = await sowsNamed(system, 'CULL')
  await phone.signIn(OWNER)
  // The record has to be stored before the window opens. Both lists come from the same array, so
  // the first id belongs to the first tag, and so on.
  await handOver(phone, 'ttfrom', {
    ids: sows.map(({ pigId }) => pigId).join(),
    erTags: sows.map(({ earTag1 }) => earTag1).join(),
  })
  await phone.openWindow('QX_pig_LeaveAdd')
  const form = phone.on('QX_pig_LeaveAdd/content')
  await form.getByText('原因').click()
  await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText('久不发情').click()
  await form.getByRole('button', { name: '保存' }).click()
  const refused = phone.on('QX_pig_LeaveAdd/QX_weedDefeatedPOP')
  // Ten sows without piglets go and two are refused, so a batch is neither stopped nor let through
  // as a whole.
  await expect(refused.getByRole('listitem')).toHaveCount(2)
  await expect(refused.getByText('还有哺乳仔猪，请先寄养或断奶').first()).toBeVisible()
  await refused.locator('.van-popup__close-icon').click()
  await expect(phone.page.locator('iframe[data-page="QX_pig_LeaveAdd"]')).toHaveCount(0)
  // Holds whether culled sows are still listed under that stage or not listed any more.
  const stayed = (await sowsNamed(system, 'CULL')).filter(({ milestoneName }) => milestoneName !== '淘汰')
  expect(stayed.map(({ earTag1 }) => earTag1).sort()).toEqual(['CULL11', 'CULL12'])
})

test('piglets, a sow and pigs of a pen are sold, and stand in the list of those that left', async ({
  phone,
  system,
}) => {
  await system.addSow('SOLD1', 6, 5)
  await system.addSow('SOLD2', 4, 20, 11)
  await phone.signIn(OWNER)
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('离场记录').click()
  const list = phone.on('QX_pig_LeaveList/content')
  const sold = list.locator('article')
  await list.getByRole('button', { name: '添加记录' }).click()

  const form = phone.on('QX_pig_LeaveAdd/content')
  const save = form.getByRole('button', { name: '保存' })
  const kind = async (name: string) => {
    await form.getByText('类型选择').click()
    await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText(name, { exact: true }).click()
  }
  await kind('母猪')
  await phone.pickSow('QX_pig_LeaveAdd/content', 'SOLD1', '耳标号')
  await save.click()
  // Answering '是' keeps the form open for the next sale; '稍后' at the end leads back to the list.
  await phone.press('是')
  await kind('哺乳猪仔')
  await phone.pickSow('QX_pig_LeaveAdd/content', 'SOLD2', '母猪耳标号')
  // One more than the 11 piglets SOLD2 was added with, so the save is refused and the form stays
  // for a number that fits.
  await form.getByLabel('数量').fill('12')
  await save.click()
  await expect(phone.toast('数量大于当前存活数')).toBeVisible()
  await form.getByLabel('数量').fill('4')
  await save.click()
  await phone.press('是')
  await kind('育肥猪')
  await form.getByText('舍栏选择').click()
  const pens = phone.on('QX_houseCol_columnlist/QX_houseCol_columnlist_content')
  await pens.getByRole('button').first().click()
  await pens.getByRole('radio').first().click()
  // The form fills in this weight itself once a pen is chosen; waiting for it keeps the save from
  // coming too early.
  await expect(form.getByLabel('出售均重')).not.toHaveValue('')
  await form.getByLabel('数量').fill('2')
  await save.click()
  await phone.press('稍后')
  await expect(sold.filter({ hasText: 'SOLD1 (1头)' })).toContainText('类型:母猪')
  await expect(sold.filter({ hasText: '类型:仔猪' }).first()).toContainText('4头')
  await expect(sold.filter({ hasText: '类型:育肥猪' }).first()).toContainText('2头')
})

test('an observer reads who left the farm, and changes nothing', async ({ phone }) => {
  await phone.signIn('13800000003')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('离场记录').click()
  const list = phone.on('QX_pig_LeaveList/content')
  await list.getByRole('tab', { name: '死亡' }).click()
  // Needs a death that is in the data already, as this test adds none.
  await expect(list.locator('article').first()).toContainText('原因:')
  await list.getByRole('button', { name: '添加记录' }).click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  await phone.leave('QX_pig_LeaveList')
  await phone.on('QX_index_main/QX_manage_content').getByText('断奶记录').click()
  const weanings = phone.on('QX_pig_WeaningList/content')
  await weanings.getByRole('button', { name: '修改' }).first().click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
})
