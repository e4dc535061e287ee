/**
 * An entry is booked once, under the number that its form gives it. Sent again, as its answer got lost, it gets its first
 * answer. The phone counts what it sends under one number, as in "3f..a9.1": `repeated` names the one that was booked, as
 * somebody may have corrected it meanwhile.
 */
import type { Context } from './context'
import { inOneStep, prepared } from './database'
import type { Who } from './sessions'

/** An imported herd may lie on a phone for weeks before somebody sends it again. */
const KEPT_MS = 30 * 86_400_000

/** Without the phone's count; empty when there is none. */
const numberOf = (sent: unknown) => /^(\w{16,64})(?:\.\d{1,3})?$/.exec(String(sent))?.[1] ?? ''

/**
 * Undefined for what is new, has no number, or was refused. A colleague may send it again from the same phone.
 */
export function firstAnswer<Answer>(ctx: Context, who: Who, sent: unknown): Answer | undefined {
  const number = numberOf(sent)
  if (!number) return undefined
  const text = prepared(
    ctx.db,
    `select answer from answered where number = ? and at > ?
       and account_id in (select ? union select account_id from member where farm_id = ?)`,
  )
    .pluck()
    .get(number, ctx.now() - KEPT_MS, who.account, who.farm) as string | undefined
  return text === undefined ? undefined : JSON.parse(text)
}

export function keepAnswer(ctx: Context, who: Who, sent: unknown, answer: unknown) {
  const number = numberOf(sent)
  if (!number) return
  // After days without an entry there may be thousands: a few go with each that comes.
  prepared(
    ctx.db,
    `delete from answered where (account_id, number) in
       (select account_id, number from answered where at <= ? order by at limit 5)`,
  ).run(ctx.now() - KEPT_MS)
  prepared(ctx.db, 'insert into answered (account_id, number, answer, at) values (?, ?, ?, ?)').run(
    who.account,
    number,
    JSON.stringify({ ...(answer as object), repeated: sent }),
    ctx.now(),
  )
}

/** The work as one step; its answer is kept in the same step. */
export function once<Answer>(ctx: Context, who: Who, sent: unknown, work: () => Answer): Answer {
  return inOneStep(ctx.db, () => {
    const known = firstAnswer<Answer>(ctx, who, sent)
    if (known !== undefined) return known
    const changes = ctx.db.prepare('select total_changes()').pluck()
    const before = changes.get()
    const answer = work()
    // Nothing was booked, so it does no harm to try it again, and the long lists of refused imports needn't be kept.
    if (changes.get() !== before) keepAnswer(ctx, who, sent, answer)
    return answer
  })
}
