/*
 * Plays the breeding side of the farm on a simulated day, from the first herd and bought gilts to
 * mating, farrowing, weaning and losses. The handlers breed, farrow and weanLitter answer to-dos
 * that are due, and the other steps go over the herd once a day after them. What one step changes
 * reaches the next through the farm's records. The draws all come from one seeded sequence shared
 * by the whole play, so one draw more or less, or in another order, changes everything that
 * follows.
 */
import { Check, Due, Heat, HouseType, PigKind, ReasonsFor, Stage } from '@contract/codes'
import { daysBetween } from '../core/dates'
import { checkPregnancy, mate } from '../herd/breeding'
import { cull, recordDeath, sell } from '../herd/leaving'
import type { Duty } from '../model/duties'
import { litters, type LitterNow } from '../model/litters'
import { everySow, herd, type SowNow } from '../model/sows'
import { foster } from '../herd/piglets'
import { addSow, moveSows } from '../herd/register'
import { confirm, someHouse, someReason, type Day } from './day'

/**
 * The size that buyGilts fills the herd up to.
 */
const HERD = 64
const BOARS = ['D01', 'D02', 'D03', 'D05']
/**
 * Stages that are missing here are put in a mating house.
 */
const houseOf: Record<number, number> = {
  [Stage.Gilt]: HouseType.Gilts,
  [Stage.Pregnant]: HouseType.Pregnant,
  [Stage.Lactating]: HouseType.Farrowing,
}

/**
 * Counted from the start of her present stage, not from her arrival.
 */
const daysIn = (day: Day, sow: SowNow) => daysBetween(sow.since, day.today)
const pregnant = (day: Day) => herd(day.ctx, day.who.farm).filter(sow => sow.stage === Stage.Pregnant)
const suckling = (day: Day) => litters(day.ctx, day.who.farm, { suckling: true, live: true })

/** A sow comes to the farm, so many days in her stage; a gilt at that age. */
export function register(day: Day, stage: number, days: number, parity = 0) {
  const { ctx, who, chance } = day
  // Only a lactating sow brings piglets. For the others this stays null, and so does the birth
  // weight below.
  const piglets = stage === Stage.Lactating ? chance.between(9, 12) : null
  addSow(ctx, who, {
    unitId: who.farm,
    earTag1: `A${String(everySow(ctx, who.farm).length + 1).padStart(3, '0')}`,
    earTag2: '',
    pigVarieties: chance.one([1, 1, 1, 5, 5, 3]),
    cycleId: stage,
    days,
    buildingMsg: someHouse(day, houseOf[stage] ?? HouseType.Mating),
    pregnancyNum: parity,
    stateId: null,
    childQty: piglets,
    bornAvgWeight: piglets && 1.45,
  })
}

/** The farm begins to keep records, with its sows spread evenly over the breeding cycle. */
export function registerHerd(day: Day) {
  const cycle = [
    { stage: Stage.Pregnant, length: 114 },
    { stage: Stage.Lactating, length: 21 },
    { stage: Stage.Weaned, length: 7 },
  ]
  // 142 days in all, over which the 64 sows are spread.
  const whole = cycle.reduce((sum, { length }) => sum + length, 0)
  for (let number = 0; number < HERD; number++) {
    let days = Math.floor((number * whole) / HERD)
    // The comma expression takes a stage's length off the days and goes on to the next. Sow 60
    // starts at day 133; less 114 that is 19, which falls within the 21 days of lactation.
    const { stage } = cycle.find(({ length }) => days < length || ((days -= length), false))!
    // A pregnant sow may be in her first pregnancy, so her count starts at 0, while the others
    // have farrowed at least once and start at 1.
    register(day, stage, days, stage === Stage.Pregnant ? number % 9 : (number % 8) + 1)
  }
}

export function buyGilts(day: Day) {
  // Gilts are not bought one by one: on about one day in five all the missing ones come together.
  const missing = HERD - herd(day.ctx, day.who.farm).length
  if (missing > 0 && day.chance.of(0.2))
    for (let gilt = 0; gilt < missing; gilt++) register(day, Stage.Gilt, day.chance.between(200, 235))
}

/** The last ones that were bought: one of them shows no heat for too long. */
export function buyLastGilts(day: Day) {
  // Bought 20 days ago whatever the size of the herd, so the eldest is 256 days old at present.
  for (const age of [236, 215, 205]) register(day, Stage.Gilt, age)
}

/** Reasons for culling. */
const OLD = 1
const NEVER_PREGNANT = 3

/** A sow in heat is mated, unless her time on the farm is over. */
export function breed(day: Day, duty: Duty) {
  const { ctx, who, chance, today } = day
  const { id, parity, returns } = duty.sow!
  // Sows leave after more than 7 litters or more than 2 returns, and others by a small chance.
  // That chance spares gilts, whose parity is 0.
  if (parity > 7 || returns > 2 || (parity && chance.of(0.04))) {
    if (chance.of(0.3))
      sell(ctx, who, { pigtype: PigKind.Sow, pigId: id, infantId: null, count: 1, saleDate: today })
    else {
      // Age goes before failed matings, and a reason is drawn only for a sow that leaves by
      // chance.
      const reasonId =
        parity > 7 ? OLD : returns > 2 ? NEVER_PREGNANT : someReason(day, ReasonsFor.Culling).id
      cull(ctx, who, { pigIds: [id], ttDate: today, reasonId })
    }
    // A sow that has left must not be confirmed as mated.
    return
  }
  // A gilt's first heat is only noted, as long as there is time for another.
  const isYoung = duty.kind === Due.Breed && daysBetween(today, duty.end) > 10
  const feedBackCode = isYoung ? chance.one([Heat.Again, Heat.Again, Heat.NotYet]) : Heat.Mated
  confirm(day, duty, { feedBackCode, malepigid: chance.one(BOARS) }, someHouse(day, HouseType.Pregnant))
}

export function farrow(day: Day, duty: Duty) {
  const { chance } = day
  const weakNumber = chance.one([0, 0, 1, 2])
  // The draw is for all living piglets, so the weak ones come off it: 10 with 2 weak leaves 8
  // normal.
  const normalNumber = chance.between(8, 14) - weakNumber
  // One weight for each living piglet, the normal ones first. Their number also decides whether
  // the litter waits for fostering.
  const weights = [
    ...Array.from({ length: normalNumber }, () => chance.weight(1.2, 1.8)),
    ...Array.from({ length: weakNumber }, () => chance.weight(0.6, 0.9)),
  ]
  const births = {
    normalNumber,
    weakNumber,
    deathNumber: chance.one([0, 0, 0, 1, 2]),
    mummyNumber: chance.one([0, 0, 0, 0, 1]),
    birthTypeId: chance.of(0.05) ? 1 : 0,
    childrenWeight: weights.join(','),
    transferWaitFlag: weights.length > 11 ? 1 : 0,
  }
  // A sow that moveToFarrowing has already moved stays where she is; any other moves with this
  // entry.
  const isThere = duty.sow!.house_type === HouseType.Farrowing
  confirm(day, duty, births, isThere ? null : someHouse(day, HouseType.Farrowing))
}

export function weanLitter(day: Day, duty: Duty) {
  const { chance } = day
  // Without a litter all the numbers below come to 0.
  const live = suckling(day).find(litter => litter.sow_id === duty.sow!.id)?.live ?? 0
  const deathQty = live && chance.of(0.1) ? 1 : 0
  const saleQty = live > 5 && chance.of(0.05) ? 2 : 0
  // Weaned, dead and sold piglets must add up to the litter: 10 with 1 dead and 2 sold leaves 7.
  const count = live - deathQty - saleQty
  const weaned = {
    count,
    deathQty,
    deathReasonId: deathQty ? someReason(day, ReasonsFor.Death).id : null,
    saleQty,
    totalWeight: Number((count * chance.weight(5.8, 7.2)).toFixed(2)),
  }
  confirm(day, duty, weaned, someHouse(day, HouseType.Mating))
}

/** One mating in ten comes to nothing. */
export function checkSows(day: Day) {
  const { ctx, who, chance, today } = day
  const check = (sow: SowNow, testResult: number) => {
    const abortionReasonId = testResult === Check.Aborted ? someReason(day, ReasonsFor.Abortion).id : null
    const form = { unitId: who.farm, locationId: null, pregnancyTestDate: today }
    checkPregnancy(ctx, who, { ...form, pigId: sow.id, testResult, abortionReasonId })
  }
  // Each test falls on one exact day of the pregnancy. Passing all three has a chance of 0.95 ×
  // 0.97 × 0.98, about 0.90.
  for (const sow of pregnant(day)) {
    const days = daysIn(day, sow)
    if (days === 22 && chance.of(0.05)) {
      if (chance.of(0.5)) check(sow, Check.Returned)
      else {
        // Half of the returned sows are found by being mated again, which records the return in
        // the same entry.
        const again = { locationId: null, breedDate: today, malepigid: chance.one(BOARS) }
        mate(ctx, who, { ...again, pigId: sow.id, testResult: Check.Returned })
      }
    } else if (days === 34) check(sow, chance.of(0.03) ? Check.Empty : Check.Pregnant)
    else if (days === 60 && chance.of(0.02)) check(sow, Check.Aborted)
  }
  // So that the present finds a sow in each of these stages.
  const lately = { 12: Check.Aborted, 5: Check.Empty, 3: Check.Returned }[day.ago]
  // Read anew, because the checks above may have ended some pregnancies.
  const early = pregnant(day).filter(sow => daysIn(day, sow) > 18 && daysIn(day, sow) < 60)
  if (lately && early.length) check(chance.one(early), lately)
}

export function moveToFarrowing(day: Day) {
  // From day 109 on, each sow has a 30% chance a day, so they move on different days.
  const due = pregnant(day).filter(
    sow => sow.house_type !== HouseType.Farrowing && daysIn(day, sow) > 108 && day.chance.of(0.3),
  )
  // Drawn even when no sow is due, so it belongs to the fixed sequence of chance. All that move on
  // one day share the house.
  const locationId = someHouse(day, HouseType.Farrowing)
  if (due.length)
    moveSows(day.ctx, day.who, { unitId: day.who.farm, locationId, pigs: due.map(({ id }) => ({ id })) })
}

/** Large litters give piglets to small ones of about their age. */
export function fosterPiglets(day: Day) {
  const { ctx, who, chance, today } = day
  const all = suckling(day)
  for (const giver of all) {
    if (!giver.wait || !chance.of(0.15)) continue
    // The taker has at most 10 piglets and was born within 5 days of the giver. The counts are
    // those from before the loop.
    const taker = all.find(
      litter =>
        litter !== giver && litter.live < 11 && Math.abs(daysBetween(litter.born_on, giver.born_on)) < 6,
    )
    if (taker)
      foster(ctx, who, {
        fromPigId: giver.sow_id,
        toPigId: taker.sow_id,
        boardQty: chance.between(1, 2),
        reason: someReason(day, ReasonsFor.Fostering).valData,
        boardDate: today,
      })
  }
}

export function losePigs(day: Day) {
  const { ctx, who, chance, today } = day
  const died = { infantId: null, count: 1, ttDate: today }
  // Piglets are lost only in their first days, and the death is entered under the sow's id.
  const isNew = (litter: LitterNow) => daysBetween(litter.born_on, today) < 6
  for (const litter of suckling(day))
    if (isNew(litter) && chance.of(0.06))
      recordDeath(ctx, who, {
        ...died,
        pigtype: PigKind.Piglet,
        pigId: litter.sow_id,
        reasonId: someReason(day, ReasonsFor.Death).id,
      })
  const sow = chance.one(pregnant(day))
  // Over 420 days this comes to about 3 sows.
  if (sow && chance.of(0.007))
    recordDeath(ctx, who, {
      ...died,
      pigtype: PigKind.Sow,
      pigId: sow.id,
      reasonId: someReason(day, ReasonsFor.Death).id,
    })
}
