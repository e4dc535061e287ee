// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { TodoPigRow } from '@contract/home'
import { open, press } from '@/testPage'
import TodoRow from './TodoRow.vue'

vi.mock('@phone/page')

const row: TodoPigRow = {
  pigId: 7,
  earTag1: 'M7',
  locationId: 3,
  locationDesc: '产房1舍',
  cycleName: '妊娠',
  msDate: 110,
  since: '2017-01-09',
  bornDay: 400,
  lastMilstoneId: 3,
  lastMilstoneName: '妊娠',
  beginDays: 4,
  endDays: 6,
  startDate: '2017-05-03',
  endDate: '2017-05-05',
  todoitemId: '1',
  fixEventId: 60,
  status: '',
  infantCurrentNumber: '',
  abnormalFlag: '',
}

it.each<[about: string, sow: Partial<TodoPigRow>, bubble: string, mark: string, button?: string]>([
  ['is due soon', {}, '今离生产期还剩4天', '预计05/03'],
  ['is due today', { beginDays: 0, endDays: -1 }, '今已进入生产期', ''],
  ['may be weaned', { lastMilstoneId: 4, beginDays: -2, endDays: 3 }, '今已进入断奶期2天', '预计05/03'],
  [
    'is overdue',
    { lastMilstoneId: 2, beginDays: -10, endDays: -1 },
    '今已超配种期1天',
    '最迟05/05',
    '恢复状态',
  ],
])('a sow of a to-do who %s', async (_, sow, bubble, mark, button) => {
  const taps: string[] = []
  open(TodoRow, {
    row: { ...row, ...sow },
    onTick: () => taps.push('tick'),
    onRestore: () => taps.push('restore'),
  })
  const text = (part: string) => document.querySelector(part)?.textContent.replace(/\s/g, '')
  expect([text('.bubble'), text('.mark') ?? '', text('button')]).toEqual([bubble, mark, button])
  document.querySelector<HTMLElement>('[role=checkbox]')!.click()
  document.querySelector<HTMLElement>('.bubble')!.click()
  if (button) await press(button)
  expect(taps).toEqual(button ? ['tick', 'restore'] : ['tick'])
})
