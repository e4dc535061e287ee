/**
 * An entry that is sent again for want of an answer gets its first answer, and nothing is booked twice. It is the same as
 * an equal one of its session that was booked since the time up to which its sender could know of any. What has a number
 * of its own is the same whenever it comes.
 */
import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { Context } from './context'
import { inOneStep } from './database'
import { tokenOf, type Who } from './sessions'

/** An imported herd may lie on a phone for weeks before somebody sends it again. */
const KEPT_MS = 30 * 86_400_000

function markOf(request: FastifyRequest) {
  const { requestnumber, known } = request.headers
  if (typeof requestnumber === 'string' && /^\w{16,64}$/.test(requestnumber))
    return { number: requestnumber, since: 0 }
  if (!Number(known)) return { number: '', since: 0 }
  const entry = JSON.stringify([tokenOf(request), request.method, request.url, request.body])
  return { number: createHash('sha256').update(entry).digest('hex'), since: Number(known) }
}

/** Undefined for a request that is new, has no mark, or was refused. */
export function firstAnswer<Answer>(ctx: Context, who: Who, request: FastifyRequest): Answer | undefined {
  const { number, since } = markOf(request)
  const text = ctx.db
    .prepare<[number, string, number], string>(
      'select answer from answered where account_id = ? and number = ? and at > ?',
    )
    .pluck()
    .get(who.account, number, Math.max(since, ctx.now() - KEPT_MS))
  return text === undefined ? undefined : JSON.parse(text)
}

/** The work as one step; its answer is kept in the same step. */
export function once<Answer>(ctx: Context, who: Who, request: FastifyRequest, work: () => Answer): Answer {
  const { number } = markOf(request)
  if (!number) return inOneStep(ctx.db, work)
  return inOneStep(ctx.db, () => {
    const known = firstAnswer<Answer>(ctx, who, request)
    if (known !== undefined) return known
    const answer = work()
    ctx.db.prepare('delete from answered where at <= ?').run(ctx.now() - KEPT_MS)
    ctx.db
      .prepare('insert or replace into answered (account_id, number, answer, at) values (?, ?, ?, ?)')
      .run(who.account, number, JSON.stringify(answer ?? {}), ctx.now())
    return answer
  })
}
