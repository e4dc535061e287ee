/** Pigs that leave the farm: what the screen that opens the form has settled already. */
import { closePopover } from '@phone/page'
import { BatchStage, HouseType } from '@contract/codes'
import { useHandOff } from '@/framework/handOff'
import { take, takeText } from '@/framework/storage'
import type { ColChoice, PenPigs } from '@/housing/pens'
import { shortCode } from '@/parts/groups'
import { Kind } from '@/services/pickLists'
import { opener, type Opener, type Sow } from './eventForm'
import { chosenLitter, type ChosenLitter } from './litterList'

export const Way = { Sale: 1, Culling: 2, Death: 3 } as const
export type Way = (typeof Way)[keyof typeof Way]
export const wayNames = { [Way.Sale]: '出售', [Way.Culling]: '淘汰', [Way.Death]: '死亡' }
const anyWay = [Way.Sale, Way.Culling, Way.Death]

/** Pigs in their pen; the code is the one that pages show. */
export interface Pen {
  id: string | number
  colId: string | number
  code: string
  age: string
  heads: number
  meanWeight: string
}
export const penOf = (pigs: ColChoice | PenPigs, code = pigs._batchCode ?? ''): Pen => ({
  id: pigs._batchId,
  colId: pigs._colId,
  code,
  age: String(pigs._avgAge),
  heads: Number(pigs._curQty),
  meanWeight: String(pigs._weightMean ?? ''),
})

interface Settled {
  ways: readonly Way[]
  /** The one to begin with, if not the first. */
  way?: Way
  kind: Kind
  /** Several when they were ticked: their ids and tags are joined by commas. */
  sow?: Sow
  pen?: Pen
}
type Opening = Settled &
  (
    | { from: 'leaving list' | 'ticked sows' }
    | { from: 'gestation list'; list: Opener }
    | { from: 'litter list'; litter: ChosenLitter }
    | { from: 'pen'; refresh(): void }
  )

export function readOpening(): Opening {
  const ticked = take<{ ids: string; erTags: string }>('ttfrom')
  const pen = useHandOff<PenPigs>('houseColManObj')
  const tab = takeText('leaveAddTab')
  if (ticked?.ids) {
    const sow = { id: ticked.ids, earTag: ticked.erTags }
    // The list of actions stays open beneath the window that it opens.
    closePopover('QX_ExtendFuncPop', 'QX_pig_search')
    return { from: 'ticked sows', ways: [Way.Culling], kind: Kind.Sow, sow }
  }
  if (pen.data?._batchId) return { from: 'pen', ...settledByPen(pen.data), refresh: () => pen.answer() }
  if (tab) {
    const way = anyWay[Number(tab)]
    return { from: 'leaving list', ways: anyWay, way, kind: way === Way.Culling ? Kind.Sow : Kind.None }
  }
  const list = opener()
  if (list) {
    const { pigId: id, earTag1: earTag } = list.data.postData[0]
    return { from: 'gestation list', ways: anyWay, kind: Kind.Sow, sow: { id, earTag }, list }
  }
  const litter = chosenLitter()
  if (litter)
    return {
      from: 'litter list',
      ways: [Way.Sale, Way.Death],
      kind: Kind.Piglets,
      sow: litter.sow,
      litter,
    }
  return { from: 'leaving list', ways: anyWay, kind: Kind.None }
}

function settledByPen(pigs: PenPigs): Settled {
  const isNursery =
    Number(pigs._locType) === HouseType.Nursery && Number(pigs._milstoneId) !== BatchStage.Fattening
  return {
    ways: [pigs._deathOrSale === 'death' ? Way.Death : Way.Sale],
    kind: isNursery ? Kind.Nursery : Kind.Fattening,
    pen: penOf(pigs, shortCode(pigs._batchCode)),
  }
}
