import { randomInt } from 'node:crypto'
import { limits } from '@contract/limits'
import * as asked from '@contract/store'
import type { CartLine, OrderSnapshot, StoreReceiver } from '@contract/store'
import { cities, cityByCode, provinces } from '@contract/regions'
import type { Context } from '../core/context'
import { localDay } from '../core/dates'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { firstPicture, picturesOf } from './deals'
import { wholeCents } from './cents'

const Pay = { Wallet: 1, Messenger: 2, OnDelivery: 3 } as const
const MOST_RECEIVERS = 100

interface Goods {
  id: number
  name: string
  price: number
  pictures: string
  html: string
}
const goodsById = (ctx: Context, id: number | null) =>
  ctx.db.prepare<[number], Goods>('select * from goods where id = ?').get(id ?? 0) ?? refuse('没有找到该商品')

const line = (ctx: Context, goods: Goods, qty: number): CartLine => ({
  goodsId: goods.id,
  goodsName: goods.name,
  picUrl: firstPicture(ctx, goods.pictures),
  price: goods.price,
  qty,
  totalPrice: wholeCents(goods.price * qty),
})

function cart(ctx: Context, who: Who): CartLine[] {
  const rows = ctx.db
    .prepare<[number], Goods & { qty: number }>(
      'select goods.*, qty from cart join goods on goods.id = goods_id where account_id = ? order by goods_id',
    )
    .all(who.account)
  return rows.map(({ qty, ...goods }) => line(ctx, goods, qty))
}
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
const receivers = (ctx: Context, who: Who) =>
  ctx.db
    .prepare('select * from store_receiver where account_id = ? order by id')
    .all(who.account) as ReceiverRow[]

/** One supplier, so one order however many goods. */
function saveOrder(
  ctx: Context,
  who: Who,
  receiverId: number | null,
  memo: string,
  wanted: { goodsId: number | null; qty: number | null }[],
) {
  if (!receivers(ctx, who).some(({ id }) => id === receiverId)) refuse('请选择收货地址')
  const lines = wanted
    .filter(({ qty }) => qty)
    .map(({ goodsId, qty }) => {
      if (qty! < 0 || qty! > limits.goods) refuse('请填写正确的数量')
      return line(ctx, goodsById(ctx, goodsId), qty!)
    })
  if (!lines.length) refuse('请选择商品')
  const snapshot: OrderSnapshot = {
    data: lines.map(({ picUrl, goodsName, price, qty }) => ({
      imgs: [{ imgURL: picUrl }],
      goodsName,
      price,
      qty,
    })),
  }
  const number = `S${localDay(ctx.now()).replaceAll('-', '')}${String(randomInt(1e8)).padStart(8, '0')}`
  const total = wholeCents(lines.reduce((sum, { totalPrice }) => sum + totalPrice, 0))
  const { lastInsertRowid } = ctx.db
    .prepare(
      `insert into store_order (number, account_id, receiver_id, memo, snapshot, total, made_at)
       values (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(number, who.account, receiverId, memo, JSON.stringify(snapshot), total, ctx.now())
  for (const { goodsId } of lines) putInCart(ctx, who, goodsId, 0)
  return {
    orderNos: [{ orderId: Number(lastInsertRowid), orderNumber: number }],
    totalMoney: total,
    totalNum: lines.reduce((sum, { qty }) => sum + qty, 0),
  }
}

interface OrderRow {
  id: number
  number: string
  snapshot: string
  total: number
  pay_type: number | null
  paid_at: number | null
}
const isSettled = ({ paid_at, pay_type }: OrderRow) => paid_at !== null || pay_type === Pay.OnDelivery

export const olderStore: Service = (on, ctx) => {
  on.read(asked.getGoodsDetail, ({ goodsId }) => {
    const { id, name, price, html, pictures } = goodsById(ctx, goodsId)
    return { goodsId: id, goodsName: name, price, goodsDesc: html, pics: picturesOf(ctx, pictures) }
  })

  on.ownWrite(asked.addGoodsToCart, ({ goodsId, qty }, who) => {
    const { id } = goodsById(ctx, goodsId)
    const there = cart(ctx, who).find(line => line.goodsId === id)?.qty ?? 0
    if ((qty ?? 1) < 1) refuse('请填写正确的数量')
    putInCart(ctx, who, id, there + (qty ?? 1))
    return { goodsId: id }
  })
  on.read(asked.getCart, ({ goodsIds }, who) => {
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

  const ownOrders = (who: Who) =>
    ctx.db
      .prepare('select * from store_order where account_id = ? order by id desc')
      .all(who.account) as OrderRow[]

  on.ownWrite(asked.payment, ({ orderIds, payType }, who) => {
    if (payType === Pay.Messenger) refuse('暂不支持微信支付，请选择其他方式')
    if (payType !== Pay.Wallet && payType !== Pay.OnDelivery) refuse('请选择支付方式')
    const ids = orderIds.split(',').filter(Boolean)
    const orders = ownOrders(who).filter(order => ids.includes(String(order.id)) && !isSettled(order))
    if (!ids.length || orders.length !== new Set(ids).size) refuse('该订单不能支付')
    for (const { id } of orders)
      ctx.db.prepare('update store_order set pay_type = ? where id = ?').run(payType, id)
  })
  on.ownWrite(asked.alipayNotification, ({ orderNumber }, who) => {
    const order = ownOrders(who).find(({ number }) => number === orderNumber)
    if (order?.pay_type !== Pay.Wallet) refuse('该订单不能支付')
    if (!order.paid_at)
      ctx.db.prepare('update store_order set paid_at = ? where id = ?').run(ctx.now(), order.id)
  })

  on.read(asked.ListOrder, ({ indexPage, pageSize, orderStatus }, who) => {
    const found = ownOrders(who).filter(
      order => (orderStatus ?? -1) === -1 || isSettled(order) === (orderStatus === 1),
    )
    return {
      item: {
        result: pageOf(found, indexPage, pageSize, 0).map(order => ({
          orderId: order.id,
          orderNumber: order.number,
          totalMoney: order.total,
          orderSnapshot: order.snapshot,
          payStatus: isSettled(order) ? 1 : 0,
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
  on.read(asked.ListCounty, ({ cityId }) => ({
    data: (cities.some(({ code }) => Number(code) === cityId)
      ? cityByCode(String(cityId))!.districts
      : []
    ).map(({ code, name }) => ({ countyId: Number(code), countyName: name })),
  }))
}
