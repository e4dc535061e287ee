import type { Context } from '../core/context'

interface Bounds {
  within: number
  ofSender: number
  ofSenderForOne: number
  forOne: number
}

/**
 * Tells who keeps guessing at somebody's password or code. Guesses count for their sender, so that a stranger's lock
 * nobody out; while many are made at one, each sender has a single try at it.
 */
export function guessCounter(ctx: Context, { within, ofSender, ofSenderForOne, forOne }: Bounds) {
  let wrong: { whose: string; sender: string; at: number }[] = []
  return {
    hasEnded(whose: string, sender: string) {
      wrong = wrong.filter(({ at }) => at > ctx.now() - within)
      const own = wrong.filter(guess => guess.sender === sender)
      const isAttacked = wrong.filter(guess => guess.whose === whose).length >= forOne
      const tries = isAttacked ? 1 : ofSenderForOne
      return own.length >= ofSender || own.filter(guess => guess.whose === whose).length >= tries
    },
    count: (whose: string, sender: string) => void wrong.push({ whose, sender, at: ctx.now() }),
    /** One sender's, or everybody's. */
    forget(whose: string, sender?: string) {
      wrong = wrong.filter(guess => guess.whose !== whose || guess.sender !== (sender ?? guess.sender))
    },
  }
}
