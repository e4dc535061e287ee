import { advertises, callbackShare, dynamicCover } from '@contract/adverts'
import type { Service } from '../core/server'

export const adverts: Service = (on, ctx) => {
  on.open(dynamicCover, () => {
    const imgs = ['morning', 'evening'].map(name => ({ url: `${ctx.settings.publicUrl}/covers/${name}.svg` }))
    return { success: true, result: { data: { version: '1', imgs, showUrl: '' } } }
  })

  // There are none.
  on.read(advertises, () => ({ success: true, result: { data: { show: false, advList: [] } } }))
  on.read(callbackShare, () => ({}))
}
