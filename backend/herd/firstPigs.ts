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
      const before = firstAnswer<Taken & { repeated: string }>(ctx, who, entry.number)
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
