/**
 * An entry is booked once, under the number that its form gives it. Sent again, as its answer got lost, it gets its first
 * answer. The phone counts what it sends under one number, as in "3f..a9.1": `repeated` names the one that was booked, as
 * somebody may have corrected it meanwhile.
 */
import type { Context } from './context'
import { inOneStep, prepared } from './database'
import { refuse } from './replies'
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

/** Two pigs may die in one pen on one day, each of something else. */
const SAME = 'account_id kind day sow_id litter_id batch_id to_id qty weight result reason text'.split(' ')

/**
 * What the phone sends by itself was entered a while ago. Since then the pigs may have been weaned or counted without those
 * that it takes off, or its person may have entered the same on another phone.
 */
const ENTERED_SINCE = `
  select other.kind = new.kind same from event new join event other
    on other.id > coalesce((select id from event where at < @since order by id desc limit 1), 0)
      and other.id <= @last and other.void = 0
  where new.id > @last and (
    new.kind in ('death', 'sale') and (
      other.kind = 'wean' and other.litter_id = new.litter_id or
      other.kind = 'adjust' and other.to_id = new.batch_id)
    or (${SAME.map(column => `other.${column}`).join()}) is (${SAME.map(column => `new.${column}`).join()}))`

/** The same work, which is undone if the diary knows of it already. `waited`: since so many milliseconds. */
export function unlessEntered<Answer>(ctx: Context, waited: number, work: () => Answer): Answer {
  const last = prepared(ctx.db, 'select coalesce(max(id), 0) from event').pluck().get()
  const answer = work()
  const since = ctx.now() - waited
  const known = prepared(ctx.db, ENTERED_SINCE).get({ last, since }) as { same: number } | undefined
  if (known) {
    const why = known.same ? '您后来添加过相同的记录' : '后来已断奶或盘点，可能已经算在内'
    refuse(`${why}。请核对，需要的话再添加一次`)
  }
  return answer
}
