import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { dayOf } from '../core/dates'
import { remembered } from './memory'

/** The pigs of a pen as the diary has them today. */
export interface BatchNow {
  id: number
  farm: number
  pen_id: number
  pen_name: string
  house_id: number
  house_name: string
  house_type: number
  code: string
  stage: number
  stage_on: string
  opened_on: string
  closed_on: string | null
  /** Mean birth day over the heads, as a whole day; `born` is the day number with its fraction. */
  born_on: string
  born: number
  weight: number
  /** Heads in the pen, and those that left it. */
  cur: number
  dead: number
  sold: number
  moved: number
  total: number
}

const query = `
  select b.*, b.born_on born, p.name pen_name, h.id house_id, h.name house_name, h.type house_type,
    coalesce((select sum(qty) from event where to_id = b.id and kind <> 'foster' and void = 0), 0) came,
    coalesce(sum(e.qty) filter (where e.kind = 'death'), 0) dead,
    coalesce(sum(e.qty) filter (where e.kind = 'sale'), 0) sold,
    coalesce(sum(e.qty) filter (where e.kind in ('move', 'finish')), 0) moved
  from batch b join pen p on p.id = b.pen_id join house h on h.id = p.house_id
  left join event e on e.batch_id = b.id and e.void = 0`

function read(ctx: Context, where: string, ...values: unknown[]) {
  const rows = prepared(ctx.db, `${query} where ${where} group by b.id order by b.id`).all(
    ...values,
  ) as (BatchNow & {
    came: number
  })[]
  return rows.map(({ came, ...batch }): BatchNow => {
    const cur = came - batch.dead - batch.sold - batch.moved
    return { ...batch, cur, total: came, born_on: dayOf(batch.born) }
  })
}

const open = remembered<BatchNow>(
  'batch',
  'open',
  (ctx, farm, ids) =>
    ids
      ? read(
          ctx,
          '+b.farm = ? and b.closed_on is null and b.id in (select value from json_each(?))',
          farm,
          JSON.stringify(ids),
        )
      : read(ctx, 'b.farm = ? and b.closed_on is null', farm),
  batch => batch.id,
  (a, b) => a.id - b.id,
)

interface BatchPick {
  id?: number | null
  pen?: number
  stage?: number
}

/** The batches in the farm's pens, in order of opening; one named by its id may have left. */
export function batches(ctx: Context, farm: number, { id, pen, stage }: BatchPick = {}): readonly BatchNow[] {
  if (id !== undefined) return read(ctx, '+b.farm = ? and b.id = ?', farm, id)
  if (pen !== undefined) return read(ctx, '+b.farm = ? and b.closed_on is null and b.pen_id = ?', farm, pen)
  const all = open(ctx, farm)
  return stage === undefined ? all : all.filter(batch => batch.stage === stage)
}
