import { Stage, checkNames } from '@contract/codes'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { refuse } from '../core/replies'
import { lastStage, type Kind } from './events'
import { litters } from './litters'
import type { SowNow } from './sows'

/**
 * Entries of the diary are taken back or given another day here alone, and whole: a form may have written several
 * events. All checks come before the first write.
 */

interface StageEntry {
  id: number
  day: string
  stage: number
}
/** What gave a sow her stages since she last began as a gilt. */
const stagesOf = (ctx: Context, sow: SowNow) =>
  ctx.db
    .prepare<[number, number], StageEntry>(
      'select id, day, stage from event where sow_id = ? and id >= ? and stage is not null and void = 0 order by id',
    )
    .all(sow.id, sow.fresh_from)

/**
 * The event that took her out of a stage, if by the diary she was in it on that day. Only her last time in it counts:
 * a wrong year must not cost her the records since. For a farrowing it has to be the very day of her mating, as among
 * many sows one may be ticked by mistake. On the day of a weaning she may begin to nurse another litter; no other stage
 * ends and begins anew on one day.
 */
export function leftStage(ctx: Context, sow: SowNow, stage: number, day: string) {
  const all = stagesOf(ctx, sow)
  const at = all.findLastIndex((_, at) => all[at - 1]?.stage === stage)
  if (at < 0) return undefined
  const [began, left] = all.slice(at - 1)
  const isBefore = day < left.day || (day === left.day && stage !== Stage.Lactating)
  // If she is in that stage now, any day but the first of that time puts the present one right.
  const isVague = sow.stage !== stage && left.stage !== Stage.Lactating
  return day === began.day || (isVague && day > began.day && isBefore) ? left : undefined
}

/** The stage that she has just left, with the event that may have been the mistake. */
export function justLeft(ctx: Context, sow: SowNow, stage: number) {
  const [began, left] = stagesOf(ctx, sow).slice(-2)
  return left && began.stage === stage ? { since: began.day, by: namesOf(ctx, [left.id]) } : null
}

const names: Partial<Record<Kind, string>> = {
  mating: '配种',
  farrow: '产仔',
  wean: '断奶',
  death: '死亡',
  sale: '出售',
}
interface Named {
  kind: Kind
  day: string
  result: number | null
  heads: number | null
}
/** As a person knows them: "2026-06-15断奶10头". */
const namesOf = (ctx: Context, events: number[]) =>
  ctx.db
    .prepare<[string], Named>(
      `select e.kind, e.day, e.result, iif(e.kind = 'farrow', l.normal + l.weak, e.qty) heads
         from event e left join litter l on l.id = e.litter_id
         where e.id in (select value from json_each(?)) order by e.id`,
    )
    .all(JSON.stringify(events))
    .flatMap(({ kind, day, result, heads }) => {
      const name = kind === 'check' ? checkNames[result!] : names[kind]
      return name ? day + name + (heads === null ? '' : `${heads}头`) : []
    })
    .join('、')

/** Her events from one on, the others of a weaning's form, and what became of piglets that she never had. */
const entriesFrom = `
  with hers as (select * from event where sow_id = @sow and id >= @from and kind <> 'house' and void = 0),
    forms as (select id from hers union
      select e.id from hers w join event e on e.litter_id = w.litter_id and e.at = w.at and e.stage is null
        and e.kind in ('farrow', 'death', 'sale') and e.void = 0 where w.kind = 'wean')
  select id, litter_id from event where id in (select id from forms union
    select e.id from litter l join event e on e.litter_id = l.id and e.kind in ('death', 'sale') and e.void = 0
      where l.sow_id = @sow and l.farrow_id in (select id from forms))`

/** Takes back all that a sow's diary says from an event on, and names it. Null where its piglets are in a pen. */
export function takeBack(ctx: Context, sow: SowNow, from: number) {
  const entries = ctx.db
    .prepare<object, { id: number; litter_id: number | null }>(entriesFrom)
    .all({ sow: sow.id, from })
  const events = entries.map(({ id }) => id)
  const hers = litters(ctx, sow.farm, { sow: sow.id })
  if (hers.some(({ id, moved }) => moved && entries.some(({ litter_id }) => litter_id === id))) return null
  for (const litter of hers.filter(({ farrow_id }) => events.includes(farrow_id))) {
    const away = litter.out - litter.in
    if (away > 0) refuse(`有${away}头已寄养到${fosteredWith(ctx, litter.id)}，请先寄养回来`)
    if (away < 0) refuse(`有${-away}头由${fosteredWith(ctx, litter.id)}寄养而来，请先寄养回去`)
  }
  const names = namesOf(ctx, events)
  cancel(ctx, events)
  return names && `已取消${names}`
}

const cancel = (ctx: Context, events: number[]) =>
  ctx.db
    .prepare('update event set void = 1 where id in (select value from json_each(?))')
    .run(JSON.stringify(events))

const fosteredWith = (ctx: Context, litter: number) =>
  ctx.db
    .prepare<object, string>(
      `select group_concat(distinct s.tag) from litter l join sow s on s.id = l.sow_id where l.id in (
         select to_id from event where litter_id = @litter and kind = 'foster' and void = 0
         union select litter_id from event where to_id = @litter and kind = 'foster' and void = 0)`,
    )
    .pluck()
    .get({ litter })

/** Before she began as a gilt. Farrowings and weanings stay in the farm's records, because their piglets live on. */
export const forgetPast = (ctx: Context, sow: SowNow, before: number) =>
  cancel(
    ctx,
    ctx.db
      .prepare<[number, number], number>(
        `select id from event e where sow_id = ? and id < ? and kind in ('mating', 'check', 'stage', 'noheat')
           and not exists (select 1 from litter l where l.sow_id = e.sow_id and l.farrow_id = e.id)`,
      )
      .pluck()
      .all(sow.id, before),
  )

/** The first or last day on which something of these kinds happened to a litter. */
export const dayAmong = (
  ctx: Context,
  which: 'min' | 'max',
  litter: number | null | undefined,
  kinds: Kind[],
) =>
  prepared(
    ctx.db,
    `select ${which}(day) from (
       select kind, day from event where litter_id = @litter and void = 0
       union all select kind, day from event where to_id = @litter and kind = 'foster' and void = 0)
     where kind in (${kinds.map(kind => `'${kind}'`)})`,
  )
    .pluck()
    .get({ litter }) as string | null

interface Basis {
  kind: Kind
  litter: number | null
  /** The failed check that was written with a mating, or the birth with which she nurses. */
  twin: number | null
  before: string | null
  after: string | null
}
/**
 * Puts right since when a sow is in her stage: not before what came before it, nor after what has happened since. What
 * was known as one with it moves along.
 */
export function moveStage(ctx: Context, sow: SowNow, day: string) {
  const { kind, litter, twin, before, after } = ctx.db
    .prepare<object, Basis>(
      `select b.kind, coalesce(b.litter_id, l.id) litter, coalesce(c.id, l.farrow_id) twin,
         ${lastStage('day', 'b.sow_id', 'coalesce(c.id, b.id)')} before,
         (select min(day) from event e
            where e.sow_id = b.sow_id and e.id > b.id and e.kind in ('check', 'noheat') and e.void = 0) after
       from event b
       left join event c on c.id = b.id - 1 and c.sow_id = b.sow_id and c.at = b.at and c.kind = 'check' and b.kind = 'mating'
       left join litter l on l.id = @suckling
       where b.id = @basis`,
    )
    .get({ basis: sow.basis, suckling: litters(ctx, sow.farm, { sow: sow.id, suckling: true })[0]?.id })!
  const weaned = kind === 'wean'
  const together = weaned ? dayAmong(ctx, 'max', litter, ['farrow', 'foster']) : null
  const next = dayAmong(ctx, 'min', litter, weaned ? ['litterin'] : ['foster', 'death', 'sale'])
  // A stage set by hand may have been wrong from the first.
  const earliest = kind === 'stage' && !litter ? '' : [before ?? '', together ?? ''].sort()[1]
  const latest = [after, next].filter(Boolean).sort()[0]
  if (day < earliest && day < sow.since) refuse(`日期不能早于${earliest}`)
  if (latest && day > latest) refuse(`日期不能晚于${latest}`)
  ctx.db.prepare('update event set day = ? where id in (?, ?)').run(day, sow.basis, twin)
}
