// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { read, write } from '@/framework/storage'
import { farm, field, open, phone, press, runHere, said, type } from '@/testPage'
import type { Giver } from '../fostering'
import type { ChangedWeaning } from '../weaning'
import QX_MatingCheckAdd_content from './QX_MatingCheckAdd_content.vue'
import QX_pig_BoarAdd_content from './QX_pig_BoarAdd_content.vue'
import QX_pig_WeaningAdd_content from './QX_pig_WeaningAdd_content.vue'

// vitest lifts this call above the imports, so the forms get the mocked phone module from the
// moment they load.
vi.mock('@phone/page')

/**
 * A choice reaches the form as one JSON text. The handler's name alone tells a house from a
 * fostering reason.
 */
const pick = (handler: string, content: string, id: number) =>
  runHere(handler, JSON.stringify({ type: '', content, id }))
/**
 * An infantnum of '' is a sow without a litter on record, 0 one whose litter has nobody left; the
 * forms treat the two differently. The returned tick lets the form show the sow before a test
 * types on.
 */
function pickSow(channel: string, pigId: number, infantnum: number | '') {
  phone.publish(channel, JSON.stringify({ pigId, pigEarTag: `A${pigId}`, infantnum }))
  return nextTick()
}
/**
 * The second argument of each phone.run call, in the order of the calls.
 */
const ran = () => phone.run.mock.calls.map(([, name]) => name)

// With 8 alive, 9 can't be weaned without fostering, and 3 sold with 0 weaned leaves 5 that must
// have died of something. Without a litter the birth weight is needed and sets the limit: 10
// piglets of 1.5 kg weigh 15 kg, so 150.1 is over ten times that.
it.each<{ infantnum: number | ''; typed: Record<string, string>; problem: string }>([
  { infantnum: 8, typed: { 断奶头数: '9', 断奶窝总重: '60' }, problem: '需要添加寄养流程' },
  { infantnum: 8, typed: { 断奶头数: '0', 出售数: '3' }, problem: '请选择死亡原因' },
  { infantnum: 8, typed: { 断奶头数: '8', 断奶窝总重: '0' }, problem: '断奶窝重不能为0' },
  { infantnum: 0, typed: { 断奶头数: '1', 断奶窝总重: '6' }, problem: '需要添加寄养流程' },
  { infantnum: '', typed: { 断奶头数: '10', 断奶窝总重: '.' }, problem: '请填写断奶重量后再继续!' },
  { infantnum: '', typed: { 断奶头数: '10', 断奶窝总重: '60' }, problem: '请填写产仔均重信息' },
  {
    infantnum: '',
    typed: { 断奶头数: '31', 断奶窝总重: '60', 产仔均重: '1' },
    problem: '断奶数量不能大于30头',
  },
  {
    infantnum: '',
    typed: { 断奶头数: '10', 断奶窝总重: '150.1', 产仔均重: '1.5' },
    problem: '断奶总重超过了窝总重的10倍',
  },
])(
  'with $infantnum piglets alive, weaning $typed is refused: $problem',
  async ({ infantnum, typed, problem }) => {
    const sent = farm()
    open(QX_pig_WeaningAdd_content)
    pickSow('onSelectPigItemTag_wean', 7, infantnum)
    await pick('SetBuildValue', '待配1舍', 3)
    await type(typed)
    await press('保存')
    expect(said()).toBe(problem)
    // The problem has to stop the save before any request leaves.
    expect(sent).toEqual([])
  },
)

// 150 kg is exactly ten times 10 × 1.5 and passes. The 36 of the second sow pass as well, since
// the limit of 30 is for a sow without a litter.
it('a weaning without a litter on record tells what its piglets weighed, the next one with a litter does not', async () => {
  const sent = farm()
  open(QX_pig_WeaningAdd_content)
  await pick('SetBuildValue', '待配1舍', 3)
  await pickSow('onSelectPigItemTag_wean', 7, '')
  await type({ 断奶头数: '10', 断奶窝总重: '150', 产仔均重: '1.5' })
  await press('保存')
  // The empty ear tag shows that the first save is through; a press before that would still find
  // sow 7 in the form.
  await vi.waitFor(() => expect(field('母猪耳标').value).toBe(''))
  await press('保存')
  expect(said()).toBe('请选择断奶母猪后再继续!')

  // The house isn't picked again: both records carry locationId 3, so the form keeps it from one
  // save to the next.
  await pickSow('onSelectPigItemTag_wean', 8, 36)
  await type({ 断奶头数: '36', 断奶窝总重: '250' })
  await press('保存')
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  const nobodyLeft = { saleQty: 0, deathQty: 0, deathReasonId: 0 }
  // What was typed travels as text, what the form fills in as a number. The second record's birth
  // weight is 0, not the 1.5 of the sow before.
  expect(sent).toMatchObject([
    { pigId: 7, count: '10', bornAvgWeight: '1.5', locationId: 3, ...nobodyLeft },
    { pigId: 8, count: '36', bornAvgWeight: 0, locationId: 3, ...nobodyLeft },
  ])
})

it('a sow from the list of lactating ones may have no litter on record', () => {
  // Stored before the form opens, because no channel announces this sow. Her currentNumber of 0
  // comes with nestInfo null and must not pass for a litter of 0.
  write('selectgestation', { pigId: 7, earTag1: 'A7', currentNumber: 0, nestInfo: null })
  open(QX_pig_WeaningAdd_content)
  expect([field('断奶头数').placeholder, field('产仔均重').value]).toEqual(['还没有仔猪信息', ''])
})

it('a weaning is changed in its day and weight alone', async () => {
  const sent = farm()
  // The tag has a hyphen of its own, which has to reach the field unharmed.
  const weaning = { changeWeanId: 7, changeWeanEartag: 'A-7', changeWeanDate: '2026-05-08' }
  write('changeWeanData', { ...weaning, weaningQty: 10, weaningWeight: 60 } as ChangedWeaning)
  open(QX_pig_WeaningAdd_content)
  expect([field('母猪耳标').value, field('断奶头数').readOnly]).toEqual(['A-7', true])
  await type({ 断奶窝总重: '66.5' })
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  const shown = { weaningDate: '2026-05-08', weight: 60 }
  // An exact match, so no other field may travel along. The record shown holds the day and weight
  // the form opened with, 60 beside the new 66.5.
  expect(sent).toEqual([
    { action: 'changePigWeaningData', pigId: 7, weaningDate: '2026-05-08', weight: '66.5', shown },
  ])
  // The stored weaning has to go once it is saved, or the form would open on this change again.
  expect([ran(), read('changeWeanData')]).toEqual([['refreshweanData'], null])
})

it('a litter of the litter list is weaned with its own figures, and that list loads again', async () => {
  farm()
  // All 9 of the litter are weaned below, so nobody is left to be sold or dead and no reason is
  // asked for.
  write('selectInfant', { nestId: 12, pigId: 7, earTag1: 'A7', currentNumber: 9 })
  open(QX_pig_WeaningAdd_content)
  await pick('SetBuildValue', '待配1舍', 3)
  await type({ 断奶头数: '9', 断奶窝总重: '60' })
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  expect(phone.alert.mock.lastCall).toContain('添加断奶记录成功，返回窝列表。')
  // Two functions are run for the list, in this order, and the stored litter is gone.
  expect([ran(), read('selectInfant')]).toEqual([['refreshinfantData', 'refurbishInfant'], null])
})

it('piglets are fostered to another sow with a litter, no more than there are', async () => {
  const sent = farm()
  // The giver's id is text while a picked sow's is a number; 7 must still be recognised as the
  // same sow.
  const giver: Giver = { localPigId: '7', localPigTag: 'A7', infantNo: 'A7-1', currentNum: 9 }
  write('boardata', giver)
  open(QX_pig_BoarAdd_content)
  const taker = (id: number, piglets: number | '') => pickSow('onSelectPigItemTag_boardpurpose', id, piglets)
  await taker(7, 9)
  expect(said()).toBe('请另外选择一头目标母猪')
  // A sow without a litter is named as soon as she is picked, and the save below refuses her once
  // more.
  await taker(8, '')
  expect(said()).toBe('目标母猪A8没有仔猪信息')
  await pick('setboardreason', '奶水不足', 51)
  await type({ 寄养数量: '10' })
  await press('保存')
  expect(said()).toBe('目标母猪A8没有仔猪信息,请添加生产')
  // The 10 still in the field are measured against the giver's 9, not the taker's 12. Giving away
  // all 9 is allowed.
  await taker(8, 12)
  await press('保存')
  expect(said()).toBe('寄养的数量需小于总仔猪的数量')
  await type({ 寄养数量: '9' })
  await press('保存')
  // First the waiting list is closed by name, then, without a name, the form's own window.
  await vi.waitFor(() => expect(phone.closeWindow.mock.calls).toEqual([['QX_pig_BoardWait'], []]))
  expect(sent).toMatchObject([{ fromPigId: '7', toPigId: 8, boardQty: '9', reason: '奶水不足' }])
})

it('an abortion has a reason, and another outcome forgets it', async () => {
  const sent = farm()
  open(QX_MatingCheckAdd_content)
  await press('保存')
  expect(said()).toBe('您还未选择流产原因')
  // Tried again until the reason is there to be pressed.
  await vi.waitFor(() => press('应激'))
  await pickSow('onSelectPigItemTag_check', 7, '')
  await pick('SetBuildValue', '妊娠1舍', 3)
  await press('保存')
  await vi.waitFor(() => expect(field('母猪耳标').value).toBe(''))
  // The reason pressed by its text travels as its id.
  expect(sent).toMatchObject([{ pigId: 7, testResult: '2', abortionReasonId: 23 }])
  expect(document.body.textContent).not.toContain('怀孕')
})
it('a sow who returned is found with the tick of the list that opened the form', async () => {
  const sent = farm()
  // The list leaves its ticked sows here, together with the function that loads it again. It must
  // be stored before the form opens.
  write('communitDatatWnd', {
    sourceName: 'QX_gestation',
    reFreshFunc: 'TGestation.refreshinfo',
    data: {
      postData: [{ pigId: 7, earTag1: 'A7', milestoneId: 3, since: '2026-06-06', buildingMsg: '妊娠1舍' }],
    },
  })
  // These two keys are set as bare text; with them the form starts on testResult 3, where it
  // started on 2 in the test above.
  localStorage.setItem('TempWindow', 'pig_MatingCheck')
  localStorage.setItem('Temptype', 'ReturnStrus')
  open(QX_MatingCheckAdd_content)
  await pick('SetBuildValue', '待配1舍', 3)
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  expect(sent).toMatchObject([{ pigId: 7, testResult: '3', abortionReasonId: '' }])
  // After the save the list's own function is run, and both the ticked sows and Temptype are
  // cleared away.
  expect([ran(), read('communitDatatWnd')]).toEqual([['TGestation.refreshinfo'], null])
  expect(localStorage.getItem('Temptype')).toBeNull()
})
