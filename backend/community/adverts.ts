/*
 * Answers the advert calls with fixed content: two cover pictures under the back-end's own
 * address, no adverts at all, and an empty reply to the share callback.
 */
import { advertises, callbackShare, dynamicCover } from '@contract/adverts'
import { ownAddress } from '../core/origins'
import type { Service } from '../core/server'

export const adverts: Service = (on, ctx) => {
  on.open(dynamicCover, () => {
    const imgs = ['morning', 'evening'].map(name => ({ url: `${ownAddress(ctx)}/covers/${name}.svg` }))
    return { success: true, result: { data: { version: '1', imgs, showUrl: '' } } }
  })

  // There are none.
  on.read(advertises, () => ({ success: true, result: { data: { show: false, advList: [] } } }))
  on.read(callbackShare, () => ({}))
}
