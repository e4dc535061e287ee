// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { closeWindow, here, openWindow, reopenPage, run } from '@phone/page'
import { handOver, openWith, useHandOff } from './handOff'
import type { StoredKey } from './stored'

// Page calls are mocked and merely recorded, while the records really pass through localStorage. A
// test plays the opener, leaves records, then becomes the window that reads them.
vi.mock('@phone/page')

/**
 * Changes the shared `here` in place, because openWith, handOver and useHandOff look at it when
 * they are called.
 */
const inWindow = (window: string, popover = 'content') => Object.assign(here, { window, popover })
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  localStorage.clear()
})

it('brings the chosen address back to the order, whichever way the record names the order', () => {
  inWindow('orderConfirm')
  const order = { mainObj: 'orderConfirmContent', cbHandle: 'cbGoAdressList' }
  openWith('address', 'orderConfirm_content', { receiverId: 4 }, order)
  handOver('houseColListObj', { receiverId: 4 }, [order.mainObj, order.cbHandle])
  // answerTo cuts the final dot, so this too ends as orderConfirmContent.cbGoAdressList, with a
  // single dot.
  openWith('address', 'Ill_recordAdd', { receiverId: 4 }, { ...order, mainObj: 'orderConfirmContent.' })

  inWindow('address')
  for (const key of ['orderConfirm_content', 'houseColListObj', 'Ill_recordAdd'] as const) {
    const opener = useHandOff<{ receiverId: number }>(key)
    expect(opener.data).toEqual({ receiverId: 4 })
    opener.answer('王')
  }
  const back = [{ window: 'orderConfirm', popover: 'content' }, 'orderConfirmContent.cbGoAdressList', '王']
  expect(vi.mocked(run).mock.calls).toEqual([back, back, back])
})

it('pays the order that was tapped, not one whose record was left over', () => {
  const pay = (window: string, key: StoredKey, orderSn: string, from: string) => {
    inWindow(from)
    openWith(window, key, { orderSn })
    // Sets the records a second apart, since the newest is told by its `at`.
    vi.advanceTimersByTime(1000)
  }
  pay('pay', 'orderList_content', 'A', 'orderList')
  pay('pay', 'orderDetails_content', 'B', 'orderDetails')
  pay('orderDetails', 'orderConfirm_content', 'C', 'paySuccess')

  inWindow('pay', '')
  // C is the newest but meant for orderDetails, so it drops out. A is named before B, so B wins by
  // its time and not by its place.
  const keys: StoredKey[] = ['orderConfirm_content', 'orderList_content', 'orderDetails_content']
  expect(useHandOff(keys, { keep: true }).data).toEqual({ orderSn: 'B' })
  inWindow('pay')
  expect(useHandOff(keys)).toMatchObject({ key: 'orderDetails_content', data: { orderSn: 'B' } })
  // Without `keep` the second read removes all three keys, C's too.
  expect(localStorage).toHaveLength(0)
})

it('shows the goods that were tapped, also when their window is open already', () => {
  inWindow('orderDetails')
  openWith('good_detail', 'orderDetails_content', { sn: '1' })
  expect(vi.mocked(closeWindow).mock.calls).toEqual([['good_detail']])
  expect(vi.mocked(closeWindow).mock.invocationCallOrder[0]).toBeLessThan(
    vi.mocked(openWindow).mock.invocationCallOrder[0],
  )
  inWindow('good_detail')
  openWith('good_detail', 'goodDetail_content', { sn: '2' })
  expect(reopenPage).toHaveBeenCalledOnce()
  // Still the one call made from orderDetails: inside good_detail the page is reopened instead.
  expect(openWindow).toHaveBeenCalledOnce()
})
