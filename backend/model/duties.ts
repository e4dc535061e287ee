import { BatchStage, Due, HouseType, Overdue, Reminds, Stage } from '@contract/codes'
import type { Circle, DueKind } from '@contract/codes'
import { cycle, latestDay } from '@contract/cycle'
import type { Context } from '../core/context'
import { addDays, dayNumber, dayOf } from '../core/dates'
import { batches, type BatchNow } from './batches'
import { litters, type LitterNow } from './litters'
import { herd, type SowNow } from './sows'

/** The lengths that a farm sets. Those of nursery and fattening are ages. */
export interface CycleDays {
  weaning_days: number
  empty_days: number
  gilt_days: number
  pregnant_days: number
  nursery_days: number
  fatten_days: number
}
export const cycleDays = (ctx: Context, farm: number) =>
  (ctx.db
    .prepare(
      `select weaning_days, empty_days, gilt_days, pregnant_days, nursery_days, fatten_days
         from farm where id = ?`,
    )
    .get(farm) as CycleDays | undefined) ?? {
    weaning_days: cycle.lactationDays.usual,
    empty_days: cycle.daysAfterLactation.usual,
    gilt_days: cycle.estrusBreedingDays.usual,
    pregnant_days: cycle.pregnantDays.usual,
    nursery_days: cycle.childCareDays.usual,
    fatten_days: cycle.fattenDays.usual,
  }

/** What is to be done next with a sow, a weaned litter or the pigs of a pen. */
export interface Duty {
  kind: Exclude<DueKind, typeof Due.Immunise | typeof Due.CheckPregnancy>
  /** The calendar's circle that counts it. */
  circle: Exclude<Circle, typeof Due.Immunise>
  todoId: string
  /** Expected and latest day. */
  start: string
  end: string
  /** The code of its overdue list once the latest day has passed, else 0. */
  overdue: number
  sow?: SowNow
  litter?: LitterNow
  batch?: BatchNow
}

interface Rule {
  kind: Duty['kind']
  circle: Duty['circle']
  overdue: number
  /** Expected and latest day, counted from the beginning of the stage or from birth. */
  first: number
  last: number
}

/** From one heat to the next. */
const HEAT_CYCLE = 21
const sowRules = (days: CycleDays): Record<number, Rule> => {
  const farrow = { kind: Due.Farrow, circle: Due.Farrow, overdue: Overdue.Farrow }
  const wean = { kind: Due.Wean, circle: Due.Wean, overdue: Overdue.Wean }
  const breed = { kind: Due.BreedAgain, circle: Due.BreedAgain, overdue: Overdue.BreedAgain }
  const rule = (stage: number, work: Omit<Rule, 'first' | 'last'>, first: number) => ({
    [stage]: { ...work, first, last: latestDay[stage] },
  })
  return {
    ...rule(Stage.Gilt, { ...breed, kind: Due.Breed, overdue: Overdue.Breed }, days.gilt_days),
    // She was in heat and not mated.
    ...rule(Stage.Oestrus, { ...breed, kind: Due.BreedInHeat }, HEAT_CYCLE),
    ...rule(Stage.Pregnant, farrow, days.pregnant_days),
    ...rule(Stage.Lactating, wean, days.weaning_days),
    ...rule(Stage.Weaned, breed, days.empty_days),
    ...rule(Stage.Aborted, breed, HEAT_CYCLE),
    // She is in heat on the day of her return, and again at the end.
    ...rule(Stage.Returned, breed, 0),
    ...rule(Stage.Empty, breed, 0),
  }
}
const litterRule: Rule = { kind: Due.House, circle: Due.House, overdue: Overdue.House, first: 0, last: 7 }
const batchRules = (days: CycleDays): Record<number, Rule> => ({
  [BatchStage.Nursery]: {
    kind: Due.EndNursery,
    circle: Due.EndNursery,
    overdue: Overdue.EndNursery,
    first: days.nursery_days,
    last: days.nursery_days + 7,
  },
  [BatchStage.Fattening]: {
    kind: Due.Sell,
    circle: Due.Sell,
    overdue: Overdue.Sell,
    first: days.fatten_days,
    last: days.fatten_days + 14,
  },
})

const DAYS_AFTER_NO_HEAT = 7

/** As a day number. */
const startOf = (rule: Rule, from: string, noHeatOn: string | null) =>
  Math.max(dayNumber(from) + rule.first, noHeatOn ? dayNumber(noHeatOn) + DAYS_AFTER_NO_HEAT : 0)

/** A sow, a litter or a batch. */
type Subject = Pick<Duty, 'sow' | 'litter' | 'batch'>
const todoIdOf = ({ sow, litter, batch }: Subject) =>
  sow ? String(sow.todo) : litter ? `l${litter.id}` : `b${batch!.id}-${batch!.stage}`

function duty(rule: Rule, from: string, noHeatOn: string | null, today: string, subject: Subject): Duty {
  const start = startOf(rule, from, noHeatOn)
  const end = dayOf(Math.max(dayNumber(from) + rule.last, start))
  return {
    kind: rule.kind,
    circle: rule.circle,
    todoId: todoIdOf(subject),
    start: dayOf(start),
    end,
    overdue: end < today ? rule.overdue : 0,
    sow: subject.sow,
    litter: subject.litter,
    batch: subject.batch,
  }
}

const countsFrom = (sow: SowNow) => (sow.stage === Stage.Gilt && sow.born_on) || sow.nurses_from || sow.since

/** What is next for the sows of a farm with these lengths. */
export function sowDuties(days: CycleDays, today: string) {
  const rules = sowRules(days)
  return (sow: SowNow) => duty(rules[sow.stage], countsFrom(sow), sow.no_heat_on, today, { sow })
}
export const dutyOfSow = (ctx: Context, days: CycleDays, sow: SowNow) => sowDuties(days, ctx.today())(sow)

/** The end of nursery or the sale of the pigs of a pen. */
export const dutyOfBatch = (ctx: Context, days: CycleDays, batch: BatchNow) =>
  duty(batchRules(days)[batch.stage], batch.born_on, null, ctx.today(), { batch })

/** Goes through everything that is due on the farm, sooner or later; immunisation has its own plan. */
function everyDue<Seen>(
  ctx: Context,
  farm: number,
  see: (rule: Rule, from: string, noHeatOn: string | null, subject: Subject) => Seen,
): Seen[] {
  const days = cycleDays(ctx, farm)
  const [ofSows, ofBatches] = [sowRules(days), batchRules(days)]
  return [
    ...herd(ctx, farm).map(sow => see(ofSows[sow.stage], countsFrom(sow), sow.no_heat_on, { sow })),
    ...litters(ctx, farm, { suckling: false, live: true }).map(litter =>
      see(litterRule, litter.weaned_on!, null, { litter }),
    ),
    ...batches(ctx, farm).map(batch => see(ofBatches[batch.stage], batch.born_on, null, { batch })),
  ]
}

export function duties(ctx: Context, farm: number): Duty[] {
  const today = ctx.today()
  return everyDue(ctx, farm, (rule, from, noHeatOn, subject) => duty(rule, from, noHeatOn, today, subject))
}
/** The circle and the expected day alone: the calendar counts thousands. */
export const dueDays = (ctx: Context, farm: number) =>
  everyDue(ctx, farm, (rule, from, noHeatOn): [circle: Duty['circle'], start: string] => [
    rule.circle,
    dayOf(startOf(rule, from, noHeatOn)),
  ])

/** Open and overdue work stays on today until it is done. */
export const calendarDay = (start: string, today: string) => (start <= today ? today : start)

export interface Reminder {
  id: number
  farm: number
  name: string
  /** 0 counts from the expected day of an event, 1 from the day a stage began. */
  type: number
  event: number
  days: number
  effect: number
  text: string
  enabled: number
}
export const reminders = (ctx: Context, farm: number) =>
  ctx.db.prepare('select * from reminder where farm = ? order by id').all(farm) as Reminder[]

export const isCheck = ({ name }: Reminder) => name === Reminds.Return || name === Reminds.PregnancyCheck
/** The one that makes pregnancy checks due. */
export const checkReminder = (ctx: Context, farm: number) =>
  reminders(ctx, farm).find(({ name }) => name === Reminds.PregnancyCheck)

/** Tells of which sows a reminder speaks today, whether it is on or not. */
export function speaksOf(ctx: Context, days: CycleDays, reminder: Reminder) {
  const today = ctx.today()
  const rules = sowRules(days)
  const isMove = reminder.name === Reminds.FarrowingHouse
  // Active from `start` + days on, for as many days as it has effect.
  const latest = addDays(today, -reminder.days)
  const tooEarly = addDays(latest, -reminder.effect)
  return (sow: SowNow) => {
    let start = sow.since
    if (reminder.type === 1) {
      if (sow.stage !== reminder.event) return false
    } else {
      const rule = rules[sow.stage]
      if (rule.kind !== reminder.event) return false
      start = dayOf(startOf(rule, countsFrom(sow), sow.no_heat_on))
    }
    if (start > latest || start <= tooEarly) return false
    if (isCheck(reminder)) return !sow.checked_on || sow.checked_on < addDays(start, reminder.days)
    return !isMove || sow.house_type !== HouseType.Farrowing
  }
}

/** The sows that a reminder names today. */
export const reminded = (ctx: Context, farm: number, reminder: Reminder): SowNow[] =>
  herd(ctx, farm).filter(speaksOf(ctx, cycleDays(ctx, farm), reminder))
