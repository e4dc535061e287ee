import { BatchStage, PigKind, Stage } from '@contract/codes'
import { PlanType } from '@contract/immune'
import type { Context } from '../core/context'
import { addDays, daysBetween } from '../core/dates'
import { batches } from '../herd/model/batches'
import { litters } from '../herd/model/litters'
import { herd } from '../herd/model/sows'
import { plan, yearlyDay, type PlanRow } from './plan'

/** A sow, litter or batch for which a plan item falls due. */
export interface DueObject {
  id: number
  day: string
  /** What makes this time different from the next: the year, the pregnancy, the farrowing; 0 = once in a life. */
  basis: number
  heads: number
}

/** All that is due by one plan item on one day of the calendar. */
export interface Todo {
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
  rows: readonly Row[],
  read: (row: Row) => Omit<DueObject, 'day'> & { start: string },
) {
  const from = addDays(first, -item.days!)
  const to = addDays(last, -item.days!)
  const due: DueObject[] = []
  for (const row of rows) {
    const { start, ...object } = read(row)
    if (start >= from && start <= to) due.push({ ...object, day: addDays(start, item.days!) })
  }
  return due
}

function sowsDue(ctx: Context, farm: number, item: PlanRow, first: string, last: string): DueObject[] {
  const sows = herd(ctx, farm)
  let due: DueObject[]
  if (item.type === PlanType.Yearly) {
    const year = Number(ctx.today().slice(0, 4))
    const isOver = yearlyDay(item.month_day!, year) <= ctx.today()
    due = (isOver ? [year, year + 1] : [year - 1, year]).flatMap(basis => {
      const day = yearlyDay(item.month_day!, basis)
      return day < first || day > last ? [] : sows.map(sow => ({ id: sow.id, basis, day, heads: 1 }))
    })
  } else if (item.type === PlanType.Pregnancy) {
    const pregnant = sows.filter(sow => sow.stage === Stage.Pregnant)
    due = counted(item, first, last, pregnant, sow => ({
      id: sow.id,
      basis: sow.basis,
      heads: 1,
      start: sow.since,
    }))
  } else {
    // A later farrowing takes the place of the one before it.
    const latest = new Map<number, { id: number; basis: number; start: string }>()
    const farrowings = ctx.db
      .prepare(
        `select sow_id id, id basis, day start from event
           where farm = ? and kind = 'farrow' and day >= ? and void = 0 order by day, id`,
      )
      .all(farm, addDays(first, -item.days!)) as { id: number; basis: number; start: string }[]
    for (const farrowing of farrowings) latest.set(farrowing.id, farrowing)
    const mothers = sows.filter(sow => latest.has(sow.id))
    due = counted(item, first, last, mothers, sow => ({ ...latest.get(sow.id)!, heads: 1 }))
  }
  if (!due.length) return due
  const entered = new Map(sows.map(sow => [sow.id, sow.entered_on]))
  return due.filter(object => entered.get(object.id)! <= object.day)
}

function due(ctx: Context, farm: number, item: PlanRow, first: string, last: string): DueObject[] {
  if (item.kind === PigKind.Sow) return sowsDue(ctx, farm, item, first, last)
  if (item.kind === PigKind.Piglet)
    return counted(item, first, last, litters(ctx, farm, { suckling: true, live: true }), litter => ({
      id: litter.id,
      basis: 0,
      heads: litter.live,
      start: litter.born_on,
    }))
  const stage = item.kind === PigKind.Nursery ? BatchStage.Nursery : BatchStage.Fattening
  return counted(item, first, last, batches(ctx, farm, { stage }), batch => ({
    id: batch.id,
    basis: 0,
    heads: batch.cur,
    start: batch.born_on,
  }))
}

/** Leaves out what was done, spared or given up. */
function stillOpen(ctx: Context, item: PlanRow, objects: DueObject[]) {
  if (!objects.length) return objects
  const range = (values: number[]) =>
    values.reduce(([a, b], n) => [Math.min(a, n), Math.max(b, n)], [1e15, 0])
  const bases = range(objects.map(object => object.basis))
  const ids = range(objects.map(object => object.id))
  // Three years of records lie in this table: with one basis the ids narrow the search, else the bases do.
  const closed = ctx.db
    .prepare<unknown[], { obj_id: number; basis: number }>(
      bases[0] === bases[1]
        ? 'select obj_id, basis from shot_obj where plan_id = ? and basis = ? and obj_id between ? and ?'
        : 'select obj_id, basis from shot_obj where plan_id = ? and basis between ? and ?',
    )
    .all(item.id, ...(bases[0] === bases[1] ? [bases[0], ...ids] : bases))
  if (!closed.length) return objects
  const done = new Map<number, Set<number>>()
  for (const { obj_id, basis } of closed) {
    const times = done.get(obj_id)
    if (times) times.add(basis)
    else done.set(obj_id, new Set([basis]))
  }
  return objects.filter(object => !done.get(object.id)?.has(object.basis))
}

const openObjects = (ctx: Context, farm: number, item: PlanRow, first: string, last: string) =>
  stillOpen(ctx, item, due(ctx, farm, item, first, last))

const running = (ctx: Context, farm: number) => plan(ctx, farm).filter(item => !item.stopped)

/** What is due `offset` days from now. Today's to-dos hold everything that is open since earlier days. */
export function immuneTodos(ctx: Context, farm: number, offset: number): Todo[] {
  const last = addDays(ctx.today(), offset)
  return running(ctx, farm)
    .map(item => {
      const first = offset ? last : addDays(last, -item.valid_days)
      const objects = openObjects(ctx, farm, item, first, last)
      const day = objects.reduce((earliest, object) => (object.day < earliest ? object.day : earliest), last)
      const heads = objects.reduce((sum, object) => sum + object.heads, 0)
      return { item, day, until: addDays(day, item.valid_days), heads, objects }
    })
    .filter(todo => todo.objects.length)
    .sort((a, b) => (a.day < b.day ? -1 : a.day > b.day ? 1 : a.item.id - b.item.id))
}

/** The number of to-dos for each of the seven days of the calendar, today first. */
export function immuneTodoCounts(ctx: Context, farm: number) {
  const today = ctx.today()
  const counts = [0, 0, 0, 0, 0, 0, 0]
  for (const item of running(ctx, farm)) {
    const open = openObjects(ctx, farm, item, addDays(today, -item.valid_days), addDays(today, 6))
    const dueDays = [...new Set(open.map(object => object.day))]
    for (const offset of new Set(dueDays.map(day => Math.max(daysBetween(today, day), 0)))) counts[offset]++
  }
  return counts
}
