/*
 * Answers the mall's read requests for banners, shelves, deals, goods and comments, and writes
 * nothing. Lists start from the open deals, while the detail requests fetch one deal or one goods
 * row. Small builders are stacked to shape a deal: the common card, then the fields of its kind,
 * then a tagged shelf item. Requests that show a deal in the same form share these builders, so a
 * change to one shows in several answers.
 */
import * as asked from '@contract/mall'
import type { FullPresentSummary, GoodsComment, GrouponSummary, ShelfItem } from '@contract/mall'
import type { Context } from '../core/context'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { shownName, shownPicture } from '../community/people'
import {
  categoryNames,
  dealById,
  dealOfGoods,
  dealStatus,
  endOfRound,
  firstPicture,
  openDeals,
  picturesOf,
  store,
  type Deal,
  type Gift,
} from './deals'

function card(ctx: Context, deal: Deal) {
  const picture = firstPicture(ctx, deal.pictures)
  return {
    sn: deal.sku,
    name: deal.name,
    price: deal.price,
    marketPrice: deal.market_price,
    stock: deal.stock,
    allocatedStock: deal.taken,
    lowerLimit: deal.lower_limit,
    shelfImg: picture,
    img: picture,
  }
}
/**
 * The end date and the status are both worked out for the present moment, so the same deal can
 * give other values later. A full present's info instead sends its stored ends_at.
 */
const groupon = (ctx: Context, deal: Deal): GrouponSummary => ({
  ...card(ctx, deal),
  title: deal.title,
  endDate: endOfRound(deal, ctx.now()),
  grouponStatus: dealStatus(deal, ctx.now()),
})
/**
 * The column must hold a JSON array: the cast checks nothing, and callers take its length or map
 * over it.
 */
const giftsOf = (deal: Deal) => JSON.parse(deal.gifts) as Gift[]
/**
 * giftQty counts the entries, not the pieces: two gifts with a quantity of 3 each give 2. A deal
 * without full_qty asks for 1.
 */
const fullPresent = (ctx: Context, deal: Deal): FullPresentSummary => ({
  ...card(ctx, deal),
  subtitle: deal.title,
  fullQty: deal.full_qty ?? 1,
  giftQty: giftsOf(deal).length,
})
/**
 * itemType tells the client which of the two fields to read. Whatever isn't a GROUPON is treated
 * as a full present.
 */
const onShelf = (ctx: Context, deal: Deal): ShelfItem =>
  deal.kind === 'GROUPON'
    ? { itemType: 'GROUPON', groupon: groupon(ctx, deal) }
    : { itemType: 'FULLPRESENT', fullPresent: fullPresent(ctx, deal) }

/**
 * With 200, 20 and repeats set, the text is 每满200元减20元; without repeats it is 满200元减20元. If either
 * amount is null or 0, the text is empty.
 */
const reduction = ({ full_price, reduction, repeats }: Deal) => ({
  fullPrice: full_price,
  reductionPrice: reduction,
  multipleReduce: !!repeats,
  reduceDesc: full_price && reduction ? `${repeats ? '每' : ''}满${full_price}元减${reduction}元` : '',
  dealerActivityPolicy: null,
  dealerUnit: null,
})

/**
 * Gives JSON text, not an array, with one object holding a source for each picture.
 */
const images = (ctx: Context, pictures: string) =>
  JSON.stringify(picturesOf(ctx, pictures).map(source => ({ source })))

/**
 * Names must match the columns, because rows come from select * unchanged.
 */
interface Goods {
  id: number
  sku: string
  name: string
  title: string
  price: number
  market_price: number
  pictures: string
  specs: string
  params: string
  html: string
}
/**
 * An unknown sku ends the request with a refusal, so callers can use the row without a test.
 */
const goodsBySku = (ctx: Context, sku: string) =>
  ctx.db.prepare<[string], Goods>('select * from goods where sku = ?').get(sku) ?? refuse('没有找到该商品')

/**
 * Newest first. Pages count from 0: page 2 with a size of 10 skips 20 rows, and a null or negative
 * page reads as the first. The size is used as given, so callers must bound it.
 */
function comments(ctx: Context, goods: number, page: number | null, size: number): GoodsComment[] {
  const rows = ctx.db
    .prepare(
      `select remark.id, score, text, name, mobile, head_img from remark join account on account.id = account_id
       where target = 'goods' and target_id = ? order by remark.id desc limit ? offset ?`,
    )
    .all(goods, size, Math.max(page ?? 0, 0) * size) as {
    id: number
    score: number
    text: string
    name: string
    mobile: string
    head_img: string
  }[]
  // Fields are picked one by one, not spread: mobile is read for shownName alone and is no field
  // of the answer.
  return rows.map(row => ({
    id: row.id,
    score: row.score,
    content: row.text,
    username: shownName(row),
    avatar: shownPicture(ctx, row.head_img),
    productId: goods,
    storeId: store(ctx).storeId,
    forReview: null,
  }))
}

export const shelves: Service = (on, ctx) => {
  // Nobody has made any.
  on.read(asked.banners, () => ({ data: { obj: [] } }))
  on.read(asked.allBanners, () => ({ data: { obj: [] } }))

  // The first three open deals serve as banners, or fewer if fewer are open. A GROUPON with id 7
  // links to group_on,7,FLGJ.
  on.read(asked.shelfBanners, () => ({
    data: {
      obj: openDeals(ctx)
        .slice(0, 3)
        .map(deal => ({
          picUrl: firstPicture(ctx, deal.pictures),
          linkUrl: `${deal.kind === 'GROUPON' ? 'group_on' : 'with_gift'},${deal.id},FLGJ`,
        })),
    },
  }))
  on.read(asked.bannerGoods, ({ promotionType, promotionId }) => {
    // The id arrives as text, so the deal's number is turned into text to compare.
    const deal = openDeals(ctx).find(({ id }) => String(id) === promotionId)
    const type: asked.PromotionType = promotionType === 'FULL_PRESENT' ? 'FULL_PRESENT' : 'GROUP'
    // The deal must be of the kind asked for. A missing deal has no kind and fails too, and then
    // skuSn is the word NULL, not a null.
    const isMeant = deal?.kind === (type === 'GROUP' ? 'GROUPON' : 'FULLPRESENT')
    return { data: { obj: { skuSn: isMeant ? deal!.sku : 'NULL', promotionType: type } } }
  })

  on.read(asked.shelf, () => {
    // Read once, so that all categories are filled from the same list.
    const deals = openDeals(ctx)
    // A category without open deals still appears, with no items. Object keys are strings, hence
    // the conversion before comparing.
    return {
      data: {
        obj: Object.entries(categoryNames).map(([id, categoryName]) => ({
          categoryId: Number(id),
          categoryName,
          items: deals.filter(({ category }) => category === Number(id)).map(deal => onShelf(ctx, deal)),
        })),
      },
    }
  })
  on.read(asked.shelfOfCategory, ({ categoryId, page, size }) => {
    // Filtered before paging, so that pages count within the category.
    const deals = openDeals(ctx).filter(({ category }) => category === categoryId)
    return { data: { obj: pageOf(deals, page, size, 0).map(deal => onShelf(ctx, deal)) } }
  })
  const ofKind = (kind: Deal['kind'], page: number | null, size: number | null) =>
    pageOf(
      openDeals(ctx).filter(deal => deal.kind === kind),
      page,
      size,
      0,
    )
  on.read(asked.groupons, ({ page, size }) => ({
    data: { obj: ofKind('GROUPON', page, size).map(deal => groupon(ctx, deal)) },
  }))
  on.read(asked.fullPresents, ({ page, size }) => ({
    data: { obj: ofKind('FULLPRESENT', page, size).map(deal => fullPresent(ctx, deal)) },
  }))

  on.read(asked.goodsInfo, ({ sn }) => {
    const goods = goodsBySku(ctx, sn)
    // There may be no deal: then the goods' own price applies, stock and allocatedStock are 0, and
    // neither grouponId nor fullPresentId is sent.
    const deal = dealOfGoods(ctx, sn)
    // Counts all remarks on the goods, while the answer carries only the latest three. A count
    // gives a row even for none, so the result is a number.
    const count = ctx.db
      .prepare<[number], number>("select count(*) from remark where target = 'goods' and target_id = ?")
      .pluck()
    return {
      data: {
        obj: {
          ...store(ctx),
          storePhone: ctx.settings.storePhone,
          productId: goods.id,
          skuSn: goods.sku,
          name: goods.name,
          title: goods.title,
          price: deal?.price ?? goods.price,
          marketPrice: goods.market_price,
          stock: deal?.stock ?? 0,
          allocatedStock: deal?.taken ?? 0,
          productImages: images(ctx, goods.pictures),
          specificationItems: '[]',
          specificationValues: goods.specs,
          parameterValues: goods.params,
          introduction: goods.html,
          ...(deal && { [deal.kind === 'GROUPON' ? 'grouponId' : 'fullPresentId']: deal.id }),
          commentsCount: count.get(goods.id)!,
          comments: comments(ctx, goods.id, 0, 3),
        },
      },
    }
  })
  // A null size becomes 10, 0 becomes 1 and 500 becomes 100.
  on.read(asked.goodsComments, ({ productId, page, size }) => ({
    data: { obj: comments(ctx, productId ?? 0, page, Math.min(Math.max(size ?? 10, 1), 100)) },
  }))

  on.read(asked.grouponInfo, ({ grouponId }) => {
    const deal = dealById(ctx, grouponId)
    // Covers an unknown id as well as a deal of the other kind, and lets the code below use deal
    // as present.
    if (deal?.kind !== 'GROUPON') refuse('没有找到该活动')
    return {
      data: {
        obj: {
          ...reduction(deal),
          name: deal.name,
          title: deal.title,
          grouponStatus: dealStatus(deal, ctx.now()),
          endDate: endOfRound(deal, ctx.now()),
          lowerLimit: deal.lower_limit,
          quantity: deal.pack_qty,
          classifier: deal.unit,
        },
      },
    }
  })
  on.read(asked.fullPresentInfo, ({ fullPresentId }) => {
    const deal = dealById(ctx, fullPresentId)
    if (deal?.kind !== 'FULLPRESENT') refuse('没有找到该活动')
    const gifts = giftsOf(deal)
    // The introduction comes from the goods row of the deal's sku, so without that row the whole
    // request is refused. Each gift's specification is wrapped as JSON text, like
    // [{"value":"500g"}].
    return {
      data: {
        obj: {
          ...reduction(deal),
          name: deal.name,
          subtitle: deal.title,
          fullPresentStatus: dealStatus(deal, ctx.now()),
          startDate: deal.begins_at,
          upTime: deal.begins_at,
          endDate: deal.ends_at,
          img: firstPicture(ctx, deal.pictures),
          productImages: images(ctx, deal.pictures),
          introduction: goodsBySku(ctx, deal.sku).html,
          fullQty: deal.full_qty ?? 1,
          giftQty: gifts.length,
          gifts: gifts.map(({ name, specification, quantity }) => ({
            productName: name,
            specificationValues: JSON.stringify([{ value: specification }]),
            quantity,
          })),
        },
      },
    }
  })

  on.read(asked.findActivity, ({ sns }) => {
    // Keyed by wms_sku: if two open deals share one, the later in the list wins.
    const deals = new Map(openDeals(ctx).map(deal => [deal.wms_sku, deal]))
    return {
      data: {
        obj: sns.split(',').flatMap(wmsSku => {
          // Answers follow the order of the codes asked for. A code without an open deal is
          // dropped, and one given twice is answered twice.
          const deal = deals.get(wmsSku)
          if (!deal) return []
          const goods = { sn: deal.sku, name: deal.name, img: firstPicture(ctx, deal.pictures) }
          return {
            wmsSku,
            ...(deal.kind === 'GROUPON' ? { groupon: goods } : { fullPresent: goods }),
            productDetail: { price: deal.price, marketPrice: deal.market_price },
          }
        }),
      },
    }
  })
}
