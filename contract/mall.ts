import { get, gives } from './action'

/** The account's orders by what they wait for. */
export interface OrderCounts {
  pendingPayment: number
  shipped: number
  pendingComment: number
  completed: number
}
export const ordersCount = get('/api/order/v1/orders-count', {}, gives<{ data: OrderCounts }>())

/** A picture that leads into the mall; `linkUrl` is "<type>,<value>". */
export interface Banner {
  picUrl: string
  itemName: string
  linkUrl: string
}
export const banners = get('/api/banner/v1/item-list-without-code', {}, gives<{ data: { obj: Banner[] } }>())
