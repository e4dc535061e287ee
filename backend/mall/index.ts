import { banners, ordersCount } from '@contract/mall'
import type { Service } from '../core/server'
import { OrderState, orderState, type OrderTimes } from './orders'

export const mall: Service = (on, ctx) => {
  // Nobody has made any.
  on.read(banners, () => ({ data: { obj: [] } }))

  on.read(ordersCount, (_input, { account }) => {
    const states = ctx.db
      .prepare<[number], OrderTimes>('select * from mall_order where account_id = ?')
      .all(account)
      .map(order => orderState(order, ctx.now()))
    const count = (...wanted: number[]) => states.filter(state => wanted.includes(state)).length
    return {
      data: {
        pendingPayment: count(OrderState.Unpaid),
        shipped: count(OrderState.Paid, OrderState.Shipped),
        pendingComment: count(OrderState.Received),
        completed: count(OrderState.Completed),
      },
    }
  })
}
