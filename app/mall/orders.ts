/** Orders as their pages show them, and what can be done with one in each state. */
import { confirm, publish, run, toast } from '@phone/page'
import { OrderState } from '@contract/codes'
import type { OrderDetail, OrderListItem } from '@contract/mall'
import { openWith } from '@/framework/handOff'
import { wanted } from '@/framework/requests'
import type { StoredKey } from '@/framework/stored'
import type { bizQXMall, GoodsOrder } from './bizQXMall'

type ActionName = 'pay' | 'refund' | 'receive' | 'comment'
interface State {
  tone: 'warn' | 'accent' | 'quiet'
  icon: string
  action?: ActionName
}
const states: Record<number, State> = {
  [OrderState.Unpaid]: { tone: 'warn', icon: 'pending-payment', action: 'pay' },
  [OrderState.Paid]: { tone: 'quiet', icon: 'tosend', action: 'refund' },
  [OrderState.Shipped]: { tone: 'accent', icon: 'logistics', action: 'receive' },
  [OrderState.Received]: { tone: 'accent', icon: 'comment-o', action: 'comment' },
  [OrderState.Refunding]: { tone: 'quiet', icon: 'after-sale', action: undefined },
  [OrderState.Refunded]: { tone: 'quiet', icon: 'after-sale', action: undefined },
  [OrderState.Expired]: { tone: 'quiet', icon: 'clock-o', action: undefined },
  [OrderState.Completed]: { tone: 'quiet', icon: 'passed', action: undefined },
}
export const stateOf = (code: number | undefined): State | undefined => states[code ?? -1]
export const actionNames: Record<ActionName, string> = {
  pay: '立即支付',
  refund: '申请退款',
  receive: '确认收货',
  comment: '立即评论',
}

type Order = OrderListItem | OrderDetail
const paid: number[] = [OrderState.Paid, OrderState.Shipped, OrderState.Received, OrderState.Completed]
/** And the money was not given back. */
export const wasPaid = ({ statusCode }: Order) => paid.includes(statusCode)

/** The store, the goods and what they come to, as `OrderLines` shows them. */
export interface OrderedGoods {
  store: { storeLogo: string; storeName: string }
  lines: {
    name: string
    image: string
    gift: boolean
    price: number
    specifications: string[]
    count: number
  }[]
  pieces?: number
  amount: number
}
/** Orders with gifts count pieces, group buys copies. */
export function goodsOf(order: Order): OrderedGoods {
  const { store, productDetails, fullPresentName, grouponActivitName, quantity, varietieCount, amount } =
    order
  const name = fullPresentName || grouponActivitName
  return {
    store,
    lines: productDetails.map(line =>
      line.gift
        ? { ...line, count: line.quantity }
        : { ...line, name, count: fullPresentName ? line.quantity : varietieCount },
    ),
    pieces: name ? (fullPresentName ? quantity : varietieCount) : undefined,
    amount,
  }
}

const storeIdOf = (order: Order) => ('storeId' in order ? order.storeId : order.store.storeId)

/** One line of an order, as the comment form shows it. */
export interface CommentProduct {
  productId: number
  storeId: number
  name: string
  price: number
  image: string
}
export interface OrderToMake extends GoodsOrder {
  receiverId: number
  memo: string
  points: number
}
export interface OrderToPay {
  orderNumber: string
  amountPayable: number
  endDate: number
}

/** The list, the details and the counts of the "me" tab load again, as far as they are open. */
export function ordersChanged() {
  run({ window: 'orderList', popover: 'content' }, 'orderListContent.toRefreshOrderList')
  run({ window: 'orderDetails', popover: 'content' }, 'orderDetailsContent.getOrderDetail')
  publish('QX_Me_refurbish')
}

/** `key` is the page's own, under which the next page finds the order. */
export function useOrderActions(service: bizQXMall, key: StoredKey, mainObj: string) {
  let busy = false
  async function change(
    question: string,
    operation: typeof service.orderRefund | typeof service.orderRecive,
    { orderSn }: Order,
    thanks: string,
  ) {
    if (busy) return
    busy = true
    if ((await confirm('提示', question)) === 0) {
      const done = await wanted(operation, { orderNumber: orderSn })
      if (done && thanks) toast(thanks)
      // A refusal mostly means that the order has gone on meanwhile.
      ordersChanged()
    }
    busy = false
  }

  return {
    pay: ({ orderSn, amount, expireTime }: Order) =>
      openWith(
        'pay',
        key,
        { orderNumber: orderSn, amountPayable: amount, endDate: expireTime } satisfies OrderToPay,
        { mainObj },
      ),
    refund: (order: Order) =>
      change('您要申请此单退款吗？', service.orderRefund, order, '已为您提交退款申请 '),
    receive: (order: Order) =>
      change('请确保您已收到商品，确认收货？', service.orderRecive, order, '确认收货成功'),
    comment(order: Order) {
      const products = order.productDetails.map(({ productId, price, image }): CommentProduct => ({
        productId,
        storeId: storeIdOf(order),
        name: order.grouponActivitName || order.fullPresentName,
        price,
        image,
      }))
      openWith('saveComments', key, { products, sn: order.orderSn }, { mainObj })
    },
  } satisfies Record<ActionName, (order: Order) => void>
}
