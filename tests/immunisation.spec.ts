/*
 * Plays vaccination work on a phone page against a running system: a plan makes animals due, the
 * home page lists what is due, and a confirmed list becomes a record. The steps under test go
 * through the app's windows, while the HTTP API prepares data or reads back what was booked. The
 * two tests that cross midnight build their own System, keep its environment in hand and restart
 * it with a later clock; the others take what they need from the fixtures.
 */
import { expect, Phone, System, test } from './system'

const HOME = 'QX_index_main/QX_index_content'
/**
 * Leaves two windows open, QX_imClass and the plan list above it, so a caller that wants the tabs
 * back leaves QX_imImList first and then QX_imClass.
 */
const openPlan = async (phone: Phone) => {
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('免疫管理').click()
  await phone.on('QX_imClass/content').getByText('编辑我的免疫计划').click()
}
/**
 * Works only while the home tab is showing; callers that come from the plan go back to 首页 first.
 */
const openTodos = (phone: Phone) => phone.on(HOME).getByRole('button', { name: '待免疫' }).click()

/** For a system that starts again after midnight. */
const tomorrow = `--import=data:text/javascript,${encodeURIComponent('const now = Date.now; Date.now = () => now() + 864e5')}`

let ownSystem: System | undefined
// Runs after a failed test too, so a system that a test started itself is ended even when an
// expectation stops that test halfway.
test.afterEach(() => ownSystem?.end())

test('half of the sows are immunised today, the others tomorrow, and no one twice', async ({ page }) => {
  test.slow()
  // The test keeps this object, because NODE_OPTIONS is added to it between stop and start and the
  // second start has to run with it.
  const clock: Record<string, string> = {}
  const system = (ownSystem = new System(clock))
  await system.start()
  const tags = ['IM1', 'IM2', 'IM3', 'IM4']
  // The sows stand at day 33, the same figure that the plan below gets for 妊娠, so all four fall
  // due today.
  for (const tag of tags) await system.addSow(tag, 3, 33)
  // Init scripts run before the page's own ones on each load, so this has to be set before the
  // phone signs in. The app then finds itself online whatever the browser reports.
  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: true }))
  const phone = new Phone(page, system.address)
  await phone.signIn('13800000001')

  await openPlan(phone)
  const plan = phone.on('QX_imImList/content')
  await plan.getByRole('button', { name: '添加免疫程序' }).click()
  const form = phone.on('QX_immuneAdd/content')
  await form.getByText('疫苗名称').click()
  await phone.on('QX_immuneAdd/QX_generalPop').getByText('伪狂犬疫苗').click()
  await form.getByLabel('妊娠').fill('33')
  await form.getByRole('button', { name: '添加' }).first().click()
  await phone.press('稍后')
  await expect(plan.locator('article').filter({ hasText: '伪狂犬疫苗' })).toContainText('33天')
  await phone.leave('QX_imImList')
  await phone.leave('QX_imClass')

  // Locators look their element up again at each use, so these two serve for both days, even after
  // the app is loaded anew.
  const todo = phone.on('QX_imTasklist/content').getByRole('button', { name: '伪狂犬疫苗' })
  const sows = phone.on('QX_imTaskDetChild/content')
  const confirmAll = async () => {
    await sows.getByLabel('操作人').fill('李四')
    await sows.getByRole('button', { name: '提交' }).click()
    // Waiting for the toast keeps the next step, which may be a stop of the system, from
    // overtaking the booking.
    await expect(phone.toast('免疫待办处理成功')).toBeVisible()
  }
  await phone.tab('首页')
  await openTodos(phone)
  await todo.click()
  await sows.getByText('本次免疫母猪').click()
  // slice(2) gives IM3 and IM4. Unticking a sow brings up a question, and putting her off takes
  // her row away; once it is gone the next tag is clicked. IM1 and IM2 stay ticked for confirmAll.
  for (const tag of tags.slice(2)) {
    await sows.getByRole('checkbox', { name: tag }).click()
    await phone.press('改天再免疫')
    await expect(sows.getByRole('checkbox', { name: tag })).toBeHidden()
  }
  await confirmAll()
  await expect(todo).toContainText('母猪头数2')

  await system.stop()
  // Node loads the module in this option before the program, and it moves Date.now on by 864e5 ms,
  // which is 24 hours. A running process would not notice, hence the stop before and the start
  // after.
  clock.NODE_OPTIONS = tomorrow
  await system.start()
  await phone.enter()
  await openTodos(phone)
  // Due at day 33 and now at day 34, so the two that were put off are one day over.
  await expect(todo).toContainText('超1天')
  await todo.click()
  await sows.getByText('本次免疫母猪').click()
  // Exactly two rows: IM1 and IM2, treated yesterday, must not be offered again.
  await expect(sows.getByRole('checkbox')).toHaveCount(2)
  await confirmAll()
  await expect(todo).toBeHidden()

  const { token } = await system.login('13800000001')
  const { data } = await system.request('/api/immune/v1/getImmuneRecList/1', token)
  // Promise.all keeps the order of the list, whichever detail arrives first, and the comparison
  // below relies on that order.
  const treated = await Promise.all(
    data.obj
      .filter(
        ({ vaccineName, immuneId }: Record<string, unknown>) => vaccineName === '伪狂犬疫苗' && immuneId,
      )
      .map(({ recId }: { recId: number }) =>
        system.request(`/api/immune/v1/getImmuneRecDetail/${recId}`, token),
      ),
  )
  // Today's booking comes first, yesterday's second. Comparing the whole array also fixes the
  // number of records at two, so a further booking for this vaccine would fail here.
  expect(treated.map(({ data }) => data.obj.notExcept.earTag)).toEqual([
    'IM3,IM4',
    expect.stringContaining('IM1,IM2'),
  ])
})

test('a form that was opened in the evening books in the morning what its person saw', async ({ page }) => {
  test.slow()
  const clock: Record<string, string> = {}
  const system = (ownSystem = new System(clock))
  await system.start()
  const { token } = await system.login('13800000001')
  // Unwraps an answer to its data.obj and fails at once if the result isn't 1, so a broken
  // preparation shows up here and not later as a missing row.
  const immune = async (action: string, body?: object) => {
    const answer = await system.request(`/api/immune/${action}`, token, body)
    expect(answer).toMatchObject({ result: 1 })
    return answer.data?.obj
  }
  const { id: vaccineId } = await immune('v1/addUnitVaccines', { vaccineName: '夜间疫苗' })
  // Due from day 33 and valid for 10 days more, so through day 43. After midnight EV1 stands at
  // 44, past the end, and EV4 at 33, newly due.
  const item = { vaccineId, objectType: 1, days: 33, isBefore: 0, dose: 2, validDays: 10 }
  const { id: immuneId } = await immune('v1/addSowUnitImmunes', item)
  // Today is the last day of the first two, and the last one isn't due before tomorrow.
  for (const [tag, days] of Object.entries({ EV1: 43, EV2: 43, EV3: 35, EV4: 32 }))
    await system.addSow(tag, 3, days)

  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: true }))
  const phone = new Phone(page, system.address)
  await phone.signIn('13800000001')
  await openTodos(phone)
  await phone.on('QX_imTasklist/content').getByRole('button', { name: '夜间疫苗' }).click()
  const form = phone.on('QX_imTaskDetChild/content')
  const summary = form.getByRole('button', { name: '本次免疫母猪' })
  await form.getByLabel('操作人').fill('李四')
  // The date that the form proposes before midnight; the record is compared with it at the end.
  const evening = await form.getByLabel('免疫日期').inputValue()

  const sows = await immune('v1/getImmuneObjList', { immuneId, days: 0 })
  const { id: pigId } = sows.objs.find(({ earTag1 }: { earTag1: string }) => earTag1 === 'EV2')
  // EV2 leaves the herd behind the phone's back, while the open form still counts her. The sale is
  // booked before the stop, on the evening's date.
  const sold = { pigtype: 1, pigId, count: 1, saleDate: evening, amount: 0 }
  expect(await system.request('/api/ep/addSowSaleRec.json', token, sold)).toMatchObject({ result: 1 })
  await system.stop()
  clock.NODE_OPTIONS = tomorrow
  await system.start()
  await phone.lookAgain()
  // The open form learns of sows that fell due overnight, but it only reports them and does not
  // tick them.
  await expect(summary).toContainText(/新到期\d+头未选/)

  // The first attempt only brings the news that EV2 is gone. After the notice is closed, a second
  // press books the remaining sows.
  await form.getByRole('button', { name: '提交' }).click()
  await expect(page.getByText('EV2的免疫待办因离场已取消')).toBeVisible()
  await phone.press('知道了')
  await form.getByRole('button', { name: '提交' }).click()
  await expect(phone.toast('免疫待办处理成功')).toBeVisible()
  const [{ recId, immuneDate }] = await immune('v1/getImmuneRecList/1')
  // The system's clock is a day ahead by now, yet the record has to carry the date that was on the
  // form.
  expect(immuneDate).toBe(evening)
  const { notExcept } = await immune(`v1/getImmuneRecDetail/${recId}`)
  // EV1 is booked although her last day is over, because she was on the form in time. The pattern
  // has EV3 right behind EV1, so EV2 can't be among them.
  expect(notExcept.earTag).toMatch(/^EV1,EV3\b/)
  expect(notExcept.earTag).not.toContain('EV4')
  await phone.on('QX_imTasklist/content').getByRole('button', { name: '夜间疫苗' }).click()
  await form.getByText('本次免疫母猪').click()
  // EV4 was left for a list of her own: when the work is opened afresh, she is ticked from the
  // start.
  await expect(form.getByRole('checkbox', { name: 'EV4' })).toBeChecked()
})

/** For an empty nursery pen. */
async function buyPigs(system: System, pigs: object) {
  const { token } = await system.login('13800000002')
  const send = (action: string, body: object) => system.request(`/api/${action}.json`, token, body)
  const houses = await send('pigrecord/listLocColumns', { pageIndex: 1, pageSize: 100, locType: 4 })
  // Gathers the pens under noBatchList, house after house. The last one is taken below, so with no
  // such pen at all the next step throws.
  const pens = []
  for (const { locId } of houses.data.locData)
    pens.push(...(await send('pigrecord/listColumns', { locId })).data.colData.noBatchList)
  // The Swedish locale writes a date as 2024-03-05, in local time, where toISOString would give
  // the UTC day.
  const pen = { columnId: pens.at(-1).colId, date: new Date().toLocaleDateString('sv') }
  // The caller's fields are spread last, so they win over the type, pen and date given here.
  expect(await send('ep/addBatchByType', { type: 1, ...pen, ...pigs })).toMatchObject({ result: 1 })
}
test('litters and pigs in pens are immunised, without those that are left out', async ({ phone, system }) => {
  await phone.signIn('13800000001')
  await openTodos(phone)
  const todos = phone.on('QX_imTasklist/content')
  await todos.getByRole('button', { name: '猪瘟疫苗' }).click()
  const litters = phone.on('QX_imTaskDetChild/content')
  await litters.getByText('本次免疫仔猪').click()
  const all = await litters.getByRole('checkbox').count()
  // Unticks one litter, so with 4 litters the line has to say 3窝 after the question is confirmed.
  await litters.getByRole('checkbox').first().click()
  await phone.press('确定')
  await expect(litters.getByText(`${all - 1}窝`)).toBeVisible()
  await litters.getByLabel('操作人').fill('李四')
  await litters.getByRole('button', { name: '提交' }).click()
  // The litter that was left out doesn't keep the work open; the whole entry goes.
  await expect(todos.getByRole('button', { name: '猪瘟疫苗' })).toBeHidden()

  await todos.getByRole('button', { name: '圆环病毒疫苗' }).click()
  const pens = phone.on('QX_imTaskDetail/content')
  await pens.getByText('添加不免疫保育猪').click()
  await pens.getByLabel('不免疫保育猪头数').fill('5')
  // The remark carries markup on purpose: the record at the end must show <b> as typed characters,
  // and text that was rendered as HTML would not match.
  await pens.getByLabel('不免疫保育猪备注').fill('病猪<b>暂不')
  await pens.getByRole('button', { name: '下一步' }).click()
  const confirm = phone.on('QX_imTaskConfirm/content')
  // parseInt stops at 头, so 20头 gives 20. The number is read before the purchase, to have
  // something to add the three pigs to.
  const heads = parseInt(await pens.getByText(/^\d+头$/).innerText())
  // Bought while the confirmation is already open, so the head count it was opened with is out of
  // date and the submission has to be turned down.
  await buyPigs(system, { qty: 3, avgAge: 36, avgWeight: 10 })
  await confirm.getByRole('button', { name: '提交处理' }).click()
  await expect(phone.toast(`待免疫头数已增至${heads + 3}头，请返回列表重新打开`)).toBeVisible()
  await phone.leave('QX_imTaskConfirm')
  await expect(pens.getByText(`${heads + 3}头`)).toBeVisible()
  await pens.getByRole('button', { name: '下一步' }).click()
  // The phone misses the answer to the first submission and reports a failure. The second press
  // has to end in a notice and with the work gone from the list.
  await phone.loseAnswer('immuneTodoConfirm')
  await confirm.getByRole('button', { name: '提交处理' }).click()
  await expect(phone.toast('提交免疫失败')).toBeVisible()
  await confirm.getByRole('button', { name: '提交处理' }).click()
  await phone.press('知道了')
  await expect(todos.getByRole('button', { name: '圆环病毒疫苗' })).toBeHidden()

  await phone.openWindow('QX_imRecord')
  const records = phone.on('QX_imRecord/content')
  await records.getByRole('tab', { name: '保育猪' }).click()
  await records.getByRole('button', { name: '圆环病毒疫苗' }).first().click()
  await expect(phone.on('QX_imRecordDetails/content').getByText('病猪<b>暂不')).toBeVisible()
})

test('sows that are ticked in the herd are immunised outside the plan', async ({ phone, system }) => {
  for (const tag of ['UN1', 'UN2']) await system.addSow(tag, 6, 5)
  await phone.signIn('13800000002')
  await phone.openWindow('QX_imUnplanned')
  const form = phone.on('QX_imUnplanned/content')
  const choose = async (line: string, choice: string) => {
    await form.getByText(line).click()
    // An exact match, since getByText otherwise accepts part of a text and 母猪 could hit a longer
    // choice.
    await phone.on('QX_imUnplanned/QX_generalPop').getByText(choice, { exact: true }).click()
  }
  await choose('免疫类型', '母猪')
  await form.getByText('免疫对象').click()
  const herd = phone.on('QX_pig_search/content')
  for (const tag of ['UN1', 'UN2']) await herd.getByRole('checkbox', { name: tag }).click()
  await phone.on('QX_pig_search').getByRole('button', { name: '确定' }).click()
  await expect(form.getByLabel('免疫对象')).toHaveValue('UN1,UN2')

  // A vaccine of the farm's own is added on the way, and can be chosen at once.
  await choose('疫苗名称', '自定义疫苗')
  const vaccines = phone.on('QX_imVaccine/content')
  await vaccines.getByPlaceholder('请输入疫苗名称').fill('本场疫苗')
  await vaccines.getByRole('button', { name: '添加' }).click()
  await expect(phone.toast('添加疫苗成功')).toBeVisible()
  await phone.leave('QX_imVaccine')
  await choose('疫苗名称', '本场疫苗')
  await form.getByText('日期').click()
  await phone.on('QX_imUnplanned/QX_DatePicker').getByText('确定').click()
  await form.getByLabel('剂量').fill('1.5')
  // Two quick taps must save once; the count of one record below proves it.
  await phone.doubleTap(form.getByRole('button', { name: '保存' }))
  await expect(phone.toast('添加计划外免疫成功')).toBeVisible()

  await phone.openWindow('QX_imRecord')
  const given = phone.on('QX_imRecord/content').getByRole('button', { name: '本场疫苗' })
  await expect(given).toHaveCount(1)
  // Two sows at 1.5 each make 3.
  await expect(given).toContainText('总剂量:3份')
})

test('an observer sees the plan and what is due, and changes nothing', async ({ phone }) => {
  await phone.signIn('13800000003')
  await openPlan(phone)
  const plan = phone.on('QX_imImList/content')
  await plan.getByRole('button', { name: '修改' }).first().click()
  await expect(phone.toast('抱歉 观察员无此权限。')).toBeVisible()
  // A count of zero would also hold for a list that hasn't loaded. The click on 修改 above has shown
  // that the rows are there.
  await expect(plan.getByRole('switch')).toHaveCount(0)
  await phone.leave('QX_imImList')
  await phone.leave('QX_imClass')
  await phone.tab('首页')
  await openTodos(phone)
  await phone.on('QX_imTasklist/content').getByRole('button', { name: '口蹄疫疫苗' }).click()
  const pens = phone.on('QX_imTaskDetail/content')
  await expect(pens.getByText('抱歉 观察员无此权限')).toBeVisible()
  await pens.getByRole('button', { name: '放弃免疫' }).click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
})
