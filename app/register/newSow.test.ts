// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { problemOf, type Draft } from './newSow'

vi.mock('@phone/page')

const choice = (id: string) => ({ id, name: id })
const nothing = choice('')
const empty: Draft = {
  breed: nothing,
  earTag1: '',
  earTag2: '',
  stage: nothing,
  days: '',
  parity: '',
  piglets: '',
  weight: '',
  house: nothing,
}
/**
 * Complete without piglets and weight, since a litter's figures may both be left out.
 */
const lactating: Draft = {
  ...empty,
  breed: choice('1'),
  earTag1: 'M1',
  stage: choice('4'),
  days: '3',
  parity: '2',
  house: choice('8'),
}

it('asks for one entry after the other', () => {
  const sow = { ...empty }
  const asked = [problemOf(sow)]
  // The entries stand in the order in which problemOf checks them, so each one filled in brings up
  // the next message, and the last leaves none.
  for (const entry of ['breed', 'earTag1', 'stage', 'days', 'parity', 'house'] as const) {
    Object.assign(sow, { [entry]: lactating[entry] })
    asked.push(problemOf(sow))
  }
  expect(asked).toEqual([
    '请选择母猪品种',
    '请输入耳标号',
    '请选择母猪当前阶段',
    '请输入母猪所属阶段天数',
    '请输入怀胎次数',
    '请选择母猪栋舍',
    undefined,
  ])
})

// The limits themselves, 30 piglets and 20 kg, still pass. A lone point counts as no weight.
it.each([
  ['', '', undefined],
  ['30', '20', undefined],
  ['0', '1.4', '仔猪数量不能为0'],
  ['', '1.4', '有窝均重,仔猪数量不能为0'],
  ['5', '', '有仔猪,窝均重不能为0'],
  ['5', '.', '有仔猪,窝均重不能为0'],
  ['31', '20', '仔猪数不能大于30头'],
  ['30', '20.5', '窝均重不能大于20公斤'],
])('%s piglets of %s kg: %s', (piglets, weight, problem) => {
  expect(problemOf({ ...lactating, piglets, weight })).toBe(problem)
  // The same figures raise no problem in another stage, where the litter isn't checked.
  expect(problemOf({ ...lactating, stage: choice('3'), piglets, weight })).toBeUndefined()
})
