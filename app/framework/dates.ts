/** Dates as the app writes them, YYYY-MM-DD, and today by the back-end's clock. */
import { Middle, toast } from '@phone/page'
import { fix } from './inputs'
import { ExStorage } from './storage'

const DAY = 86_400_000

/**
 * A date's or text's calendar day and time as milliseconds that know no summer time, so that days between them
 * are always 24 hours long.
 */
const steady = (date: Date) => date.getTime() - date.getTimezoneOffset() * 60_000
const steadyText = (text: string) => {
  const [year, month, day, ...time] = (text.match(/\d+/g) ?? []).map(Number)
  const [hour = 0, minute = 0, second = 0] = time
  return Date.UTC(year, month - 1, day, hour, minute, second)
}

export const formatDate = (date: Date) =>
  `${date.getFullYear()}-${fix(date.getMonth() + 1, 2)}-${fix(date.getDate(), 2)}`

/** The date so many days later, or earlier; the given date stays as it is. */
export const dateAddDays = (date: Date, days: number) =>
  formatDate(new Date(date.getFullYear(), date.getMonth(), date.getDate() + days))

export const PUB_alterDays = (date: string, days: number | string) => {
  const [year, month, day] = date.split('-').map(Number)
  return dateAddDays(new Date(year, month - 1, day), Number(days))
}
export const minusDate = (date: string, days: number | string) => PUB_alterDays(date, -Number(days))

/** Whole days between two dates; signed, the first minus the second. A time of day counts. */
export function PUB_DateDiff(first: string, second: string, signed = false) {
  const days = Math.trunc((steadyText(first) - steadyText(second)) / DAY)
  return signed ? days : Math.abs(days)
}

/** Now on the back-end's clock, whose distance was measured at the start. */
export const serverNow = () => new Date(Date.now() + (parseInt(ExStorage.Get('timeCache')) || 0))
export const today = () => formatDate(serverNow())
/** The birthday of an animal of so many days; empty where its age isn't known. */
export const bornOn = (days?: number | string | null) => (days ? minusDate(today(), days) : '')

/** Saturday of this week, which began on Sunday. */
export const getWeekEndDate = (now = new Date()) => dateAddDays(now, 6 - now.getDay())
export const getMonthStartDate = (now = new Date()) => dateAddDays(now, 1 - now.getDate())

/** Points in time as the chat sends them: seconds (10 digits) or milliseconds (13). */
type Stamp = number | string

export const ExDate = {
  getShortStamp: (stamp: Stamp) => String(stamp).slice(0, 10),
  getLongStamp: (stamp: Stamp) =>
    String(stamp).length >= 13 ? Number(stamp) : parseInt(String(stamp)) * 1000,
  /** 下午 1:05, 昨天13:05, 前天13:05 or the date. */
  getConsTime(stamp?: Stamp | null) {
    if (!stamp || stamp === '0') {
      toast('没有找到时间', 2000, Middle)
      return ''
    }
    const then = new Date(ExDate.getLongStamp(stamp))
    const now = new Date()
    const midnight = Math.floor(steady(now) / DAY) * DAY
    const before = midnight - Math.floor(steady(then) / 1000) * 1000
    const hour = then.getHours()
    const minute = fix(then.getMinutes(), 2)
    if (before < 0) {
      if (hour > 12) return `下午 ${hour - 12}:${minute}`
      return `${hour === 12 ? '中午' : '上午'} ${fix(hour, 2)}:${minute}`
    }
    if (before <= DAY) return `昨天${fix(hour, 2)}:${minute}`
    if (before <= 2 * DAY) return `前天${fix(hour, 2)}:${minute}`
    return formatDate(then)
  },
}
