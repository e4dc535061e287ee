/*
 * Checks the countdown and its text against a fake clock that starts at 0, so an `end` in ms is
 * also the time since the test began.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { timeText, useTimeLeft } from './timeLeft'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

it.each([
  [90_061, '1天01小时01分01秒'],
  [86_400, '1天00小时00分00秒'],
  [59, '00小时00分59秒'],
  [0, '0天0小时0分0秒'],
])('%i seconds read %s', (left, text) => expect(timeText(left)).toBe(text))

it('ends once, goes on for an offer that is extended, and stops with its card', async () => {
  const end = ref<number>()
  const over = vi.fn()
  const card = effectScope()
  const left = card.run(() => useTimeLeft(() => end.value, { over }))!
  vi.advanceTimersByTime(5000)
  expect([left.value, over.mock.calls.length]).toEqual([null, 0])

  end.value = 7500
  await nextTick()
  expect(left.value).toBe(2)
  // The ticks fall at 6000 and 7000; the second reads 0 with 500 ms still to go, so `over` waits
  // for the one at 8000.
  vi.advanceTimersByTime(2000)
  expect([left.value, over.mock.calls.length]).toEqual([0, 0])
  vi.advanceTimersByTime(7000)
  expect([left.value, over.mock.calls.length]).toEqual([0, 1])

  end.value = 20_000
  await nextTick()
  vi.advanceTimersByTime(2000)
  expect(left.value).toBe(4)
  // Stopping the scope clears the interval, and the 4 stays as it was.
  card.stop()
  vi.advanceTimersByTime(9000)
  expect([left.value, over.mock.calls.length]).toEqual([4, 1])
})
