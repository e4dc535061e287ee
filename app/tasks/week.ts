/** The days of the to-do calendar. */
import type { Given } from '@contract/action'
import type { Almanac, CalendarDay, getTodoCalendar } from '@contract/home'
import { PUB_alterDays } from '@/framework/dates'

export interface Day {
  label: string
  date: string
  almanac?: Partial<Almanac> | null
  /** null on a later day without work; today always shows its circles. */
  counts: Partial<CalendarDay> | null
}
export type Calendar = Given<typeof getTodoCalendar>['data']

const isFree = (day: Partial<CalendarDay>) => day['0'] != null && day['-10'] == null
const monthAndDay = (date: string) => `${date.slice(5, 7)}月${date.slice(8)}日`

/** Today and the six days after it; one that the calendar doesn't name stays as it was `before`. */
export function weekOf(calendar: Calendar, before: (Day | undefined)[] = []): (Day | undefined)[] {
  const { date: today = '', lunar } = calendar.currentDate ?? {}
  return [0, 1, 2, 3, 4, 5, 6].map(offset => {
    const date = PUB_alterDays(today, offset)
    const day = calendar[date] as CalendarDay | undefined
    if (!offset) return { label: '今天', date, almanac: lunar, counts: day && !day['0'] ? day : {} }
    if (!day) return before[offset]
    const label = offset === 1 ? '明天' : monthAndDay(date)
    return { label, date, almanac: day.lunar, counts: isFree(day) ? null : day }
  })
}
