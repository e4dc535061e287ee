import { setImmediate as others } from 'node:timers/promises'
import { taken } from './connections'
import { refuse } from './replies'

/** Only one new connection is taken in at a time, and many may wait behind long work. */
async function letOthersIn() {
  for (let before = -1, times = 0; before !== taken.count && times < 100; times++) {
    before = taken.count
    await others()
  }
}

/**
 * Everything is answered by one thread. Whoever sends many requests at once has one of them answered at a time, and
 * everybody else's come in between.
 */
export function turns() {
  const latest = new Map<unknown, Promise<void>>()
  return async (sender: unknown) => {
    const before = latest.get(sender)
    const turn = (async () => {
      await before
      if (before) await letOthersIn()
      await others()
    })()
    latest.set(sender, turn)
    await turn
    if (latest.get(sender) === turn) latest.delete(sender)
  }
}

const MOST_IN_A_LINE = 100

/** For work that takes a while, such as the comparison of a password: that of one name is done piece after piece. */
export function lines() {
  const open = new Map<string, { length: number; last: Promise<unknown> }>()
  return async <Result>(name: string, work: () => Promise<Result>): Promise<Result> => {
    const line = open.get(name) ?? { length: 0, last: Promise.resolve() }
    if (line.length >= MOST_IN_A_LINE) refuse('同时提交的请求太多，请分几次提交')
    open.set(name, line)
    line.length++
    const done = line.last.then(work, work)
    line.last = done
    try {
      return await done
    } finally {
      if (!--line.length) open.delete(name)
    }
  }
}

const MOST_MS = 5
let latestPart = Promise.resolve()
/** Long work on many things: the others' requests come in between, and so do the parts of other long work. */
export async function inParts<Part, Done>(parts: readonly Part[], work: (part: Part) => Done) {
  const done: Done[] = []
  let from = performance.now()
  for (const part of parts) {
    done.push(work(part))
    if (performance.now() - from < MOST_MS) continue
    await (latestPart = latestPart.then(letOthersIn))
    from = performance.now()
  }
  return done
}
