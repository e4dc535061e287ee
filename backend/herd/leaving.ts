/*
 * Records sales, deaths and culls as events. Sales and deaths share `leave`, which splits by
 * `pigtype`: piglets leave a litter by number, while a sow leaves alone and her event carries her
 * final stage. Culling takes a list of sows and goes through `eachSow` instead. The checks stand
 * before `addEvent`, so an entry that is refused writes no event.
 */
import type { Taken } from '@contract/action'
import { PigKind, ReasonsFor, Stage } from '@contract/codes'
import * as asked from '@contract/herd'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { OTHER_RECORDS, checkDay, eachSow, mayLeave, ofSow, reason, whole } from './checks'
import { addEvent } from '../model/events'
import { litters, lotsOf } from '../model/litters'
import { mustSow, sowNow } from '../model/sows'

interface Leaving {
  pigtype: number | null
  /** The sow, for her piglets too. */
  pigId: number | null
  /** One of her litters; without it the one at her side, else the latest that waits for a pen. */
  infantId: number | null
  count: number | null
  day: string
}

/**
 * A suckling litter is picked even if none of its piglets is alive; `leave` then refuses any
 * number above 0. An `infantId` is looked up among this sow's litters alone, so that of another
 * sow is refused and doesn't fall back to the default.
 */
function pigletsOf(ctx: Context, farm: number, { pigId, infantId }: Leaving) {
  const sow = sowNow(ctx, farm, pigId) ?? refuse('没有找到该母猪')
  const hers = litters(ctx, farm, { sow: sow.id })
  const litter = infantId
    ? hers.find(({ id }) => id === infantId)
    : (hers.find(({ suckling }) => suckling) ?? hers.findLast(({ live }) => live > 0))
  return litter ?? refuse('该母猪没有仔猪')
}

/** A sow, or some of her piglets, sold or dead. */
function leave(ctx: Context, who: Who, kind: 'sale' | 'death', left: Leaving, reasonId: number | null) {
  if (left.pigtype === PigKind.Piglet) {
    const litter = pigletsOf(ctx, who.farm, left)
    const qty = whole(left.count, 1, 999)
    if (qty > litter.live) refuse(`数量大于当前存活数，该窝现有${litter.live}头`)
    const day = checkDay(ctx, left.day)
    // The lots of a litter can differ in birthday, and one born by that day is enough: with lots
    // of 1 and 5 March, 3 March passes and 28 February is refused.
    if (lotsOf(litter).every(({ born_on }) => day < born_on)) refuse(OTHER_RECORDS)
    const cause = kind === 'death' ? reason(reasonId, ReasonsFor.Death) : null
    const pig_kind = PigKind.Piglet
    addEvent(ctx, who, { kind, day, litter_id: litter.id, pig_kind, qty, reason: cause })
    return
  }
  if (left.pigtype !== PigKind.Sow) refuse('请选择离场的猪只')
  const sow = mustSow(ctx, who.farm, left.pigId)
  mayLeave(ctx, sow)
  const day = checkDay(ctx, left.day, sow.since)
  const cause = kind === 'death' ? reason(reasonId, ReasonsFor.Death) : null
  const stage = kind === 'death' ? Stage.Dead : Stage.Sold
  // One sow leaves per entry, so `count` is not read here.
  addEvent(ctx, who, { kind, day, sow_id: sow.id, stage, pig_kind: PigKind.Sow, qty: 1, reason: cause })
}

export const sell = (
  ctx: Context,
  who: Who,
  input: Omit<Taken<typeof asked.addSowSaleRec>, 'unitId' | 'amount'>,
) => leave(ctx, who, 'sale', { ...input, day: input.saleDate }, null)

export const recordDeath = (ctx: Context, who: Who, input: Omit<Taken<typeof asked.addDeathPig>, 'unitId'>) =>
  leave(ctx, who, 'death', { ...input, day: input.ttDate }, input.reasonId)

export function cull(ctx: Context, who: Who, input: Omit<Taken<typeof asked.addTTrec>, 'unitId'>) {
  const cause = reason(input.reasonId, ReasonsFor.Culling)
  // Checks the day before any sow is handled, so a bad one is refused even with an empty list. The
  // check in the loop adds each sow's own `since`.
  checkDay(ctx, input.ttDate)
  return eachSow(ctx, who, input.pigIds, sow => {
    mayLeave(ctx, sow)
    const day = checkDay(ctx, input.ttDate, sow.since)
    const stage = Stage.Culled
    addEvent(ctx, who, {
      kind: 'cull',
      day,
      sow_id: sow.id,
      stage,
      pig_kind: PigKind.Sow,
      qty: 1,
      reason: cause,
    })
  })
}

export const leavingHerd: Service = (on, ctx) => {
  on.farmWrite(asked.addSowSaleRec, ofSow(ctx, sell))
  on.farmWrite(asked.addDeathPig, ofSow(ctx, recordDeath))
  on.farmWrite(asked.addTTrec, (input, who) => ({ data: cull(ctx, who, input) }))
}
