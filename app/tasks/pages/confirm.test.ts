// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { TodoPigRow } from '@contract/home'
import { bornOn, dateAddDays, today } from '@/framework/dates'
import { read, write } from '@/framework/storage'
import { open, phone, press, runHere, said, type } from '@/testPage'
import QX_TaskConfirm_Content from './QX_TaskConfirm_Content.vue'

vi.mock('@phone/page')

const sow = (pigId: number, row: Partial<TodoPigRow> = {}): TodoPigRow => ({
  pigId,
  earTag1: `M${pigId}`,
  locationId: 5,
  locationDesc: '妊娠2舍',
  cycleName: '断奶空怀期',
  msDate: 8,
  since: dateAddDays(new Date(), -8),
  bornDay: 400,
  lastMilstoneId: 6,
  lastMilstoneName: '断奶空怀',
  beginDays: 0,
  endDays: 2,
  startDate: today(),
  endDate: '',
  todoitemId: `${pigId}00`,
  fixEventId: 30,
  status: '',
  infantCurrentNumber: '',
  abnormalFlag: '',
  ...row,
})
const houses = [
  { id: 4, title: '妊娠1舍', locaType: 2 },
  { id: 5, title: '妊娠2舍', locaType: 2 },
  { id: 7, title: '产房1舍', locaType: 3 },
  { id: 8, title: '待配1舍', locaType: 1 },
].map(house => ({ ...house, value: house.id }))

/** What the farm was asked, and its answers: success unless a test says otherwise. */
interface Sent {
  milestoneId?: number
  shown?: object[]
  locationId: string | number
  obj?: { pigId: number; todoId: string }[]
  confirmPropResult: string
}
let sent: Sent[]
let answers: ((request: Sent) => object | undefined)[]
beforeEach(() => {
  sent = []
  answers = []
  write('QX_EP', { api: 'http://farm' })
  write('QX_PigRecord', { api: 'http://farm' })
  write('conditionDatas', { locationList: { contentId: '', dataArray: houses } })
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    if (!body) return new Response('{"result":1,"data":{"reason":[{"id":21,"valData":"疾病"}]}}')
    const request = JSON.parse(String(body)) as Sent
    sent.push(request)
    const success = {
      result: 1,
      data: [],
      stages: request.obj?.map(({ pigId }) => ({ pigId, milestoneId: 3, since: today() })),
    }
    return new Response(JSON.stringify(answers.shift()?.(request) ?? success))
  })
})

function openFor(...sows: TodoPigRow[]) {
  write('todoPiglsObj', sows)
  open(QX_TaskConfirm_Content)
}
const commit = async () => {
  await press('提交处理')
  await new Promise(done => setTimeout(done, 10))
}
const choose = (text: string) => {
  const cells = [...document.querySelectorAll<HTMLElement>('.van-cell')]
  cells.find(cell => cell.textContent!.trim().startsWith(text))!.click()
  return nextTick()
}
const shown = () => phone.run.mock.calls.findLast(([, name]) => name === 'showSow')!.slice(2)

const farrowing = { fixEventId: 60, cycleName: '妊娠期' }
const weaning = { fixEventId: 90, cycleName: '哺乳期' }
it.each<{ row: Partial<TodoPigRow>; typed?: Record<string, string>; problem: string }>([
  { row: { fixEventId: 20 }, problem: '请选择发情信息' },
  { row: { fixEventId: 40 }, problem: '请选择妊娠反馈信息' },
  { row: farrowing, typed: { 健仔: '16', 弱仔: '15' }, problem: '产仔总量不能超过30,请重新输入' },
  { row: farrowing, problem: '没有健弱仔信息' },
  { row: farrowing, typed: { 健仔: '9' }, problem: '猪仔重量信息不能不填且要大于0' },
  { row: weaning, typed: { 断奶头数: '8' }, problem: '请填写完整断奶信息后重试' },
  {
    row: { ...weaning, infantCurrentNumber: 10 },
    typed: { 断奶头数: '8', 死亡数: '1', 断奶窝总重: '50' },
    problem: '请选择死亡原因',
  },
  {
    row: { ...weaning, infantCurrentNumber: 9 },
    typed: { 断奶头数: '10', 断奶窝总重: '50' },
    problem: '断奶仔猪应不大于9头',
  },
  {
    row: { ...weaning, infantCurrentNumber: 0 },
    typed: { 断奶头数: '3', 断奶窝总重: '20' },
    problem: '需要添加寄养流程',
  },
  {
    row: weaning,
    typed: { 断奶头数: '8', 断奶窝总重: '50', 产仔均重: '0.5' },
    problem: '断奶窝重不能大于出生窝重的10倍',
  },
])('sends nothing for $row with $typed: $problem', async ({ row, typed = {}, problem }) => {
  openFor(sow(1, row))
  await type(typed)
  await commit()
  expect(said()).toBe(problem)
  expect(sent).toEqual([])
})

it('weighs each living piglet, and begins the next litter with empty counts', async () => {
  openFor(sow(1, farrowing), sow(2, farrowing))
  await type({ 健仔: '1', 弱仔: '2', 死胎: '1' })
  await commit()
  await runHere('finishWeights', { healthweight: '1.20', weakWeight: '0.90' })
  await commit()
  expect(sent[0].locationId).toBe(7)
  expect(JSON.parse(sent[0].confirmPropResult)).toEqual({
    birthTypeId: 0,
    isDeath: 0,
    normalNumber: '1',
    weakNumber: '2',
    deathNumber: '1',
    mummyNumber: '0',
    malformationNumber: 0,
    transferWaitFlag: '0',
    totalWeight: '3.00',
    childrenWeight: '1.20,0.90,0.90',
  })

  await type({ 死胎: '3' })
  await commit()
  expect(JSON.parse(sent[1].confirmPropResult)).toMatchObject({
    normalNumber: '0',
    deathNumber: '3',
    totalWeight: 0,
    childrenWeight: '',
  })
})

it('weans from the litter that was entered afterwards', async () => {
  openFor(sow(1, weaning))
  await choose('是否补录生产记录')
  expect(read('needBornData')).toMatchObject({ bornPigId: 1, stoneDays: 8, pageFrom: 'QX_TaskConfirm' })
  await runHere('changeBornState', 9)
  expect(document.body.textContent).not.toContain('产仔均重')
  await type({ 断奶头数: '8', 断奶窝总重: '60' })
  for (const corrected of ['', '9']) await type({ 断奶头数: corrected })
  await commit()
  expect(JSON.parse(sent[0].confirmPropResult)).toEqual({
    count: '9',
    totalWeight: '60.00',
    deathQty: 0,
    deathReasonId: 0,
    saleQty: 0,
    bornAvgWeight: 0,
  })
})

it('works the chosen sows off, past one whom somebody else has done', async () => {
  openFor(sow(1), sow(2), sow(3, { locationId: 8 }))
  await type({ 公猪耳标: 'B1' })
  await commit()
  expect(sent[0]).toMatchObject({
    locationId: 5,
    pigfixeventId: 30,
    obj: [{ pigId: 1, todoId: '100' }],
    confirmPropResult: '{"statusBeforeBreed":1,"malepigid":"B1"}',
    eventOccurDate: today(),
  })
  expect([said(), ...shown()]).toEqual(['本条待办处理成功,请处理下一条', 'M2', '1/3'])

  answers = [() => ({ result: 0, msg: 'M2 日期与其他记录不符' })]
  await commit()
  expect([said(), ...shown()]).toEqual(['M2 日期与其他记录不符', 'M2', '1/3'])
  answers = [() => ({ result: 0, msg: 'M2 该待办已处理', pigList: '2,' })]
  await commit()
  expect([said(), ...shown()]).toEqual(['M2 该待办已处理', 'M3', '2/3'])

  await commit()
  expect(sent.at(-1)!.locationId).toBe(4)
  expect(phone.alert.mock.lastCall).toEqual(['提示', '本批待办全部处理完成,返回待办列表!', '知道了'])
  expect(phone.closeWindow.mock.calls).toEqual([['QX_TaskDetail'], []])
  expect(read('todoPiglsObj')).toBeNull()
})

it.each([
  { expected: 6, question: undefined },
  { expected: 7, question: '您提前7天完成此任务,是否继续提交?' },
  { expected: -10, question: '您延期10天完成此任务,是否继续提交?' },
])('asks before a to-do is confirmed $expected days from its day', async ({ expected, question }) => {
  phone.confirm.mockResolvedValueOnce(1)
  openFor(sow(1, { startDate: dateAddDays(new Date(), expected) }))
  await commit()
  expect(phone.confirm.mock.lastCall?.[1]).toBe(question)
  expect(sent).toHaveLength(question ? 0 : 1)
  phone.confirm.mockReset().mockResolvedValue(0)
})

it('confirms an overdue sow once, however often her new stage is refused', async () => {
  openFor(sow(1, { endDays: -3 }), sow(2))
  await choose('是否调整生产阶段')
  await runHere('selectMileStone', JSON.stringify({ type: 'milestone', content: '引种后备', id: 1 }))
  expect([...document.querySelectorAll('textarea')].map(field => field.value)).toContain(bornOn(400))
  await runHere('selectMileStone', JSON.stringify({ type: 'milestone', content: '哺乳', id: 4 }))
  await commit()
  expect([said(), sent]).toEqual(['请选择新阶段时间', []])
  await runHere('setCommitDate_born', today())
  answers = [() => undefined, () => ({ result: 1, data: [{ objId: 1, eartag: 'M1', msg: '日期不符' }] })]
  await commit()
  expect([said(), ...shown()]).toEqual(['M1 日期不符', 'M1', '0/2'])
  await commit()
  // From the stage that the to-do has left her in.
  const change = { milestoneId: 4, shown: [{ pigId: 1, milestoneId: 3, since: today() }] }
  expect(sent).toMatchObject([{ obj: [{ pigId: 1, todoId: '100' }] }, change, change])
  expect([said(), ...shown()]).toEqual(['本条待办处理成功，母猪阶段修改成功，请处理下一条', 'M2', '1/2'])
})

it('gives many sows the same result, and says how many had it when the run breaks off', async () => {
  const sows = Array.from({ length: 12 }, (_, place) =>
    sow(place + 1, { fixEventId: 40, cycleName: '妊娠期' }),
  )
  openFor(...sows)
  await choose('怀孕')
  await choose('批量提交')
  await commit()
  expect(phone.openPopover.mock.lastCall?.[0]).toBe('QX_TaskConfirm_Pop')
  write('totalComitData', sows)
  // The fourth is done already and left out; then the farm can't be reached.
  answers = [
    () => undefined,
    () => ({ result: 0, msg: 'M4 该待办已处理', pigList: '4,' }),
    () => undefined,
    () => ({ result: 0, msg: '没有权限' }),
  ]
  await runHere('batchCommit')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalledWith('QX_TaskDetail'))
  // Nobody has chosen a house, so each stays in hers.
  expect(sent[0].locationId).toBe('')
  expect(sent.map(({ obj }) => obj?.map(({ pigId }) => pigId))).toEqual([[1, 2], [3, 4], [3], [5, 6]])
  expect(phone.alert.mock.lastCall?.[1]).toBe('M4 该待办已处理\n没有权限\n已处理4头，其余以列表为准')
})
