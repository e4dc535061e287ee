// @vitest-environment happy-dom
import type { LoginReply } from '@contract/account'
import { beforeEach, describe, expect, it } from 'vitest'
import {
  currentFarm,
  environmentOf,
  Exconfig,
  ExStorage,
  forgetAccount,
  lastAccount,
  read,
  take,
} from './storage'

const reply = {
  token: 't1',
  userId: 5,
  UnitId: 12,
  UnitName: '一号场',
  maxDays: { weaning: 21, nonpregnant: 7, childCare: 40, fatten: 110 },
  data: '[{"QX_EP":{"api":"a"},"QX_PIC":{"api":"p"}},{"QX_EP":{"api":"b"}}]',
} as LoginReply

beforeEach(() => localStorage.clear())

it('starts a session with its farm, cycle days and the addresses of the back-end', () => {
  ExStorage.Set('searchParam', '{"parity":3}')
  ExStorage.Set('weaning', 'Y')
  ExStorage.Set('DebugSwitch', true)
  expect(Exconfig.SaveConfigData(reply)).toBe(true)
  expect(currentFarm()).toMatchObject({ curPigfarmId: '12', curPigfarmName: '一号场', address: '' })
  expect(read('pigFarmConfig')).toMatchObject({ cycleConfig: { weaningCycle: 21, fatteningCycle: 110 } })
  expect([environmentOf('QX_EP')?.api, environmentOf('QX_PIC')?.api]).toEqual(['b', 'p'])
  expect(['searchParam', 'weaning', 'DebugSwitch'].map(ExStorage.Get)).toEqual(['{}', '', 'true'])
})

it.each([undefined, '', '{broken', '{}'])('starts no half session when the environment data is %o', data => {
  expect(Exconfig.SaveConfigData({ ...reply, data: data as string })).toBe(false)
  expect(localStorage).toHaveLength(0)
})

describe('a half-entered herd', () => {
  const left = () => ['sowPigData', 'platform', 'QX_EP'].filter(ExStorage.Get)
  beforeEach(() => {
    Exconfig.SaveConfigData(reply)
    ExStorage.Set('sowPigData', '[{"stage":3}]')
    ExStorage.Set('platform', '1')
  })

  it.each([
    ['waits', 'logs in again', () => Exconfig.SaveConfigData(reply), ['sowPigData', 'platform', 'QX_EP']],
    ['is gone', 'has logged out', forgetAccount, ['platform', 'QX_EP']],
    [
      'is gone',
      'was followed by another',
      () => Exconfig.SaveConfigData({ ...reply, userId: 6 }),
      ['platform', 'QX_EP'],
    ],
  ])('%s when its account %s', (_what, _when, happens, keys) => {
    happens()
    expect(left()).toEqual(keys)
  })
})

it('knows the last account after a registration and after a log-in', () => {
  Exconfig.SetDefaultAccount('13800000000')
  expect(lastAccount()).toBe('13800000000')
  ExStorage.Set('defaultAccount', '13900000000')
  expect(lastAccount()).toBe('13900000000')
})

it('hands a record over once', () => {
  ExStorage.Set('PopName', '{"popName":"location"}')
  expect([take('PopName'), take('PopName')]).toEqual([{ popName: 'location' }, null])
})
