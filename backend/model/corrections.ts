import { Stage, checkNames, isSameChoice, stageName } from '@contract/codes'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { refuse } from '../core/replies'
import type { Kind } from './events'
import { litters } from './litters'
import type { SowNow } from './sows'

/**
 * Entries of the diary are undone or given another day here alone, with all that was entered on the same form. Every
 * check comes before the first write.
 */

interface Began {
  id: number
  day: string
  stage: number
}
/** What gave a sow her stages since she last began as a gilt. */
const stagesOf = (ctx: Context, sow: SowNow) =>
  ctx.db
    .prepare<[number, number], Began>(
      'select id, day, stage from event where sow_id = ? and id >= ? and stage is not null and void = 0 order by id',
    )
    .all(sow.id, sow.fresh_from)

/** One form has written them in a row; older ones a moment apart. */
const formOf = (ctx: Context, event: number, kinds: Kind[]) =>
  ctx.db
    .prepare<object, number>(
      `select e.id from event last join event e on e.id between last.id - 3 and last.id and e.at > last.at - 10
           and (e.sow_id = last.sow_id or e.litter_id = last.litter_id) and e.void = 0
         where last.id = @event and (e.id = last.id or e.kind in (select value from json_each(@kinds)))
         order by e.id`,
    )
    .pluck()
    .all({ event, kinds: JSON.stringify(kinds) })

interface Time {
  since: string
  /** What took her out of the stage. */
  left: Began
}
/** When she was in a stage that she has left: the last time, and those before it without a litter in between. */
function timesIn(ctx: Context, sow: SowNow, stage: number): Time[] {
  const all = stagesOf(ctx, sow)
  const isLeft = (began: Began, at: number) => isSameChoice(began.stage, stage) && at + 1 < all.length
  const last = all.findLastIndex(isLeft)
  const litter = all.findLastIndex((began, at) => began.stage === Stage.Lactating && at < last)
  return all.flatMap((began, at) =>
    isLeft(began, at) && at > litter ? [{ since: began.day, left: all[at + 1] }] : [],
  )
}

/**
 * Somebody says that she is in a stage since that day. Was she in it then already, she never left it: the event that
 * says otherwise was a mistake. So was her registration, as long as nothing else is on record, if the day lies before it.
 */
export function mistakenBy(ctx: Context, sow: SowNow, stage: number, day: string) {
  const times = timesIn(ctx, sow, stage)
  if (!times.length)
    return !isSameChoice(stage, sow.stage) && day <= sow.since && stagesOf(ctx, sow).length === 1
      ? sow.basis
      : null
  // She can be mated on the day of her return, and take over a litter on that of her weaning.
  const mayBeginAgain = stage === Stage.Pregnant || stage === Stage.Lactating
  const wasThere = ({ since, left }: Time) =>
    day === since ||
    // Of many sows that are said to be pregnant one may have farrowed: only the day of her mating tells that she hasn't.
    (left.stage !== Stage.Lactating && day > since && (mayBeginAgain ? day < left.day : day <= left.day))
  return times.find(wasThere)?.left.id ?? null
}

/** Tells who begins a stage anew how to say that she never left it, if she has just left it or was in it on that day. */
export function whatStays(ctx: Context, sow: SowNow, stage: number, day: string) {
  const time = timesIn(ctx, sow, stage).at(-1)
  if (!time || (time.left.id !== sow.basis && day > time.left.day)) return []
  return [`${describe(ctx, time.left.id)}仍保留，录错的请将日期选为${time.since}`]
}

interface Entry {
  id: number
  kind: Kind
  day: string
  stage: number | null
  result: number | null
  litter_id: number | null
  to_id: number | null
  qty: number | null
  born: number | null
}
const entriesIn = (ctx: Context, which: string, values: object) =>
  ctx.db
    .prepare<object, Entry>(
      `select e.id, e.kind, e.day, e.stage, e.result, e.litter_id, e.to_id, e.qty,
           l.normal + l.weak born
         from event e left join litter l on l.id = e.litter_id where e.id in (${which}) and e.void = 0 order by e.id`,
    )
    .all(values)

/** Null where the outcome or the new stage says it, and for what is never undone. */
const names: Record<Kind, string | null> = {
  mating: '配种',
  farrow: '产仔',
  wean: '断奶',
  foster: '寄养',
  death: '死亡',
  sale: '出售',
  noheat: '未发情',
  enter: '登记',
  check: null,
  stage: null,
  nurse: null,
  cull: null,
  house: null,
  buy: null,
  litterin: null,
  adjust: null,
  move: null,
  finish: null,
}
/** As a person knows them: "06-15死亡2头、断奶7头". */
const wordsFor = (entries: Entry[]) =>
  entries
    .map(({ kind, day, stage, result, born, qty }, at) => {
      const name = names[kind] ?? (result ? checkNames[result] : `改为${stageName(stage)}`)
      const heads = kind === 'farrow' ? born : qty
      return (day === entries[at - 1]?.day ? '' : day.slice(5)) + name + (heads === null ? '' : `${heads}头`)
    })
    .join('、')
export const describe = (ctx: Context, event: number) => wordsFor(entriesIn(ctx, '@event', { event }))

/** SQL for all that has happened to litters. */
const about = (litters: string) => `
  select id from event where litter_id in ${litters} and void = 0
  union select id from event where to_id in ${litters} and kind = 'foster' and void = 0`

/** Hers from a form on, and all about the piglets that she came to have since. */
const entriesSince = `
  with hers as (select id from event where sow_id = @sow and id >= @first and kind <> 'house' and void = 0),
    born as (select id from litter where sow_id = @sow and farrow_id in hers)
  select id from hers union select value from json_each(@form) union ${about('born')}`

/**
 * What can be undone of a sow's diary from an event on. `staying`: all about piglets stays on record, as some of them are
 * in a pen by now, or with a sow who was weaned since.
 */
export function pastSince(ctx: Context, sow: SowNow, event: number) {
  const form = formOf(ctx, event, ['farrow', 'death', 'sale'])
  const entries = entriesIn(ctx, entriesSince, { sow: sow.id, first: form[0], form: JSON.stringify(form) })
  /** Heads that come back to a litter when its fosterings are undone; less than 0 leave it. */
  const back = new Map<number | null, number>()
  for (const { kind, litter_id, to_id, qty } of entries) {
    const fostered = kind === 'foster' ? qty! : 0
    back.set(litter_id, (back.get(litter_id) ?? 0) + fostered)
    if (fostered) back.set(to_id, (back.get(to_id) ?? 0) - fostered)
  }
  const ids = [...back.keys()].filter(id => id !== null)
  const staying = litters(ctx, sow.farm, { ids }).some(({ id, sow_id, moved, suckling, live }) => {
    if (sow_id === sow.id) return moved
    const heads = back.get(id)!
    return heads && (!suckling || live + heads < 0)
  })
  return { staying, entries: staying ? entries.filter(({ litter_id }) => litter_id === null) : entries }
}

/** Gives the words for them. */
export function undo(ctx: Context, entries: Entry[]) {
  ctx.db
    .prepare('update event set void = 1 where id in (select value from json_each(?))')
    .run(JSON.stringify(entries.map(({ id }) => id)))
  return wordsFor(entries)
}

/** For a sow who begins as a gilt. Farrowings and weanings stay in the farm's records, because their piglets live on. */
export const forgetPast = (ctx: Context, sow: SowNow) =>
  ctx.db
    .prepare("update event set void = 1 where sow_id = ? and litter_id is null and kind <> 'house'")
    .run(sow.id)

/** The last day on which a litter gave or took piglets. */
export const lastFostered = (ctx: Context, litter: number | null | undefined) =>
  prepared(
    ctx.db,
    `select coalesce(max(day), '') from event where kind = 'foster' and id in (${about('(@litter)')})`,
  )
    .pluck()
    .get({ litter }) as string

/**
 * Puts right since when a sow is in her stage: not before what came before it, nor after what has happened since to her
 * or her piglets. What was entered with it moves along, and so does a birth that was entered afterwards.
 */
export function moveStage(ctx: Context, sow: SowNow, day: string) {
  const form = formOf(ctx, sow.basis, ['check', 'death', 'sale'])
  const [{ litter_id }] = entriesIn(ctx, '@basis', { basis: sow.basis })
  const litter = litter_id ?? litters(ctx, sow.farm, { sow: sow.id, suckling: true })[0]?.id
  const later = entriesIn(
    ctx,
    `select id from event where sow_id = @sow and id > @basis and kind <> 'house'
       union select id from (${about('(@litter)')}) where id > @basis`,
    { sow: sow.id, basis: sow.basis, litter },
  )
  const births = later.filter(({ kind }) => kind === 'farrow')
  const [next] = later
    .filter(one => !births.includes(one) && one.day >= sow.since)
    .map(one => one.day)
    .sort()
  const before = stagesOf(ctx, sow).findLast(({ id }) => id < form[0])?.day ?? ''
  const earliest = [before, sow.stage === Stage.Weaned ? lastFostered(ctx, litter) : ''].sort()[1]
  if (day < earliest && day < sow.since) refuse(`日期不能早于${earliest}`)
  if (next && day > next) refuse(`日期不能晚于${next}`)
  ctx.db
    .prepare('update event set day = ? where id in (select value from json_each(?))')
    .run(day, JSON.stringify([...form, ...births.map(({ id }) => id)]))
}
