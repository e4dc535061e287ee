// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { bizSearchParam } from './bizSearchParam'

const stored = () => localStorage.getItem('searchParam')

it('keeps empty criteria, drops those not given, and forgets the ones before', () => {
  // The third argument is null and the fifth is never stored, so `statusId` and "to-do" are both
  // missing below.
  bizSearchParam.Set('', '', null, 5, 'to-do', '', '3')
  expect(stored()).toBe('{"keyWord":"","cycleId":"","LocationId":5,"EarTag1":"","milestoneIdList":"3"}')

  // 0 stays because only null and undefined are filtered out.
  bizSearchParam.SetItem({ parity: 0, LocationId: null })
  expect(stored()).toBe('{"parity":0}')
})
