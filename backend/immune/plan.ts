import { PigKind, PlanType } from '@contract/codes'
import type { Taken } from '@contract/action'
import type { PlanItem, updateUnitImmunes } from '@contract/immune'
import type { Context } from '../core/context'
import { isDay } from '../core/dates'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'
import { corrected, named, whole } from '../herd/checks'
import { mustVaccine } from './vaccines'

/** "Give this vaccine to these pigs at this age, on this day of each year, or so long after this event." */
export interface PlanRow {
  id: number
  vaccine_id: number
  vaccine: string
  model_id: number
  kind: number
  type: number
  /** Null for a yearly item. */
  days: number | null
  /** "MM-DD" of a yearly item. */
  month_day: string | null
  dose: number
  valid_days: number
  stopped: number
}

export const plan = (ctx: Context, farm: number) =>
  ctx.db
    .prepare(
      `select p.*, v.name vaccine, v.model_id from plan_item p join vaccine v on v.id = p.vaccine_id
         where p.farm = ? and p.gone = 0 order by p.vaccine_id, p.id`,
    )
    .all(farm) as PlanRow[]

const UNKNOWN = '没有找到该免疫程序'
const mustItem = (ctx: Context, farm: number, id: number | null) =>
  plan(ctx, farm).find(item => item.id === id) ?? refuse(UNKNOWN)

/** The day of a yearly item in a year; 29 February is the 28th in most. */
export function yearlyDay(monthDay: string, year: number) {
  const day = `${year}-${monthDay}`
  return isDay(day) ? day : `${year}-02-28`
}

export const planItem = (ctx: Context, item: PlanRow): PlanItem => ({
  id: item.id,
  type: item.type,
  days: item.days,
  specialDate: item.month_day ? yearlyDay(item.month_day, Number(ctx.today().slice(0, 4))) : '',
  dose: item.dose,
  validDays: item.valid_days,
  unenabled: Boolean(item.stopped),
})

interface Timing {
  dose: number | null
  validDays: number | null
  days?: number | null
  date?: string
}

export const checkDose = (dose: number | null) =>
  dose !== null && dose > 0 ? dose : refuse('请填写正确的剂量')

function checked(type: number, { validDays, days = null, date = '', ...timing }: Timing) {
  const dose = checkDose(timing.dose)
  const valid = whole(validDays, 0, 999, '天数')
  if (type !== PlanType.Yearly) return { dose, valid, days: whole(days, 0, 999, '天数'), monthDay: null }
  const monthDay = date.slice(5)
  // Forms name the day of the current year, which mostly has no 29 February.
  if (!isDay(date) && monthDay !== '02-29') refuse('请选择免疫日期')
  return { dose, valid, days: null, monthDay }
}

function checkTwins(ctx: Context, farm: number) {
  const twins = ctx.db
    .prepare(
      `select 1 from plan_item where farm = ? and gone = 0
         group by vaccine_id, kind, type, days, month_day having count(*) > 1`,
    )
    .get(farm)
  if (twins) refuse('已有相同的免疫程序')
}

/** The home tab looks for the animals of each item. */
const MOST = 200
/** Sows have items of the types 2, 3 and 4, all other pigs those by age. */
export function addPlanItem(
  ctx: Context,
  who: Who,
  vaccineId: number | null,
  kind: number | null,
  type: number,
  timing: Timing,
) {
  const vaccine = mustVaccine(ctx, who.farm, vaccineId)
  const kinds: (number | null)[] =
    type === PlanType.Age ? [PigKind.Piglet, PigKind.Nursery, PigKind.Fattening] : [PigKind.Sow]
  if (!kinds.includes(kind)) refuse('请选择疫苗对象')
  const { dose, valid, days, monthDay } = checked(type, timing)
  if (plan(ctx, who.farm).length >= MOST) refuse(`一个猪场最多添加${MOST}条免疫程序`)
  const { lastInsertRowid } = ctx.db
    .prepare(
      `insert into plan_item (farm, vaccine_id, kind, type, days, month_day, dose, valid_days)
         values (?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(who.farm, vaccine.id, kind, type, days, monthDay, dose, valid)
  checkTwins(ctx, who.farm)
  return mustItem(ctx, who.farm, Number(lastInsertRowid))
}

/** All items change together, so two of them may swap their days. */
export function changePlan(ctx: Context, who: Who, changes: Taken<typeof updateUnitImmunes>) {
  const change = ctx.db.prepare(
    'update plan_item set days = ?, month_day = ?, dose = ?, valid_days = ? where id = ?',
  )
  const items = new Map(plan(ctx, who.farm).map(item => [item.id, item]))
  for (const sent of changes) {
    const item = items.get(sent.immuneId ?? 0) ?? refuse(UNKNOWN)
    const { specialDate: date, days: age, dose: given, validDays } = planItem(ctx, item)
    const timing = named(item.vaccine, () =>
      corrected(
        sent,
        { date, days: age, dose: given, validDays },
        {
          date: `免疫日期已改为${date.slice(5)}`,
          days: `免疫天数已改为${age}天`,
          dose: `剂量已改为${given}`,
          validDays: `有效天数已改为${validDays}天`,
        },
      ),
    )
    const isSameDay = item.month_day && timing.date === date
    const { dose, valid, days, monthDay } = checked(item.type, timing)
    // The form sends 28 February back for an item of the 29th.
    change.run(days, isSameDay ? item.month_day : monthDay, dose, valid, item.id)
  }
  checkTwins(ctx, who.farm)
}

export function stopPlanItem(ctx: Context, who: Who, id: number | null, stopped: boolean) {
  const item = mustItem(ctx, who.farm, id)
  ctx.db.prepare('update plan_item set stopped = ? where id = ?').run(Number(stopped), item.id)
}

/** Its records stay. */
export function removePlanItem(ctx: Context, who: Who, id: number | null) {
  const item = mustItem(ctx, who.farm, id)
  ctx.db.prepare('update plan_item set gone = 1 where id = ?').run(item.id)
  return item
}
