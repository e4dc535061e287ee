import type { Almanac } from '@contract/home'
import { addDays, dayNumber, daysBetween } from '../core/dates'

const chinese = new Intl.DateTimeFormat('zh-CN-u-ca-chinese', { dateStyle: 'full', timeZone: 'UTC' })

/** Weeks begin on Monday; the first one holds the year's first Thursday. */
function weekOfYear(day: string) {
  const weekday = (dayNumber(day) + 3) % 7
  const thursday = addDays(day, 3 - weekday)
  return Math.floor(daysBetween(`${thursday.slice(0, 4)}-01-01`, thursday) / 7) + 1
}

/** No good or bad days are named: nobody keeps an almanac here. */
export function almanac(day: string): Almanac {
  const parts = chinese.formatToParts(new Date(`${day}T00:00:00Z`))
  const part = (type: string) => parts.find(one => (one.type as string) === type)?.value ?? ''
  const monthDay = part('month') + part('day')
  return {
    monthDay,
    week: part('weekday'),
    weekOfYear: `第${weekOfYear(day)}周`,
    lunarDesc: `农历${part('yearName')}年${monthDay}`,
    suitable: [],
    avoid: [],
  }
}
