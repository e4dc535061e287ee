import { BatchStage, PigKind, PlanType, Stage } from '@contract/codes'
import type { Context } from '../core/context'
import { addDays, daysBetween } from '../core/dates'
import { inParts } from '../core/turns'
import { batches, type BatchNow } from '../model/batches'
import { litters, type Lot } from '../model/litters'
import { herd, type SowNow } from '../model/sows'
import { plan, yearlyDay, type PlanRow } from './plan'

/**
 * Weaned litters that have no pen yet count with the nursery pigs. Litters and batches are numbered apart, so this
 * basis tells them from each other.
 */
export const WAITING_LITTER = -1

/** A sow, litter or batch for which a plan item falls due. */
export interface DueObject {
  id: number
  day: string
  /** What makes this time different from the next: the year, pregnancy, farrowing or birth; 0 = once in a life. */
  basis: number
  heads: number
}

/** All that is due by one plan item on one day of the calendar. */
interface Todo {
  item: PlanRow
  /** The earliest due day. */
  day: string
  until: string
  heads: number
  objects: DueObject[]
}

/** Objects whose `start` lies as many days back as the item asks, for due days from `first` to `last`. */
function counted<Row>(
  item: PlanRow,
  first: string,
  last: string,
  rows: Iterable<Row>,
  startOf: (row: Row) => string | undefined,
  read: (row: Row, day: string) => DueObject | null,
) {
  const from = addDays(first, -item.days!)
  const to = addDays(last, -item.days!)
  const dueDays = new Map<string, string>()
  const due: DueObject[] = []
  for (const row of rows) {
    const start = startOf(row)
    if (!start || start < from || start > to) continue
    let day = dueDays.get(start)
    if (!day) dueDays.set(start, (day = addDays(start, item.days!)))
    const object = read(row, day)
    if (object) due.push(object)
  }
  return due
}

interface Sow {
  id: number
  entered: string
  pregnantSince: string | undefined
  pregnancy: number
}
/**
 * Every plan item walks through the whole herd, whose rows are wide. What the plan asks of a sow is kept beside the
 * herd's list, of which the model makes a new one as soon as a sow has changed.
 */
type Farrowing = [sow: number, event: number, day: string]
interface Narrowed {
  sows: Map<number, Sow>
  /** By the day from which they are asked for: the latest farrowing of each sow. Earlier ones no longer count. */
  farrowings: Map<string, Map<number, Farrowing>>
}
const narrowed = new WeakMap<readonly SowNow[], Narrowed>()
function herdOf(ctx: Context, farm: number) {
  const list = herd(ctx, farm)
  const known = narrowed.get(list)
  if (known) return known
  const sows = new Map<number, Sow>()
  for (const { id, stage, since, basis, entered_on } of list)
    sows.set(id, {
      id,
      entered: entered_on,
      pregnantSince: stage === Stage.Pregnant ? since : undefined,
      pregnancy: basis,
    })
  const made: Narrowed = { sows, farrowings: new Map() }
  narrowed.set(list, made)
  return made
}

function farrowings(ctx: Context, farm: number, since: string) {
  const { farrowings: known } = herdOf(ctx, farm)
  let found = known.get(since)
  if (!found) known.set(since, (found = farrowingsSince(ctx, farm, since)))
  return found
}
function farrowingsSince(ctx: Context, farm: number, since: string) {
  const all = ctx.db
    .prepare<[number, string], Farrowing>(
      `select sow_id, e.id, day from event e join sow s on s.id = sow_id
         where e.farm = ? and kind = 'farrow' and day >= ? and void = 0 and e.id > fresh_from order by day, e.id`,
    )
    .raw()
    .all(farm, since)
  return new Map(all.map(farrowing => [farrowing[0], farrowing]))
}

function sowsDue(ctx: Context, farm: number, item: PlanRow, first: string, last: string): DueObject[] {
  const { sows } = herdOf(ctx, farm)
  if (item.type === PlanType.Pregnancy)
    return counted(
      item,
      first,
      last,
      sows.values(),
      sow => sow.pregnantSince,
      (sow, day) => ({ id: sow.id, basis: sow.pregnancy, day, heads: 1 }),
    )
  if (item.type === PlanType.Farrowing)
    return counted(
      item,
      first,
      last,
      farrowings(ctx, farm, addDays(first, -item.days!)).values(),
      ([, , day]) => day,
      ([id, event], day) => (sows.has(id) ? { id, basis: event, day, heads: 1 } : null),
    )
  const year = Number(ctx.today().slice(0, 4))
  const isOver = yearlyDay(item.month_day!, year) <= ctx.today()
  return (isOver ? [year, year + 1] : [year - 1, year]).flatMap(basis => {
    const day = yearlyDay(item.month_day!, basis)
    if (day < first || day > last) return []
    // Who came later takes part from the next year on.
    const there: DueObject[] = []
    for (const { id, entered } of sows.values()) if (entered <= day) there.push({ id, basis, day, heads: 1 })
    return there
  })
}

/** In groups of one kind of animal. */
function due(ctx: Context, farm: number, item: PlanRow, first: string, last: string): DueObject[][] {
  if (item.kind === PigKind.Sow) return [sowsDue(ctx, farm, item, first, last)]
  const littersDue = (suckling: boolean) => {
    const there = litters(ctx, farm, { suckling, live: true })
    const some: readonly Lot[] = suckling ? there.flatMap(litter => litter.lots ?? litter) : there
    const read = ({ id, born_id, live }: Lot, day: string) => {
      return { id, basis: suckling ? born_id : WAITING_LITTER, day, heads: live }
    }
    return counted(item, first, last, some, lot => lot.born_on, read)
  }
  if (item.kind === PigKind.Piglet) return [littersDue(true)]
  const stage = item.kind === PigKind.Nursery ? BatchStage.Nursery : BatchStage.Fattening
  const read = (batch: BatchNow, day: string) => ({ id: batch.id, basis: 0, day, heads: batch.cur })
  const inPens = counted(item, first, last, batches(ctx, farm, { stage }), batch => batch.born_on, read)
  return item.kind === PigKind.Nursery ? [inPens, littersDue(false)] : [inPens]
}

/** Leaves out what was done, spared or given up. */
function stillOpen(ctx: Context, item: PlanRow, objects: DueObject[]) {
  if (!objects.length) return objects
  let [low, high, first, last] = [Infinity, 0, Infinity, 0]
  for (const { basis, id } of objects) {
    low = Math.min(low, basis)
    high = Math.max(high, basis)
    first = Math.min(first, id)
    last = Math.max(last, id)
  }
  // Years of records lie in this table. Where all objects share a basis their numbers narrow the search.
  if (low === high) {
    const closed = ctx.db
      .prepare<number[], number>(
        'select obj_id from shot_obj where plan_id = ? and basis = ? and obj_id between ? and ?',
      )
      .pluck()
      .all(item.id, low, first, last)
    const done = new Set(closed)
    return done.size ? objects.filter(object => !done.has(object.id)) : objects
  }
  const closed = ctx.db
    .prepare<number[], string>(
      "select basis || ' ' || obj_id from shot_obj where plan_id = ? and basis between ? and ?",
    )
    .pluck()
    .all(item.id, low, high)
  const done = new Set(closed)
  return done.size ? objects.filter(object => !done.has(`${object.basis} ${object.id}`)) : objects
}

/** What falls due by an item between two days. */
export const dueObjects = (ctx: Context, farm: number, item: PlanRow, first: string, last: string) =>
  due(ctx, farm, item, first, last).flat()
/** Without what was done, spared or given up. */
export function openObjects(ctx: Context, farm: number, item: PlanRow, first: string, last: string) {
  const open = (from: string, to: string) =>
    due(ctx, farm, item, from, to).flatMap(objects => stillOpen(ctx, item, objects))
  if (item.kind !== PigKind.Piglet) return open(first, last)
  // Some may be treated with others of their litter, who fell due before them.
  const oldest = addDays(ctx.today(), -item.valid_days)
  const lots = open(first < oldest ? first : oldest, addDays(last, DAYS_TOGETHER))
  return together(lots).filter(({ day }) => day >= first && day <= last)
}

/** Piglets of one litter who fall due within so many days are treated on the first of them. */
const DAYS_TOGETHER = 3
function together(lots: DueObject[]) {
  const begun = new Map<number, string>()
  return lots
    .sort((a, b) => (a.day < b.day ? -1 : a.day > b.day ? 1 : a.id - b.id))
    .map(lot => {
      const day = begun.get(lot.id)
      if (day && lot.day <= addDays(day, DAYS_TOGETHER)) return { ...lot, day }
      begun.set(lot.id, lot.day)
      return lot
    })
}

export const running = (ctx: Context, farm: number) => plan(ctx, farm).filter(item => !item.stopped)

type When = Pick<Todo, 'day' | 'item'>
export const byDay = (a: When, b: When) => (a.day < b.day ? -1 : a.day > b.day ? 1 : a.item.id - b.item.id)

/** What is due `offset` days from now. Today's to-dos hold everything that is open since earlier days. */
export function immuneTodos(ctx: Context, farm: number, offset: number, items = running(ctx, farm)): Todo[] {
  const last = addDays(ctx.today(), offset)
  return items
    .map(item => {
      const first = offset ? last : addDays(last, -item.valid_days)
      const objects = openObjects(ctx, farm, item, first, last)
      const day = objects.reduce((earliest, object) => (object.day < earliest ? object.day : earliest), last)
      const heads = objects.reduce((sum, object) => sum + object.heads, 0)
      return { item, day, until: addDays(day, item.valid_days), heads, objects }
    })
    .filter(todo => todo.objects.length)
    .sort(byDay)
}

/** The number of to-dos for each of the seven days of the calendar, today first. */
export async function immuneTodoCounts(ctx: Context, farm: number) {
  const today = ctx.today()
  const counts = [0, 0, 0, 0, 0, 0, 0]
  await inParts(running(ctx, farm), item => {
    const open = openObjects(ctx, farm, item, addDays(today, -item.valid_days), addDays(today, 6))
    const dueDays = [...new Set(open.map(object => object.day))]
    for (const offset of new Set(dueDays.map(day => Math.max(daysBetween(today, day), 0)))) counts[offset]++
  })
  return counts
}
