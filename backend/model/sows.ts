import { Check, Health, Stage, inHerd } from '@contract/codes'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { refuse } from '../core/replies'
import { lastStage } from './events'
import { litters } from './litters'
import { remembered } from './memory'

/** A sow as the diary has her today. */
export interface SowNow {
  id: number
  farm: number
  tag: string
  tag2: string | null
  breed: number
  born_on: string | null
  /** The day she was typed in. */
  entered_on: string
  /** Events before this one no longer count as hers. */
  fresh_from: number
  parity: number
  returns: number
  stage: number
  /** The day her stage began, and the event that says so. */
  since: string
  basis: number
  /** The day on which most of her piglets were born, if she was given any. */
  nurses_from: string | null
  /** The number of the event that her next duty rests on; a to-do is confirmed by it. */
  todo: number
  /** Latest "not in heat yet" of the present stage. */
  no_heat_on: string | null
  /** Latest pregnancy check, of whatever pregnancy. */
  checked_on: string | null
  house_id: number | null
  house_name: string
  house_type: number | null
  sick: boolean
}

// Each inner query is answered by the last entry of a partial index of `event`, whose conditions it must repeat.
const query = `
  select s.id, s.farm, s.tag, s.tag2, s.breed, s.born_on, s.entered_on, s.fresh_from,
    s.parity0 + (select count(*) from event f where f.sow_id = s.id and f.id > s.fresh_from
        and f.stage = ${Stage.Lactating} and f.stage is not null and f.void = 0
        and ${lastStage('stage', 's.id', 'f.id')} = ${Stage.Pregnant}) parity,
    s.returns0 + (select count(*) from event c where c.sow_id = s.id and c.id > s.fresh_from
        and c.kind = 'check' and c.void = 0 and c.result = ${Check.Returned}) returns,
    last.stage, last.day since, last.id basis,
    iif(last.stage = ${Stage.Lactating}, (select l.id from litter l where l.sow_id = s.id and l.farrow_id >= last.id
      and exists (select 1 from event where to_id = l.id and kind = 'foster' and void = 0)), null) nurses_from,
    max(last.id, coalesce(wait.id, 0)) todo, iif(wait.id > last.id, wait.day, null) no_heat_on,
    (select max(c.day) from event c where c.sow_id = s.id and c.kind = 'check' and c.void = 0) checked_on,
    house.id house_id, coalesce(house.name, '') house_name, house.type house_type,
    exists (select 1 from disease_obj o join disease d on d.id = o.disease_id
              where o.obj_id = s.id and o.well_on is null and d.kind = 1 and d.closed_on is null) sick
  from sow s
  join event last on last.id = ${lastStage('id', 's.id')}
  left join event wait on wait.id = (select id from event e where e.sow_id = s.id
    and e.kind = 'noheat' and e.void = 0 order by e.id desc limit 1)
  left join house on house.id = (select house_id from event e where e.sow_id = s.id
    and e.house_id is not null and e.void = 0 order by e.id desc limit 1)`

function read(ctx: Context, where: string, ...values: unknown[]) {
  const rows = prepared(ctx.db, `${query} where ${where}`).all(...values) as SowNow[]
  // So far `nurses_from` is the id of the litter to which others came.
  const ids = rows.flatMap(({ nurses_from }) => (nurses_from ? Number(nurses_from) : []))
  const births = new Map(
    ids.length ? litters(ctx, rows[0].farm, { ids }).map(({ sow_id, born_on }) => [sow_id, born_on]) : [],
  )
  for (const sow of rows) {
    sow.nurses_from = births.get(sow.id) ?? null
    sow.sick = Boolean(sow.sick)
  }
  return rows
}

/** A9 stands before A10. */
const byTag = (a: { tag: string; id: number }, b: { tag: string; id: number }) =>
  a.tag.length - b.tag.length || (a.tag < b.tag ? -1 : a.tag > b.tag ? 1 : a.id - b.id)

const listOf = (name: string, isListed: string, options = {}) =>
  remembered<SowNow>(
    'sow',
    name,
    (ctx, farm, sows) =>
      sows
        ? read(
            ctx,
            `+s.farm = ? and s.id in (select value from json_each(?)) and ${isListed}`,
            farm,
            JSON.stringify(sows),
          )
        : read(ctx, `s.farm = ? and ${isListed}`, farm),
    sow => sow.id,
    byTag,
    options,
  )

/** The sows in the herd, in the order of the lists. */
export const herd = listOf('herd', `last.stage <= ${Stage.Empty}`)
const departed = listOf('departed', `last.stage > ${Stage.Empty}`, { isSeldomRead: true })

/** Every sow on record in the order of the lists: the herd, then the departed, who are only read here. */
export const everySow = (ctx: Context, farm: number): readonly SowNow[] => [
  ...herd(ctx, farm),
  ...departed(ctx, farm),
]

/** Heads of the herd by what is expected of them. */
export function sowCounts(ctx: Context, farm: number) {
  const sows = herd(ctx, farm)
  const byStage: number[] = Array(Stage.Empty + 1).fill(0)
  for (const sow of sows) byStage[sow.stage]++
  return {
    all: sows.length,
    reserve: byStage[Stage.Gilt] + byStage[Stage.Oestrus],
    pregnant: byStage[Stage.Pregnant],
    lactating: byStage[Stage.Lactating],
    empty: byStage.slice(Stage.Weaned).reduce((sum, count) => sum + count, 0),
  }
}

export const healthOf = ({ stage, sick }: SowNow) =>
  inHerd(stage) ? (sick ? Health.Sick : Health.Well) : stage

/** A sow of the farm, also a departed one. */
export const sowNow = (ctx: Context, farm: number, id: number | null): SowNow | undefined =>
  read(ctx, '+s.farm = ? and s.id = ?', farm, id)[0]

export function mustSow(ctx: Context, farm: number, id: number | null): SowNow {
  const sow = sowNow(ctx, farm, id)
  if (!sow) refuse('没有找到该母猪')
  if (!inHerd(sow.stage)) refuse('该母猪已离场')
  return sow
}

/** Her stage before an event of hers, and since when; undefined when that was her first. */
export const stageBefore = (ctx: Context, event: number) =>
  ctx.db
    .prepare<[number], { stage: number; day: string }>(
      `select b.stage, b.day from event e join event b on b.id = ${lastStage('id', 'e.sow_id', 'e.id')} where e.id = ?`,
    )
    .get(event)
