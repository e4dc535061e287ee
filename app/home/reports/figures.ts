/** What the charts and their boxes make of the answers. */
import type { Given } from '@contract/action'
import { Due } from '@contract/codes'
import type { getProductionSummaryReport, getSowAgeData, HerdFigures } from '@contract/herd'
import type { getReport, ReportMonthRow } from '@contract/home'
import type { Production } from './productions'

type ParityRow = Given<typeof getSowAgeData>['data'][number]
export type EventCount = Given<typeof getProductionSummaryReport>['data'][number]
export type HalfYear = Given<typeof getReport>['data']

/** A stage's box has the colour of its slice, so the boxes are the pie's legend. */
export const stages = {
  reserveSowQty: { title: '后备', color: '#ff764c' },
  gestationQty: { title: '妊娠', color: '#ffe349' },
  lactationSowQt: { title: '哺乳', color: '#a1f584' },
  nonpregnantSowQty: { title: '空怀', color: '#ace1ff' },
} satisfies Partial<Record<keyof HerdFigures, object>>
export type StageName = keyof typeof stages

const slice = (name: string): { title: string; color?: string } =>
  name in stages ? stages[name as StageName] : { title: name }

export const slicesOf = (herd: HerdFigures) =>
  Object.entries(herd)
    .filter(([name, count]) => name !== 'sowQty' && count > 0)
    .map(([name, value]) => ({ ...slice(name), value }))

const LAST_BOX = 7
export const parityNames = [...Array(LAST_BOX).keys()].map(String).concat(`${LAST_BOX}及以上`)

/** Sows of each parity; the last box holds all from the seventh on. */
export function parityCounts(rows: ParityRow[]) {
  const counts = parityNames.map(() => 0)
  for (const { fetus, count } of rows) counts[Math.min(fetus, LAST_BOX)] += count
  return counts
}

const MONTHS = 6
const monthOf = (day: string) => Number(day.split('-')[1])

/** The months of a half year, which may reach into the next year. */
export const monthsOf = ({ MinMonth }: HalfYear) =>
  Array.from({ length: MONTHS }, (_, i) => ((monthOf(MinMonth) - 1 + i) % 12) + 1)

/** One bar for each month, in whole numbers; 0 for a month without a row. */
export const barsOf = (half: HalfYear, figure: keyof ReportMonthRow) =>
  monthsOf(half).map(month =>
    Math.trunc(Number(half.repOfMonth.find(row => row.month === month)?.[figure] ?? 0)),
  )

export const rangeOf = ({ MinMonth, MaxMonth }: HalfYear) =>
  `从${MinMonth.slice(0, -3)}到${MaxMonth.slice(0, -3)}`

/** A line of the table for each month. The figure of the chart has its unit with it. */
export const monthRows = ({ repOfMonth }: HalfYear, { columns, figure, unit }: Production) =>
  repOfMonth.map(row => [
    row.MonthWithYear,
    ...columns.map(([, column]) => `${row[column]}${column === figure ? unit : ''}`),
  ])

export const limitLines = ({ limit }: HalfYear) =>
  limit
    ? [
        { name: '及格线', value: limit.low },
        { name: '优异线', value: limit.up },
      ]
    : []

export const yearColumns = ['配种', '生产', '流产', '返情', 'B超空怀', '断奶']
const EVENTS: Record<number, string> = {
  [Due.BreedAgain]: '配种',
  [Due.Farrow]: '生产',
  [Due.Wean]: '断奶',
}
/** The three ways in which a pregnancy fails share a number, so they go by their names. */
const columnOf = ({ event, event_id }: EventCount) => EVENTS[event_id] ?? event.replace('鉴定', '')

export function yearRows(counts: EventCount[]) {
  const months: Record<number, number[]> = {}
  for (const count of counts) {
    const line = (months[count.month] ??= yearColumns.map(() => 0))
    line[yearColumns.indexOf(columnOf(count))] = count.qty
  }
  return Object.entries(months).map(([month, line]) => [`${month}月`, ...line])
}
