/*
 * Follows litters through fostering, weaning, deaths and a sow's change of stage, checking that
 * the heads still add up after each step. `openRecords` reaches a kind of record from the
 * management tab and gives back its form and a way to find its rows, while `setStage` starts from
 * the home tab and has to be followed by `leaveHerd`. The tests therefore switch tabs and leave
 * windows in a fixed order. Locators are looked up afresh at each use, so one made before a record
 * exists still finds it later.
 */
import { expect, test, type Phone } from './system'

/** The records of one kind, and the form that adds one. */
async function openRecords(phone: Phone, name: string, window: string, form: string) {
  // The management tab has to be in front already.
  await phone.on('QX_index_main/QX_manage_content').getByText(name).click()
  const list = phone.on(`${window}/content`)
  await list.getByRole('button', { name: '添加记录' }).click()
  // `record` matches part of a row's text, so 'WEAN-1' would also find 'WEAN-1-1'.
  return { record: (tag: string) => list.locator('article').filter({ hasText: tag }), form: phone.on(form) }
}

/** From the home tab, for a day so long ago. */
async function setStage(phone: Phone, tag: string, name: string, daysAgo: number) {
  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill(tag)
  await phone.page.keyboard.press('Enter')
  const herd = phone.on('QX_pig_search')
  // Waits until the search has come down to one sow. Without it '全选' could select others too, and
  // their stage would change as well.
  await expect(herd.getByText('1/1条')).toBeVisible()
  await herd.getByText('全选').click()
  await herd.getByRole('button', { name: '更多' }).click()
  await phone.on('QX_pig_search/QX_ExtendFuncPop').getByText('调整繁育期').click()
  const form = phone.on('QX_Pigmileage')
  await form.getByText('阶段选择').click()
  await phone.on('QX_Pigmileage/QX_generalPop').getByText(name).click()
  await form.getByText(`${name}开始日期`).click()
  // The Swedish format writes year-month-day, and it does so in local time, where `toISOString`
  // would give the day in UTC, which around midnight is another one.
  const day = new Date(Date.now() - daysAgo * 86_400_000).toLocaleDateString('sv')
  await phone.pickDay('QX_Pigmileage', day)
  await form.getByRole('button', { name: '保存' }).click()
}
async function leaveHerd(phone: Phone) {
  // The form closes itself after saving. Then the two windows are left from the front backwards,
  // the found herd before the search.
  await expect(phone.page.locator('iframe[data-page="QX_Pigmileage"]')).toHaveCount(0)
  await phone.leave('QX_pig_search')
  await phone.leave('search')
}

test('three piglets go to another sow, and the others are weaned but for two that died', async ({
  phone,
  system,
}) => {
  await system.addSow('WEAN-1', 4, 24, 12)
  await system.addSow('WEAN-2', 4, 20, 8)
  await phone.signIn('13800000002')
  await phone.tab('管理')

  // The form is not there yet: adding a fostering first shows the sows to choose from, and
  // choosing one opens it.
  const fostering = await openRecords(phone, '寄养记录', 'QX_pig_Boardlist', 'QX_pig_BoarAdd/content')
  await phone.on('QX_pig_BoardWait').getByRole('tab', { name: '哺乳母猪' }).click()
  const nursing = phone.on('QX_pig_BoardWait/content')
  const search = async (tag: string) => {
    await nursing.getByPlaceholder('请输入猪耳标号').fill(tag)
    await nursing.getByPlaceholder('请输入猪耳标号').press('Enter')
  }
  // A first choice, in the opposite direction, is given up unsaved. The list has to work as before
  // afterwards, and the second choice must carry nothing over from it.
  await search('WEAN-2')
  await nursing.locator('article').filter({ hasText: 'WEAN-2' }).getByText('选中').click()
  await phone.pickSow('QX_pig_BoarAdd/content', 'WEAN-1', '目标母猪')
  await phone.leave('QX_pig_BoarAdd')
  // Both sows have an A in their tags, so this search finds several rows to check the stage filter
  // on.
  await search('A')
  // Has to come before the count of zero, which an empty list that is still loading would pass as
  // well.
  await expect(nursing.locator('.stage').first()).toContainText('哺乳')
  await expect(nursing.locator('.stage').filter({ hasNotText: '哺乳' })).toHaveCount(0)
  await search('WEAN-1')
  await nursing.locator('article').filter({ hasText: 'WEAN-1' }).getByText('选中').click()
  await phone.pickSow('QX_pig_BoarAdd/content', 'WEAN-2', '目标母猪')
  await fostering.form.getByLabel('寄养数量').fill('3')
  await fostering.form.getByText('寄养原因').click()
  await phone.on('QX_pig_BoarAdd/QX_generalPop').getByText('产仔过多').click()
  await fostering.form.getByRole('button', { name: '保存' }).click()
  await expect(fostering.record('WEAN-1')).toContainText('寄养数量:3头')
  await phone.leave('QX_pig_Boardlist')

  const weaning = await openRecords(phone, '断奶记录', 'QX_pig_WeaningList', 'QX_pig_WeaningAdd/content')
  await phone.pickSow('QX_pig_WeaningAdd/content', 'WEAN-1')
  await phone.pickHouse('QX_pig_WeaningAdd', '待配1舍')
  // WEAN-1 had 12 piglets and gave away 3, so 9 are left. The wait also makes sure that the chosen
  // sow's litter has arrived before anything is typed.
  await expect(weaning.form.getByLabel('断奶头数')).toHaveAttribute('placeholder', '当前窝存活数量9头')
  // 7 weaned and 2 dead account for all 9.
  await weaning.form.getByLabel('断奶头数').fill('7')
  await weaning.form.getByLabel('死亡数').fill('2')
  await weaning.form.getByText('死亡原因').click()
  await phone.on('QX_pig_WeaningAdd/QX_generalPop').getByText('腹泻').click()
  await weaning.form.getByLabel('断奶窝总重').fill('49')
  // After this the first save ends in the toast about a slow connection, though the server may
  // have stored the record. The form stays filled, and saving again must leave one record, not
  // two, which the count below checks.
  await phone.loseAnswer('addWeaningRec')
  const save = weaning.form.getByRole('button', { name: '保存' })
  await save.click()
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  await save.click()
  await phone.press('稍后')
  await expect(weaning.record('WEAN-1-1')).toHaveCount(1)
  // 49 divided by 7 heads gives 7.00. With 2 dead, 0 sold and 3 fostered away, the 7 make up the
  // 12 the litter began with.
  await expect(weaning.record('WEAN-1-1')).toContainText('仔:7均重:7.00')
  await expect(weaning.record('WEAN-1-1')).toContainText('死:2售:0寄出:3')

  await weaning.record('WEAN-1-1').getByRole('button', { name: '修改' }).click()
  await phone.on('QX_pig_WeaningList/QX_remindPop').getByText('确定').click()
  // The form has to show the stored record before the weight is typed, or its late arrival could
  // overwrite the new value.
  await expect(weaning.form.getByLabel('母猪耳标')).toHaveValue('WEAN-1')
  await weaning.form.getByLabel('断奶窝总重').fill('56')
  await save.click()
  await phone.press('知道了')
  // 56 divided by 7 is 8.00, and the number of heads stays as it was.
  await expect(weaning.record('WEAN-1-1')).toContainText('仔:7均重:8.00')
})

test('a sow who is found empty is no longer pregnant', async ({ phone, system }) => {
  await system.addSow('EMPTY-1', 3, 40)
  await phone.signIn('13800000001')
  const pregnant = phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '妊娠期' })
  // Waits for a number to be shown, because `textContent` below reads once and doesn't try again.
  await expect(pregnant).toContainText(/\d+头/)
  // Drops everything but the digits, so '妊娠期12头' becomes 12. EMPTY-1 was added before signing in
  // and is part of this count, hence the `before - 1` at the end.
  const before = parseInt((await pregnant.textContent())!.replace(/\D/g, ''))
  await phone.tab('管理')
  const check = await openRecords(phone, '孕检记录', 'pig_MatingCheck', 'QX_MatingCheckAdd/content')
  await check.form.getByText('鉴定空怀').click()
  await phone.pickSow('QX_MatingCheckAdd/content', 'EMPTY-1')
  await phone.pickHouse('QX_MatingCheckAdd', '待配1舍')
  await check.form.getByRole('button', { name: '保存' }).click()
  await phone.press('稍后')
  await expect(check.record('EMPTY-1')).toContainText('孕检结果:鉴定空怀')
  await phone.leave('pig_MatingCheck')
  await phone.tab('首页')
  await expect(pregnant).toContainText(`${before - 1}头`)
})

test('a litter loses two piglets, is weaned from its list by mistake, and is with its sow again', async ({
  phone,
  system,
}) => {
  await system.addSow('NEST-1', 4, 1, 12)
  await phone.signIn('13800000001')
  const piglets = phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '哺乳仔猪' })
  await piglets.click()
  const litters = phone.on('QX_infantList/content')
  // Looks in whichever tab is showing, so the same locator tells both that the litter has left one
  // tab and that it stands in the other.
  const litter = litters.locator('article').filter({ hasText: 'NEST-1' })
  // The list's actions work on ticked litters, so the box is ticked anew for each action.
  const start = async (action: string) => {
    await litter.getByRole('checkbox').click()
    await litters.getByRole('button', { name: action }).click()
  }
  await start('离场')
  const leaving = phone.on('QX_pig_LeaveAdd/content')
  await leaving.getByRole('tab', { name: '死亡' }).click()
  await leaving.getByLabel('数量').fill('2')
  await leaving.getByText('原因').click()
  await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText('压死').click()
  await leaving.getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  // 12 less the 2 that died; the same 10 are then weaned.
  await expect(litter).toContainText('当前头数:10头')

  await start('断奶')
  const weaning = phone.on('QX_pig_WeaningAdd/content')
  await weaning.getByLabel('断奶头数').fill('10')
  await weaning.getByLabel('断奶窝总重').fill('70')
  await phone.pickHouse('QX_pig_WeaningAdd', '待配1舍')
  await weaning.getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  await expect(litter).toHaveCount(0)
  await litters.getByRole('tab', { name: '转保育' }).click()
  await expect(litter).toContainText('当前头数:10头')
  await phone.leave('QX_infantList')

  // Dated one day back, before today's weaning, which this cancels: the 10 piglets return to the
  // sow. It starts from the home tab, so the litter list had to be left first.
  await setStage(phone, 'NEST-1', '哺乳', 1)
  await expect(phone.page.getByText(/NEST-1 已取消.*断奶10头/)).toBeVisible()
  await phone.press('知道了')
  await leaveHerd(phone)
  await piglets.click()
  await expect(litter).toContainText('当前头数:10头')
  await litters.getByRole('tab', { name: '转保育' }).click()
  await expect(litter).toHaveCount(0)
})

test('a weaned sow nurses the piglets of another one, and is weaned again', async ({ phone, system }) => {
  await system.addSow('NURSE-1', 4, 24, 10)
  await system.addSow('NURSE-2', 4, 9, 11)
  await phone.signIn('13800000001')
  // Used for both weanings. `heads` is what the form must offer before it is filled in, so a
  // litter with a wrong count fails here and not at the end.
  const wean = async (heads: string) => {
    await phone.tab('管理')
    const weaning = await openRecords(phone, '断奶记录', 'QX_pig_WeaningList', 'QX_pig_WeaningAdd/content')
    await phone.pickSow('QX_pig_WeaningAdd/content', 'NURSE-1')
    await phone.pickHouse('QX_pig_WeaningAdd', '产房1舍')
    await expect(weaning.form.getByLabel('断奶头数')).toHaveAttribute(
      'placeholder',
      `当前窝存活数量${heads}头`,
    )
    await weaning.form.getByLabel('断奶头数').fill(heads)
    await weaning.form.getByLabel('断奶窝总重').fill('70')
    await weaning.form.getByRole('button', { name: '保存' }).click()
    await phone.press('稍后')
    // The second time two records match, and the newest has to stand on top.
    await expect(weaning.record('NURSE-1').first()).toContainText(`仔:${heads}`)
    return weaning.record('NURSE-1')
  }
  await wean('10')
  await phone.leave('QX_pig_WeaningList')

  await phone.tab('首页')
  // Dated today, this keeps the weaning: the 10 stay weaned, and the sow nurses again with no
  // piglets until some are fostered to her.
  await setStage(phone, 'NURSE-1', '哺乳', 0)
  await expect(phone.page.getByText(/断奶10头仍保留.*请用寄养添加/)).toBeVisible()
  await phone.press('知道了')
  await leaveHerd(phone)

  await phone.tab('管理')
  const fostering = await openRecords(phone, '寄养记录', 'QX_pig_Boardlist', 'QX_pig_BoarAdd/content')
  await phone.on('QX_pig_BoardWait').getByRole('tab', { name: '哺乳母猪' }).click()
  const nursing = phone.on('QX_pig_BoardWait/content')
  await nursing.getByPlaceholder('请输入猪耳标号').fill('NURSE-2')
  await nursing.getByPlaceholder('请输入猪耳标号').press('Enter')
  await nursing.locator('article').filter({ hasText: 'NURSE-2' }).getByText('选中').click()
  await phone.pickSow('QX_pig_BoarAdd/content', 'NURSE-1', '目标母猪')
  await fostering.form.getByLabel('寄养数量').fill('9')
  await fostering.form.getByText('寄养原因').click()
  await phone.on('QX_pig_BoarAdd/QX_generalPop').getByText('产仔过多').click()
  await fostering.form.getByRole('button', { name: '保存' }).click()
  await expect(fostering.record('NURSE-1')).toContainText('寄养数量:9头')
  await phone.leave('QX_pig_Boardlist')

  // The new litter holds just the 9 fostered piglets, not 19, and its weaning stands beside the
  // first one instead of replacing it.
  await expect(await wean('9')).toHaveCount(2)
})
