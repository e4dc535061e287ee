// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { minusDate, today } from '@/framework/dates'
import { read, write } from '@/framework/storage'
import { open, phone, press, runHere, said, signInAs } from '@/testPage'
import QX_Pigmileage from './pages/QX_Pigmileage.vue'

vi.mock('@phone/page')

/** What the farm answers to each request: the sows that it refuses, or nothing at all. */
let answers: (number[] | 'lost')[]
/** What it says of the records of those that it accepts. */
let told: string[]
/**
 * Holds only requests that got through; a lost one never appears here.
 */
let sent: { pigId: string; milestoneId: string; milestoneDate: string }[]
/**
 * The same shape serves as the farm's answer and as what the test expects to find in `errList`.
 */
const refused = (objId: number) => ({ objId, eartag: `A${objId}`, msg: '该母猪带仔', skipType: 2 })

beforeEach(() => {
  write('QX_PigRecord', { api: 'http://farm' })
  answers = []
  told = []
  sent = []
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    // Each request takes the next answer from the front. Once the queue is empty, nothing is
    // refused.
    const answer = answers.shift() ?? []
    if (answer === 'lost') throw new TypeError()
    sent.push(JSON.parse(String(body)))
    return new Response(JSON.stringify({ result: 1, msg: told.shift() ?? '', data: answer.map(refused) }))
  })
})

const sows = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    pigId: index + 1,
    earTag1: `A${index + 1}`,
    pigObj: { milestoneId: 4, since: '2026-06-06' },
  }))
/**
 * Runs of white space are folded, so a line reads as ear tag, one space and the reason.
 */
const listed = () =>
  [...document.querySelectorAll('li')].map(line => line.textContent.replace(/\s+/g, ' ').trim())
/**
 * The stage is picked before the day, because picking a stage can change or clear the day.
 */
async function choose(id: number, day = '2026-12-01') {
  await runHere('selectMileStone', { type: 'milestone', content: '妊娠', id })
  await runHere('setCommitDate', day)
}
async function save() {
  // Requests and toasts are added up because a save may end in either. Waiting for the sum to grow
  // also covers one that only shows a message.
  const before = sent.length + phone.toast.mock.calls.length
  await press('保存')
  await vi.waitFor(() => expect(sent.length + phone.toast.mock.calls.length).toBeGreaterThan(before))
  // Several requests may follow one press, so the helper waits until the button has stopped
  // loading, and then for the list to be drawn again.
  await vi.waitFor(() => expect(document.querySelector('.van-button--loading')).toBeNull())
  await nextTick()
}
/**
 * One entry for each request that arrived, with its sow ids joined by commas.
 */
const parts = () => sent.map(({ pigId }) => pigId)
const ran = () => phone.run.mock.calls.map(([{ window }, name]) => `${window} ${name}`)

it('of twelve sows the two that were refused stay, each with the reason, for the next save', async () => {
  write('SelectPigList', sows(12))
  open(QX_Pigmileage)
  await choose(3)
  // These answer the first three of six requests: sow 2 is refused in '1,2', none in '3,4' and sow
  // 5 in '5,6'. The other three find the queue empty and are accepted.
  answers = [[2], [], [5]]
  told = ['A1 2026-12-01已改为2026-12-02', '', 'A6 已取消2026-12-20断奶10头']
  await save()
  await vi.waitFor(() => expect(listed()).toEqual(['A2 该母猪带仔', 'A5 该母猪带仔']))
  expect(parts()).toEqual(['1,2', '3,4', '5,6', '7,8', '9,10', '11,12'])
  expect(read<{ data: unknown }>('errList')!.data).toEqual([refused(2), refused(5)])
  // The empty text is left out, and the cancelled weaning of A6 stands before the changed date of
  // A1, although A1's answer came first.
  expect(phone.alert.mock.lastCall?.[1]).toBe('A6 已取消2026-12-20断奶10头\nA1 2026-12-01已改为2026-12-02')
  expect(phone.closeWindow).not.toHaveBeenCalled()
  await save()
  // Only the sows still listed go out again, now together in one request.
  expect(parts().at(-1)).toBe('2,5')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  expect(ran()).toContain('QX_pig_search ReLoadPage')
})

it('goes on where the network broke off, but begins anew with another day', async () => {
  write('SelectPigList', sows(12))
  open(QX_Pigmileage)
  await choose(3)
  // Each save meets one lost request here. The first changes 4 of the 12 sows and breaks off at
  // the third pair; the second starts at that pair and loses it too, so `sent` doesn't grow.
  answers = [[], [], 'lost', 'lost']
  await save()
  expect(phone.alert.mock.lastCall?.[1]).toBe('已调整4头，还有8头没有调整，请再点“保存”')
  await save()
  expect(parts()).toEqual(['1,2', '3,4'])
  await choose(3, '2026-12-02')
  // After the new day the first pair is sent again and accepted, and the second is lost.
  answers = [[], 'lost']
  await save()
  expect(parts()).toEqual(['1,2', '3,4', '1,2'])
  await save()
  // The part that was lost goes out again as it was: so the back-end knows it.
  expect(parts()[3]).toBe('3,4')
})

it.each([
  [{ todoPiglsObj: [{ pigId: 7, earTag1: 'A7' }] }, ['QX_TaskDetail init'], ['refreshTaskList']],
  [
    {
      communitDatatWnd: {
        sourceName: 'QX_gestation',
        reFreshFunc: 'TGestation.refreshinfo',
        data: { postData: [{ pigId: 7, earTag1: 'A7' }] },
      },
    },
    ['QX_gestation TGestation.refreshinfo'],
    [],
  ],
])('goes back to the list that asked: %o', async (left, back, told) => {
  // Each case leaves only its own record in the store, with no ticked sows, since those would be
  // taken first.
  for (const [key, record] of Object.entries(left)) localStorage.setItem(key, JSON.stringify(record))
  open(QX_Pigmileage)
  expect(listed()).toEqual(['A7'])
  await choose(3)
  await save()
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  // Calls on other windows and published messages are compared in full, so a reload of the herd
  // list here would fail the test.
  expect([ran(), phone.publish.mock.calls.flat()]).toEqual([back, told])
})

it('asks before a sow loses her past, and takes nothing from an observer', async () => {
  write('SelectPigList', sows(1))
  open(QX_Pigmileage)
  await press('保存')
  expect(said()).toBe('请选择母猪阶段')
  await choose(1)
  // Button 1 declines. The chosen stage is dropped with it, which is why the next press asks for a
  // stage again.
  phone.confirm.mockResolvedValueOnce(1)
  await press('保存')
  await vi.waitFor(() => expect(phone.confirm).toHaveBeenCalled())
  await nextTick()
  await press('保存')
  expect(said()).toBe('请选择母猪阶段')
  signInAs('ORG_PIG_VIEW')
  await choose(3)
  await press('保存')
  expect(said()).toBe('抱歉 观察员无此权限')
  // Neither the declined change nor the observer's attempt reached the farm.
  expect(sent).toEqual([])
})

it('knows when a gilt was born that was mated by mistake, and asks anew for the day of any other stage', async () => {
  // `bornDay` is her age in days, so 240 puts her birth 240 days before today.
  write('SelectPigList', [
    { pigId: 7, earTag1: 'A7', pigObj: { milestoneId: 3, since: today(), bornDay: 240 } },
  ])
  open(QX_Pigmileage)
  const pick = (id: number) => runHere('selectMileStone', { type: 'milestone', content: '阶段', id })
  await pick(1)
  // Moving on to another stage must clear the day that was worked out for stage 1, or the save
  // would go through with her birthday.
  await pick(6)
  await press('保存')
  expect(said()).toBe('请选择时间')
  await pick(1)
  // Button 0 agrees, so this save goes out with the day worked out anew.
  phone.confirm.mockResolvedValueOnce(0)
  await save()
  expect(sent).toMatchObject([{ milestoneId: '1', milestoneDate: minusDate(today(), 240) }])
})
