/*
 * Derives an account's points from its check-ins and shop orders, so that the balance and the list
 * shown can't disagree.
 */
import type { PointsMovement } from '@contract/points'
import type { Context } from '../core/context'
import { ORDER_EXPIRES_MS, REFUND_TAKES_MS } from '../mall/orderState'

/** No balance is stored: the points of an account are the sum of this list, newest first. */
export function movements(ctx: Context, account: number): PointsMovement[] {
  // An order that used points is a deduction when made. It gets a second, positive row once its
  // refund is due or, if unpaid, once it expires. A paid order without a refund has a null
  // back_at, which fails the comparison with now. The id only settles the order of equal times and
  // is dropped at the end.
  return ctx.db
    .prepare<[Record<string, number>], PointsMovement>(
      `with orders as (
         select id, points, made_at, case
           when refund_at is not null then refund_at + @refund
           when paid_at is null then made_at + @expires
         end back_at
         from mall_order where account_id = @account and points > 0)
       select 1 eventType, '签到' eventName, points, at recTime, 0 id from checkin where account_id = @account
       union all select 2, '商城订单抵扣', -points, made_at, id from orders
       union all select 2, '商城订单退还', points, back_at, id from orders where back_at <= @now
       order by recTime desc, id desc`,
    )
    .all({ account, now: ctx.now(), refund: REFUND_TAKES_MS, expires: ORDER_EXPIRES_MS })
    .map(({ eventType, eventName, points, recTime }) => ({ eventType, eventName, points, recTime }))
}

export const pointsOf = (ctx: Context, account: number) =>
  movements(ctx, account).reduce((sum, { points }) => sum + points, 0)
