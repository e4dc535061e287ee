// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dateAddDays, ExDate, getWeekEndDate, minusDate, PUB_alterDays, PUB_DateDiff, today } from './dates'

vi.mock('@phone/page')

// A zone with summer time: in 2018 it began on 25 March and ended on 28 October.
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

// The days of a clock change are 23 or 25 hours long; counted in local time, 25 to 26 March would
// truncate to 0. The last row is 23 hours apart, which is no whole day.
it.each([
  ['2018-03-01', '2018-02-27', 2],
  ['2018-02-27', '2018-03-01', -2],
  ['2018-03-26', '2018-03-25', 1],
  ['2018-10-28', '2018-10-29', -1],
  ['2018-03-02 08:00', '2018-03-01 09:00', 0],
])('from %s back to %s are %i days', (first, second, days) => {
  // toBe tells -0 from 0, and truncating a negative part of a day gives -0; adding 0 levels that.
  expect(PUB_DateDiff(first, second, true) + 0).toBe(days)
  expect(PUB_DateDiff(first, second)).toBe(Math.abs(days))
})

it.each([
  ['2018-12-31', 1, '2019-01-01'],
  ['2018-03-01', -1, '2018-02-28'],
  ['2018-03-25', 1, '2018-03-26'],
  ['2018-10-28', 1, '2018-10-29'],
  ['2018-10-28', 0, '2018-10-28'],
])('%s and %i days is %s', (date, days, result) => {
  expect(PUB_alterDays(date, days)).toBe(result)
  expect(minusDate(date, String(-days))).toBe(result)
  expect(dateAddDays(new Date(`${date}T23:30`), days)).toBe(result)
})

it('takes today from the clock of the back-end', () => {
  vi.setSystemTime(new Date('2018-02-28T23:30'))
  expect(today()).toBe('2018-02-28')
  // 23:30 plus 45 minutes is 00:15 of the next day, and 2018 has no 29 February.
  localStorage.setItem('timeCache', String(45 * 60_000))
  expect(today()).toBe('2018-03-01')
})

it('ends a week on its Saturday', () => {
  expect(getWeekEndDate(new Date('2018-03-04T12:00'))).toBe('2018-03-10')
  expect(getWeekEndDate(new Date('2018-03-10T12:00'))).toBe('2018-03-10')
})

// Midnight itself reads as yesterday: its distance is 0, and only a negative one is today. 5 March
// 23:00 lies 25 hours before midnight, just past the limit for 昨天.
it.each([
  ['2018-03-07T13:05', '下午 1:05'],
  ['2018-03-07T12:30', '中午 12:30'],
  ['2018-03-07T00:00:01', '上午 00:00'],
  ['2018-03-07T00:00', '昨天00:00'],
  ['2018-03-06T00:10', '昨天00:10'],
  ['2018-03-05T23:00', '前天23:00'],
  ['2018-03-04T23:00', '2018-03-04'],
])('a message of %s reads %s', (time, text) => {
  vi.setSystemTime(new Date('2018-03-07T14:00'))
  const stamp = new Date(time).getTime()
  expect(ExDate.getConsTime(stamp)).toBe(text)
  // As seconds the stamp has 10 digits, so it is multiplied by 1000 again.
  expect(ExDate.getConsTime(String(stamp / 1000))).toBe(text)
})
