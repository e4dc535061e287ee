/*
 * Keeps the records of litters from birth to weaning: it books and corrects births, moves piglets
 * between nursing sows, and weans them. Each handler first reads the sow and her suckling litter,
 * then checks the form against them, and writes only once the checks have passed. What happens is
 * stored as events, through which a sow changes stage and house; a litter row holds the birth
 * figures and is tied to its first event. A nursing sow without a litter on record is accepted
 * too, and gets one either by a late farrowing record or at weaning.
 */
import type { Taken } from '@contract/action'
import { PigKind, ReasonsFor, Stage } from '@contract/codes'
import * as asked from '@contract/herd'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { bringShots } from '../immune/shots'
import {
  NEWER_RECORD,
  NOT_PREGNANT,
  checkDay,
  checkHouse,
  corrected,
  kilos,
  namedSow,
  ofSow,
  reason,
  whole,
} from './checks'
import { lastFostered, moveStage } from '../model/corrections'
import { addEvent, type NewEvent } from '../model/events'
import { firstOf, litters, lotsOf, type Births } from '../model/litters'
import { mustSow, type SowNow } from '../model/sows'

/**
 * A base for litters of which little is known: callers spread it and overwrite the figures they
 * have, as wean does with normal and weight.
 */
export const noPiglets: Births = {
  normal: 0,
  weak: 0,
  dead: 0,
  mummy: 0,
  difficult: 0,
  weights: '',
  weight: 0,
  wait: 0,
}

/** The weight of a litter of which only the mean is known. */
export const inAll = (mean: number, piglets: number) => Number((mean * piglets).toFixed(2))

/** A litter and the farrowing that it comes from, or the day since which a sow nurses others'; gives the litter's id. */
export function addLitter(
  ctx: Context,
  who: Who,
  sow: Pick<SowNow, 'id' | 'tag'>,
  born: Births,
  began: Pick<NewEvent, 'day' | 'stage' | 'house_id' | 'at'> & { kind?: 'nurse' },
) {
  // A tag may have been another sow's before, whose piglets are still there.
  const earlier = prepared(
    ctx.db,
    `select coalesce(max(cast(substr(code, length(rtrim(code, '0123456789')) + 1) as integer)), 0)
       from litter where sow_id in (select id from sow where farm = ? and tag = ? collate nocase)`,
  )
    .pluck()
    .get(who.farm, sow.tag) as number
  // The number continues after the highest one used under this tag on the farm: with A12-1 and
  // A12-2 on record the new code is A12-3, and without any litter it ends in 1.
  const { lastInsertRowid } = prepared(
    ctx.db,
    `insert into litter (farm, sow_id, code, normal, weak, dead, mummy, difficult, weights, weight, wait)
       values (@farm, @sow, @code, @normal, @weak, @dead, @mummy, @difficult, @weights, @weight, @wait)`,
  ).run({ farm: who.farm, sow: sow.id, code: `${sow.tag}-${earlier + 1}`, ...born })
  const litter_id = Number(lastInsertRowid)
  // The spread comes last so that a kind of 'nurse' in began replaces 'farrow'.
  const event = addEvent(ctx, who, { kind: 'farrow', sow_id: sow.id, litter_id, ...began })
  // The event needs the litter's id and the litter needs the event's, so this link can only be
  // written once both rows exist. changeBirths finds the farrowing event by it.
  prepared(ctx.db, 'update litter set farrow_id = ? where id = ?').run(event, litter_id)
  return litter_id
}

const OTHERS_PIGLETS = '该母猪断奶后只带寄养的仔猪，若又产仔，请先将阶段调整为妊娠'

type BirthForm = Omit<Taken<typeof asked.addPigBorn>, 'unitId'>

/** Takes only what a correction may change. */
type Litter = Taken<typeof asked.changePigBirthData>['shown']

/**
 * Serves both new and corrected births, so both are held to the same limits.
 */
function checkBirths(input: Litter, transferWaitFlag: number | null): Births {
  const [normal, weak, dead, mummy] = [
    input.normalNumber,
    input.weakNumber,
    input.deathNumber,
    input.mummyNumber,
  ].map(count => whole(count ?? 0, 0, limits.born))
  // Four counts that are each within the limit may still exceed it together.
  if (normal + weak + dead + mummy > limits.born) refuse(`产仔总数不能超过${limits.born}头`)
  // Blank entries are dropped, so a trailing comma does no harm and an empty text gives no
  // weights, which is right for a litter without live piglets.
  const weights = input.childrenWeight.split(',').filter(weight => weight.trim())
  // Only the live ones are weighed: 8 normal and 2 weak need exactly ten weights, however many
  // were dead. Text that isn't a number becomes NaN, fails both comparisons and is refused.
  if (
    weights.length !== normal + weak ||
    !weights.every(weight => Number(weight) > 0 && Number(weight) < 1000)
  )
    refuse('仔猪体重与活仔数不符')
  // The sum is rounded because adding decimals leaves traces: 1.1 + 2.2 would otherwise be kept as
  // 3.3000000000000003.
  return {
    normal,
    weak,
    dead,
    mummy,
    difficult: input.birthTypeId === 1 ? 1 : 0,
    weights: weights.join(','),
    weight: Number(weights.reduce((sum, weight) => sum + Number(weight), 0).toFixed(2)),
    wait: transferWaitFlag === 1 ? 1 : 0,
  }
}

export function addFarrowing(ctx: Context, who: Who, input: BirthForm) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const [litter] = litters(ctx, who.farm, { sow: sow.id, suckling: true })
  if (litter) refuse(litter.nurse ? OTHERS_PIGLETS : `该母猪已有${litter.farrowed_on}的产仔记录`)
  // She may have come into the register, or into this stage, without a record of her litter.
  const isLate = sow.stage === Stage.Lactating
  if (sow.stage !== Stage.Pregnant && !isLate) refuse(NOT_PREGNANT)
  const born = checkBirths(input, input.transferWaitFlag)
  // A pregnant sow's farrowing is checked against the day her pregnancy stage began. A late record
  // isn't tied to the stage's day, since that day is itself moved to the farrowing below.
  const day = checkDay(ctx, input.bornDate, isLate ? undefined : sow.since)
  const house_id = checkHouse(ctx, who.farm, input.locationId)
  // A late record has no stage of its own, because she is lactating already; moveStage then only
  // puts right the day since when.
  addLitter(ctx, who, sow, born, { day, stage: isLate ? null : Stage.Lactating, house_id })
  if (isLate) moveStage(ctx, sow, day)
}

function changeBirths(ctx: Context, who: Who, input: Taken<typeof asked.changePigBirthData>) {
  const litter = litters(ctx, who.farm, { id: input.nestId })[0] ?? refuse('没有找到该窝记录')
  if (!litter.suckling) refuse('该窝已断奶，不能修改')
  if (litter.nurse) refuse(OTHERS_PIGLETS)
  // Counts and weights have to agree with each other, so the three fields share one message that
  // gives them together.
  const piglets = `该窝已改为健仔${litter.normal}头、弱仔${litter.weak}头、共重${litter.weight}公斤`
  const form = corrected(
    input,
    {
      birthTypeId: litter.difficult,
      bornDate: litter.farrowed_on,
      normalNumber: litter.normal,
      weakNumber: litter.weak,
      deathNumber: litter.dead,
      mummyNumber: litter.mummy,
      childrenWeight: litter.weights,
    },
    {
      birthTypeId: `产仔状态已改为${litter.difficult ? '难产' : '顺产'}`,
      bornDate: `产仔日期已改为${litter.farrowed_on}`,
      normalNumber: piglets,
      weakNumber: piglets,
      deathNumber: `死胎已改为${litter.dead}头`,
      mummyNumber: `木乃伊已改为${litter.mummy}头`,
      childrenWeight: piglets,
    },
  )
  const born = checkBirths(form, input.transferWaitFlag)
  // The net number that has gone: of 10 normal and 2 weak with 9 live now, 3 have left, so the
  // corrected count of live births can't be under 3. Fostered arrivals may make it negative, and
  // then the check passes.
  const left = litter.normal + litter.weak - litter.live
  if (born.normal + born.weak < left) refuse('活仔数少于已离开本窝的头数')
  const day = checkDay(ctx, form.bornDate)
  const house_id = checkHouse(ctx, who.farm, input.locationId)

  moveStage(ctx, mustSow(ctx, who.farm, litter.sow_id), day)
  ctx.db
    .prepare(
      `update litter set normal = @normal, weak = @weak, dead = @dead, mummy = @mummy, difficult = @difficult,
         weights = @weights, weight = @weight, wait = max(wait, @wait) where id = @id`,
    )
    .run({ ...born, id: litter.id })
  // Without a house in the form, the farrowing keeps the one it had.
  ctx.db
    .prepare('update event set house_id = coalesce(?, house_id) where id = ?')
    .run(house_id, litter.farrow_id)
}

function mustNurse(ctx: Context, farm: number, id: number | null) {
  const sow = mustSow(ctx, farm, id)
  return sow.stage === Stage.Lactating ? sow : refuse('该母猪不在哺乳期')
}

export function foster(ctx: Context, who: Who, input: Omit<Taken<typeof asked.addBoardRec>, 'unitId'>) {
  if (!input.fromPigId || !input.toPigId || input.fromPigId === input.toPigId) refuse('请选择两头不同的母猪')
  // The order matters: the giver comes first and the taker second, here and in the litters taken
  // from this list.
  const sows = [input.fromPigId, input.toPigId].map(id =>
    namedSow(ctx, who.farm, id, () => mustNurse(ctx, who.farm, id)),
  )
  const [giver, taker] = sows.map(
    sow =>
      litters(ctx, who.farm, { sow: sow.id, suckling: true })[0] ?? refuse(`母猪${sow.tag}没有哺乳窝记录`),
  )
  const qty = whole(input.boardQty, 1, 999)
  if (qty > giver.live) refuse(`寄出头数大于当前存活数，${giver.tag}现有${giver.live}头`)
  // The date is checked for both sows, so it has to suit the one who began nursing later. Both
  // checks concern the same date, so the first result will do.
  const [day] = sows.map(sow => checkDay(ctx, input.boardDate, sow.since))
  const text = input.reason
  const event = addEvent(ctx, who, { kind: 'foster', day, litter_id: giver.id, to_id: taker.id, qty, text })
  // Nobody says which piglets go: all of a birth that has just so many, or else those who came last.
  const lots = lotsOf(giver)
  // With births of 8 and 3 live, fostering 3 takes the second one whole; 5 matches neither, so
  // firstOf picks them from all lots.
  const birth = lots.find(({ live }) => live === qty)
  for (const { born_id, live } of firstOf(birth ? [birth] : lots, qty))
    prepared(
      ctx.db,
      'insert into fostered values (@giver, @event, @born_id, -@live), (@taker, @event, @born_id, @live)',
    ).run({ event, born_id, live, giver: giver.id, taker: taker.id })
  // The taker passed here is as it was read before the piglets were added.
  bringShots(ctx, event, giver.id, taker)
  // Any fostering clears the giver's mark, even if only some of her piglets went.
  ctx.db.prepare('update litter set wait = 0 where id = ?').run(giver.id)
}

export function wean(ctx: Context, who: Who, input: Omit<Taken<typeof asked.addWeaningRec>, 'unitId'>) {
  const sow = mustNurse(ctx, who.farm, input.pigId)
  const litter = litters(ctx, who.farm, { sow: sow.id, suckling: true })[0]
  const day = checkDay(ctx, input.weaningDate)
  // Sorted as text, the later day comes second: weaning may precede neither the start of her
  // nursing nor the last fostering.
  const earliest = [sow.since, lastFostered(ctx, litter?.id)].sort()[1]
  if (day < earliest) refuse(`断奶日期不能早于${earliest}`)
  const house_id = checkHouse(ctx, who.farm, input.locationId)
  // With fostered piglets a litter may be larger than any that is born.
  const most = litter ? 999 : limits.born
  const weaned = whole(input.count, 0, most)
  const died = whole(input.deathQty ?? 0, 0, most)
  const sold = whole(input.saleQty ?? 0, 0, most)
  const weight = kilos(input.totalWeight)
  const bornWeight = kilos(input.bornAvgWeight ?? 0)

  // Every live piglet must be accounted for: with 10 live, 8 weaned, 1 sold and 1 dead will pass,
  // but 9 weaned alone won't. Without a litter on record there is nothing to compare with, and the
  // sum itself becomes the litter's size.
  if (litter && weaned + died + sold !== litter.live)
    refuse(
      litter.nurse && !litter.live
        ? '她带的仔猪请先用寄养添加'
        : `该窝现有${litter.live}头，请重新填写${died + sold ? '断奶、出售和死亡头数' : '断奶头数'}`,
    )
  const cause = died ? reason(input.deathReasonId, ReasonsFor.Death) : null

  const all = weaned + died + sold
  const at = ctx.now()
  // A missing litter is made up from the form: 10 piglets at a mean of 1.4 give 10 normal and 14
  // in all. Its farrowing is dated to the start of her nursing and names no stage, so she stays
  // lactating until the weaning below.
  const litter_id =
    litter?.id ??
    addLitter(
      ctx,
      who,
      sow,
      { ...noPiglets, normal: all, weight: inAll(bornWeight, all) },
      { day: sow.since, at },
    )
  const piglets = { day, at, litter_id, pig_kind: PigKind.Piglet }
  if (died) addEvent(ctx, who, { kind: 'death', ...piglets, qty: died, reason: cause })
  if (sold) addEvent(ctx, who, { kind: 'sale', ...piglets, qty: sold })
  // She moves on, and the piglets stay.
  ctx.db.prepare('update litter set house_id = ? where id = ?').run(sow.house_id, litter_id)
  // This event moves the sow to her new stage and house, while the litter has just been given the
  // house she was read with. Its quantity counts only the weaned, as deaths and sales have their
  // own events.
  const weaning = { kind: 'wean', stage: Stage.Weaned, sow_id: sow.id, house_id } as const
  addEvent(ctx, who, { ...weaning, day, at, litter_id, qty: weaned, weight })
}

function changeWeaning(ctx: Context, who: Who, input: Taken<typeof asked.changePigWeaningData>) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const weaning = ctx.db
    .prepare<[number], { kind: string; litter_id: number }>('select kind, litter_id from event where id = ?')
    .get(sow.basis)!
  // Only the event that her present stage rests on can be corrected, and only if it is a weaning.
  // Once a later event has taken its place, the change is refused.
  if (input.recordId !== sow.basis || weaning.kind !== 'wean') refuse(NEWER_RECORD)
  const litter = litters(ctx, who.farm, { id: weaning.litter_id })[0]
  const form = corrected(
    input,
    { weaningDate: sow.since, weight: litter.wean_weight },
    { weaningDate: `断奶日期已改为${sow.since}`, weight: `断奶窝总重已改为${litter.wean_weight}公斤` },
  )
  const weight = kilos(form.weight)
  // The day is changed through her stage, the weight directly on the same weaning event.
  moveStage(ctx, sow, checkDay(ctx, form.weaningDate))
  ctx.db.prepare('update event set weight = ? where id = ?').run(weight, sow.basis)
}

export const piglets: Service = (on, ctx) => {
  on.farmWrite(asked.addPigBorn, ofSow(ctx, addFarrowing))
  on.farmEdit(asked.changePigBirthData, ofSow(ctx, changeBirths))
  // Fostering concerns two sows, so it is registered without the ofSow wrapper that the others
  // have.
  on.farmWrite(asked.addBoardRec, (input, who) => foster(ctx, who, input))
  on.farmWrite(asked.addWeaningRec, ofSow(ctx, wean))
  on.farmEdit(asked.changePigWeaningData, ofSow(ctx, changeWeaning))
}
