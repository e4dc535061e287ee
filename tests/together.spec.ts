/*
 * Lets the farm change under a phone that has a form open, and checks that the app neither
 * overwrites nor counts twice what happened meanwhile. In the usual course the phone opens a form
 * and reads its figures, `send` writes to the back-end directly as a second person, and the phone
 * then saves what it knew. The app answers with a refusal that names the present figure, or it
 * keeps both changes. Other tests hold up or lose the phone's own request instead. The order of
 * the steps is what is tested, so a write by `send` must stay between the opening and the save.
 */
import type { Route } from '@playwright/test'
import { expect, test, type Phone, type System } from './system'

/** Somebody else of the same farm, who is faster. */
async function colleague(system: System) {
  const { token } = await system.login('13800000002')
  // A refused write fails the test right here, so the checks on the phone never run on a farm that
  // was not changed as planned.
  const send = async (action: string, body: object) => {
    const answer = await system.request(`/api/${action}.json`, token, body)
    expect(answer).toMatchObject({ result: 1 })
    return answer.data
  }
  // Takes the one row that it asks for. A tag that isn't found ends in a TypeError at `pigId`, not
  // in an undefined id.
  const idOf = async (EarTag1: string): Promise<number> =>
    (await send('pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 1, EarTag1 }))[0].pigId
  return { send, idOf }
}
/**
 * The Swedish form of a date is year-month-day with leading zeros. It is the local day;
 * `toISOString` would give that of UTC, which differs for some hours around midnight.
 */
const today = () => new Date().toLocaleDateString('sv')

test('a litter is weaned with the piglets that it has by now', async ({ phone, system }) => {
  // Tag, stage, days in that stage and piglets: TG1 starts with 12 piglets and TG2 with 9.
  await system.addSow('TG1', 4, 22, 12)
  await system.addSow('TG2', 4, 22, 9)
  const { send, idOf } = await colleague(system)
  const [pigId, fromPigId] = [await idOf('TG1'), await idOf('TG2')]
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_WeaningAdd')
  const form = phone.on('QX_pig_WeaningAdd/content')
  const count = form.getByLabel('断奶头数')
  await phone.pickSow('QX_pig_WeaningAdd/content', 'TG1')
  await phone.pickHouse('QX_pig_WeaningAdd', '妊娠1舍')
  await form.getByLabel('断奶窝总重').fill('80')

  // 12 piglets and 1 fostered make 13. The form read its sow before this, so the new number can
  // only come from another look at the back-end, which the tap on the field brings about.
  await send('ep/addBoardRec', { fromPigId, toPigId: pigId, boardQty: 1, reason: '', boardDate: today() })
  await count.click()
  await expect(count).toHaveAttribute('placeholder', /13头/)
  await count.fill('13')
  // 13 less 2 dead is 11, but nobody taps the field this time. The old 13 goes out with the save,
  // and it is the save that has to be refused.
  await send('ep/addDeathPig', { pigtype: 2, pigId, count: 2, reasonId: 11, ttDate: today() })
  await form.getByRole('button', { name: '保存' }).click()
  await expect(phone.toast('TG1 该窝现有11头，请重新填写断奶头数')).toBeVisible()
  await count.click()
  // The refused number is gone from the field, as a placeholder shows only while the field is
  // empty.
  await expect(count).toHaveValue('')
  await expect(count).toHaveAttribute('placeholder', /11头/)
  await count.fill('11')
  await form.getByRole('button', { name: '保存' }).click()
  await phone.press('稍后')
})

/** A house with so many pens. `fill` buys pigs of that age for one of them. */
async function penHouse(system: System, locType: 4 | 5, roomId: string, colsQty: number) {
  const { send, idOf } = await colleague(system)
  await send('pigrecord/addLocColumns', { locType, roomId, colsQty })
  const { locData } = await send('pigrecord/listLocColumns', { pageIndex: 1, pageSize: 100, locType })
  // The last house of the list is taken for the one just added, so the list must fit into its page
  // of 100 and nobody else may add a house of this type in between.
  const { colData } = await send('pigrecord/listColumns', { locId: locData.at(-1).locId })
  // Pens count from 1, the list from 0. The list is read once, while the new house is empty, so a
  // pen keeps its number here after pigs have come into it.
  const penOf = (pen: number) => colData.noBatchList[pen - 1].colId
  // Filling a pen a second time adds to it: 12 and then 10 give 22.
  const fill = (pen: number, qty: number, avgAge: number) =>
    send('ep/addBatchByType', { type: 1, columnId: penOf(pen), qty, avgAge, avgWeight: 20, date: today() })
  return { send, idOf, penOf, fill }
}
/**
 * Ends on the page of the house. The pages of a pen and of the chooser are not open yet; their
 * handles are made here and used once a tap has opened them.
 */
async function openHouse(phone: Phone, name: string) {
  await phone.signIn('13800000001')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('舍栏管理').click()
  await phone.on('QX_houseList/QX_houseList_content').getByText(name).click()
  return {
    house: phone.on('QX_houseManage/QX_houseManage_content'),
    pen: phone.on('QX_houseCol_colmanage/QX_houseCol_colmanage_content'),
    chooser: phone.on('QX_houseCol_columnlist/QX_houseCol_columnlist_content'),
  }
}

test('a pen is not cleared of pigs that came while its form was open', async ({ phone, system }) => {
  const { fill } = await penHouse(system, 4, '保育同舍', 1)
  await fill(1, 12, 60)
  const { house, pen } = await openHouse(phone, '保育同舍')
  // Playwright clicks only if exactly one element matches, which holds here because the house has
  // a single pen.
  await house.locator('.pen').click()
  const form = phone.on('QX_houseCol_finishBatch/QX_houseCol_finishBatch_content')
  await pen.getByRole('tab', { name: '转出' }).click()
  await pen.getByText('调整保育猪至育肥阶段').click()
  await phone.press('确定')
  await form.getByRole('button', { name: '清空栏' }).click()
  // The form was opened with 12 pigs in the pen. These 10 make it 22, and clearing the pen now
  // would take away pigs that the form never showed.
  await fill(1, 10, 60)
  await phone.lookAgain()
  // Time for whatever the page does when it is looked at again, so that the confirmation comes
  // after it and doesn't race with it.
  await phone.page.waitForTimeout(500)
  await form.getByRole('button', { name: '确认' }).click()
  await phone.press('确定')
  await expect(phone.toast('保育同舍1栏 该栏现有22头猪，请返回重新打开后再清空')).toBeVisible()
  await phone.leave('QX_houseCol_finishBatch')
  // The refusal has changed nothing: all 22 are still there, and the page below the form shows the
  // new number, not its old 12.
  await expect(pen.locator('.heads')).toContainText('22头')
})

// Goes through the five pens in order, so the later steps depend on the earlier ones: pen 1 gives
// pigs away, 2 is taken by the colleague, 3 receives the move, 4 is taken by the colleague again
// and 5 receives the litter.
test('pigs are not moved to others that came into their new pen meanwhile', async ({ phone, system }) => {
  const { send, idOf, fill } = await penHouse(system, 4, '保育邻舍', 5)
  await fill(1, 12, 60)
  await system.addSow('TG8', 4, 25, 10)
  // Ten weaned with none dead or sold: the whole litter of TG8 is left to be put into a pen
  // further down.
  const weaned = { weaningDate: today(), count: 10, totalWeight: 70, deathQty: 0, saleQty: 0 }
  await send('ep/addWeaningRec', { pigId: await idOf('TG8'), ...weaned })
  const { house, pen, chooser } = await openHouse(phone, '保育邻舍')

  // Needs a single match again: at this moment just one of the five pens holds pigs.
  await house.locator('.pen').click()
  await pen.getByRole('tab', { name: '转出' }).click()
  await pen.getByText('调栏').click()
  const move = phone.on('QX_houseCol_editColumns/QX_houseCol_editColumns_content')
  await move.getByLabel('调栏数量').fill('4')
  await move.getByText('大小分群').click()
  await move.getByText('调整舍栏').click()
  // The first empty pen is pen 2, as pen 1 holds the 12.
  await chooser.getByRole('radio', { name: '空栏' }).first().click()
  // Comes after the choice and before the confirmation, so the phone still takes pen 2 for an
  // empty one.
  await fill(2, 9, 40)
  await move.getByRole('button', { name: '确认' }).click()
  await expect(phone.toast('保育邻舍1栏 目标栏 保育邻舍2栏现有9头猪，请重新选择')).toBeVisible()
  await move.getByText('调整舍栏').click()
  // The same tap now finds pen 3, because pen 2 is no longer offered as empty.
  await chooser.getByRole('radio', { name: '空栏' }).first().click()
  await move.getByRole('button', { name: '确认' }).click()
  // 12 less the 4 that moved. Had the refused try been booked as well, it would be 4.
  await expect(pen.locator('.heads')).toContainText('8头')
  await phone.leave('QX_houseCol_colmanage')

  // Pens 1, 2 and 3 hold 8, 9 and 4 pigs by now, which leaves pens 4 and 5.
  await house.getByRole('tab', { name: '剩余2栏' }).click()
  await house.getByText('添加保育猪').first().click()
  await pen.getByText('已断奶仔猪放进该栏').click()
  const litters = phone.on('QX_houseCol_forDispatchInfants/QX_houseCol_forDispatchInfants_content')
  await litters.getByRole('checkbox', { name: 'TG8' }).click()
  await litters.getByRole('button', { name: '确定' }).click()
  const into = phone.on('QX_houseCol_createBatch/QX_houseCol_createBatch_content')
  // The first free pen, number 4, is the one whose form is open. It has to be filled after the
  // form has opened, or the phone would not offer it at all.
  await fill(4, 7, 40)
  await into.getByRole('button', { name: '确定' }).click()
  await expect(phone.toast('保育邻舍4栏现有7头猪，请重新选择')).toBeVisible()
  await into.getByText('舍栏选择').click()
  await chooser.getByText('保育邻舍').click()
  // Pen 4 shows 7 heads now, so the last one with 0 is pen 5.
  await chooser.getByRole('radio', { name: '0头' }).last().click()
  await expect(into.getByLabel('舍栏选择')).toHaveValue('保育邻舍5')
  await into.getByRole('button', { name: '确定' }).click()
  await phone.leave('QX_houseCol_colmanage')
  // With the 7 in pen 4 and the litter in pen 5 no pen of the house is empty, so the litter did
  // arrive.
  await expect(house.getByRole('tab', { name: '已使用5栏' })).toBeVisible()
})

test('litters that a colleague has put into a pen are left out, and the others go on', async ({
  phone,
  system,
}) => {
  const { send, idOf, penOf } = await penHouse(system, 4, '保育窝舍', 2)
  // The same weaning for each of the three sows, whose litters have 10 piglets each.
  const weaned = { weaningDate: today(), count: 10, totalWeight: 70, deathQty: 0, saleQty: 0 }
  const tags = ['TL1', 'TL2', 'TL3']
  for (const tag of tags) {
    await system.addSow(tag, 4, 25, 10)
    await send('ep/addWeaningRec', { pigId: await idOf(tag), ...weaned })
  }
  await phone.signIn('13800000001')
  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '转保育' }).click()
  const picker = phone.on('QX_houseCol_forDispatchInfants/QX_houseCol_forDispatchInfants_content')
  for (const tag of tags) await picker.getByRole('checkbox', { name: tag }).click()
  await picker.getByRole('button', { name: '确定' }).click()

  const form = phone.on('QX_houseCol_createBatch/QX_houseCol_createBatch_content')
  const chooser = phone.on('QX_houseCol_columnlist/QX_houseCol_columnlist_content')
  await form.getByText('舍栏选择').click()
  await chooser.getByText('保育窝舍').click()
  // The last pen is number 2. The colleague uses pen 1 below, so what gets refused is the litters
  // and not the pen.
  await chooser.getByRole('radio').last().click()
  // `send` puts `.json` behind the action, which doesn't work for an address with a query, so this
  // list is asked for with a token of its own.
  const { token } = await system.login('13800000002')
  const all = '/api/ep/getSubfieldList.json?pageIndex=1&pageSize=100&todoDate=&locationId='
  const { result } = (await system.request(all, token)).data
  // A litter is named by its `infantId`, which the list gives, and not by the id of the sow. A tag
  // that is not in the list throws here.
  const some = (earTag: string, trfQty: number) => ({
    infantId: result.find((litter: { earTag: string }) => litter.earTag === earTag).infantId,
    trfQty,
  })
  // One litter goes as a whole and one in part, so that both kinds of change are met: TL1 has 0
  // left, TL2 has 10 - 4 = 6 and TL3 keeps its 10.
  const infants = [some('TL1', 10), some('TL2', 4)]
  await send('ep/addBatchByInfant', { columnId: penOf(1), infants, date: today() })
  await form.getByRole('button', { name: '确定' }).click()
  await expect(phone.page.getByText('TL1、TL2的仔猪已有变动')).toBeVisible()
  await phone.press('知道了')
  // An array wants exactly these elements in this order: 6 of TL2 and 10 of TL3, with no line left
  // for TL1.
  await expect(form.getByText(/^分栏头数/)).toHaveText(['分栏头数:6头', '分栏头数:10头'])

  await phone.leave('QX_houseCol_createBatch')
  // The list below the form has followed: TL2 and TL3 are still ticked, and TL1 is not merely
  // unticked but gone.
  await expect(picker.getByRole('checkbox', { checked: true })).toHaveCount(2)
  await expect(picker.getByRole('checkbox', { name: 'TL1' })).toHaveCount(0)
})

test('what the phone has sent late is due no more, and what else was ticked stays so', async ({
  phone,
  system,
}) => {
  // The notice passes by, so it is waited for as soon as it can be due. `..:..` in the patterns
  // stands for a time of day, which no test can know beforehand.
  const isTold = (text: RegExp) => expect(phone.page.locator('.passing')).toContainText(text)
  const { fill } = await penHouse(system, 4, '保育迟舍', 2)
  // Two pens are due, so that one can be dealt with while the other stays ticked.
  for (const pen of [1, 2]) await fill(pen, 12, 70)
  await system.addSow('LATE1', 3, 114)

  await phone.signIn('13800000001')
  await phone.openWindow('QX_MsgList')
  await phone.on('QX_MsgList/content').getByRole('button', { name: '转育肥' }).first().click()
  const pens = phone.on('QX_TaskDetail/content')
  for (const pen of ['保迟-1', '保迟-2'])
    await pens.locator('article', { hasText: pen }).getByRole('checkbox').click()
  const begin = phone.on('QX_TaskDetail').getByRole('button', { name: '正常处理' })
  await begin.click()
  const end = phone.on('QX_houseCol_finishBatch/QX_houseCol_finishBatch_content')
  await end.getByLabel('转育肥均重').fill('26')
  // Set right before the confirmation, so that the lost request is the one of this pen.
  await phone.loseRequest('eventProcess')
  await end.getByRole('button', { name: '确认' }).click()
  await expect(phone.toast(/亲,有点卡呢/)).toBeVisible()
  await phone.leave('QX_houseCol_finishBatch')
  await isTold(/保育迟舍1栏 ..:.. 已保存/)
  // The pen goes from the open list once its entry has arrived late. If it stayed, it could be
  // dealt with twice.
  await expect(pens.locator('article', { hasText: '保迟-1' })).toHaveCount(0)
  await expect(pens.getByRole('checkbox', { checked: true })).toHaveCount(1)
  await begin.click()
  // Shows that the tick that is left belongs to the second pen: the form goes on with it and not
  // with the first one again.
  await expect(end.locator('body')).toContainText('保迟-2')
  await phone.leave('QX_houseCol_finishBatch')
  await phone.leave('QX_TaskDetail')
  await phone.leave('QX_MsgList')

  await phone.on('QX_index_main/QX_index_content').getByText('妊娠期').click()
  const pregnant = phone.on('QX_gestation/content')
  await pregnant.getByRole('tab', { name: '妊娠后期' }).click()
  const sow = pregnant.locator('article', { hasText: 'LATE1' })
  await sow.getByRole('checkbox').click()
  await pregnant.getByRole('button', { name: '产仔' }).click()
  await phone.pickHouse('QX_pig_BornAdd', '产房1舍')
  await phone.on('QX_pig_BornAdd/content').getByLabel('健仔').fill('2')
  await phone.on('QX_pig_BornAdd/content').getByRole('button', { name: '下一步' }).click()
  await phone.on('QX_pigBornAddDetail/avgWeigtPop').getByRole('button', { name: '保存' }).click()
  // Not set earlier, because the step before has a save button of its own and only this last one
  // is meant to fail.
  await phone.loseRequest('addPigBorn')
  await phone.on('QX_pigBornAddDetail/content').getByRole('button', { name: '保存' }).click()
  await expect(phone.toast(/亲,有点卡呢/)).toBeVisible()
  // Its first step is left with it.
  await phone.leave('QX_pigBornAddDetail')
  await isTold(/添加产仔记录 LATE1 ..:.. 已保存/)
  // She is no longer pregnant once the birth has arrived, so the list has to drop her without
  // being opened anew.
  await expect(sow).toHaveCount(0)
  await pregnant.getByRole('button', { name: '产仔' }).click()
  // Her tick must go with her. If it were kept out of sight, this button would open the form for
  // her a second time.
  await expect(phone.toast('请选择母猪后再添加操作!')).toBeVisible()
})

test('a death that waits for a network takes no piglet that a colleague has counted as dead at the weaning', async ({
  phone,
  system,
}) => {
  // 13 piglets: one death on the phone and one at the weaning are the same piglet, so 12 must be
  // left and not 11.
  await system.addSow('DEAD1', 4, 22, 13)
  const { send, idOf } = await colleague(system)
  const pigId = await idOf('DEAD1')
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_LeaveAdd')
  const form = phone.on('QX_pig_LeaveAdd/content')
  await form.getByRole('tab', { name: '死亡' }).click()
  await form.getByText('类型选择').click()
  await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText('哺乳猪仔', { exact: true }).click()
  await phone.pickSow('QX_pig_LeaveAdd/content', 'DEAD1', '母猪耳标号')
  await form.getByLabel('数量').fill('1')
  await form.getByText('原因').click()
  await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText('压死').click()
  // Kept under a name because `unroute` takes away only the very function that was given to
  // `route`.
  const cut = (route: Route) => route.abort()
  // Cuts this one action in the phone's browser. The rest of the app goes on, and so does the
  // colleague, whose requests don't pass through that page.
  await phone.page.route('**/addDeathPig*', cut)
  await form.getByRole('button', { name: '保存' }).click()
  await expect(phone.toast(/亲,有点卡呢/)).toBeVisible()
  await phone.leave('QX_pig_LeaveAdd')
  await expect(phone.page.locator('.passing')).toContainText('有网络后自动提交')

  // 12 weaned and 1 dead account for all 13.
  const weaned = { count: 12, totalWeight: 80, deathQty: 1, deathReasonId: 11, saleQty: 0 }
  await send('ep/addWeaningRec', { pigId, weaningDate: today(), ...weaned })
  // The way is opened only after the weaning is booked. The other way round the waiting death
  // could get there first and would be in its right.
  await phone.page.unroute('**/addDeathPig*', cut)
  // The `s` flag lets the dot pass over line breaks between the heads and the reason.
  await expect(phone.page.locator('.dialog')).toContainText(/DEAD1 1头.*没有保存：后来已断奶/s)
  const { result } = await send('ep/getPigBornDetail_v2', {
    pageIndex: 1,
    pageSize: 9,
    pigId,
    infanMilstoneId: '',
  })
  expect(result[0]).toMatchObject({ currentNumber: 12 })
})

test('pigs that come into a pen while its sale is written are not sold with the others', async ({
  phone,
  system,
}) => {
  const { fill } = await penHouse(system, 5, '育肥邻舍', 1)
  await fill(1, 34, 170)
  await phone.signIn('13800000001')
  await phone.openWindow('QX_MsgList')
  // Within this test `today` is this button and hides the date function. `fill` is not touched by
  // that, as it uses the function from its own place in the file.
  const today = phone.on('QX_MsgList/content').getByRole('button', { name: '待出栏' }).first()
  await today.click()
  const list = phone.on('QX_pigForSuch/content')
  const card = list.locator('article', { hasText: '育邻-1' })
  await card.getByRole('checkbox').click()
  await list.getByRole('button', { name: '确定' }).click()
  const sale = phone.on('QX_pigForSuchConfirm')
  // The form must have read its 34 before more pigs come, or there would be nothing to tell apart.
  await expect(sale.getByLabel('数量')).toHaveValue('34')

  // The pen holds 44 from here on, while the sale is still about 34.
  await fill(1, 10, 160)
  await phone.lookAgain()
  await phone.page.waitForTimeout(500)
  await sale.getByLabel('均重').fill('110')
  await sale.getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  await today.click()
  // 44 - 34 = 10 are left to sell. `\D*` allows no other digit before the 10, so 110 would not
  // pass.
  await expect(card).toContainText(/可出售头数\D*10/)
})

test('a mating keeps what each of two people has corrected', async ({ phone, system }) => {
  await system.addSow('TG3', 6, 5)
  const { send, idOf } = await colleague(system)
  const pigId = await idOf('TG3')
  // Both people start from this record: today and B7.
  const mating = { pigId, breedDate: today(), malepigid: 'B7' }
  await send('ep/addBreedRec', mating)

  await phone.signIn('13800000001')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('配种记录').click()
  const list = phone.on('QX_pig_BreedList/content')
  const record = list.locator('article').filter({ hasText: 'TG3' })
  await record.getByRole('button', { name: '修改' }).click()
  await phone.on('QX_pig_BreedList/QX_remindPop').getByText('确定').click()
  // The phone changes the date alone and still shows B7. `day` is kept as text that begins with
  // year and month, for the search in the list below.
  const day = await phone.turnBack('QX_pig_BreedAdd', '配种日期', 1)
  // The newest entry is expected first, which makes it the mating just sent.
  const [shown] = await send('ep/getBreedRecDetail', { pageIndex: 1, pageSize: 1, yearMonth: '' })
  // The colleague changes the boar alone and still says today. After both saves the date must be
  // the phone's and the boar B99, so neither whole record may replace the other.
  await send('ep/modifyBreedRec', { ...mating, recordId: shown.recordId, malepigid: 'B99', shown })
  await phone.on('QX_pig_BreedAdd/content').getByRole('button', { name: '保存' }).click()
  await phone.press('知道了')
  // Yesterday's month is closed, if it is another one.
  if (!today().startsWith(day.slice(0, 7)))
    await list.getByRole('button', { expanded: false }).first().click()
  // Today's matings of other roads come first, five to a page.
  const more = list.getByRole('button', { name: '更多' })
  // Each round opens at most one more page and then looks for the record. The inner limits of one
  // second keep a failed round short enough for several within the ten.
  await expect(async () => {
    if (!(await record.isVisible())) await more.first().click({ timeout: 1000 })
    await expect(record).toContainText(day, { timeout: 1000 })
  }).toPass({ timeout: 10_000 })
  await expect(record).toContainText('公猪耳标:B99')
})

test('who fosters piglets sees how many there are by now, and can send again what got lost', async ({
  phone,
  system,
}) => {
  for (const tag of ['TG4', 'TG5', 'TG6']) await system.addSow(tag, 4, 10, 10)
  const { send, idOf } = await colleague(system)
  const [fromPigId, toPigId] = [await idOf('TG4'), await idOf('TG6')]
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_BoarAdd')
  const form = phone.on('QX_pig_BoarAdd/content')
  const heads = form.getByLabel('寄养数量')
  const save = form.getByRole('button', { name: '保存' })
  await phone.pickSow('QX_pig_BoarAdd/content', 'TG4', '原母猪')
  await phone.pickSow('QX_pig_BoarAdd/content', 'TG5', '目标母猪')
  await form.getByText('寄养原因').click()
  await phone.on('QX_pig_BoarAdd/QX_generalPop').getByText('产仔过多').click()
  await heads.fill('7')
  // Holds the phone's request until the colleague's has been answered. This makes the order
  // certain: the form was right when it was sent and is wrong when it arrives.
  const whileAsked = async (route: Route) => {
    await send('ep/addBoardRec', { fromPigId, toPigId, boardQty: 4, reason: '', boardDate: today() })
    await route.continue()
  }
  // Only once, so that the tries further down go through without another fostering.
  await phone.page.route('**/addBoardRec*', whileAsked, { times: 1 })
  await save.click()
  // 10 less the colleague's 4 is 6, too few for the 7 that were asked for.
  await expect(phone.toast('TG4现有6头')).toBeVisible()
  await heads.fill('')
  await expect(heads).toHaveAttribute('placeholder', '当前仔猪数6头')

  await heads.fill('5')
  await phone.loseAnswer('addBoardRec')
  await save.click()
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  // The page has loaded again by then.
  await phone.page.waitForTimeout(1000)
  // The same 5 once more. If the first try was booked, one piglet is left and a new fostering of 5
  // would be refused, so the window can close only if the back-end knows the entry again.
  await save.click()
  await expect(phone.page.locator('iframe[data-page="QX_pig_BoarAdd"]')).toHaveCount(0)
})

/** From the home tab to 调整繁育阶段, by way of the lists that offer it. */
async function ofHerd(phone: Phone, tag: string) {
  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill(tag)
  await phone.page.keyboard.press('Enter')
  // Waits for the result of the search before all are ticked; otherwise that could take in sows of
  // an earlier list.
  await phone.on('QX_pig_search/content').getByRole('checkbox', { name: tag }).waitFor()
  await phone.on('QX_pig_search').getByText('全选').click()
  await phone.on('QX_pig_search').getByRole('button', { name: '更多' }).click()
  await phone.on('QX_pig_search/QX_ExtendFuncPop').getByText('调整繁育期').click()
}
/**
 * Takes the stage first and gives back a function of phone and tag, so that it fits into the table
 * beside the other ways.
 */
const ofStage = (mileStone: number) => async (phone: Phone, tag: string) => {
  // Runs in the browser, where `mileStone` is out of reach, so it is handed over as an argument.
  // It has to be stored before the window opens.
  await phone.page.evaluate(
    stage => localStorage.setItem('geStationname', `{"mileStone":${stage}}`),
    mileStone,
  )
  await phone.openWindow('QX_gestation')
  const list = phone.on('QX_gestation/content')
  await list.locator('article').filter({ hasText: tag }).getByRole('checkbox').click()
  await list.getByRole('button', { name: '更多操作' }).click()
  await phone.on('QX_gestation/QX_gestationPop').getByText('调整繁育阶段').click()
}
async function ofTodo(phone: Phone, tag: string) {
  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '待配种' }).click()
  const row = phone.on('QX_TaskDetail/content').locator('article').filter({ hasText: tag })
  await row.getByText('恢复状态').click()
}
/**
 * No living piglet, and still the birth is expected to turn the sow from 妊娠 to 哺乳.
 */
const stillborn = { bornDate: today(), normalNumber: 0, weakNumber: 0, deathNumber: 3, childrenWeight: '' }
/**
 * `sow` is what she starts with, `shown` the stage that the phone knows and picks again, `entry`
 * what the colleague books and `now` the stage that it leads to and that must remain.
 */
const cases = [
  { list: 'herd', open: ofHerd, sow: [6, 5], shown: '空怀', entry: 'addBreedRec', now: '妊娠' },
  { list: 'pregnant', open: ofStage(3), sow: [3, 114], shown: '妊娠', entry: 'addPigBorn', now: '哺乳' },
  {
    list: 'lactating',
    open: ofStage(4),
    sow: [4, 22, 13],
    shown: '哺乳',
    entry: 'addWeaningRec',
    now: '断奶',
  },
  { list: 'to-do', open: ofTodo, sow: [6, 12], shown: '空怀', entry: 'addBreedRec', now: '妊娠' },
] as const
for (const [place, { list, open, sow, shown, entry, now }] of cases.entries())
  test(`a stage that is put right from the ${list} list leaves what a colleague has entered`, async ({
    phone,
    system,
  }) => {
    // Short ones come first in a list. No other tag contains it.
    const tag = `J${place}`
    // `piglets` is undefined for the sows that have no litter.
    const [stage, days, piglets] = sow
    await system.addSow(tag, stage, days, piglets)
    const { send, idOf } = await colleague(system)
    const pigId = await idOf(tag)
    await phone.signIn('13800000001')
    await open(phone, tag)
    const form = phone.on('QX_Pigmileage')
    // The form has to know her old stage before the colleague writes, so the test waits until she
    // is listed.
    await expect(form.getByRole('listitem')).toHaveText(tag)

    const mated = { breedDate: today(), malepigid: 'B7' }
    const weaned = { weaningDate: today(), count: 13, totalWeight: 90 }
    // One body serves all three actions. The parts have no field in common, so none overwrites
    // another.
    await send(`ep/${entry}`, { pigId, ...mated, ...weaned, ...stillborn })
    await form.getByText('阶段选择').click()
    // Picks the stage that she had when the form opened. Saving it would undo the colleague's
    // entry.
    await phone.on('QX_Pigmileage/QX_generalPop').getByText(shown).click()
    await form.getByText('开始日期').click()
    await phone.on('QX_Pigmileage/QX_DatePicker').getByText('确定').click()
    await form.getByRole('button', { name: '保存' }).click()
    const refused = phone.on('QX_Pigmileage/QX_weedDefeatedPOP').getByRole('listitem')
    await expect(refused).toContainText([`该母猪现为${now}`])
    // Asks the back-end itself, since a refusal on the phone does not prove that nothing was
    // written.
    const [there] = await send('pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 1, EarTag1: tag })
    expect(there.milestoneName).toContain(now)
  })

test('a new stage that goes with a to-do leaves what a colleague has entered after it', async ({
  phone,
  system,
}) => {
  await system.addSow('TG7', 6, 12)
  const { send, idOf } = await colleague(system)
  const pigId = await idOf('TG7')
  await phone.signIn('13800000001')
  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '待配种' }).click()
  await phone.on('QX_TaskDetail/content').getByRole('checkbox', { name: 'TG7' }).click()
  await phone.on('QX_TaskDetail').getByRole('button', { name: '正常处理' }).click()
  const form = phone.on('QX_TaskConfirm/content')
  await form.getByText('是否调整生产阶段').click()
  await form.getByText('选择当前生产阶段').click()
  await phone.on('QX_TaskConfirm/QX_generalPop').getByText('后备').click()
  await form.getByText('出生日期').click()
  await phone.on('QX_TaskConfirm/QX_DatePicker').getByText('确定').click()

  // Her mating is booked by then.
  const check = { pigId, pregnancyTestDate: today(), testResult: 4 }
  // The test result is booked while the phone's change of stage is on its way, so the phone can't
  // have known of it when it was sent.
  const whileAsked = async (route: Route) => {
    await send('ep/addPregnancyTest', check)
    await route.continue()
  }
  // Once only, as the check must not be entered a second time.
  await phone.page.route('**/changePigMilestone*', whileAsked, { times: 1 })
  await form.getByRole('button', { name: '提交处理' }).click()
  await phone.press('确定')
  await expect(phone.toast(`TG7 该母猪现为鉴定空怀（${today()}起），请重新选择`)).toBeVisible()
  // Without a new stage he goes on.
  await form.getByText('是否调整生产阶段').click()
  // The stage was what stood in the way, so the to-do itself has to pass now.
  await form.getByRole('button', { name: '提交处理' }).click()
  await phone.press('知道了')
})
