// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import * as codes from './codes'

// The degree row sits on the edges of its steps: 11 gives ceil(1.1) = 2 and so degree20, while
// 10.5 lies between two steps and gets no class.
it.each([
  [
    codes.PUB_getToDoMsgByfixEventId,
    { 17: '配种', 58: '生产', 60: '生产', 119: '分栏', 39: '', 97: '', [-10]: '' },
  ],
  [codes.PUB_getfixeventIdByabnormal, { 96: '30', 39: '40', 119: '', 200: '' }],
  [codes.PUB_getToDoNameBymiles, { 3: '生产', 4: '断奶', 9: '配种', 10: '' }],
  [
    codes.PUB_calculatorDegree,
    {
      [-3]: 'degree0',
      0: 'degree0',
      1: 'degree10',
      10.5: '',
      11: 'degree20',
      90: 'degree90',
      91: 'degree100',
      500: 'degree100',
    },
  ],
  [codes.PUB_getActiveDegree, { [-1]: '0%', 3: '95%', 4: '' }],
])('names codes: %o', (lookUp, names) => {
  // Object keys are text, so each is turned back into a number; the code on both sides shows which
  // one failed.
  for (const [code, name] of Object.entries(names)) expect([code, lookUp(Number(code))]).toEqual([code, name])
})

it('names the event that a reminder is counted from', () => {
  const name = codes.ExSystem.PUB_remindNameById
  expect([name(3, 1), name('60', 0), name(9, 1), name(3, 2)]).toEqual(['配种', '生产', '', ''])
})

it('offers the houses that suit a stage, the best first', () => {
  // Has to come before the list is stored, since it checks the fallback to no houses.
  expect(codes.PUB_matchStoneLocation('', '3')).toEqual([])
  const dataArray = codes.getLocalArray(
    [1, 0, 1, 2, 3].map((locType, id) => ({ id, desc: `${id}舍`, locType })),
  )
  localStorage.setItem('conditionDatas', JSON.stringify({ locationList: { dataArray } }))
  const houses = (name: string, code: string | number) =>
    codes.PUB_matchStoneLocation(name, code).map(house => house.id)
  // The order follows the house types, not the list: type 0 gives id 1, then type 1 gives ids 0
  // and 2.
  expect(houses('引种后备', '')).toEqual([1, 0, 2])
  // Number('6,7,8,9') is NaN, so the name alone decides here.
  expect(houses('空怀', '6,7,8,9')).toEqual([0, 2])
  expect([houses('', 3), houses('', '4'), houses('出售', 11)]).toEqual([[3], [4], []])
})
