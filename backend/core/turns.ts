import { setImmediate as others } from 'node:timers/promises'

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
      // The first lets the others' requests come in, the second lets them go ahead.
      if (before) await others()
      await others()
    })()
    latest.set(sender, turn)
    await turn
    if (latest.get(sender) === turn) latest.delete(sender)
  }
}
