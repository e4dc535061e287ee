import type { GuideFailure } from '@contract/herd'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { firstAnswer, keepAnswer } from '../core/repeats'
import { Refusal } from '../core/replies'
import type { Who } from '../core/sessions'

interface Taken {
  /** What its person should know. */
  news?: string
}

/** Under which number an entry was booked before. */
function bookedAs(ctx: Context, who: Who, sent = ''): (Taken & { repeated: string }) | undefined {
  const own = firstAnswer<Taken & { repeated: string }>(ctx, who, sent)
  if (own) return own
  // Phones once had one number for all that they sent together: "3f..a9_12" is the entry at place 12.
  const [, all, place] = /^(\w{32})_(\d+)/.exec(sent) ?? []
  const answer = all && firstAnswer<{ data: Record<string, GuideFailure[]> }>(ctx, who, all)
  if (!answer) return undefined
  const isRefused = Object.values(answer.data).some(list => list.some(({ index }) => index === Number(place)))
  return isRefused ? undefined : { repeated: `${all}_${place}` }
}

/** The sows or pens of a farm that begins to keep records: each is taken or refused for itself, and booked once. */
export function takeEach<Entry extends { number?: string } & ({ earTag: string } | { colName: string })>(
  ctx: Context,
  who: Who,
  entries: Entry[],
  take: (entry: Entry) => Taken | void,
) {
  const failures: GuideFailure[] = []
  const booked: string[] = []
  const news: string[] = []
  for (const [index, entry] of entries.entries())
    try {
      const before = bookedAs(ctx, who, entry.number)
      const taken = before ?? take(entry)
      if (before) booked.push(before.repeated)
      else keepAnswer(ctx, who, entry.number, taken)
      if (taken?.news) news.push(taken.news)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      const name = 'earTag' in entry ? entry.earTag : entry.colName
      failures.push({ index, failEarTag: name.slice(0, limits.earTag), failMsg: error.message })
    }
  return { failures, booked, msg: news.join('\n') }
}
