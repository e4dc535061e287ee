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
const staysPregnant = `coalesce(${nextStage(settled, 'e.sow_id', 'e.id', Stage.Pregnant)}, 1)`

interface Report<Figures> {
  kind: Kind
  /** SQL for those that count; otherwise all of the kind. */
  only?: string
  /** SQL over a month's events `e` and their litters `l`, or the two figures whose rate it is. */
  figures: { [Name in keyof Figures]: string | [part: keyof Figures, whole: keyof Figures] }
}
const reports: { [Type in keyof ReportFigures]: Report<ReportFigures[Type]> } = {
  1: {
    kind: 'mating',
    figures: {
      breed_times: 'count(*)',
      breed_succ_times: `sum(${staysPregnant})`,
      breed_succ_rate: ['breed_succ_times', 'breed_times'],
    },
  },
  2: {
    kind: 'check',
    only: `e.result <> ${Check.Pregnant}`,
    figures: { break_preg_pig_num: 'count(*)' },
  },
  3: {
    kind: 'farrow',
    figures: {
      health_piglet_num: 'sum(l.normal)',
      child_num: 'sum(l.normal + l.weak + l.dead + l.mummy)',
      health_piglet_rate: ['health_piglet_num', 'child_num'],
    },
  },
}

/** Events that are counted in one go. */
const AT_ONCE = 2000

async function report(ctx: Context, farm: number, type: number | null, page: number | null) {
  const last = monthNumber(ctx.today()) - (Math.max(Math.trunc(page ?? 1), 1) - 1) * MONTHS
  const first = last - MONTHS + 1
  const { kind, only = 'true', figures } = reports[type as keyof ReportFigures] ?? reports[1]
  const events = prepared(
    ctx.db,
    'select id from event where farm = ? and kind = ? and day >= ? and day < ? and void = 0 order by day',
  )
    .pluck()
    .all(farm, kind, firstDay(first), firstDay(last + 1)) as number[]
  const starts = Array.from({ length: Math.ceil(events.length / AT_ONCE) }, (_, part) => part * AT_ONCE)

  const columns = Object.entries<string | string[]>(figures)
  const counts = columns.flatMap(([name, how]) => (typeof how === 'string' ? `${how} ${name}` : []))
  const query = `
    select substr(e.day, 1, 4) * 12 + substr(e.day, 6, 2) - 1 month, ${counts}
    from event e left join litter l on l.id = e.litter_id
    where e.id in (select value from json_each(?)) and ${only} group by month order by month`
  const parts = await inParts(
    starts,
    start =>
      prepared(ctx.db, query).all(JSON.stringify(events.slice(start, start + AT_ONCE))) as Record<
        string,
        number
      >[],
  )
  const counted = parts.flat()

  return {
    MinMonth: firstDay(first),
    MaxMonth: firstDay(last),
    repOfMonth: [...new Set(counted.map(({ month }) => month))].map(month => {
      const ofMonth = counted.filter(row => row.month === month)
      const sum = (name: string) => ofMonth.reduce((all, row) => all + row[name], 0)
      const figure = (how: string | string[], name: string) =>
        typeof how === 'string' ? sum(name) : perCent(sum(how[0]), sum(how[1]))
      return {
        month: (month % 12) + 1,
        MonthWithYear: firstDay(month).slice(0, 7),
        ...Object.fromEntries(columns.map(([name, how]) => [name, figure(how, name)])),
      }
    }),
  }
}

export const reporting: Service = (on, ctx) => {
  on.read(getReport, async ({ type, pageId }, who) => ({ data: await report(ctx, who.farm, type, pageId) }))
}
