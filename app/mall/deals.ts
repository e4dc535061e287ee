/** What is on the mall's shelves, and the way to its goods page. */
import type { FullPresentSummary, GrouponSummary, ShelfItem } from '@contract/mall'
import { openWith, useHandOff } from '@/framework/handOff'
import type { StoredKey } from '@/framework/stored'
import type { GoodsOrder } from './bizQXMall'

export type DealCard =
  ({ itemType: 'GROUPON' } & GrouponSummary) | ({ itemType: 'FULLPRESENT' } & FullPresentSummary)

/** Other kinds of item aren't shown. */
export const cardsOf = (items: ShelfItem[]): DealCard[] =>
  items.flatMap((item): DealCard | DealCard[] => {
    if (item.itemType === 'GROUPON') return { itemType: item.itemType, ...item.groupon }
    if (item.itemType === 'FULLPRESENT') return { itemType: item.itemType, ...item.fullPresent }
    return []
  })

export type ActivityType = 'group_on' | 'with_gift'
/** What the goods page is opened with. The home tab's pictures name the goods `skuSn`. */
export interface ShownGoods {
  sn?: string
  skuSn?: string
  activityType: ActivityType
  /** What the opener knows of the offer already. */
  activityInfo?: { lowerLimit?: number | ''; fullQty?: number | '' }
}

/** The key is the opener's own, so that each leaves its record in its own place. */
export function openGoods(key: StoredKey, card: DealCard) {
  const data =
    card.itemType === 'GROUPON'
      ? {
          sn: card.sn,
          activityType: 'group_on',
          activityInfo: {
            endDate: card.endDate,
            lowerLimit: card.lowerLimit,
            grouponStatus: card.grouponStatus,
          },
        }
      : {
          sn: card.sn,
          activityType: 'with_gift',
          activityInfo: { fullQty: card.fullQty, giftQty: card.giftQty },
        }
  openWith('good_detail', key, data)
}

const nothingKnown = {
  group_on: { endDate: '', lowerLimit: '', grouponStatus: '' },
  with_gift: { fullQty: '', giftQty: '' },
} as const
/** Of these the opener knows no more than the kind of their offer. */
export const openGoodsBySn = (key: StoredKey, sn: string, activityType: ActivityType) =>
  openWith('good_detail', key, { sn, activityType, activityInfo: nothingKnown[activityType] })

export const yuan = (amount: number) => `￥${amount}`

/** Each leaves the goods under a key of its own. */
export const openers: StoredKey[] = [
  'groupBuy_content',
  'indexFor_QX_mall',
  'orderDetails_content',
  'QX_article_forQxmall',
  'goodsShelf_content',
  'categoryShelf_content',
]
export const goodsHandedOver = () => useHandOff<ShownGoods>(openers).data
export const confirmOrder = (order: GoodsOrder) =>
  openWith('orderConfirm', 'goodDetail_content', order, { mainObj: 'goodDetailContent' })
