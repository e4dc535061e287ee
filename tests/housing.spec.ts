/*
 * Moves pigs through houses and pens by tapping, and checks that pen, house, list and home tab
 * agree on the heads. Litters and filled houses are prepared through the server's interface before
 * the phone signs in; the starting figures are read from the home tab after that, and the final
 * ones are compared with them. Each test uses a house or litter with a name of its own. Lost and
 * delayed answers are part of two of the tests, which show that pigs are not moved twice and that
 * late changes still reach the screen.
 */
import { expect, test, type Phone, type System } from './system'

const houses = (phone: Phone) => phone.on('QX_houseList/QX_houseList_content')
const house = (phone: Phone) => phone.on('QX_houseManage/QX_houseManage_content')
const pen = (phone: Phone) => phone.on('QX_houseCol_colmanage/QX_houseCol_colmanage_content')
const chooser = (phone: Phone) => phone.on('QX_houseCol_columnlist/QX_houseCol_columnlist_content')
/**
 * The name must match exactly: in a house with ten pens, "1" would otherwise find pen 10 as well.
 */
const penCard = (phone: Phone, name: string) =>
  house(phone)
    .locator('.pen')
    .filter({ has: phone.page.getByText(name, { exact: true }) })

async function openHouses(phone: Phone) {
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('舍栏管理').click()
}
/** The home tab's figure of nursery (保育猪) or fattening pigs (育肥猪). */
async function homeFigure(phone: Phone, name: string) {
  const tile = phone.on('QX_index_main/QX_index_content').locator('.young button', { hasText: name })
  // The text below is read once, without waiting, so a digit has to be there first. With a
  // placeholder parseInt would give NaN; from "12头" it takes 12.
  await expect(tile).toContainText(/\d/)
  return parseInt(await tile.innerText())
}
async function expectAtHome(phone: Phone, figures: Record<string, number>) {
  await phone.tab('首页')
  for (const [name, heads] of Object.entries(figures))
    await expect.poll(() => homeFigure(phone, name)).toBe(heads)
}

async function weanedLitter(system: System, earTag1: string, piglets: number) {
  const { token } = await system.login('13800000001')
  const send = (action: string, body: object) => system.request(`/api/${action}.json`, token, body)
  const birth = { cycleId: 4, days: 25, pregnancyNum: 1, childQty: piglets, bornAvgWeight: 1.5 }
  await send('pigrecord/PigReg', { earTag1, pigVarieties: 1, ...birth })
  const herd = await send('pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 1000 })
  // The sow is looked up by her ear tag to get the id that the weaning record needs.
  const { pigId } = herd.data.find((sow: { earTag1: string }) => sow.earTag1 === earTag1)
  // The Swedish locale writes dates as year-month-day, and in local time. toISOString would use
  // UTC and could name the day before or after.
  const weaningDate = new Date().toLocaleDateString('sv')
  // Seven kilos a piglet: ten of them weigh 70, which is the mean weight of 7.00 that the form
  // shows later.
  const weaning = { pigId, weaningDate, count: piglets, totalWeight: piglets * 7, deathQty: 0, saleQty: 0 }
  // Stops here if the record was refused, rather than later at a litter that cannot be found on
  // screen.
  expect(await send('ep/addWeaningRec', weaning)).toMatchObject({ result: 1 })
}
/** A house with ten pens, and pigs in the first. */
async function nurseryHouse(system: System, name: string, pigs: number) {
  const { token } = await system.login('13800000001')
  const send = (action: string, body: object) => system.request(`/api/${action}.json`, token, body)
  // The name is one character that goes between type and 舍, so 西 gives the house 保育西舍 that the
  // tests tap on.
  await send('pigrecord/addLocColumns', { locType: 4, roomId: `保育${name}舍`, colsQty: 10 })
  const all = await send('pigrecord/listLocColumns', { pageIndex: 1, pageSize: 100, locType: [4] })
  // Takes the last house in the list for the one just added. This relies on new houses coming last
  // and on all of them fitting on a page of 100.
  const { locId } = all.data.locData.at(-1)
  const { data } = await send('pigrecord/listColumns', { locId })
  // Takes the first pen without pigs, which the tests then open as pen 1.
  const columnId = data.colData.noBatchList[0].colId
  const date = new Date().toLocaleDateString('sv')
  const bought = { type: 1, columnId, qty: pigs, avgAge: 60, avgWeight: 20, date }
  expect(await send('ep/addBatchByType', bought)).toMatchObject({ result: 1 })
}

async function addHouse(phone: Phone, type: string, name: string) {
  // Works from the list of houses and from the pen chooser alike, as both open the same window.
  // Only the short name is typed; the type adds the rest, so 保育 and 东 become 保育东舍.
  const form = phone.on('QX_houseAdd/QX_houseAdd_content')
  await form.getByText('猪舍类型').click()
  await phone.on('QX_houseAdd/QX_generalPop').getByText(type).click()
  await form.getByLabel('猪舍名称').fill(name)
  await form.getByRole('button', { name: '保存' }).click()
}

test('a weaned litter gets a pen in a new house and is spread over three; every figure follows', async ({
  phone,
  system,
}) => {
  await weanedLitter(system, 'HP1', 10)
  await phone.signIn('13800000001')
  // Read after the weaning, and still ten lower than at the end: the piglets count as nursery pigs
  // only once they have a pen.
  const before = await homeFigure(phone, '保育猪')
  await openHouses(phone)
  await houses(phone).getByRole('button', { name: '添加舍栏' }).click()
  await addHouse(phone, '保育', '东')
  await houses(phone).getByText('保育东舍').click()
  await penCard(phone, '1').getByText('添加保育猪').click()

  await pen(phone).getByText('已断奶仔猪放进该栏').click()
  const litters = phone.on('QX_houseCol_forDispatchInfants/QX_houseCol_forDispatchInfants_content')
  await litters.getByRole('checkbox', { name: 'HP1' }).click()
  await litters.getByRole('button', { name: '确定' }).click()
  const into = phone.on('QX_houseCol_createBatch/QX_houseCol_createBatch_content')
  // The pen from which the litter was called is already filled in.
  await expect(into.getByLabel('舍栏选择')).toHaveValue('保育东舍1')
  await expect(into.getByLabel('均重')).toHaveValue('7.00')
  await into.getByRole('button', { name: '确定' }).click()
  await expect(pen(phone).locator('.heads')).toContainText('10头')

  const move = phone.on('QX_houseCol_editColumns/QX_houseCol_editColumns_content')
  // Heads to move and heads that remain: 10 less 4 is 6, and 6 less 3 is 3.
  for (const [heads, left] of [
    ['4', '6头'],
    ['3', '3头'],
  ]) {
    await pen(phone).getByRole('tab', { name: '转出' }).click()
    await pen(phone).getByText('调栏').click()
    await move.getByLabel('调栏数量').fill(heads)
    await move.getByText('调整舍栏').click()
    // The first empty pen is a different one in each round, pen 2 and then pen 3, as the earlier
    // move has filled the one before.
    await chooser(phone).getByRole('radio', { name: '空栏' }).first().click()
    await move.getByText('大小分群').click()
    // The move is confirmed twice because the first answer is lost, yet it may count only once. If
    // the 4 were moved again, 2 heads would be left instead of 6.
    await phone.loseAnswer('editColumns')
    await move.getByRole('button', { name: '确认' }).click()
    await expect(phone.toast(/亲,有点卡呢|调栏失败/)).toBeVisible()
    await move.getByRole('button', { name: '确认' }).click()
    await expect(pen(phone).locator('.heads')).toContainText(left)
  }

  await phone.leave('QX_houseCol_colmanage')
  await expect(house(phone).locator('.figures')).toContainText(/当前头数\s*10\s*已用栏数\s*3/)
  for (const [name, heads] of [
    ['1', '3头'],
    ['2', '4头'],
    ['3', '3头'],
  ])
    await expect(penCard(phone, name)).toContainText(heads)
  await phone.leave('QX_houseManage')
  await expect(houses(phone).getByRole('button', { name: '保育东舍' })).toContainText('总数:10头')
  await phone.leave('QX_houseList')
  await expectAtHome(phone, { 保育猪: before + 10 })
})

test('nursery pigs go on to a new fattening house, and are sold until their pen is empty', async ({
  phone,
  system,
}) => {
  await nurseryHouse(system, '西', 12)
  await phone.signIn('13800000001')
  // The twelve pigs are already in their pen at this point, so both figures include them where
  // they belong.
  const before = { 保育猪: await homeFigure(phone, '保育猪'), 育肥猪: await homeFigure(phone, '育肥猪') }
  await openHouses(phone)
  await houses(phone).getByText('保育西舍').click()
  await penCard(phone, '1').click()
  await pen(phone).getByRole('tab', { name: '转出' }).click()
  await pen(phone).getByText('调整保育猪至育肥阶段').click()
  await phone.press('确定')

  const end = phone.on('QX_houseCol_finishBatch/QX_houseCol_finishBatch_content')
  await end.getByLabel('转育肥均重').fill('26.5')
  await end.getByText('转入育肥舍').click()
  await end.getByText('选择舍栏').click()
  // The house is added from within the chooser, in the middle of another form. The weight typed
  // before this detour must still be there afterwards.
  await chooser(phone).getByRole('button', { name: '添加栋舍' }).click()
  await addHouse(phone, '育肥', '西')
  await chooser(phone).getByText('育肥西舍').click()
  await chooser(phone).getByRole('radio').first().click()
  await expect(end.getByLabel('选择舍栏')).toHaveValue('育肥西舍1')
  await expect(end.getByLabel('转育肥均重')).toHaveValue('26.5')
  await end.getByRole('button', { name: '确认' }).click()
  // The whole pen has moved on, so the old house is shown again with no pen in use.
  await expect(house(phone).getByRole('tab', { name: '已使用0栏' })).toBeVisible()
  await phone.leave('QX_houseManage')

  await houses(phone).getByText('育肥西舍').click()
  await penCard(phone, '1').click()
  await expect(pen(phone).locator('.card').first()).toContainText(/12头.*26.5公斤/)
  await pen(phone).getByRole('tab', { name: '转出' }).click()
  await pen(phone).getByText('记录出售猪只').click()
  const sale = phone.on('QX_pig_LeaveAdd/content')
  await sale.getByLabel('数量').fill('5')
  await sale.getByRole('button', { name: '保存' }).click()
  await phone.press('是')
  // Five of twelve are sold, so 7 remain. Typing 70 must not go beyond that, and the field falls
  // back to 7.
  await sale.getByLabel('数量').fill('70')
  await expect(sale.getByLabel('数量')).toHaveValue('7')
  await sale.getByRole('button', { name: '保存' }).click()
  // The notice appears because this second sale empties the pen, 5 and 7 making up the twelve.
  const notice = phone.on('QX_pig_LeaveAdd/QX_houseCol_clearBat')
  await expect(notice.getByText('内猪只数量已为零')).toContainText('育西-1')
  await notice.getByRole('button', { name: '确定' }).click()

  // Closing the notice leads back to the house, where all ten pens are free again.
  await expect(house(phone).getByRole('tab', { name: '剩余10栏' })).toHaveAttribute('aria-selected', 'true')
  await phone.leave('QX_houseManage')
  await phone.leave('QX_houseList')
  await phone.on('QX_index_main/QX_manage_content').getByText('离场记录').click()
  const sold = phone.on('QX_pig_LeaveList/content').locator('article')
  await expect(sold.filter({ hasText: '类型:育肥猪' }).filter({ hasText: '7头' }).first()).toBeVisible()
  await phone.leave('QX_pig_LeaveList')
  // Nursery pigs are down by the twelve that moved on. Fattening pigs are where they began, as the
  // same twelve came in and were sold.
  await expectAtHome(phone, { 保育猪: before['保育猪'] - 12, 育肥猪: before['育肥猪'] })
})

test('who counts a pen, and gives up waiting for the answer, sees the new count once it is there', async ({
  phone,
  system,
}) => {
  await nurseryHouse(system, '南', 12)
  await phone.signIn('13800000001')
  await openHouses(phone)
  await houses(phone).getByText('保育南舍').click()
  await penCard(phone, '1').click()
  await pen(phone).getByText('修改栏中保育猪或育肥猪信息').click()
  const form = phone.on('QX_houseCol_colmanage/QX_houseCol_addPigInBatch')
  await form.getByLabel('当前数量').fill('11')
  // Promise runs its function at once, so arrive already is the real release when the route is set
  // up. The empty function only gives the variable a value until then.
  let arrive = () => {}
  const arrived = new Promise<void>(done => (arrive = done))
  // Holds the request back until arrive is called, so the form can be closed while the save is
  // still on its way.
  await phone.page.route('**/addBatchByType*', route => arrived.then(() => route.continue()))
  await form.getByRole('button', { name: '保存' }).click()
  await form.getByRole('button', { name: '取消' }).click()
  // Nothing has reached the server yet, so the old count stands. After the release the pen must
  // change to 11 without another tap.
  await expect(pen(phone).locator('.heads')).toContainText('12头')
  arrive()
  await expect(pen(phone).locator('.heads')).toContainText('11头')
})

test('an observer looks at pens, and reads why nothing can be changed', async ({ phone, system }) => {
  await nurseryHouse(system, '北', 8)
  await phone.signIn('13800000003')
  await openHouses(phone)
  await houses(phone).getByText('保育北舍').click()
  await phone.on('QX_houseManage').getByRole('button', { name: '修改舍栏' }).click()
  await expect(phone.toast('抱歉，观察员无此权限')).toBeVisible()
  await penCard(phone, '1').click()
  await expect(pen(phone).locator('.heads')).toContainText('8头')
  await pen(phone).getByText('修改栏中保育猪或育肥猪信息').click()
  await expect(phone.toast('抱歉，观察员无此权限')).toBeVisible()
  // Checked after the message has appeared, when the tap has been dealt with and the form could
  // have opened.
  await expect(phone.on('QX_houseCol_colmanage/QX_houseCol_addPigInBatch').getByText('保存')).toBeHidden()
})
