import { expect, it, vi } from 'vitest'
import { weekOf, type Calendar } from './week'

vi.mock('@phone/page')

const lunar = { monthDay: '', week: '', weekOfYear: '', lunarDesc: '', suitable: [], avoid: [] }
const calendar = (days: Record<string, object>) =>
  ({ currentDate: { date: '2026-12-30', lunar }, ...days }) as Calendar

it.each([
  ['2026-12-30', { 30: 3, 90: 1 }, { label: '今天', counts: { 30: 3, 90: 1 } }],
  ['2026-12-30', { 0: 0 }, { label: '今天', counts: { 0: 0 } }],
  ['2026-12-31', { 0: 0 }, { label: '明天', counts: null }],
  ['2027-01-02', { 0: 0, '-10': 2 }, { label: '01月02日', counts: { 0: 0, '-10': 2 } }],
])('%s with %j shows %o', (date, day, shown) => {
  expect(weekOf(calendar({ [date]: day })).find(one => one?.date === date)).toMatchObject(shown)
})

it('keeps a day that a later answer leaves out', () => {
  const before = weekOf(calendar({ '2027-01-02': { 30: 1 } }))
  const after = weekOf(calendar({ '2026-12-31': { 60: 1 } }), before)
  expect(after.map(day => day?.label)).toEqual([
    '今天',
    '明天',
    undefined,
    '01月02日',
    undefined,
    undefined,
    undefined,
  ])
})
