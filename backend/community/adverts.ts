import { advertises, dynamicCover } from '@contract/adverts'
import type { Service } from '../core/server'
import { pictureAddress } from '../pictures/store'

export const adverts: Service = (on, ctx) => {
  on.open(dynamicCover, () => {
    const url = pictureAddress(ctx, '丰栏管家.svg')
    return { success: true, result: { data: { version: '1', imgs: [{ url }], showUrl: url } } }
  })

  // There are none.
  on.read(advertises, () => ({ success: true, result: { data: { show: false, advList: [] } } }))
}
