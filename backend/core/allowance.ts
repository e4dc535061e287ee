import type { Context } from './context'
import { refuse } from './replies'
import type { Who } from './sessions'

/** Ten times what a busy person sends. */
const MOST_ENTRIES = 10_000
/** The largest farm types in its 20,000 sows with their litters, and then immunises them ten times. */
const MOST_ROWS = 300_000

/** What an account writes in a day is bound: lists and figures that others wait for are made of it. */
export function allowance({ db, today }: Context) {
  let day = ''
  const written = new Map<number, { entries: number; rows: number }>()
  const changes = db.prepare<[], number>('select total_changes()').pluck()
  return <Answer>({ account }: Who, work: () => Answer) => {
    if (day !== today()) written.clear()
    day = today()
    const { entries, rows } = written.get(account) ?? { entries: 0, rows: 0 }
    if (entries >= MOST_ENTRIES) refuse(`一个账号一天最多提交${MOST_ENTRIES}次，请明天再提交`)
    const before = changes.get()!
    const answer = work()
    const all = rows + changes.get()! - before
    if (all > MOST_ROWS) refuse(`一个账号一天最多提交${MOST_ROWS}条记录，请明天再提交`)
    written.set(account, { entries: entries + Number(all > rows), rows: all })
    return answer
  }
}
