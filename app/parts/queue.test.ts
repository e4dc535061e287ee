// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { read } from '@/framework/storage'
import { phone } from '@/testPage'
import { useQueue } from './queue'
import { sendInParts } from './sendInParts'

vi.mock('@phone/page')

it('works the chosen sows off one by one, and the list knows who is left', () => {
  const queue = useQueue([{ pigId: 1 }, { pigId: 2 }, { pigId: 3 }, { pigId: 4 }], 'todoPiglsObj')
  expect(queue.next()).toBe(true)
  // Progress counts the sows that are done, not the one at hand.
  expect([queue.current.value, queue.progress.value]).toEqual([{ pigId: 2 }, '1/4'])
  expect(read('todoPiglsObj')).toEqual([{ pigId: 2 }, { pigId: 3 }, { pigId: 4 }])

  // The condition picks the sows that are done, here 3 and 4, so sow 2 remains as the last.
  queue.next(({ pigId }) => pigId > 2)
  expect([queue.current.value, queue.isLast.value]).toEqual([{ pigId: 2 }, true])
  expect(queue.next()).toBe(false)
  // An emptied queue leaves null in storage, not an empty list.
  expect(read('todoPiglsObj')).toBeNull()
})

const sows = (count: number) => Array.from({ length: count }, (_, id) => id)
/** The third sow of each request is refused. */
const changeStage = vi.fn(async (part: number[]) => ({ result: 1, data: part.slice(2, 3) }))

it('sends many sows a few at a time, and lists all that were refused', async () => {
  // Ten sows fit into one request: only its third, sow 2, is refused, and no progress is shown.
  expect((await sendInParts(sows(10), { send: changeStage })).data).toEqual([2])
  expect(phone.openPopover).not.toHaveBeenCalled()

  const { data } = await sendInParts(sows(35), { send: changeStage })
  // Refusals three apart show parts of three. The twelfth part holds only sows 33 and 34, so it
  // has no third to refuse.
  expect(data).toEqual([2, 5, 8, 11, 14, 17, 20, 23, 26, 29, 32])
  // Percentages are rounded down: 3 of 35 is 8.57 and gives 8, and 33 of 35 gives 94.
  expect(phone.run.mock.calls.map(([, , percent]) => percent)).toEqual([
    8, 17, 25, 34, 42, 51, 60, 68, 77, 85, 94,
  ])
  expect(phone.closePopover).toHaveBeenCalledOnce()
})

it('stops at the part that fails, and knows what was accepted', async () => {
  const done: number[] = []
  const answer = await sendInParts(sows(12), {
    send: async part => ({ result: part.includes(4) ? 0 : 1, msg: '没有权限' }),
    accepted: part => void done.push(...part),
  })
  // The part with sow 4 fails, so `accepted` has heard of sows 0 to 3 only.
  expect([answer.result, answer.msg, done]).toEqual([0, '没有权限', [0, 1, 2, 3]])
  expect(phone.closePopover).toHaveBeenCalledWith('QX_progressPOP')
})
