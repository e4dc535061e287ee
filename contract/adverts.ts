import { get, gives, post } from './action'
import { Id, Link, Maybe, Num, Text, TextUpTo } from './fields'

/** Cover pictures and adverts. Unlike all others these answers say `success`, and `result` holds their data. */

export const dynamicCover = get(
  '/api/adv/get-dynamic-cover',
  {},
  gives<{
    success: boolean
    result: { data: { version: string; imgs: { url: string }[]; showUrl: string } }
  }>(),
)

export interface Advert {
  imgUrl: string
  detail: boolean
  detailUrl: string
  outLink: boolean
}
export const advertises = get(
  '/api/adv/getAdvertises/:type/:channelId',
  { type: Maybe(Text), channelId: Maybe(Text) },
  gives<{ success: boolean; result: { data: { show: boolean; advList: Advert[] } } }>(),
)

/** The page behind an advert's `detailUrl`, unless that leads outside. */
export interface AdvertDetail {
  success: boolean
  /** `content` is HTML. */
  result: { data: { content: string; dealerInfo?: { username?: string; mobile?: string } | '' | null } }
}

/** Nothing is kept: no page shows how often something was shared. */
export const callbackShare = post('/api/bulletin/v1/callback-share', {
  /** The farm's id. */
  userId: Maybe(Id),
  model: Maybe(Text),
  shareUrl: Maybe(Link),
  shareTime: Maybe(Num),
  /** 1 disease record, 2 prices, 3 article, 4 post, 5 payment by a friend */
  shareType: Maybe(Id),
  shareTitle: Maybe(TextUpTo(500)),
  shareTargetId: Maybe(Text),
  /** 1 weixin, 2 qq, 3 weibo, 4 other */
  shareToTargert: Maybe(Id),
})
