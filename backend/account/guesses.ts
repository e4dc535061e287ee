import { LRUCache } from 'lru-cache'
import type { Context } from '../core/context'

/**
 * A wrong guess counts against its sender, and against what he guessed at. A count ends `within` after its first guess.
 * Only the latest counts are kept, so that guesses from ever new addresses can't fill the memory.
 */
export function guessCounter(ctx: Context, within: number) {
  const counts = new LRUCache<string, number>({
    max: 10_000,
    ttl: within,
    noUpdateTTL: true,
    ttlResolution: 0,
    perf: { now: ctx.now },
  })
  const of = (whose: string) => counts.get(whose) ?? 0
  return {
    of,
    count: (...all: string[]) => all.forEach(whose => counts.set(whose, of(whose) + 1)),
    forget: (whose: string) => void counts.delete(whose),
  }
}
