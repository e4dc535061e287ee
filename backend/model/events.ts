import type { Context } from '../core/context'
import { prepared } from '../core/database'
import type { Who } from '../core/sessions'

/** The kinds of record in the farm's diary. */
export type Kind =
  | 'enter'
  | 'mating'
  | 'check'
  | 'farrow'
  | 'nurse'
  | 'wean'
  | 'stage'
  | 'noheat'
  | 'house'
  | 'foster'
  | 'sale'
  | 'death'
  | 'cull'
  | 'buy'
  | 'litterin'
  | 'adjust'
  | 'move'
  | 'finish'

export interface NewEvent {
  kind: Kind
  day: string
  sow_id?: number | null
  litter_id?: number | null
  batch_id?: number | null
  /** The taking litter of a fostering, else the batch that pigs come into. */
  to_id?: number | null
  /** The sow's stage from this event on; none = unchanged. */
  stage?: number | null
  /** She moves there; none = she stays. */
  house_id?: number | null
  pig_kind?: number | null
  qty?: number | null
  weight?: number | null
  result?: number | null
  reason?: number | null
  text?: string | null
  /** When it was written: given where two events of one request must be known as one. */
  at?: number
}

const columns = [
  'sow_id',
  'litter_id',
  'batch_id',
  'to_id',
  'stage',
  'house_id',
  'pig_kind',
  'qty',
  'weight',
  'result',
  'reason',
  'text',
] as const

const insert = `insert into event (farm, kind, day, at, account_id, ${columns.join(', ')})
  values (?, ?, ?, ?, ?, ${columns.map(() => '?').join(', ')})`

/** Writes into the farm's diary, from which everything else is derived; gives the event's id. */
export function addEvent(ctx: Context, who: Who, event: NewEvent) {
  const { lastInsertRowid } = prepared(ctx.db, insert).run(
    who.farm,
    event.kind,
    event.day,
    event.at ?? ctx.now(),
    who.account || null,
    ...columns.map(column => event[column] ?? null),
  )
  return Number(lastInsertRowid)
}

// The conditions of a partial index, whose first or last entry answers these.
const stages = (column: string, sow: string) =>
  `select ${column} from event where sow_id = ${sow} and stage is not null and void = 0`
/** SQL for a column of the event that gave a sow her stage, or of the last one that did so before another event. */
export const lastStage = (column: string, sow: string, before = '') =>
  `(${stages(column, sow)} ${before && `and id < ${before}`} order by id desc limit 1)`
/** The same for the first one after another event that gave her any stage but `other`. */
export const nextStage = (column: string, sow: string, after: string, other: number) =>
  `(${stages(column, sow)} and id > ${after} and stage <> ${other} order by id limit 1)`
