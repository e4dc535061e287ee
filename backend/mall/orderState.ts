import { OrderState } from '@contract/codes'

/** An unpaid order gives its points back after this time, a refund takes that long. */
export const ORDER_EXPIRES_MS = 30 * 60_000
export const REFUND_TAKES_MS = 2 * 60_000
/** How long the sample goods take until they are on their way. */
export const SHIPPING_MS = 2 * 60_000

export interface OrderTimes {
  made_at: number
  paid_at: number | null
  refund_at: number | null
  received_at: number | null
  commented_at: number | null
}

/** No state is stored: it follows from what has happened to the order, and when. */
export function orderState(order: OrderTimes, now: number) {
  if (order.commented_at) return OrderState.Completed
  if (order.received_at) return OrderState.Received
  if (order.refund_at)
    return now < order.refund_at + REFUND_TAKES_MS ? OrderState.Refunding : OrderState.Refunded
  if (order.paid_at) return now < order.paid_at + SHIPPING_MS ? OrderState.Paid : OrderState.Shipped
  return now < order.made_at + ORDER_EXPIRES_MS ? OrderState.Unpaid : OrderState.Expired
}
