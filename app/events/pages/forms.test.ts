// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { read, write } from '@/framework/storage'
import type { PickedSow, PickerMode } from '@/register/picker'
import { field, open, phone, press, runHere, said, signInAs, type } from '@/testPage'
import type { ChangedFarrowing, ExpectedSow, Farrowing } from '../farrowing'
import type { PigletWeight } from '../weights'
import avgWeigtPop from './avgWeigtPop.vue'
import QX_MatingCheckAdd_content from './QX_MatingCheckAdd_content.vue'
import QX_pig_BoarAdd_content from './QX_pig_BoarAdd_content.vue'
import QX_pig_BornAdd_content from './QX_pig_BornAdd_content.vue'

vi.mock('@phone/page')

type Typed = Record<string, string>

// Undone here and not inside the test, so that a failed expectation can't leave a frozen date to
// the tests after it.
afterEach(() => void vi.useRealTimers())

/** The herd list answers with a sow. */
function pick(mode: PickerMode, pigId: number, more: Partial<PickedSow> = {}) {
  // `more` comes last and so replaces the defaults. The sow travels as JSON text under the
  // picker's mode, and the returned tick lets the form render before a field is read.
  const sow = { pigId, pigEarTag: `A${pigId}`, pigLocation: '', infantnum: 9, stoneDays: 5, ...more }
  phone.publish(mode, JSON.stringify(sow))
  return nextTick()
}

// A case has either `kept` or `problem`. Untouched fields give the defaults, typed weights are
// kept with two decimals (1.236 becomes 1.24), and the limit itself still passes: 20 is kept,
// 20.01 is not. A lone point counts as not filled in.
it.each<{ typed: Typed; kept?: PigletWeight; problem?: string }>([
  { typed: {}, kept: { healthweight: '1.20', weakWeight: '0.90' } },
  { typed: { 健仔: '1.236', 弱仔: '20' }, kept: { healthweight: '1.24', weakWeight: '20.00' } },
  { typed: { 健仔: '20.01' }, problem: '猪仔重量不能大于20公斤' },
  { typed: { 健仔: '.' }, problem: '请填写健仔重量信息' },
  { typed: { 弱仔: '' }, problem: '请填写弱仔重量信息' },
])('takes $typed as the usual weights, or says why not', async ({ typed, kept, problem }) => {
  localStorage.setItem('pigPageType', '1')
  open(avgWeigtPop)
  await type(typed)
  press('保存')
  expect(said()).toBe(problem)
  // A refused weight must leave nothing in the store, and the to-do form must not hear of it
  // either.
  expect(read('defaultWeight')).toEqual(kept ?? null)
  if (kept)
    expect(phone.run.mock.calls).toEqual([
      [{ window: 'QX_TaskConfirm', popover: 'content' }, 'finishWeights', kept],
    ])
  else expect(phone.run).not.toHaveBeenCalled()
})

/**
 * Complete as it stands, with 12 piglets in all, so that each case below fails only for what it
 * changes.
 */
const changed: ChangedFarrowing = {
  Pigid: 7,
  earTag: 'A7',
  bornDate: '2026-05-08',
  healthNum: 10,
  weakNum: 2,
  deathNum: 0,
  mumNum: 0,
  locationId: 4,
  locationName: '产房1舍',
  bornType: '难产',
  waitflag: false,
  recordId: 12,
  weights: '',
  shown: {
    birthTypeId: 1,
    bornDate: '2026-05-08',
    normalNumber: 10,
    weakNumber: 2,
    deathNumber: 0,
    mummyNumber: 0,
    childrenWeight: '',
  },
}
// 15 + 10 + 6 = 31 is one more than allowed. An emptied field counts as 0. Where house and sow are
// both missing, the house is named first. The observer is turned away although the record is
// complete.
it.each<{ counts: Typed; problem: string; house?: string; earTag?: string; role?: string }>([
  { counts: { 健仔: '15', 弱仔: '10', 死胎: '6' }, problem: '产仔总量不能大于30,请重新输入' },
  { counts: { 健仔: '0', 弱仔: '' }, problem: '产仔数量不能为0' },
  { house: '', earTag: '', counts: {}, problem: '您还未选择栋舍' },
  { earTag: '', counts: {}, problem: '信息不完整,请填写完整信息' },
  { role: 'ORG_PIG_VIEW', counts: {}, problem: '抱歉 观察员无此权限' },
])(
  'does not go on with $counts: $problem',
  async ({ house = '产房1舍', earTag = 'A7', role, counts, problem }) => {
    if (role) signInAs(role)
    // Written before the form opens, which fills itself from this record.
    write('revirseBornData', { ...changed, locationName: house, earTag })
    open(QX_pig_BornAdd_content)
    await type(counts)
    press('下一步')
    expect(said()).toBe(problem)
    expect(phone.openWindow).not.toHaveBeenCalled()
  },
)

it('hands a litter that lives to the scales, with the day on which the to-do form found it', async () => {
  // Only `Date` is faked; timers go on running, so nothing that waits for them hangs. Month 4 is
  // May: three days before 8 May is 5 May. At six in the morning UTC still has 7 May in a zone
  // eight hours ahead, so a day taken from UTC would come out wrong there.
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 6), toFake: ['Date'] })
  const sow: ExpectedSow = { bornEarTag: 'A7', bornPigId: 7, stoneDays: 3, pageFrom: 'QX_TaskConfirm' }
  write('needBornData', sow)
  open(QX_pig_BornAdd_content)
  await type({ 健仔: '9' })
  press('下一步')
  // The to-do form names the sow but no house, so the first press stops here, and the same form
  // goes on once a house has been chosen.
  expect(said()).toBe('您还未选择栋舍')
  runHere('SetBuildValue', JSON.stringify({ type: 'location', content: '产房1舍', id: 4 }))
  press('下一步')
  expect(phone.openWindow).toHaveBeenCalledWith('QX_pigBornAddDetail')
  expect(read<Farrowing>('addBornData')).toMatchObject({
    Pigid: 7,
    bornDate: '2026-05-05',
    healthNum: '9',
    weakNum: '0',
  })
  // Used up by the form, so that a later opening doesn't start with this sow again.
  expect(localStorage.getItem('needBornData')).toBeNull()
})

it('piglets are not fostered to their own dam, and the form does not show her either', async () => {
  open(QX_pig_BoarAdd_content)
  // The same sow is picked first as giver and then as receiver. The refusal leaves the receiver
  // empty without blocking the next choice.
  await pick('onSelectPigItemTag_boardlocal', 1)
  await pick('onSelectPigItemTag_boardpurpose', 1)
  expect([said(), field('目标母猪').value]).toEqual(['请另外选择一头目标母猪', ''])
  await pick('onSelectPigItemTag_boardpurpose', 2)
  expect(field('目标母猪').value).toBe('A2')
})

it('a checked sow stays in her house until another one is chosen', async () => {
  const houses = ['妊娠1舍', '妊娠2舍'].map((title, at) => ({
    id: at + 4,
    title,
    value: at + 4,
    locaType: 2,
  }))
  write('conditionDatas', { locationList: { contentId: '', dataArray: houses } })
  open(QX_MatingCheckAdd_content)
  const check = async (pigId: number, pigLocation: string) => {
    await pick('onSelectPigItemTag_check', pigId, { pigLocation })
    return field('转入栋舍').value
  }
  // The picks run one after another on the same form. The third sow has no house, and the field
  // must go empty instead of keeping the house of the second.
  expect([await check(1, '妊娠1舍'), await check(2, '妊娠2舍'), await check(3, '')]).toEqual([
    '妊娠1舍',
    '妊娠2舍',
    '',
  ])
  // From here on the house is the user's own choice, and picking a sow who stands elsewhere no
  // longer replaces it.
  await runHere('SetBuildValue', JSON.stringify({ type: 'location', content: '产房1舍', id: 7 }))
  expect(await check(1, '妊娠1舍')).toBe('产房1舍')
})
