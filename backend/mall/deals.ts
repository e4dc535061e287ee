import type { DealStatus } from '@contract/mall'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { pictureAddress } from '../pictures/store'
import { ORDER_EXPIRES_MS, REFUND_TAKES_MS } from './orderState'

/** What is sold: goods, each on at most one deal. */
export interface Deal {
  id: number
  kind: 'GROUPON' | 'FULLPRESENT'
  goods_id: number
  name: string
  title: string
  price: number
  stock: number
  /** Fewest copies of one order. */
  lower_limit: number
  /** So many copies earn the gifts once. */
  full_qty: number | null
  gifts: string
  /** From `full_price` yuan on the order costs `reduction` less, with `repeats` once for every full one. */
  full_price: number | null
  reduction: number | null
  repeats: number
  /** Pieces in a copy, and their word. */
  pack_qty: number
  unit: string
  begins_at: number
  ends_at: number
  /** Copies in orders that hold them: all but the expired and the refunded. */
  taken: number
  sku: string
  wms_sku: string
  category: number
  goods_name: string
  market_price: number
  pictures: string
  specs: string
}
export interface Gift {
  wmsSku: string
  name: string
  specification: string
  quantity: number
  picture: string
}

const dealRows = `
  select deal.*, sku, wms_sku, category, goods.name goods_name, market_price, pictures, specs, coalesce(
    (select sum(qty) from mall_order where deal_id = deal.id
      and (paid_at is not null or made_at + ${ORDER_EXPIRES_MS} > @now)
      and (refund_at is null or refund_at + ${REFUND_TAKES_MS} > @now)), 0) taken
  from deal join goods on goods.id = goods_id`

type Where = 'ends_at > @now' | 'deal.id = @id' | 'goods.sku = @sku'
const find = (ctx: Context, where: Where, values: { id?: number; sku?: string } = {}) =>
  prepared(ctx.db, `${dealRows} where ${where} order by deal.id`).all({ now: ctx.now(), ...values }) as Deal[]

/** Those that have not ended. */
export const openDeals = (ctx: Context) => find(ctx, 'ends_at > @now')
export const dealById = (ctx: Context, id: number | null): Deal | undefined =>
  find(ctx, 'deal.id = @id', { id: id ?? 0 })[0]
export const dealOfGoods = (ctx: Context, sku: string): Deal | undefined =>
  find(ctx, 'goods.sku = @sku', { sku })[0]

/** Sold out as soon as fewer copies are left than one order must have. */
export function dealStatus({ begins_at, ends_at, stock, taken, lower_limit }: Deal, now: number): DealStatus {
  if (ends_at <= now) return 'END'
  if (begins_at > now) return 'ONLINE'
  return stock - taken < lower_limit ? 'SELL_OUT' : 'INPROGRESS'
}

const ROUND_MS = 30 * 86_400_000
/** A group buy goes on in rounds of thirty days until its offer ends. Before it begins, this is the end of its first. */
export function endOfRound({ begins_at, ends_at }: Deal, now: number) {
  const rounds = Math.floor(Math.max(now - begins_at, 0) / ROUND_MS) + 1
  return Math.min(begins_at + rounds * ROUND_MS, ends_at)
}

const namesIn = (pictures: string) => JSON.parse(pictures) as string[]
export const picturesOf = (ctx: Context, pictures: string) =>
  namesIn(pictures).map(name => pictureAddress(ctx, name))
/** Its name. */
export const mainPicture = (pictures: string) => namesIn(pictures)[0] ?? ''
export const firstPicture = (ctx: Context, pictures: string) => pictureAddress(ctx, mainPicture(pictures))

/** Goods are samples: the store's telephone number is a setting, empty by default. */
export const store = (ctx: Context) => ({
  storeId: 1,
  storeName: '示例商店',
  storeLogo: pictureAddress(ctx, '示例商店.svg'),
})
export const categoryNames: Record<number, string> = { 1: '饲料', 2: '兽药', 3: '器械' }
