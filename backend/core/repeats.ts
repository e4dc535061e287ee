/**
 * An entry is booked once, under the number that its form gives it. Sent again, as its answer got lost, it gets its first
 * answer. The phone counts what it sends under one number, as in "3f..a9.1": `repeated` names the one that was booked, as
 * somebody may have corrected it meanwhile.
 */
import type { FastifyRequest } from 'fastify'
import type { Context } from './context'
import { inOneStep } from './database'
import type { Who } from './sessions'

/** An imported herd may lie on a phone for weeks before somebody sends it again. */
const KEPT_MS = 30 * 86_400_000

function numberOf({ headers: { requestnumber } }: FastifyRequest) {
  const [sent, number] = /^(\w{16,64})(?:\.\d{1,3})?$/.exec(String(requestnumber)) ?? []
  return { sent, number }
}

/**
 * Undefined for a request that is new, has no number, or was refused. A colleague may send it again from the same phone.
 */
export function firstAnswer<Answer>(ctx: Context, who: Who, request: FastifyRequest): Answer | undefined {
  const text = ctx.db
    .prepare<[string, number, number, number], string>(
      `select answer from answered where number = ? and at > ?
         and account_id in (select ? union select account_id from member where farm_id = ?)`,
    )
    .pluck()
    .get(numberOf(request).number ?? '', ctx.now() - KEPT_MS, who.account, who.farm)
  return text === undefined ? undefined : JSON.parse(text)
}

/** The work as one step; its answer is kept in the same step. */
export function once<Answer>(ctx: Context, who: Who, request: FastifyRequest, work: () => Answer): Answer {
  const { sent, number } = numberOf(request)
  if (!number) return inOneStep(ctx.db, work)
  return inOneStep(ctx.db, () => {
    const known = firstAnswer<Answer>(ctx, who, request)
    if (known !== undefined) return known
    const changes = ctx.db.prepare('select total_changes()').pluck()
    const before = changes.get()
    const answer = work()
    // Nothing was booked, so it does no harm to try it again, and the long lists of refused imports needn't be kept.
    if (changes.get() === before) return answer
    ctx.db.prepare('delete from answered where at <= ?').run(ctx.now() - KEPT_MS)
    ctx.db
      .prepare('insert into answered (account_id, number, answer, at) values (?, ?, ?, ?)')
      .run(who.account, number, JSON.stringify({ ...answer, repeated: sent }), ctx.now())
    return answer
  })
}
