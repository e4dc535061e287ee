// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { PigKind, PlanType } from '@contract/codes'
import type { ImmuneTodo, PlanItem } from '@contract/immune'
import { today } from '@/framework/dates'
import { read, write } from '@/framework/storage'
import { field, open, phone, press, runHere, said, signInAs, type } from '@/testPage'
import QX_imImList_content from './pages/QX_imImList_content.vue'
import QX_imTasklist_content from './pages/QX_imTasklist_content.vue'
import QX_imTaskDetail_content from './pages/QX_imTaskDetail_content.vue'
import QX_imTaskDetChild_content from './pages/QX_imTaskDetChild_content.vue'
import QX_imUnplanned_content from './pages/QX_imUnplanned_content.vue'
import QX_immuneAdd_content from './pages/QX_immuneAdd_content.vue'
import { openTodo } from './todo'

// Lifted above the imports by Vitest, so the pages never reach the real phone. Windows don't open
// here either: a test opens the next page itself.
vi.mock('@phone/page')

/**
 * Without `days` the item hangs on a calendar date. Its year is long past on purpose, since a
 * yearly item has to be saved with the current one.
 */
const item = (id: number, type: number, days: number | null): PlanItem => ({
  id,
  type,
  days,
  specialDate: days === null ? '2017-11-20' : '',
  dose: 2,
  validDays: 10,
  unenabled: false,
})
/**
 * The quote and the tag have to come through every hand-off and list as plain text.
 */
const vaccines = [{ id: 4, modeId: 0, vaccineName: `猪瘟"<b>` }]
/** By what the address ends with; a text is a refusal, as is what has a `msg`. */
let answers: Record<string, unknown>
let sent: [action: string, body: unknown][]

// Requests and answers start afresh for each test. An address without an answer is accepted with
// no `obj`, so a test names only the answers it needs.
beforeEach(() => {
  write('QX_PigRecord2', { api: 'http://farm' })
  write('pigfarm', { curPigfarmId: '7' })
  sent = []
  answers = { getUnitVaccines: vaccines }
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const action = address.replace('http://farm/api/immune/', '')
    sent.push([action, body && JSON.parse(String(body))])
    // A name may stand anywhere in the address, and the first one that fits wins. Names that occur
    // in several addresses need more of the path, such as `v1/` or `v2/` before
    // `getImmuneObjList`.
    const obj = Object.entries(answers).find(([name]) => action.includes(name))?.[1]
    // null is an accepted answer without content. An object with `msg` is a refusal that keeps its
    // other fields, which is how `present` reaches the page.
    const refusal = typeof obj === 'string' ? { msg: obj } : obj && 'msg' in (obj as object) && obj
    return new Response(JSON.stringify(refusal ? { result: 0, ...refusal } : { result: 1, data: { obj } }))
  })
})
/**
 * Waits in real time. Tests that set the clock therefore fake `Date` alone; with timers faked as
 * well this would never resolve.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 20))
const latest = () => sent.at(-1)!
/**
 * Answers in place of the pop-up in which the user picks a vaccine or a kind of pig.
 */
const pick = (type: string, id: number, content: string) =>
  runHere('pigImmuneSlec', JSON.stringify({ type, id, content }))

// ---- The plan

async function addForSows() {
  // Written as bare text, not through `write`, and before the page opens, which takes the kind of
  // pig from it.
  localStorage.setItem('toAddImtype', String(PigKind.Sow))
  answers.searchUnitImmunes = []
  answers.addSowUnitImmunes = item(9, PlanType.Pregnancy, 80)
  open(QX_immuneAdd_content)
  await settled()
}

// Each case gets past the checks of those before it, which pins their order: vaccine, days, dose,
// then validity. `vaccine` is taken out of the typed values because it is picked, not typed.
it.each([
  [{}, '请选择疫苗名称'],
  [{ vaccine: true }, '请填写胎前天数'],
  [{ vaccine: true, 妊娠: '0' }, '胎前天数必须大于0'],
  [{ vaccine: true, 妊娠: '80', 剂量: '' }, '请填写胎前剂量'],
  [{ vaccine: true, 妊娠: '80', 剂量: '0' }, '胎前剂量必须大于0'],
  [{ vaccine: true, 妊娠: '80', 待办持续提醒: '' }, '请填写有效天数'],
])('the plan takes no item with %j: %s', async ({ vaccine, ...typed }: Record<string, unknown>, problem) => {
  await addForSows()
  if (vaccine) await pick('immuneList', 4, '猪瘟疫苗')
  await type(typed as Record<string, string>)
  await press('添加')
  expect(said()).toBe(problem)
  // The page also loads vaccines and the present plan, so only adding calls are looked for.
  expect(sent.filter(([action]) => action.includes('add'))).toEqual([])
})

it('an item for one day alone is asked about, and the next one begins without a dose', async () => {
  await addForSows()
  await pick('immuneList', 4, '猪瘟疫苗')
  await type({ 妊娠: '80', 待办持续提醒: '0' })
  // The answer 1 turns the question down, and nothing is added. The second press isn't given that
  // answer and goes through.
  phone.confirm.mockResolvedValueOnce(1)
  await press('添加')
  await settled()
  expect(sent.filter(([action]) => action.includes('add'))).toEqual([])

  await press('添加')
  await settled()
  // Nobody typed the dose of 1: the form starts with it. After the item is added the field is
  // empty, so the next one can't take over a dose unnoticed.
  expect(latest()).toEqual([
    'v1/addSowUnitImmunes',
    { unitId: '7', vaccineId: 4, objectType: 1, days: '80', dose: '1', isBefore: 0, validDays: '0' },
  ])
  expect(phone.run).toHaveBeenCalledWith(
    { window: 'QX_imImList', popover: 'content' },
    'refreshImmuneSetList',
  )
  await type({ 妊娠: '90' })
  await press('添加')
  expect(said()).toBe('请填写胎前剂量')
})

// The list holds one item bound to a date and one counted from farrowing, so both `date` and
// `days` are covered; the one that doesn't apply is sent empty.
it('all changed items are saved together, each once', async () => {
  const editImmInfo = { vaccName: vaccines[0].vaccineName, pigTypeid: PigKind.Sow, pigTypename: '母猪' }
  write('editImmInfo', editImmInfo)
  answers.searchUnitImmunes = [item(1, PlanType.Yearly, null), item(2, PlanType.Farrowing, 15)]
  open(QX_immuneAdd_content)
  await settled()
  await press('保存')
  expect(said()).toBe('您还没有修改免疫内容')
  await type({ 产后: '' })
  await press('保存')
  expect(said()).toBe('修改数据不能不填')

  answers.updateUnitImmunes = '已有相同的免疫程序'
  // The dose goes to the first item only; the second keeps its 2 and moves from 15 to 20 days. It
  // was changed twice, to nothing and then to 20, yet appears once in what is sent.
  await type({ 产后: '20', 剂量: '3' })
  await press('保存')
  await settled()
  expect(said()).toBe('已有相同的免疫程序')
  expect(latest()[1]).toMatchObject([
    {
      immuneId: '1',
      objectType: '1',
      date: `${today().slice(0, 4)}-11-20`,
      days: '',
      dose: '3',
      validDays: '10',
    },
    { immuneId: '2', objectType: '1', date: '', days: '20', dose: '2', validDays: '10' },
  ])
  // A refusal leaves the form open, with what was typed.
  expect(phone.closeWindow).not.toHaveBeenCalled()
})

// The switch may only turn when the farm agrees. The first tap is refused and leaves it on; the
// second, answered with null, turns it off.
it('an item that the farm could not stop is shown as running', async () => {
  answers['getUnitImmunes/1'] = [
    { vaccineName: '猪瘟疫苗', modeId: 1, immuneList: [item(3, PlanType.Pregnancy, 80)] },
  ]
  answers.blockUnitImmune = '没有找到该免疫程序'
  open(QX_imImList_content)
  await settled()
  const running = () => document.querySelector('[role=switch]')!.getAttribute('aria-checked')
  const tap = async () => {
    document.querySelector<HTMLElement>('[role=switch]')!.click()
    await settled()
  }
  await tap()
  expect([running(), said()]).toEqual(['true', '没有找到该免疫程序'])
  answers.blockUnitImmune = null
  await tap()
  expect([running(), latest()[0]]).toEqual(['false', 'v1/blockUnitImmune/3'])
})

// ---- What is due

const todo = (objType: number, objCount: number): ImmuneTodo => ({
  immuneId: 5,
  immuneType: PlanType.Age,
  vaccineName: '猪瘟疫苗',
  immuneDate: '2026-06-10',
  lastPlanDate: '2026-06-10',
  expireDate: '2026-06-20',
  objType,
  objCount,
  objs: 0,
  dose: 2,
  totalDose: 0,
})
/**
 * The litters come out of order, and 产房10舍 before 产房1舍, so the sorted ids in the requests are the
 * page's own work. Their 9, 10 and 12 heads make the 31 of the to-do.
 */
async function openLitters() {
  const litter = (nestId: number, totalBirths: number, locationName = '产房1舍') => ({
    nestId,
    totalBirths,
    currentNumber: totalBirths,
    earTag1: `A${nestId}`,
    location: { locationName },
    bornDate: '2026-06-01',
    averageWeight: 1,
  })
  const objs = [litter(3, 9, '产房10舍'), litter(1, 10), litter(2, 12)]
  answers['v2/getImmuneObjList'] = { objs }
  openTodo(todo(PigKind.Piglet, 31), today())
  open(QX_imTaskDetChild_content)
  await settled()
  document.querySelector<HTMLElement>('.summary')!.click()
  await settled()
  return objs
}
/**
 * Answers to the question that follows a tap on a litter: 0 leaves it out for good, 1 only for
 * today.
 */
const Never = 0
const Later = 1
async function leaveOut(earTag: string, way: number) {
  // The answer has to be ready before the tap, which brings up the question at once.
  phone.confirm.mockResolvedValueOnce(way)
  document.querySelector<HTMLElement>(`[aria-label=${earTag}]`)!.click()
  await settled()
}

it("tomorrow's to-dos are today's after midnight, though their list and their sows stay open", async () => {
  onTestFinished(() => void vi.useRealTimers())
  // 22:00 on 9 June, as months count from 0. A to-do for the 10th is then one day ahead, and none
  // once the clock is set to the next morning.
  vi.useFakeTimers({ now: new Date(2026, 5, 9, 22), toFake: ['Date'] })
  answers.getImmuneTodoList = [todo(PigKind.Sow, 2)]
  answers['v1/getImmuneObjList'] = { objs: [] }
  write('immTaskTodo', { datetime: '2026-06-10', fixEventId: -10, qty: 1 })
  open(QX_imTasklist_content)
  await settled()
  expect(latest()[0]).toBe('v1/getImmuneTodoList/1')
  document.querySelector<HTMLElement>('.card')!.click()
  open(QX_imTaskDetChild_content)
  await settled()
  expect(latest()[1]).toMatchObject({ days: '1' })

  vi.setSystemTime(new Date(2026, 5, 10, 6))
  // Runs what the open pages have registered for the moment their data is out of date. The list
  // did so before the form, so its request comes last but one.
  for (const [loadAgain] of phone.onOutdated.mock.calls) loadAgain()
  await settled()
  expect(sent.at(-2)![0]).toBe('v1/getImmuneTodoList/0')
  expect(latest()[1]).toMatchObject({ days: '0' })
})

it('a form of the evening sends in the morning what its person has seen, and goes on without those that are named', async () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ now: new Date(2026, 5, 10, 22), toFake: ['Date'] })
  // In the order of `objs`, which is not that of the ids.
  const [three, one, two] = await openLitters()
  await type({ 操作人: '李四' })

  vi.setSystemTime(new Date(2026, 5, 11, 6))
  // In the morning litter 2 is no longer due and litter 4 is. A litter that falls due while the
  // form is open enters as `new`: it is listed without a tick and not sent.
  const due = (...objs: object[]) => (answers['v2/getImmuneObjList'] = { objs })
  due(three, one, { ...two, nestId: 4, earTag1: 'A4' })
  for (const [loadAgain] of phone.onOutdated.mock.calls) loadAgain()
  await settled()
  const summary = () => document.querySelector('.summary')!.textContent
  expect(summary()).toMatch(/新到期1窝未选3窝$/)
  expect(document.querySelector('[aria-label=A4]')!.getAttribute('aria-checked')).toBe('false')

  answers.immuneTodoConfirm = { msg: 'A2的免疫待办已处理', present: [{ id: 2, heads: 0 }] }
  await press('提交')
  await settled()
  // Litter 2 is still sent, with the date of the evening, because its person saw and chose it. The
  // farm decides, and names it in `present` with 0 heads.
  expect(latest()[1]).toMatchObject({ objIds: [1, 2, 3], immuneDate: '2026-06-10' })
  expect(phone.alert.mock.lastCall?.[1]).toBe('A2的免疫待办已处理')
  expect(summary()).toMatch(/2窝$/)
  await press('提交')
  await settled()
  // Only the named litter is dropped. It doesn't turn up among those left out either, since nobody
  // decided that.
  expect(latest()[1]).toMatchObject({ objIds: [1, 3], otherObjIds: [] })
})

// A2 is recorded as left out, with its 12 heads. A3 waits and is in neither list, so nothing is
// recorded for it. Of eleven characters typed as operator the first ten are kept.
it('litters are immunised, left out, or kept for another day', async () => {
  await openLitters()
  await leaveOut('A2', Never)
  await leaveOut('A3', Later)
  await press('提交')
  expect(said()).toBe('请填写操作人')
  await type({ 操作人: '一二三四五六七八九十一' })
  expect(said()).toBe('操作人输入过长')
  await press('提交')
  await settled()
  expect(latest()).toMatchObject([
    'v2/immuneTodoConfirm',
    {
      objIds: [1],
      objCount: 10,
      otherObjIds: [2],
      otherCount: 12,
      operatorName: '一二三四五六七八九十',
      immunePlanDate: '2026-06-10',
    },
  ])
  expect(phone.publish).toHaveBeenCalledWith('refreshTaskList')
})

// The tap puts off litters 1 and 2 but leaves them in sight, so A2 can be ticked again. With
// litter 3 from the other house that makes 12 + 9 = 21 heads, and no question is asked.
it('a house waits for another day at one tap, and some of its litters are done today all the same', async () => {
  await openLitters()
  await press('产房1舍\n2/2窝')
  document.querySelector<HTMLElement>('[aria-label=A2]')!.click()
  await settled()
  expect(document.body.textContent).toContain('改天免疫1窝')
  await type({ 操作人: '李四' })
  await press('提交')
  await settled()
  expect(phone.confirm).not.toHaveBeenCalled()
  expect(latest()[1]).toMatchObject({ objIds: [2, 3], objCount: 21, otherObjIds: [], otherCount: 0 })
})

it('who leaves out all can think again; if all wait for another day nothing is recorded', async () => {
  await openLitters()
  await type({ 操作人: '李四' })
  for (const earTag of ['A1', 'A2', 'A3']) await leaveOut(earTag, Later)
  expect(document.querySelectorAll('[role=checkbox]')).toHaveLength(0)
  phone.confirm.mockResolvedValueOnce(1)
  await press('提交')
  await settled()
  // All three are back in the list but still without a tick: showing them again doesn't choose
  // them.
  expect(document.querySelectorAll('[role=checkbox][aria-checked=false]')).toHaveLength(3)
  await press('提交')
  await settled()
  // The last request is still the one that loaded the litters, so the form closed without sending
  // anything.
  expect(latest()[0]).toBe('v2/getImmuneObjList')
  expect(phone.closeWindow).toHaveBeenCalled()
})

// Nothing typed means that none is left out. All 120 may be, but not 121. Where there is a problem
// `left` is missing, as nothing may have been handed on to the next page.
it.each([
  { spared: '', left: 0 },
  { spared: '120', left: 120 },
  { spared: '121', problem: '不免疫的数量不能大于总数' },
  { spared: '5', role: 'ORG_PIG_VIEW', problem: '抱歉 观察员无此权限' },
])('of 120 pigs $spared can be left out: $problem', async ({ spared, left, role, problem }) => {
  if (role) signInAs(role)
  openTodo(todo(PigKind.Nursery, 120), today())
  open(QX_imTaskDetail_content)
  await press('添加不免疫保育猪')
  await type({ 不免疫保育猪头数: spared })
  await press('下一步')
  expect(said()).toBe(problem)
  expect(read<{ noimmCount: number }>('immconfirData')?.noimmCount).toBe(left)
})

// ---- Outside the plan

it('vaccines that did not load with the form are asked for again', async () => {
  // The first load fails. A tap on the field has to ask again, or the form would stay without
  // vaccines until it is reopened.
  answers.getUnitVaccines = '系统繁忙'
  open(QX_imUnplanned_content)
  await settled()
  answers.getUnitVaccines = vaccines
  document.querySelector<HTMLElement>('.van-field')!.click()
  await settled()
  expect(read('PopName')?.immuneData).toContain('猪瘟')
})

it('an immunisation outside the plan names sows and litters, and counts all others', async () => {
  open(QX_imUnplanned_content)
  await settled()
  await pick('immuneList', 4, '猪瘟疫苗')
  await pick('typeselec', 4, '哺乳猪仔')
  // The index serves as `nestId`, so one litter has the id 0 and must not be lost as if it were
  // empty. The heads add up to 30.
  await runHere('infantsSlec', JSON.stringify([10, 9, 11].map((curCount, nestId) => ({ nestId, curCount }))))
  await runHere('setCommitDate', '2026-06-10')
  await press('保存')
  expect(said()).toBe('请选择免疫剂量')
  await type({ 剂量: '2' })
  const present = [{ id: 1, heads: 0 }]
  answers.addUnplannedImmune = { msg: 'A1的仔猪已有变动，请核对后再保存', present }
  await press('保存')
  await settled()
  expect(latest()[1]).toMatchObject({ objType: 2, objIds: [0, 1, 2], objCount: 30, vaccineId: '4' })
  // The refusal says that litter 1 has no pigs left; its 9 heads come off the 30.
  expect(field('免疫对象').value).toBe('21头')

  // Another kind of pig clears the litters chosen before. For nursery pigs a typed count takes
  // their place, and `objIds` is sent empty.
  await pick('typeselec', 3, '保育猪')
  await press('保存')
  expect(said()).toBe('请完善免疫对象')
  await type({ 免疫对象: '25' })
  answers.addUnplannedImmune = null
  await press('保存')
  await settled()
  expect(latest()[1]).toMatchObject({ objType: 3, objIds: [], objCount: '25' })
  expect(phone.closeWindow).toHaveBeenCalled()
})
