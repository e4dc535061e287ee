// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { leftOver, noneWeaned, weanedProblem, type Litter } from '@/framework/weaning'
import { refusals } from '@/framework/form/save'
import { farm, field, open, phone, runHere, said, type } from '@/testPage'
import WeanedLines from './WeanedLines.vue'

vi.mock('@phone/page')

/**
 * Mounts the lines under a parent that keeps what they emit, as `v-model` would. The returned ref
 * is the entry as that parent holds it.
 */
function formOf(litter: Litter, pigId = 0) {
  const weaned = ref(noneWeaned())
  open(
    defineComponent(
      () => () =>
        h(WeanedLines, {
          modelValue: weaned.value,
          'onUpdate:modelValue': value => (weaned.value = value),
          litter,
          pigId,
          handler: 'setreason',
        }),
    ),
  )
  return weaned
}

it('accounts for each piglet that was not weaned', async () => {
  const weaned = formOf(10)
  // 10 alive less 7 weaned leaves 3; with 1 of them sold, the deaths are filled in as 2.
  await type({ 断奶头数: '7', 出售数: '1' })
  expect(field('死亡数').value).toBe('2')
  expect(weanedProblem(weaned.value, 10)).toBe('请选择死亡原因')
  await runHere('setreason', JSON.stringify({ type: 'leaveReason', content: '压死', id: 12 }))
  expect(weanedProblem(weaned.value, 10)).toBe('')
  expect(leftOver(weaned.value, 10)).toEqual({ saleQty: '1', deathQty: '2', deathReasonId: 12 })

  // 9 deaths go past the 3 piglets that are left, and the entry ends as 3 sold and 0 dead.
  await type({ 死亡数: '9' })
  expect(said()).toBe('出售数量不能大于3头')
  expect([field('出售数').value, field('死亡数').value]).toEqual(['3', '0'])

  // Measured against a litter of 11, the same entry accounts for only 3 of the 4 that are left.
  expect(weanedProblem(weaned.value, 11)).toBe('出售和死亡头数应共4头')

  await type({ 断奶头数: '10' })
  expect(leftOver(weaned.value, 10)).toEqual({ saleQty: 0, deathQty: 0, deathReasonId: 0 })
})

// A row without `problem` expects that nothing was said: `said()` is then undefined.
it.each<[Litter, typed: string, kept: string, problem?: string]>([
  ['no sow', '8', '', '您还未选择需要断奶的母猪'],
  ['no litter', '12', '12'],
  ['no litter', '123', '', '长度不能大于2位'],
  [0, '1', '1', '需要添加寄养流程'],
  [0, '0', '0'],
])('with %s alive, %s weaned piglets', async (litter, typed, kept, problem) => {
  formOf(litter)
  await type({ 断奶头数: typed })
  expect([field('断奶头数').value, said()]).toEqual([kept, problem])
})

it.each([
  { typed: '10', tapped: '' },
  { typed: '12', tapped: '12' },
])(
  'of 11 piglets $typed are weaned: when 9 are left, the field holds "$tapped" as it is tapped, and not before',
  async ({ typed, tapped }) => {
    const weaned = formOf(11, 7)
    await type({ 断奶头数: typed })
    const asked = farm({ data: { result: [{ currentNumber: 9 }] } })
    // Leaves time for a request that should not go out; without the wait, the check for none would
    // pass too early.
    const settled = () => new Promise(resolve => setTimeout(resolve, 10))
    // Calls the handler that was given to the mocked `onOutdated`, as the phone would.
    phone.onOutdated.mock.lastCall![0]()
    await settled()
    expect([asked.length, weaned.value.count]).toEqual([0, typed])
    field('断奶头数').dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(asked).not.toEqual([]))
    await settled()
    // 10 was possible with 11 piglets but is not with 9, so it goes; 12 was too many from the
    // start and stays.
    expect(weaned.value.count).toBe(tapped)
  },
)

it('once a weaning was refused, the form shows how many there are by now beside what was typed', async () => {
  const weaned = formOf(9, 7)
  await type({ 断奶头数: '7' })
  farm({ data: { result: [{ currentNumber: 8 }] } })
  refusals.value++
  await vi.waitFor(() => expect(field('当前存活数').value).toBe('8'))
  expect(weaned.value.count).toBe('7')
})
