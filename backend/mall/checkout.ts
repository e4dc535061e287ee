/** What an order costs, with its reductions, gifts and points, and how it is placed. */
import { randomInt } from 'node:crypto'
import type { Taken } from '@contract/action'
import * as asked from '@contract/mall'
import type { OrderItem } from '@contract/mall'
import { reader } from '../core/actions'
import type { Context } from '../core/context'
import { localDay } from '../core/dates'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { pictureAddress } from '../pictures/store'
import { pointsOf } from '../points/movements'
import { addressOf, defaultAddress, manageArea } from './addresses'
import { dealOfGoods, dealStatus, firstPicture, mainPicture, store, type Deal, type Gift } from './deals'
import { ORDER_EXPIRES_MS } from './orderState'
import { wholeCents } from './cents'

/**
 * A hundred points, the smallest step, are worth 1 yuan.
 */
const YUAN_A_POINT = 0.01
/** Points are taken by the hundred. */
const STEP = 100

/** One line of an order as it is kept; pictures by name. */
export interface Line {
  /**
   * The goods' id, or 0 for a gift, which is identified by skuSn alone.
   */
  productId: number
  skuSn: string
  name: string
  picture: string
  price: number
  quantity: number
  specifications: string[]
  gift: boolean
}

type Products = Taken<typeof asked.createOrder>['products']
/**
 * The result of cartOf, worked out afresh both for the preview and for the order, so the two
 * follow the same rules but can differ if stock or points change in between.
 */
interface Cart {
  deal: Deal
  /** Copies. */
  count: number
  /**
   * In yuan, before the reduction; payable is after it, but before points are taken off.
   */
  amount: number
  payable: number
  gifts: Gift[]
  /** Points that the order could take, and those that this account can give. */
  takesPoints: number
  /**
   * Never above takesPoints, and always a multiple of STEP.
   */
  maxPoints: number
}

/** What is bought, at the data file's own prices. The deal must be running and hold enough. */
function cartOf(ctx: Context, who: Who, products: Products): Cart {
  // Checks run from the account to the goods to the deal, so the first refusal names the most
  // basic problem. Prices sent by the buyer play no part.
  if (!who.farm) refuse('请先填写猪场信息')
  if (products.length !== 1) refuse('一次只能购买一种商品')
  const [{ skuSn, count }] = products
  if (!ctx.db.prepare('select 1 from goods where sku = ?').get(skuSn)) refuse('没有找到该商品')
  // Goods can be on the shelf without a deal; they get another answer than an unknown sku.
  const deal = dealOfGoods(ctx, skuSn) ?? refuse('该商品暂不出售')
  // Covers null and 0 as well as numbers out of range.
  if (!count || count < 1 || count > 99_999) refuse('请输入购买数量')
  const status = dealStatus(deal, ctx.now())
  if (status === 'END') refuse('活动已结束')
  if (status === 'ONLINE') refuse('活动未开始')
  if (count > deal.stock - deal.taken) refuse('剩余库存不足')
  if (deal.kind === 'GROUPON' && count < deal.lower_limit) refuse('未达到起售数量')

  // Rounded before the division below: 3 × 19.8 gives 59.400000000000006 in floating point and is
  // kept as 59.4. An amount a crumb under a threshold would otherwise miss its reduction.
  const amount = wholeCents(count * deal.price)
  const { full_price: full, reduction } = deal
  const times = full && reduction ? Math.floor(amount / full) : 0
  // 20 copies at 126 make 2520. With 30 off per 1000, times is 2: a deal that repeats takes off 60
  // and leaves 2460, any other takes off 30 once and leaves 2490.
  const payable = wholeCents(amount - (deal.repeats ? times : Math.min(times, 1)) * (reduction ?? 0))
  // Only full sets count, and without full_qty there are none. Gifts that come to quantity 0 are
  // dropped from the list.
  const giftTimes = deal.full_qty ? Math.floor(count / deal.full_qty) : 0
  const gifts = (JSON.parse(deal.gifts) as Gift[])
    .map(gift => ({ ...gift, quantity: gift.quantity * giftTimes }))
    .filter(({ quantity }) => quantity)
  // Points may pay at most half, rounded down to a full hundred: 139 yuan allow 6950 points, so
  // 6900 are taken.
  const takesPoints = Math.floor(payable / 2 / YUAN_A_POINT / STEP) * STEP
  // A negative balance counts as 0, and 250 points give 200.
  const maxPoints = Math.min(takesPoints, Math.floor(Math.max(pointsOf(ctx, who.account), 0) / STEP) * STEP)
  return { deal, count, amount, payable, gifts, takesPoints, maxPoints }
}

const specificationsOf = (deal: Deal) =>
  (JSON.parse(deal.specs) as { value: string }[]).map(({ value }) => value)

/**
 * The lines as the preview shows them, with picture addresses ready for the page. linesOf builds
 * the form that is stored, where pictures stay names.
 */
function itemsOf(ctx: Context, { deal, count, gifts }: Cart): OrderItem[] {
  const { storeLogo, storeName } = store(ctx)
  // At least 1, so a pack size of 0 doesn't make the quantity vanish. The price stays that of one
  // copy, although quantity counts pieces: 3 copies of 10 show 30.
  const copies = Math.max(deal.pack_qty, 1)
  return [
    {
      name: deal.name,
      price: deal.price,
      quantity: count * copies,
      copies,
      classifier: deal.unit,
      specifications: specificationsOf(deal),
      skuId: deal.goods_id,
      productDetail: {
        name: deal.name,
        price: deal.price,
        image: firstPicture(ctx, deal.pictures),
        storeLogo,
        storeName,
      },
    },
    ...gifts.map(gift => ({
      name: gift.name,
      price: 0,
      quantity: gift.quantity,
      copies: 1,
      classifier: '',
      specifications: [gift.specification],
      skuId: '' as const,
      wmsSkuId: gift.wmsSku,
      productDetail: {
        name: gift.name,
        price: 0,
        image: pictureAddress(ctx, gift.picture),
        storeLogo,
        storeName,
      },
    })),
  ]
}

/**
 * Stored with the order as JSON, so later changes to the deal's name, price or gifts don't reach
 * it. The quantity here is in copies, unlike in itemsOf.
 */
const linesOf = ({ deal, count, gifts }: Cart): Line[] => [
  {
    productId: deal.goods_id,
    skuSn: deal.sku,
    name: deal.name,
    picture: mainPicture(deal.pictures),
    price: deal.price,
    quantity: count,
    specifications: specificationsOf(deal),
    gift: false,
  },
  ...gifts.map(gift => ({
    productId: 0,
    skuSn: gift.wmsSku,
    name: gift.name,
    picture: gift.picture,
    price: 0,
    quantity: gift.quantity,
    specifications: [gift.specification],
    gift: true,
  })),
]

/** A link for a friend holds nothing but this number. */
const newNumber = (ctx: Context) =>
  localDay(ctx.now()).slice(2).replaceAll('-', '') + String(randomInt(1e12)).padStart(12, '0')

/**
 * Works the cart out again instead of relying on an earlier preview, then checks the address and
 * points and inserts the order. The total is stored without the points' deduction, which has its
 * own column; only the answer subtracts it.
 */
export function placeOrder(ctx: Context, who: Who, sent: Omit<Taken<typeof asked.createOrder>, 'storeId'>) {
  const cart = cartOf(ctx, who, sent.products)
  const address = addressOf(ctx, who, sent.receiverId)
  // Refuses a missing address too, as undefined never equals the area's id, and one saved when the
  // farm was in another area.
  if (address?.manageAreaId !== manageArea(ctx, who).id) refuse('请选择收货地址')
  const points = sent.points ?? 0
  // Null was turned into 0 above and passes. The remainder test refuses 150 as well as fractions.
  if (points < 0 || points % STEP || points > cart.maxPoints) refuse('积分不正确')
  const { consignee, phone, areaName, address: street } = address
  const order = {
    sn: newNumber(ctx),
    account: who.account,
    deal: cart.deal.id,
    lines: JSON.stringify(linesOf(cart)),
    address: JSON.stringify({ consignee, phone, areaName, address: street }),
    memo: sent.memo,
    qty: cart.count,
    total: cart.payable,
    points,
    deduction: wholeCents(points * YUAN_A_POINT),
    now: ctx.now(),
  }
  ctx.db
    .prepare(
      `insert into mall_order (sn, account_id, deal_id, lines, address, memo, qty, total, points, deduction, made_at)
       values (@sn, @account, @deal, @lines, @address, @memo, @qty, @total, @points, @deduction, @now)`,
    )
    .run(order)
  // For a total of 139 with 6900 points the deduction is 69, so 70 is left to pay.
  return {
    sn: order.sn,
    amountPayable: wholeCents(order.total - order.deduction),
    expiredTime: order.now + ORDER_EXPIRES_MS,
    payUrl: '' as const,
  }
}

const readProducts = reader(asked.OrderProducts)
/**
 * The preview gets its products as JSON text, while createOrder gets them already read. Text that
 * doesn't parse is refused, and what does parse still goes through the contract's reader before
 * cartOf uses it.
 */
function productsIn(text: string) {
  let products: unknown
  try {
    products = JSON.parse(text)
  } catch {
    refuse('请求内容不正确')
  }
  return readProducts(products)
}

export const checkout: Service = (on, ctx) => {
  // Writes nothing and reserves no stock. The receiver may be the empty address with id 0, with
  // which placeOrder would refuse the order.
  on.read(asked.previewOrder, ({ products }, who) => {
    const cart = cartOf(ctx, who, productsIn(products))
    const { storeId, storeName, storeLogo } = store(ctx)
    return {
      data: {
        receiver: defaultAddress(ctx, who),
        order: {
          amount: cart.amount,
          amountPayable: cart.payable,
          storeId,
          userPoints: pointsOf(ctx, who.account),
          orderExchange: cart.takesPoints,
          maxExchange: cart.maxPoints,
          rate: YUAN_A_POINT,
        },
        manageArea: manageArea(ctx, who),
        orderItems: itemsOf(ctx, cart),
        storeInfo: { storeLogo, storeName },
      },
    }
  })
  on.ownWrite(asked.createOrder, (sent, who) => ({ data: placeOrder(ctx, who, sent) }))
}
