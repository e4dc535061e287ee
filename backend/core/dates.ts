/** Farm days are texts `YYYY-MM-DD`; their arithmetic never touches a clock or a time zone. */
const DAY_MS = 86_400_000

/** Lists of thousands of sows ask for the same few hundred days again and again. */
function remembering<From, To>(work: (value: From) => To) {
  const known = new Map<From, To>()
  return (value: From) => {
    let result = known.get(value)
    if (result === undefined) {
      if (known.size > 10_000) known.clear()
      known.set(value, (result = work(value)))
    }
    return result
  }
}

export const dayNumber = remembering((day: string) => Date.parse(`${day}T00:00:00Z`) / DAY_MS)
const wholeDay = remembering((number: number) => new Date(number * DAY_MS).toISOString().slice(0, 10))
export const dayOf = (number: number) => wholeDay(Math.round(number))

export const addDays = (day: string, days: number) => dayOf(dayNumber(day) + days)
export const daysBetween = (from: string, to: string) => dayNumber(to) - dayNumber(from)

/** 2017-02-30 is no day. */
export const isDay = (text: string) =>
  /^\d{4}-\d{2}-\d{2}$/.test(text) && !Number.isNaN(dayNumber(text)) && dayOf(dayNumber(text)) === text

const two = (n: number) => String(n).padStart(2, '0')

/** The day and the moment at a point in time, in the zone of the farms (`TZ`). */
export function localDay(ms: number) {
  const at = new Date(ms)
  return `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`
}
export function localMoment(ms: number) {
  const at = new Date(ms)
  return `${localDay(ms)} ${two(at.getHours())}:${two(at.getMinutes())}:${two(at.getSeconds())}`
}
