// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { TodoBatchRow, UnitRmdRec } from '@contract/home'
import { read, write } from '@/framework/storage'
import { field, open, phone, press, said, signInAs, type } from '@/testPage'
import QX_pigForSuchConfirm_content from './QX_pigForSuchConfirm_content.vue'
import QX_remindSet_content from './QX_remindSet_content.vue'

vi.mock('@phone/page')

const reminder = (typeId: 0 | 1, eventId: number, intervalDays: number) =>
  ({ id: eventId, reminderName: `R${eventId}`, typeId, eventId, intervalDays, isEnabled: 1 }) as UnitRmdRec

let sent: Record<string, unknown>[]
let answer: object
beforeEach(() => {
  sent = []
  answer = { result: 1 }
  write('QX_EP', { api: 'http://farm' })
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    if (!body)
      return new Response(JSON.stringify({ result: 1, data: [reminder(0, 60, -8), reminder(1, 3, 30)] }))
    sent.push(JSON.parse(String(body)))
    return new Response(JSON.stringify(answer))
  })
})
const pressAndWait = async (name: string) => {
  await press(name)
  await new Promise(done => setTimeout(done, 10))
}

const batch = (batchId: number) => ({
  batchId,
  batchCode: `F-育1-${batchId}`,
  days: 170,
  createDays: 90,
  currNumber: 12,
})

it.each([
  [{ 数量: '0', 均重: '110' }, '请输入出售数量!', '数量'],
  [{ 均重: '0' }, '请输入均重！', '均重'],
  [{ 均重: '1000' }, '出售均重不能大于999.99公斤', '均重'],
  [{ 均重: '12.3456' }, '出售均重不能大于999.99公斤', '均重'],
])('no batch is sold with %j: %s', async (typed, problem, line) => {
  write('toDounSell', [batch(1)])
  open(QX_pigForSuchConfirm_content)
  await type(typed)
  await pressAndWait('保存')
  expect([said(), sent]).toEqual([problem, []])
  expect(document.activeElement).toBe(field(line))
})

it('sells the chosen batches one after the other, past one that somebody else has sold', async () => {
  write('toDounSell', [batch(3), batch(1), batch(2)])
  open(QX_pigForSuchConfirm_content)
  answer = { result: 0, msg: '该栏的猪已全部离开', pigList: '3,' }
  await type({ 均重: '100' })
  await pressAndWait('保存')
  expect(said()).toBe('该栏的猪已全部离开')
  answer = { result: 1 }
  await type({ 均重: '110.5', 数量: '5' })
  await pressAndWait('保存')
  expect(sent[1]).toMatchObject({ batchId: 1, count: '5', saleWeight: '110.5', pigtype: 4 })
  expect([field('均重').value, field('数量').value]).toEqual(['', '12'])
  expect(read<TodoBatchRow[]>('toDounSell')).toEqual([batch(2)])
  await type({ 均重: '999.99' })
  await pressAndWait('保存')
  expect(phone.alert.mock.lastCall?.[1]).toBe('本次待办已处理完成！')
  expect(phone.closeWindow.mock.calls).toEqual([['QX_pigForSuch'], []])
})

async function openReminders() {
  open(QX_remindSet_content)
  await vi.waitFor(() => expect(document.body.textContent).toContain('配种后30天提醒'))
}
const line = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.van-cell')].find(cell => cell.textContent!.includes(name))!

it.each([
  { name: 'R60', label: '生产前', days: '10', intervalDays: -10 },
  { name: 'R3', label: '配种后', days: '21', intervalDays: '21' },
])('a reminder $label the day is moved to $days days', async ({ name, label, days, intervalDays }) => {
  await openReminders()
  line(name).click()
  await vi.waitFor(() => field(label))
  await pressAndWait('确定')
  expect(said()).toBe('您未进行任何更改')
  await type({ [label]: days })
  answer = { result: 0, msg: '请填写正确的天数' }
  await pressAndWait('确定')
  expect(said()).toBe('请填写正确的天数')
  answer = { result: 1 }
  await pressAndWait('确定')
  expect(sent.at(-1)).toMatchObject({ intervalDays, isEnabled: 1 })
})

it('a reminder that was switched off keeps its days', async () => {
  await openReminders()
  line('R60').querySelector<HTMLElement>('[role=switch]')!.click()
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  expect(phone.confirm.mock.lastCall?.[1]).toBe('关闭提醒之后，会关闭首页提醒')
  expect(sent[0]).toMatchObject({ isEnabled: 0, intervalDays: -8 })
  line('R60').click()
  expect(said()).toBe('关闭的提醒无法修改，请开启后修改!')
})

it('an observer reads the reminders, and finds nothing to change them with', async () => {
  signInAs('ORG_PIG_VIEW')
  await openReminders()
  expect(document.querySelector('button, [role=switch]')).toBeNull()
})
