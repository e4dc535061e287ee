import { get, gives } from './action'

/** The account's orders by what they wait for. */
export interface OrderCounts {
  pendingPayment: number
  shipped: number
  pendingComment: number
  completed: number
}
export const ordersCount = get('/api/order/v1/orders-count', {}, gives<{ data: OrderCounts }>())
