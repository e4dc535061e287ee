import { Stage } from '@contract/codes'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { nextStage } from './events'
import { remembered } from './memory'

/** What a farrowing brought. */
export interface Births {
  normal: number
  weak: number
  dead: number
  mummy: number
  difficult: number
  /** Single weights joined by ",", where they are known, and their sum in kg. */
  weights: string
  weight: number
  /** Announced for fostering. */
  wait: number
}

/** A litter as the diary has it today. */
export interface LitterNow extends Births {
  id: number
  farm: number
  sow_id: number
  /** The ear tag of the sow that bore it. */
  tag: string
  code: string
  farrow_id: number
  /** All are other sows': she was weaned and nurses again. */
  nurse: boolean
  /** The day of `farrow_id`: when it was born, or since when she nurses. */
  farrowed_on: string
  /** If it was given any: its piglets by birth, those who came last first. */
  lots: Lot[] | null
  /** The farrowing of most of its piglets, and its day. */
  born_id: number
  born_on: string
  /** Heads fostered in and out, dead, sold and moved into pens; `live` are left. */
  in: number
  out: number
  died: number
  sold: number
  moved: number
  live: number
  suckling: boolean
  weaned_on: string | null
  wean_qty: number
  wean_weight: number
  /** The sow's house while suckling. */
  house_id: number | null
  house_name: string
}

/** Piglets of one birth in a litter. */
export type Lot = Pick<LitterNow, 'id' | 'born_id' | 'born_on' | 'live'>
export const lotsOf = (litter: LitterNow): Lot[] => litter.lots ?? [litter]

/** The event that took its sow out of lactation. */
const weanedBy = nextStage('id', 'l.sow_id', 'l.farrow_id', Stage.Lactating)

const query = `
  select l.*, s.tag, f.kind = 'nurse' nurse, f.day farrowed_on,
    f.id born_id, f.day born_on, null lots, left_on.day weaned_on, left_on.day is null suckling,
    coalesce(w.qty, 0) wean_qty, coalesce(w.weight, 0) wean_weight,
    coalesce((select sum(qty) from event where to_id = l.id and kind = 'foster' and void = 0), 0) "in",
    coalesce(sum(e.qty) filter (where e.kind = 'foster'), 0) "out",
    coalesce(sum(e.qty) filter (where e.kind = 'death'), 0) died,
    coalesce(sum(e.qty) filter (where e.kind = 'sale'), 0) sold,
    coalesce(sum(e.qty) filter (where e.kind = 'litterin'), 0) moved,
    h.id house_id, coalesce(h.name, '') house_name
  from litter l
  join sow s on s.id = l.sow_id
  join event f on f.id = l.farrow_id and f.void = 0
  left join event left_on on left_on.id = ${weanedBy}
  left join event e on e.litter_id = l.id and e.void = 0 and e.kind in ('foster', 'death', 'sale', 'litterin')
  left join event w on w.litter_id = l.id and w.kind = 'wean' and w.void = 0
  left join house h on h.id = iif(left_on.id is not null, l.house_id, (select house_id from event o
    where o.sow_id = l.sow_id and o.house_id is not null and o.void = 0 order by o.id desc limit 1))`

/**
 * All who were born in a litter or came to it, without those who were fostered out. Who was away and is back goes by the
 * first time: the dead are taken from those who were there first, and may be of their birth.
 */
const given = `
  select @id id, born_id, b.day born_on, sum(heads) live from (
    select farrow_id born_id, normal + weak heads, farrow_id came from litter where id = @id
    union all select f.born_id, f.qty, iif(f.qty > 0, event_id, null)
      from fostered f join event e on e.id = event_id and e.void = 0 where f.litter_id = @id)
  join event b on b.id = born_id group by born_id order by min(came) desc`

/** The first of them, so many heads in all. */
export const firstOf = (lots: Lot[], heads: number) =>
  lots.flatMap(lot => {
    const live = Math.max(Math.min(lot.live, heads), 0)
    heads -= live
    return live ? [{ ...lot, live }] : []
  })

function read(ctx: Context, where: string, ...values: unknown[]) {
  const rows = prepared(ctx.db, `${query} where ${where} group by l.id order by l.id`).all(
    ...values,
  ) as LitterNow[]
  for (const litter of rows) {
    // Numbered when it was born, but known by the tag that its dam bears today.
    litter.code = litter.tag + litter.code.slice(litter.code.lastIndexOf('-'))
    litter.suckling = Boolean(litter.suckling)
    litter.nurse = Boolean(litter.nurse)
    litter.live =
      litter.normal + litter.weak + litter.in - litter.out - litter.died - litter.sold - litter.moved
    if (!litter.in) continue
    const lots = prepared(ctx.db, given).all({ id: litter.id }) as Lot[]
    // Who died isn't known: those who were there first.
    litter.lots = firstOf(lots, litter.live)
    // An empty litter is as old as those who were the last in it.
    const last = litter.live ? litter.lots : firstOf(lots, litter.died + litter.sold + litter.moved)
    const most = last.reduce((a, b) => (b.live > a.live ? b : a), last[0] ?? lots[0])
    litter.born_id = most.born_id
    litter.born_on = most.born_on
  }
  return rows
}

// Few of the litters on record are at hand. The whole query would take seconds for all of them.
const atHandOnly = `(
  ${weanedBy} is null
  or l.normal + l.weak + (select total(qty) from event where to_id = l.id and kind = 'foster' and void = 0)
    > (select total(qty) filter (where kind in ('foster', 'death', 'sale', 'litterin'))
         from event where litter_id = l.id and void = 0))`

const atHand = remembered<LitterNow>(
  'sow',
  'litters',
  (ctx, farm, sows) =>
    sows
      ? read(
          ctx,
          `+l.farm = ? and l.sow_id in (select value from json_each(?)) and ${atHandOnly}`,
          farm,
          JSON.stringify(sows),
        )
      : read(ctx, `l.farm = ? and ${atHandOnly}`, farm),
  litter => litter.sow_id,
  (a, b) => a.id - b.id,
)

/** Of its live-born piglets; 0 without any. */
export const meanBirthWeight = ({ weight, normal, weak }: LitterNow) =>
  Number((weight / (normal + weak || 1)).toFixed(2))

interface LitterPick {
  id?: number | null
  ids?: number[]
  sow?: number | null
  suckling?: boolean
  live?: boolean
}

/**
 * Litters of the farm, oldest first. Those named by id or by their sow are found whatever their age; without
 * either it is the litters at hand: suckling, or weaned with piglets that have no pen yet.
 */
export function litters(ctx: Context, farm: number, pick: LitterPick = {}): readonly LitterNow[] {
  const some =
    pick.id !== undefined
      ? read(ctx, '+l.farm = ? and l.id = ?', farm, pick.id)
      : pick.ids
        ? read(
            ctx,
            '+l.farm = ? and l.id in (select value from json_each(?))',
            farm,
            JSON.stringify(pick.ids),
          )
        : pick.sow !== undefined
          ? read(ctx, '+l.farm = ? and l.sow_id = ?', farm, pick.sow)
          : atHand(ctx, farm)
  if (pick.suckling === undefined && pick.live === undefined) return some
  return some.filter(
    litter =>
      (pick.suckling === undefined || litter.suckling === pick.suckling) &&
      (pick.live === undefined || litter.live > 0 === pick.live),
  )
}
