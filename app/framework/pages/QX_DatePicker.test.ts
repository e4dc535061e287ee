// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { open, phone } from '@/testPage'
import QX_DatePicker from './QX_DatePicker.vue'

// Each test stores what an opener would leave, presses a button and checks three things: who was
// told the date, how often, and what remains in localStorage.
vi.mock('@phone/page')

const DAY = 86_400_000

/** Opens the picker with what the opener has stored, and presses a button. */
async function pick(stored: Record<string, string | number | object>, button = '确定') {
  for (const [key, value] of Object.entries(stored))
    localStorage.setItem(key, typeof value === 'object' ? JSON.stringify(value) : String(value))
  open(QX_DatePicker)
  // The buttons are looked up once Vue has had a tick to render.
  await nextTick()
  const pressed = [...document.querySelectorAll('button')].find(found => found.textContent === button)!
  pressed.click()
  // The second click stands for a double tap; the date must still go out once.
  pressed.click()
}

beforeEach(() => {
  // Months count from 0, so this is 8 May. At 23:00 a date taken in UTC would already be the 9th
  // wherever local time is an hour or more behind. Only Date is faked, so other timers run
  // normally.
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 23), toFake: ['Date'] })
  localStorage.clear()
})
afterEach(() => void vi.useRealTimers())

// Month 0 of 2027 is December 2026, so the limit 2027-0-20 means 2026-12-20, and the later preset
// is lowered to it.
it.each([
  ['today', {}, '2026-05-08'],
  ['today by the clock of the server', { timeCache: DAY }, '2026-05-09'],
  ['the preset day', { defaultDate: '2026-3-5' }, '2026-03-05'],
  ['the first day allowed', { defaultDate: '2001-01-01' }, '2016-01-01'],
  ['the last day allowed', { endDate: '2027-0-20', defaultDate: '2030-01-01' }, '2026-12-20'],
  ['the first day of the opener', { chooseBeginDate: '2026-06-01', endDate: '2026-12-31' }, '2026-06-01'],
])('offers %s, and tells all who listen, once', async (_, stored, date) => {
  await pick(stored)
  expect(phone.publish.mock.calls).toEqual([['setCommitDate', date]])
  // The clock difference outlives the picker; the opener's settings don't.
  expect(Object.keys(localStorage)).toEqual(Object.keys(stored).filter(key => key === 'timeCache'))
})

const form = { windowName: 'QX_pig_BreedAdd', contentName: '', callFunc: 'setCommitDate' }
// The kind may be stored as a number or as text. With 1 the popover is "content", although
// contentName is empty.
it.each([
  [1, 'content'],
  ['0', ''],
])('hands the date to the function that the opener named (kind %s)', async (windowType, popover) => {
  await pick({ datePickerSet: { ...form, windowType } })
  expect(phone.run.mock.calls).toEqual([
    [{ window: 'QX_pig_BreedAdd', popover }, 'setCommitDate', '2026-05-08'],
  ])
  expect(phone.publish).not.toHaveBeenCalled()
})

it('leaves nothing for the next form when it is cancelled', async () => {
  await pick({ endDate: '2026-12-31', datePickerSet: { ...form, windowType: 1 } }, '取消')
  expect(phone.run).not.toHaveBeenCalled()
  expect(phone.publish).not.toHaveBeenCalled()
  expect(localStorage.length).toBe(0)
})
