/*
 * Pins down which state follows from an order's times, mostly in pairs on either side of a limit.
 */
import { expect, it } from 'vitest'
import { orderState } from './orderState'

const minutes = (n: number) => n * 60_000
const order = { made_at: 0, paid_at: null, refund_at: null, received_at: null, commented_at: null }

// Limits belong to the later state: paid at minute 29, the order is still unshipped at 30 and
// shipped at 31.
it.each([
  [{}, 29, 0],
  [{}, 30, 200],
  [{ paid_at: minutes(29) }, 30, 2],
  [{ paid_at: minutes(29) }, 31, 3],
  [{ paid_at: minutes(1), refund_at: minutes(2) }, 3, 9],
  [{ paid_at: minutes(1), refund_at: minutes(2) }, 4, 10],
  [{ paid_at: minutes(1), received_at: minutes(5) }, 6, 13],
  [{ paid_at: minutes(1), received_at: minutes(5), commented_at: minutes(6) }, 7, 5],
])('an order with %j is after %d minutes in state %d', (happened, after, state) => {
  expect(orderState({ ...order, ...happened }, minutes(after))).toBe(state)
})
