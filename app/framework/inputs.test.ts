// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@phone/page'
import { IsNull, noRepeatClick, PUB_checkNull } from './helpers'
import { isEmojiCharacter, isPhone, onlyEarTag, onlyNumber, onlyPigWeight } from './inputs'

// The fields' filters are plain functions of a text. The mock is for noRepeatClick, whose refusal
// ends in a toast.
vi.mock('@phone/page')

const said = () => vi.mocked(toast).mock.calls.map(([text]) => text)

beforeEach(() => {
  localStorage.clear()
  vi.mocked(toast).mockClear()
})

// A prefix of 0, 86 or 17951 is cut only when exactly eleven digits beginning with 1 follow, so
// 17951 13800000000 passes, while a plus sign or a blank fails.
it.each([
  ['13800000000', true],
  ['8613800000000', true],
  ['1795113800000000', true],
  ['17612345678', true],
  ['16612345678', true],
  ['17412345678', true],
  ['19912345678', true],
  ['12345678901', false],
  ['138000000000', false],
  ['138 00000000', false],
  ['+8613800000000', false],
  ['', false],
])('mobile number %o: %o', (text, valid) => expect(isPhone(text)).toBe(valid))

it.each([
  ['健康😀', true],
  ['1\u20e3', true],
  ['☀', true],
  ['晴☀', false],
  ['精神不振', false],
])('emoji in %o: %o', (text, found) => expect(isEmojiCharacter(text)).toBe(found))

it('keeps what belongs into weights and ear tags', () => {
  expect(onlyNumber('12a.5kg')).toBe('12.5')
  expect(onlyEarTag('大白-A_1 (2)。')).toBe('大白-A_12')
  // An unfinished "12." has to survive, or nobody could type the decimals. "x0.5" yields 0.5
  // because the pattern for numbers below one isn't tied to the start.
  const kept = {
    '12': '12',
    '12.': '12.',
    '12.5x': '12.5',
    '12.34.5': '12.34',
    'x0.5': '0.5',
    '0': '',
    '012': '',
  }
  for (const [typed, weight] of Object.entries(kept)) expect(onlyPigWeight(typed), typed).toBe(weight)
})

it.each([
  [[undefined, null, '', 0, false, []], true, true],
  [['null'], true, false],
  [['0', ' ', 5, [0], {}], false, false],
])('%o: empty %o, strictly %o', (values, empty, strictly) => {
  for (const value of values) expect([IsNull(value), PUB_checkNull(value)]).toEqual([empty, strictly])
})

it('refuses a second tap for a moment', () => {
  vi.useFakeTimers()
  const bind = vi.fn()
  // Taps fall at 0, 500 and 1100 ms. The refused one doesn't prolong the wait, which ends at 1000,
  // so the third runs.
  for (const wait of [500, 600, 0]) {
    noRepeatClick(bind, 3, 1000)
    vi.advanceTimersByTime(wait)
  }
  vi.useRealTimers()
  expect(bind).toHaveBeenCalledTimes(2)
  expect(said()).toEqual(['请勿重复点击'])
})
