import { BatchStage, Due, HouseType, Stage } from '@contract/codes'
import type { Context } from '../../core/context'
import { addDays, dayNumber, dayOf } from '../../core/dates'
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
    weaning_days: 21,
    empty_days: 7,
    gilt_days: 160,
    pregnant_days: 114,
    nursery_days: 70,
    fatten_days: 160,
  }

/** What is to be done next with a sow, a weaned litter or the pigs of a pen. */
export interface Duty {
  kind: 20 | 28 | 30 | 60 | 90 | 120 | 130 | 140
  /** The calendar's circle that counts it. */
  circle: 30 | 60 | 90 | 120 | 130 | 140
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

type Rule = [kind: Duty['kind'], circle: Duty['circle'], overdue: number, start: number, end: number]

/** Days from the beginning of her stage; a gilt's count from her birth. The latest ones turn the sow cards orange. */
const sowRules = (days: CycleDays): Record<number, Rule> => ({
  [Stage.Gilt]: [Due.Breed, 30, 17, days.gilt_days, 250],
  // One heat cycle: she was in heat and not mated.
  [Stage.Oestrus]: [Due.BreedInHeat, 30, 29, 21, 23],
  [Stage.Pregnant]: [Due.Farrow, 60, 58, days.pregnant_days, 116],
  [Stage.Lactating]: [Due.Wean, 90, 88, days.weaning_days, 35],
  [Stage.Weaned]: [Due.BreedAgain, 30, 29, days.empty_days, 9],
  [Stage.Aborted]: [Due.BreedAgain, 30, 29, 21, 25],
  // She is in heat on the day of her return, and again at the end.
  [Stage.Returned]: [Due.BreedAgain, 30, 29, 0, 25],
  [Stage.Empty]: [Due.BreedAgain, 30, 29, 0, 10],
})

const DAYS_AFTER_NO_HEAT = 7

function duty([kind, circle, code, first, last]: Rule, from: number, today: string, notBefore = 0) {
  const start = Math.max(from + first, notBefore)
  const end = dayOf(Math.max(from + last, start))
  return { kind, circle, start: dayOf(start), end, overdue: end < today ? code : 0 }
}

/** Duties of single sows by the same rules; `days` are those of the farm. */
export function sowDuties(days: CycleDays, today: string) {
  const rules = sowRules(days)
  return (sow: SowNow): Duty => ({
    ...duty(
      rules[sow.stage],
      dayNumber((sow.stage === Stage.Gilt && sow.born_on) || sow.since),
      today,
      sow.no_heat_on ? dayNumber(sow.no_heat_on) + DAYS_AFTER_NO_HEAT : 0,
    ),
    todoId: String(sow.todo),
    sow,
  })
}
export const dutyOfSow = (ctx: Context, days: CycleDays, sow: SowNow) => sowDuties(days, ctx.today())(sow)

/** The end of nursery or the sale of a pen's pigs. */
export const dutyOfBatch = (ctx: Context, days: CycleDays, batch: BatchNow): Duty => ({
  ...duty(
    batch.stage === BatchStage.Nursery
      ? [Due.EndNursery, 130, 129, days.nursery_days, days.nursery_days + 7]
      : [Due.Sell, 140, 139, days.fatten_days, days.fatten_days + 14],
    dayNumber(batch.born_on),
    ctx.today(),
  ),
  todoId: `b${batch.id}-${batch.stage}`,
  batch,
})

const dutyOfLitter = (ctx: Context, litter: LitterNow): Duty => ({
  ...duty([Due.House, 120, 119, 0, 7], dayNumber(litter.weaned_on!), ctx.today()),
  todoId: `l${litter.id}`,
  litter,
})

/** Everything that is due on the farm, sooner or later; immunisation has its own plan. */
export function duties(ctx: Context, farm: number): Duty[] {
  const days = cycleDays(ctx, farm)
  return [
    ...herd(ctx, farm).map(sowDuties(days, ctx.today())),
    ...litters(ctx, farm, { suckling: false, live: true }).map(litter => dutyOfLitter(ctx, litter)),
    ...batches(ctx, farm).map(batch => dutyOfBatch(ctx, days, batch)),
  ]
}

/** Open and overdue work stays on today until it is done. */
export const calendarDay = (duty: Duty, today: string) => (duty.start <= today ? today : duty.start)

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

/** Tells of which sows a reminder speaks today, whether it is on or not. */
export function speaksOf(ctx: Context, days: CycleDays, reminder: Reminder) {
  const today = ctx.today()
  const nextDuty = sowDuties(days, today)
  const isCheck = reminder.name === '返情检查' || reminder.name === '孕检'
  const isMove = reminder.name === '上产床'
  return (sow: SowNow) => {
    let from: string
    if (reminder.type === 1) {
      if (sow.stage !== reminder.event) return false
      from = addDays(sow.since, reminder.days)
    } else {
      const next = nextDuty(sow)
      if (next.kind !== reminder.event) return false
      from = addDays(next.start, reminder.days)
    }
    if (today < from || today >= addDays(from, reminder.effect)) return false
    if (isCheck) return !sow.checked_on || sow.checked_on < from
    return !isMove || sow.house_type !== HouseType.Farrowing
  }
}

/** The sows that a reminder names today. */
export const reminded = (ctx: Context, farm: number, reminder: Reminder): SowNow[] =>
  herd(ctx, farm).filter(speaksOf(ctx, cycleDays(ctx, farm), reminder))
