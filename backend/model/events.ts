import type { Context } from '../core/context'
import { prepared } from '../core/database'
import type { Who } from '../core/sessions'

/** The kinds of record in the farm's diary. */
export type Kind =
  | 'enter'
  | 'mating'
  | 'check'
  | 'farrow'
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
