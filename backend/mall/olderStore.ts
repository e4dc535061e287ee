/*
 * Serves the older store: goods, a cart, orders with their payment, receivers and the lists of
 * regions. Its orders and receivers have tables of their own, apart from mall_order. Saving an
 * order checks the receiver, merges the wanted goods, freezes their names and prices in a snapshot
 * and takes them out of the cart. Paying then takes two steps for the wallet, the choice and the
 * notice, while payment on delivery settles an order with the choice alone. The handlers count on
 * refuse never returning, so what follows a check may rely on it.
 */
import { randomInt } from 'node:crypto'
import { limits } from '@contract/limits'
import * as asked from '@contract/store'
import type { CartLine, OrderSnapshot, StoreReceiver } from '@contract/store'
import { cities, cityByCode, provinces } from '@contract/regions'
import type { Context } from '../core/context'
import { localDay } from '../core/dates'
import { pageSize as sizeOf, rowsBefore } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { pictureAddress } from '../pictures/store'
import { firstPicture, mainPicture, picturesOf } from './deals'
import { wholeCents } from './cents'

/**
 * The numbers are those the client sends and the table keeps. Messenger is known only to be
 * refused with a message of its own.
 */
const Pay = { Wallet: 1, Messenger: 2, OnDelivery: 3 } as const
const MOST_RECEIVERS = 100

interface Goods {
  id: number
  name: string
  price: number
  pictures: string
  html: string
}
/**
 * A missing id is looked up as 0 and so ends in the same refusal as an unknown one.
 */
const goodsById = (ctx: Context, id: number | null) =>
  ctx.db.prepare<[number], Goods>('select * from goods where id = ?').get(id ?? 0) ?? refuse('没有找到该商品')

/**
 * Multiplying fractions of a yuan can leave stray digits, as 1.1 * 3 gives 3.3000000000000003,
 * hence wholeCents on the product.
 */
const line = (ctx: Context, goods: Goods, qty: number): CartLine => ({
  goodsId: goods.id,
  goodsName: goods.name,
  picUrl: firstPicture(ctx, goods.pictures),
  price: goods.price,
  qty,
  totalPrice: wholeCents(goods.price * qty),
})

/**
 * The cart stores no price: it is read from the goods each time, so a changed price shows at once.
 * It is fixed only when an order is saved.
 */
function cart(ctx: Context, who: Who): CartLine[] {
  const rows = ctx.db
    .prepare<[number], Goods & { qty: number }>(
      'select goods.*, qty from cart join goods on goods.id = goods_id where account_id = ? order by goods_id',
    )
    .all(who.account)
  return rows.map(({ qty, ...goods }) => line(ctx, goods, qty))
}
/**
 * Sets the quantity, it does not add to it, and zero removes the line. Replacing needs a unique
 * key over account and goods; without one a second row would appear.
 */
function putInCart(ctx: Context, who: Who, goodsId: number, qty: number | null) {
  if (qty === null || qty < 0 || qty > limits.goods) refuse('请填写正确的数量')
  if (qty)
    ctx.db
      .prepare('insert or replace into cart (account_id, goods_id, qty) values (?, ?, ?)')
      .run(who.account, goodsId, qty)
  else ctx.db.prepare('delete from cart where account_id = ? and goods_id = ?').run(who.account, goodsId)
}

interface ReceiverRow {
  id: number
  name: string
  mobile: string
  addr: string
}
/**
 * Oldest first, and the order matters: the first of them is shown as the default.
 */
const receivers = (ctx: Context, who: Who) =>
  ctx.db
    .prepare('select * from store_receiver where account_id = ? order by id')
    .all(who.account) as ReceiverRow[]

/** What an order keeps of its goods; pictures by name. */
interface Line {
  /**
   * The name is kept, not the address, which is made anew whenever the order is listed.
   */
  picture: string
  goodsName: string
  price: number
  qty: number
}

/** One supplier, so one order however many goods. */
function saveOrder(
  ctx: Context,
  who: Who,
  receiverId: number | null,
  memo: string,
  wanted: { goodsId: number | null; qty: number | null }[],
) {
  // Looks only among the account's own receivers, so a foreign id is refused just like a missing
  // one.
  if (!receivers(ctx, who).some(({ id }) => id === receiverId)) refuse('请选择收货地址')
  // Each of the goods stands there once, however often it was sent.
  const quantities = new Map<number | null, number>()
  // Lines without a quantity are passed over, not refused. Lines for the same goods add up: 1 and
  // 2 make 3.
  for (const { goodsId, qty } of wanted) {
    if (!qty) continue
    if (qty < 0) refuse('请填写正确的数量')
    quantities.set(goodsId, (quantities.get(goodsId) ?? 0) + qty)
  }
  if (!quantities.size) refuse('请选择商品')
  const bought = [...quantities].map(([goodsId, qty]) => {
    // The limit holds for the sum, so it cannot be passed by splitting the goods over several
    // lines.
    if (qty > limits.goods) refuse('请填写正确的数量')
    return { goods: goodsById(ctx, goodsId), qty }
  })
  const lines = bought.map(({ goods: { name, price, pictures }, qty }): Line => ({
    picture: mainPicture(pictures),
    goodsName: name,
    price,
    qty,
  }))
  // An S, eight digits of the day and eight random ones, as in S2026071500001234. The padding
  // keeps the length the same for small random numbers.
  const number = `S${localDay(ctx.now()).replaceAll('-', '')}${String(randomInt(1e8)).padStart(8, '0')}`
  // Each line is rounded before the sum, so that the total agrees with the line totals shown in
  // the cart.
  const total = wholeCents(lines.reduce((sum, { price, qty }) => sum + wholeCents(price * qty), 0))
  const { lastInsertRowid } = ctx.db
    .prepare(
      `insert into store_order (number, account_id, receiver_id, memo, snapshot, total, made_at)
       values (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(number, who.account, receiverId, memo, JSON.stringify(lines), total, ctx.now())
  // Only what was bought leaves the cart. Goods that were never in it do no harm, as the delete
  // then finds no row.
  for (const { goods } of bought) putInCart(ctx, who, goods.id, 0)
  return {
    orderNos: [{ orderId: Number(lastInsertRowid), orderNumber: number }],
    totalMoney: total,
    totalNum: lines.reduce((sum, { qty }) => sum + qty, 0),
  }
}

/**
 * Turns the stored lines into the form the client reads, which is again a string of JSON and not
 * an object.
 */
function snapshotOf(ctx: Context, lines: string) {
  const snapshot: OrderSnapshot = {
    data: (JSON.parse(lines) as Line[]).map(({ picture, ...line }) => ({
      imgs: [{ imgURL: pictureAddress(ctx, picture) }],
      ...line,
    })),
  }
  return JSON.stringify(snapshot)
}

interface OrderRow {
  id: number
  number: string
  snapshot: string
  total: number
  settled: 0 | 1
}
/**
 * With `is`, a pay type that is still null compares as false. With `=` the whole condition would
 * be null, its negation too, and no fresh order could ever be chosen for payment.
 */
const isSettled = `(paid_at is not null or pay_type is ${Pay.OnDelivery})`

export const olderStore: Service = (on, ctx) => {
  on.read(asked.getGoodsDetail, ({ goodsId }) => {
    const { id, name, price, html, pictures } = goodsById(ctx, goodsId)
    return { goodsId: id, goodsName: name, price, goodsDesc: html, pics: picturesOf(ctx, pictures) }
  })

  // Adds to what is in the cart, with a missing quantity counting as one. The upper limit is
  // checked on the sum, in putInCart.
  on.ownWrite(asked.addGoodsToCart, ({ goodsId, qty }, who) => {
    const { id } = goodsById(ctx, goodsId)
    const there = cart(ctx, who).find(line => line.goodsId === id)?.qty ?? 0
    // Must be checked before adding: -1 on top of 3 would give 2, which putInCart accepts.
    if ((qty ?? 1) < 1) refuse('请填写正确的数量')
    putInCart(ctx, who, id, there + (qty ?? 1))
    return { goodsId: id }
  })
  on.read(asked.getCart, ({ goodsIds }, who) => {
    // Without any ids the whole cart is returned.
    const ids = goodsIds.split(',').filter(Boolean)
    return { data: cart(ctx, who).filter(({ goodsId }) => !ids.length || ids.includes(String(goodsId))) }
  })
  on.ownEdit(asked.editCart, ({ data }, who) => {
    for (const { goodsId, qty } of data) putInCart(ctx, who, goodsById(ctx, goodsId).id, qty)
    return { data: cart(ctx, who) }
  })
  on.ownEdit(asked.cleanCart, (_input, who) => {
    ctx.db.prepare('delete from cart where account_id = ?').run(who.account)
  })

  // There are no packages.
  on.read(asked.getSolutionDetail, () => refuse('没有找到该方案'))

  on.ownWrite(asked.OrderSave, ({ receiverId, receiverMemo, data }, who) => ({
    item: saveOrder(ctx, who, receiverId, receiverMemo, data),
  }))

  on.ownWrite(asked.payment, ({ orderIds, payType }, who) => {
    if (payType === Pay.Messenger) refuse('暂不支持微信支付，请选择其他方式')
    if (payType !== Pay.Wallet && payType !== Pay.OnDelivery) refuse('请选择支付方式')
    // A set, because its size is compared with the number of changed rows: "7,7," must count as
    // one order. The filter drops the empty piece after the last comma.
    const ids = new Set(orderIds.split(',').filter(Boolean).map(Number))
    const { changes } = ctx.db
      .prepare(
        `update store_order set pay_type = ? where account_id = ? and not ${isSettled}
           and id in (select value from json_each(?))`,
      )
      .run(payType, who.account, JSON.stringify([...ids]))
    // Every order named must have been changed. If one of two is settled already or belongs to
    // someone else, 1 is not 2 and the request is refused.
    if (!ids.size || changes !== ids.size) refuse('该订单不能支付')
  })
  // A repeated notice succeeds but keeps the first time of payment. An order for which the wallet
  // was not chosen is refused.
  on.ownWrite(asked.alipayNotification, ({ orderNumber }, who) => {
    const { changes } = ctx.db
      .prepare(
        'update store_order set paid_at = coalesce(paid_at, ?) where number = ? and account_id = ? and pay_type = ?',
      )
      .run(ctx.now(), orderNumber, who.account, Pay.Wallet)
    if (!changes) refuse('该订单不能支付')
  })

  on.read(asked.ListOrder, ({ indexPage, pageSize, orderStatus }, who) => {
    // -1 or no status lists all orders, 1 the settled ones and any other number the unsettled. For
    // -1 the first bound value is 1, which switches the condition off.
    const status = orderStatus ?? -1
    const orders = ctx.db
      .prepare(
        `select id, number, snapshot, total, ${isSettled} settled from store_order
           where account_id = ? and (? or ${isSettled} = ?) order by id desc limit ? offset ?`,
      )
      .all(
        who.account,
        Number(status === -1),
        Number(status === 1),
        sizeOf(pageSize),
        rowsBefore(indexPage, pageSize, 0),
      ) as OrderRow[]
    return {
      item: {
        result: orders.map(order => ({
          orderId: order.id,
          orderNumber: order.number,
          totalMoney: order.total,
          orderSnapshot: snapshotOf(ctx, order.snapshot),
          payStatus: order.settled,
        })),
      },
    }
  })

  on.read(asked.ListReceiver, (_input, who) => ({
    data: receivers(ctx, who).map(({ id, name, mobile, addr }, position): StoreReceiver => ({
      receiverId: id,
      name,
      mobile,
      phone: mobile,
      addr,
      default: position === 0,
    })),
  }))
  // The city is searched only within the given province, so one check covers an unknown province,
  // an unknown city and a pair that does not match.
  on.ownWrite(asked.addReceiver, ({ name, addr, mobile, provinceId, cityId }, who) => {
    if (!name || !addr || !mobile) refuse('请填写完整收货信息')
    const province = provinces.find(({ code }) => Number(code) === provinceId)
    const city = province?.cities.find(({ code }) => Number(code) === cityId)
    if (!city) refuse('请选择地区')
    if (receivers(ctx, who).length >= MOST_RECEIVERS) refuse(`最多保存${MOST_RECEIVERS}个地址`)
    const { lastInsertRowid } = ctx.db
      .prepare(
        'insert into store_receiver (account_id, name, mobile, addr, province_id, city_id) values (?, ?, ?, ?, ?, ?)',
      )
      .run(who.account, name, mobile, addr, provinceId, cityId)
    return { receiverId: Number(lastInsertRowid), phone: mobile }
  })

  on.read(asked.ListProvince, () => ({
    data: provinces.map(({ code, name }) => ({ provinceId: Number(code), provinceName: name })),
  }))
  on.read(asked.ListCity, ({ provinceId }) => ({
    data: (provinces.find(({ code }) => Number(code) === provinceId)?.cities ?? []).map(({ code, name }) => ({
      cityId: Number(code),
      cityName: name,
    })),
  }))
  // The lookup by code runs only for a city known to exist, which is what the non-null assertion
  // rests on. An unknown city has an empty list.
  on.read(asked.ListCounty, ({ cityId }) => ({
    data: (cities.some(({ code }) => Number(code) === cityId)
      ? cityByCode(String(cityId))!.districts
      : []
    ).map(({ code, name }) => ({ countyId: Number(code), countyName: name })),
  }))
}
