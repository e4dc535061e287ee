/** Weaned litters on their way into a pen. */
import { run } from '@phone/page'
import type { Value } from '@/services/operations'

export interface LitterForPen {
  infantId: number | string
  /** The sow's ear tag. */
  infantName: string
  /** Heads that move. */
  infantQty: number | string
  avgAge: number | string
  avgWeight?: number | string
}

/** Under `houseColDisInfObj`, from whoever let the user choose the litters. */
export interface LittersForPen {
  /** false: from the page of a pen. The name of the litter list, or the record of a to-do. */
  _sourcePageObj?: false | 'QX_infantList' | object
  /** Where they go, if that is settled. */
  _colId?: Value
  /** Left out for an empty pen. */
  _batchId?: number
  _colName?: string
  _locName?: string
  _locFullName?: string
  postData: LitterForPen[]
}

const mean = (figures: number[]) =>
  figures.reduce((sum, figure) => sum + figure, 0) / Math.max(figures.length, 1)
/** Each litter counts once, whatever its heads. */
export const meansOf = (litters: LitterForPen[]) => ({
  age: Math.ceil(mean(litters.map(({ avgAge }) => Number(avgAge)))),
  weight: mean(litters.map(({ avgWeight }) => Number(avgWeight) || 0)).toFixed(2),
})

/** Its weaned litters load again; without an open list nothing happens. */
export const reloadLitterList = () => run({ window: 'QX_infantList', popover: 'content' }, 'refurbishInfant')
