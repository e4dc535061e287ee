import { getReport, type ReportFigures } from '@contract/home'
import { Check, Stage } from '@contract/codes'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import type { Service } from '../core/server'
import { inParts } from '../core/turns'
import { nextStage, type Kind } from '../model/events'

const MONTHS = 6
const monthNumber = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1
const firstDay = (month: number) =>
  `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}-01`

const perCent = (part: number, whole: number) => (whole ? Number(((part / whole) * 100).toFixed(1)) : 0)

const settled = `stage = ${Stage.Lactating} or stage > ${Stage.Empty}`
/**
 * A mated sow is pregnant until a failed check or a correction gives her another stage; farrowing settles it, and so
 * does her leaving the herd. She is mated again only after such a check, so later matings needn't be looked at.
 */
const matings = `
  select substr(m.day, 1, 7) month, count(*) whole,
    sum(coalesce(${nextStage(settled, 'm.sow_id', 'm.id', Stage.Pregnant)}, 1)) part
  from event m where m.id in (select value from json_each(?)) group by month order by month`

const lostPregnancies = `
  select substr(day, 1, 7) month, count(*) whole, 0 part from event
  where id in (select value from json_each(?)) and result <> ${Check.Pregnant} group by month order by month`

const births = `
  select substr(f.day, 1, 7) month, sum(l.normal) part, sum(l.normal + l.weak + l.dead + l.mummy) whole
  from event f join litter l on l.id = f.litter_id
  where f.id in (select value from json_each(?)) group by month order by month`

interface Month {
  /** 2017-03 */
  month: string
  whole: number
  part: number
}
interface Report<Figures> {
  kind: Kind
  query: string
  figures: (month: Month) => Figures
}
const reports: { [Type in keyof ReportFigures]: Report<ReportFigures[Type]> } = {
  1: {
    kind: 'mating',
    query: matings,
    figures: ({ whole, part }) => ({
      breed_times: whole,
      breed_succ_times: part,
      breed_succ_rate: perCent(part, whole),
    }),
  },
  2: { kind: 'check', query: lostPregnancies, figures: ({ whole }) => ({ break_preg_pig_num: whole }) },
  3: {
    kind: 'farrow',
    query: births,
    figures: ({ whole, part }) => ({
      health_piglet_num: part,
      child_num: whole,
      health_piglet_rate: perCent(part, whole),
    }),
  },
}

/** Events that are counted in one go. */
const AT_ONCE = 2000

async function report(ctx: Context, farm: number, type: number | null, page: number | null) {
  const last = monthNumber(ctx.today()) - (Math.max(Math.trunc(page ?? 1), 1) - 1) * MONTHS
  const first = last - MONTHS + 1
  const { kind, query, figures } = reports[type as keyof ReportFigures] ?? reports[1]
  const events = prepared(
    ctx.db,
    'select id from event where farm = ? and kind = ? and day >= ? and day < ? and void = 0 order by day',
  )
    .pluck()
    .all(farm, kind, firstDay(first), firstDay(last + 1)) as number[]
  const starts = Array.from({ length: Math.ceil(events.length / AT_ONCE) }, (_, part) => part * AT_ONCE)
  const counted = await inParts(
    starts,
    start => prepared(ctx.db, query).all(JSON.stringify(events.slice(start, start + AT_ONCE))) as Month[],
  )
  const months = new Map<string, Month>()
  for (const { month, whole, part } of counted.flat()) {
    const before = months.get(month)
    months.set(month, { month, whole: whole + (before?.whole ?? 0), part: part + (before?.part ?? 0) })
  }
  return {
    MinMonth: firstDay(first),
    MaxMonth: firstDay(last),
    repOfMonth: [...months.values()].map(one => ({
      month: Number(one.month.slice(5)),
      MonthWithYear: one.month,
      ...figures(one),
    })),
  }
}

export const reporting: Service = (on, ctx) => {
  on.read(getReport, async ({ type, pageId }, who) => ({ data: await report(ctx, who.farm, type, pageId) }))
}
