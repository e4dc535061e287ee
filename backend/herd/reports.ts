import { getReport, type ReportMonthRow } from '@contract/home'
import { Check, Stage } from '@contract/codes'
import type { Context } from '../core/context'
import type { Service } from '../core/server'
import { nextStage } from '../model/events'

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
  from event m where m.farm = ? and m.kind = 'mating' and m.day >= ? and m.day < ? and m.void = 0
  group by month order by month`

const lostPregnancies = `
  select substr(day, 1, 7) month, count(*) whole, 0 part from event
  where farm = ? and kind = 'check' and day >= ? and day < ? and result <> ${Check.Pregnant} and void = 0
  group by month order by month`

const births = `
  select substr(f.day, 1, 7) month, sum(l.normal) part, sum(l.normal + l.weak + l.dead + l.mummy) whole
  from event f join litter l on l.id = f.litter_id
  where f.farm = ? and f.kind = 'farrow' and f.day >= ? and f.day < ? and f.void = 0
  group by month order by month`

interface Month {
  /** 2017-03 */
  month: string
  whole: number
  part: number
}
type Figures = Omit<ReportMonthRow, 'month' | 'MonthWithYear'>
const reports: Record<number, { query: string; figures: (month: Month) => Figures }> = {
  1: {
    query: matings,
    figures: ({ whole, part }) => ({
      breed_times: whole,
      breed_succ_times: part,
      breed_succ_rate: perCent(part, whole),
    }),
  },
  2: { query: lostPregnancies, figures: ({ whole }) => ({ break_preg_pig_num: whole }) },
  3: {
    query: births,
    figures: ({ whole, part }) => ({
      health_piglet_num: part,
      child_num: whole,
      health_piglet_rate: perCent(part, whole),
    }),
  },
}

function report(ctx: Context, farm: number, type: number | null, page: number | null) {
  const last = monthNumber(ctx.today()) - (Math.max(Math.trunc(page ?? 1), 1) - 1) * MONTHS
  const first = last - MONTHS + 1
  const { query, figures } = reports[type ?? 1] ?? reports[1]
  const months = ctx.db.prepare(query).all(farm, firstDay(first), firstDay(last + 1)) as Month[]
  return {
    MinMonth: firstDay(first),
    MaxMonth: firstDay(last),
    repOfMonth: months.map(one => ({
      month: Number(one.month.slice(5)),
      MonthWithYear: one.month,
      ...figures(one),
    })),
  }
}

export const reporting: Service = (on, ctx) => {
  on.read(getReport, ({ type, pageId }, who) => ({ data: report(ctx, who.farm, type, pageId) }))
}
