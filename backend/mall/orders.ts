/*
 * Shows an account its orders and lets it refund, receive and comment on them. No state is stored:
 * each request works it out from the order's times and the clock, and a change only writes one
 * more time into the row. The changes first pass through mustBe, which checks both the owner and
 * the state. Lists filter by state on slim rows and load in full only the orders of the page asked
 * for.
 */
import { OrderState, orderStateNames } from '@contract/codes'
import * as asked from '@contract/mall'
import type { OrderLine } from '@contract/mall'
import { maskedNumber } from '../community/people'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { pictureAddress } from '../pictures/store'
import type { Line } from './checkout'
import { store } from './deals'
import { wholeCents } from './cents'
import { ORDER_EXPIRES_MS, orderState, REFUND_TAKES_MS, SHIPPING_MS, type OrderTimes } from './orderState'

/**
 * `lines` and `address` hold JSON, copied into the order, and are parsed where they are shown.
 */
export interface OrderRow extends OrderTimes {
  id: number
  sn: string
  account_id: number
  lines: string
  address: string
  memo: string
  qty: number
  total: number
  deduction: number
  deal_name: string
  deal_kind: 'GROUPON' | 'FULLPRESENT'
}
const orderRows = `select mall_order.*, deal.name deal_name, deal.kind deal_kind
  from mall_order join deal on deal.id = deal_id`

const UNKNOWN = '没有找到该订单'
/**
 * Does not ask whose order it is; whoever acts for an account goes through ownOrder or has picked
 * the number from its own orders.
 */
export const orderByNumber = (ctx: Context, sn: string): OrderRow =>
  (prepared(ctx.db, `${orderRows} where sn = ?`).get(sn) as OrderRow | undefined) ?? refuse(UNKNOWN)

/**
 * Someone else's order gets the same answer as one that does not exist, so the reply does not give
 * away which numbers are taken.
 */
export function ownOrder(ctx: Context, who: Who, sn: string) {
  const order = orderByNumber(ctx, sn)
  return order.account_id === who.account ? order : refuse(UNKNOWN)
}
/** What tells the state of each, newest first. */
const ownOrders = (ctx: Context, who: Who) =>
  ctx.db
    .prepare(
      `select sn, made_at, paid_at, refund_at, received_at, commented_at from mall_order
         where account_id = ? order by id desc`,
    )
    .all(who.account) as (OrderTimes & { sn: string })[]

export const amountDue = ({ total, deduction }: OrderRow) => wholeCents(total - deduction)

/**
 * Two counts differ here: `quantity` adds up the pieces of all lines, gifts included, while
 * `varietieCount` is the number of copies ordered.
 */
function shown(ctx: Context, order: OrderRow) {
  const lines = JSON.parse(order.lines) as Line[]
  const statusCode = orderState(order, ctx.now())
  const isGroupon = order.deal_kind === 'GROUPON'
  return {
    orderSn: order.sn,
    statusCode,
    statusValue: orderStateNames[statusCode],
    amount: amountDue(order),
    totalAmount: order.total,
    pointsDeduction: order.deduction,
    expireTime: order.made_at + ORDER_EXPIRES_MS,
    grouponActivitName: isGroupon ? order.deal_name : '',
    fullPresentName: isGroupon ? '' : order.deal_name,
    quantity: lines.reduce((sum, { quantity }) => sum + quantity, 0),
    varietieCount: order.qty,
    productDetails: lines.map(({ picture, ...line }): OrderLine => ({
      ...line,
      image: pictureAddress(ctx, picture),
    })),
  }
}

/** What has happened to the order, oldest first. */
function logs(order: OrderRow, now: number) {
  const { made_at, paid_at, refund_at, received_at, commented_at } = order
  // Listed in the order in which they can happen, so no sorting is needed. Shipping, the end of a
  // refund and expiry are worked out: an order paid at minute 1 ships at minute 3, unless a refund
  // was asked for.
  const steps: [type: string, at: number | null][] = [
    ['提交订单', made_at],
    ['付款成功', paid_at],
    ['商家发货', paid_at && !refund_at ? paid_at + SHIPPING_MS : null],
    ['确认收货', received_at],
    ['评论完成', commented_at],
    ['申请退款', refund_at],
    ['退款完成', refund_at && refund_at + REFUND_TAKES_MS],
    ['订单过期', paid_at ? null : made_at + ORDER_EXPIRES_MS],
  ]
  // Times still to come are dropped too, so an unpaid order does not show its expiry in advance.
  return steps.flatMap(([type, at]) => (at !== null && at <= now ? [{ type, createdDate: at }] : []))
}

export const orders: Service = (on, ctx) => {
  on.read(asked.orderList, ({ stateCode, page, size }, who) => {
    // "0,2" asks for two states, and an empty code for all orders.
    const wanted = (stateCode ?? '').split(',').filter(Boolean).map(Number)
    // The state is no column, so this cannot be left to the query, and it must come before paging
    // or pages would come out short.
    const found = ownOrders(ctx, who).filter(
      order => !wanted.length || wanted.includes(orderState(order, ctx.now())),
    )
    const { storeId, storeName, storeLogo } = store(ctx)
    return {
      data: {
        obj: pageOf(found, page, size, 0).map(({ sn }) => ({
          ...shown(ctx, orderByNumber(ctx, sn)),
          store: { storeName, storeLogo },
          storeId,
        })),
      },
    }
  })

  on.read(asked.orderDetail, ({ orderSn }, who) => {
    const order = ownOrder(ctx, who, orderSn)
    return {
      data: {
        order: {
          ...shown(ctx, order),
          ...(JSON.parse(order.address) as Record<'consignee' | 'phone' | 'areaName' | 'address', string>),
          memo: order.memo,
          store: store(ctx),
        },
        orderLogs: logs(order, ctx.now()),
      },
    }
  })

  // Paid and shipped orders share one count. Expired, refunding and refunded ones appear in none.
  on.read(asked.ordersCount, (_input, who) => {
    const states = ownOrders(ctx, who).map(order => orderState(order, ctx.now()))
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

  // Covers all accounts, so the number is masked. An order drops out as soon as its refund is
  // asked for, not when that is done.
  on.read(asked.latestPurchases, () => {
    const paid = ctx.db
      .prepare(
        `select mobile, lines from mall_order join account on account.id = account_id
         where paid_at is not null and refund_at is null order by paid_at desc limit 10`,
      )
      .all() as { mobile: string; lines: string }[]
    return {
      data: {
        obj: paid.map(({ mobile, lines }) => {
          const [{ name, quantity }] = JSON.parse(lines) as Line[]
          return { mobile: maskedNumber(mobile), adjective: '示例', productName: name, quantity }
        }),
      },
    }
  })

  /** The order must still be where the button was shown. */
  function mustBe(state: number, who: Who, sn: string) {
    // Worked out afresh at the time of the request: a refund offered one minute after payment is
    // refused from the second minute on, when the order counts as shipped.
    const order = ownOrder(ctx, who, sn)
    return orderState(order, ctx.now()) === state ? order : refuse('订单状态已变化')
  }
  // The column becomes part of the SQL text, where no value can be bound; its type admits just
  // these three names.
  const note = (column: 'refund_at' | 'received_at' | 'commented_at', order: OrderRow) =>
    ctx.db.prepare(`update mall_order set ${column} = ? where id = ?`).run(ctx.now(), order.id)

  on.ownWrite(asked.refundOrder, ({ orderNumber }, who) => {
    note('refund_at', mustBe(OrderState.Paid, who, orderNumber))
  })
  on.ownWrite(asked.receiveOrder, ({ orderNumber }, who) => {
    note('received_at', mustBe(OrderState.Shipped, who, orderNumber))
  })
  // Only a received order takes a comment, and commenting completes it, so a second one is refused
  // by the state alone.
  on.ownWrite(asked.saveComment, ({ sn, productId, score, content }, who) => {
    const order = mustBe(OrderState.Received, who, sn)
    const lines = JSON.parse(order.lines) as Line[]
    // A gift in the order cannot be commented on, only the goods that were bought.
    if (!lines.some(line => !line.gift && line.productId === productId)) refuse('没有找到该商品')
    if (!content) refuse('请填写内容')
    if (!score || score < 1 || score > 5) refuse('请选择评分')
    ctx.db
      .prepare(
        "insert into remark (target, target_id, account_id, text, score, at) values ('goods', ?, ?, ?, ?, ?)",
      )
      .run(productId, who.account, content, score, ctx.now())
    note('commented_at', order)
  })
}
