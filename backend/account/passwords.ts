import { randomBytes, randomInt, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Context } from '../core/context'
import { Refusal, refuse } from '../core/replies'
import { guessCounter } from './guesses'

const deriveNow = promisify<string, Buffer, number, Buffer>(scrypt)
/** One after another: Node reads the app's files with the same few threads. */
let last: Promise<unknown> = Promise.resolve()
function derive(password: string, salt: Buffer, length: number) {
  const next = last.then(() => deriveNow(password, salt, length))
  last = next.catch(() => {})
  return next
}

const saltAndHash = (salt: Buffer, hash: Buffer) => `${salt.toString('hex')}:${hash.toString('hex')}`

export async function hashOf(password: string) {
  const salt = randomBytes(16)
  return saltAndHash(salt, await derive(password, salt, 32))
}
/** Holds up every other request: only for the start of the process. */
export function hashAtStart(password: string) {
  const salt = randomBytes(16)
  return saltAndHash(salt, scryptSync(password, salt, 32))
}

async function fits(password: string, stored: string) {
  const [salt, hash] = stored.split(':').map(part => Buffer.from(part, 'hex'))
  return !!hash && timingSafeEqual(await derive(password, salt, 32), hash)
}

const LETTERS = 'abcdefghijkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const newPassword = () => Array.from({ length: 12 }, () => LETTERS[randomInt(LETTERS.length)]).join('')

/** Compares passwords. */
export function passwordGuard(ctx: Context) {
  const guesses = guessCounter(ctx, { within: 15 * 60_000, ofSender: 50, ofSenderForOne: 10, forOne: 200 })
  return {
    forget: (mobile: string) => guesses.forget(mobile),

    async check(
      { mobile, password }: { mobile: string; password: string },
      typed: string,
      sender: string,
      result = 0,
    ) {
      if (guesses.hasEnded(mobile, sender)) refuse('尝试次数过多，请15分钟后再登录')
      // Counted before the comparison, so that many guesses at once are counted too.
      guesses.count(mobile, sender)
      if (!(await fits(typed, password))) throw new Refusal('密码不正确', result)
      guesses.forget(mobile, sender)
    },
  }
}
