import { get, gives } from './action'
import { Text } from './fields'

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
  { type: Text, channelId: Text },
  gives<{ success: boolean; result: { data: { show: boolean; advList: Advert[] } } }>(),
)
