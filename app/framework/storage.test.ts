// @vitest-environment happy-dom
import type { LoginReply } from '@contract/account'
import { beforeEach, describe, expect, it } from 'vitest'
import { currentFarm, environmentOf, Exconfig, ExStorage, forget, lastAccount, read, take } from './storage'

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
  expect((['searchParam', 'weaning', 'DebugSwitch'] as const).map(ExStorage.Get)).toEqual(['{}', '', 'true'])

  Exconfig.SaveConfigData({ ...reply, maxDays: null as never })
  expect(read('pigFarmConfig')).toEqual({})
})

it.each([undefined, '', '{broken', '{}', '[null]'])(
  'starts no half session when the environment data is %o',
  data => {
    expect(Exconfig.SaveConfigData({ ...reply, data: data as string })).toBe(false)
    expect(localStorage).toHaveLength(0)
  },
)

describe('what the phone keeps', () => {
  const kept = { platform: '1', sowPigData: '[{}]', historyarr: '{}', signData: '{}', needBornData: '{}' }
  const left = () => Object.keys(kept).filter(key => localStorage.getItem(key) !== null)
  beforeEach(() => {
    Exconfig.SaveConfigData(reply)
    Object.assign(localStorage, kept)
  })
  const logOut = () => forget('session', 'handOver')
  const logIn = (userId: number) => Exconfig.SaveConfigData({ ...reply, userId })

  it.each([
    ['the app was ended on the way to a form', () => forget('handOver'), 4],
    ['the same user logs in after an expired session', () => logIn(5), 5],
    ['the user logs out: searched ear tags and the half-entered herd stay', logOut, 3],
    ['the same user comes back', () => (logOut(), logIn(5)), 3],
    ['another one logs in: the half-entered herd waits for its farm', () => logIn(6), 2],
    ['another one comes after the log-out', () => (logOut(), logIn(6)), 2],
  ])('%s', (_, happens, count) => {
    happens()
    expect(left()).toEqual(Object.keys(kept).slice(0, count))
    expect(localStorage.getItem('QX_EP')).not.toBeNull()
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
