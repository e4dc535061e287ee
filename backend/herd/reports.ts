import { getReport, type ReportMonthRow } from '@contract/home'
import { Stage } from '@contract/codes'
import type { Context } from '../core/context'
import type { Service } from '../core/server'

const MONTHS = 6
const monthNumber = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1
const firstDay = (month: number) =>
  `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}-01`

const perCent = (part: number, whole: number) => (whole ? Number(((part / whole) * 100).toFixed(1)) : 0)

/**
 * A mated sow is pregnant until a failed check, a mating or a correction says otherwise; a farrowing settles it, and
 * so does her leaving the herd.
 */
const matings = `
  select substr(m.day, 1, 7) month, count(*) times,
    sum(coalesce((select n.kind in ('farrow', 'wean', 'sale', 'death', 'cull') or n.stage = ${Stage.Lactating}
      from event n where n.sow_id = m.sow_id and n.id > m.id and n.stage is not null and n.void = 0
        and not (n.kind = 'stage' and n.stage = ${Stage.Pregnant})
      order by n.id limit 1), 1)) held
  from event m where m.farm = ? and m.kind = 'mating' and m.day >= ? and m.day < ? and m.void = 0
  group by month order by month`

const lostPregnancies = `
  select substr(day, 1, 7) month, count(*) lost from event
  where farm = ? and kind = 'check' and day >= ? and day < ? and result > 1 and void = 0
  group by month order by month`

const births = `
  select substr(f.day, 1, 7) month, sum(l.normal) healthy, sum(l.normal + l.weak + l.dead + l.mummy) born
  from event f join litter l on l.id = f.litter_id
  where f.farm = ? and f.kind = 'farrow' and f.day >= ? and f.day < ? and f.void = 0
  group by month order by month`

type Figures = Omit<ReportMonthRow, 'month' | 'MonthWithYear'>
const reports: Record<number, { query: string; figures: (row: Record<string, number>) => Figures }> = {
  1: {
    query: matings,
    figures: ({ times, held }) => ({
      breed_times: times,
      breed_succ_times: held,
      breed_succ_rate: perCent(held, times),
    }),
  },
  2: { query: lostPregnancies, figures: ({ lost }) => ({ break_preg_pig_num: lost }) },
  3: {
    query: births,
    figures: ({ healthy, born }) => ({
      health_piglet_num: healthy,
      child_num: born,
      health_piglet_rate: perCent(healthy, born),
    }),
  },
}

function report(ctx: Context, farm: number, type: number | null, page: number | null) {
  const last = monthNumber(ctx.today()) - (Math.max(Math.trunc(page ?? 1), 1) - 1) * MONTHS
  const first = last - MONTHS + 1
  const { query, figures } = reports[type ?? 1] ?? reports[1]
  const rows = ctx.db.prepare(query).all(farm, firstDay(first), firstDay(last + 1)) as (Record<
    string,
    number
  > & {
    month: never
  })[]
  return {
    MinMonth: firstDay(first),
    MaxMonth: firstDay(last),
    repOfMonth: rows.map(row => ({
      month: Number(String(row.month).slice(5)),
      MonthWithYear: String(row.month),
      ...figures(row),
    })),
  }
}

export const reporting: Service = (on, ctx) => {
  on.read(getReport, ({ type, pageId }, who) => ({ data: report(ctx, who.farm, type, pageId) }))
}
