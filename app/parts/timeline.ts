/** Where today stands against the days on which something is expected of an animal. */
export interface Due {
  /** Days from today until the expected and the latest day. */
  beginDays: number | null
  endDays: number
  startDate?: string | null
  endDate?: string | null
}
type DueState = 'ahead' | 'today' | 'open' | 'overdue'
/** What the bubble says after "今", by its number of days. */
export type Words = Record<DueState, (days: number) => string>

export const sowWords = (event: string, entered = '已进入'): Words => ({
  ahead: days => `离${event}还剩${days}天`,
  today: () => `进入${event}期`,
  open: days => `${entered}${event}期${days}天`,
  overdue: days => `已超${event}期${days}天`,
})

function stateOf(begin: number, end: number): [state: DueState, days: number] {
  if (begin > 0) return ['ahead', begin]
  if (begin === 0) return ['today', 0]
  return end < 0 ? ['overdue', -end] : ['open', -begin]
}

/** 2017-05-03 as 05/03. */
const monthAndDay = (date?: string | null) => (date ?? '').slice(5, 10).replace('-', '/')

/** null when no day is expected. */
export function timelineOf(due: Due, words: Words) {
  if (due.beginDays == null) return null
  const [state, days] = stateOf(due.beginDays, due.endDays)
  const mark = {
    ahead: `预计${monthAndDay(due.startDate)}`,
    today: '',
    open: `预计${monthAndDay(due.startDate)}`,
    overdue: `最迟${monthAndDay(due.endDate)}`,
  }[state]
  return { state, text: words[state](days), mark }
}

export const todayOnLine = (now = new Date()) => `${now.getMonth() + 1}/${now.getDate()}`
