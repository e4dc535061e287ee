/**
 * The points pages come from an origin of their own and see a store of their own. Their window hands them the session:
 * the token in the address, the farm and the service's address as soon as the page listens.
 */
import { publish, subscribe } from '@phone/page'
import type { EnvEntry } from '@contract/account'
import { ExPubFunction } from '@/framework/helpers'
import { currentFarm, environmentOf, ExStorage, write, type PigFarm } from '@/framework/storage'
import { Exencrypt } from './exencrypt'

const HANDOVER = 'toWebChannel_0'
interface Handover {
  PigfarmId: PigFarm | null
  QX_POINTS: Partial<EnvEntry> | null
}

/** For the window: the page's address, or none without a session. The page says on `ready` that it listens. */
export function handOver(page: string, ready: string, note = '') {
  const token = ExStorage.Get('mytoken')
  const base = environmentOf('QX_POINTS')?.moduleurl
  if (!token || !base) return ''
  subscribe(ready, () => {
    const handover: Handover = { PigfarmId: currentFarm(), QX_POINTS: environmentOf('QX_POINTS') }
    publish(HANDOVER, JSON.stringify(handover))
  })
  return `${base}/${page}.html?mytoken=${Exencrypt.qxoCryEnCode(token)}${note && `&${note}`}`
}

/** For the page: `begin` may send requests. */
export function takeOver(ready: string, begin: () => void) {
  ExStorage.Set('mytoken', Exencrypt.qxoCryDeCode(ExPubFunction.GetQueryString('mytoken') ?? ''))
  addEventListener('pagehide', () => ExStorage.Remove('mytoken'))
  subscribe(HANDOVER, (text: string) => {
    const { PigfarmId, QX_POINTS } = JSON.parse(text) as Handover
    write('PigfarmId', PigfarmId)
    write('QX_POINTS', QX_POINTS ?? {})
    begin()
  })
  publish(ready, 1)
}
