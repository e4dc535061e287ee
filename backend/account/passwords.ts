import { randomBytes, randomInt, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Context } from '../core/context'
import { Refusal, refuse } from '../core/replies'
import { lines } from '../core/turns'
import { accountByMobile } from './accounts'
import { guessCounter } from './guesses'

const deriveNow = promisify<string, Buffer, number, Buffer>(scrypt)
/** One after another: Node has few threads for this, and reads the app's files with them too. */
let last: Promise<unknown> = Promise.resolve()
function derive(password: string, salt: Buffer, length: number) {
  const next = last.then(() => deriveNow(password, salt, length))
  last = next.catch(() => {})
  return next
}
/** Each sender has one under way at a time, so that nobody waits for all that somebody else sends. */
const inLine = lines()

const saltAndHash = (salt: Buffer, hash: Buffer) => `${salt.toString('hex')}:${hash.toString('hex')}`

export function hashOf(password: string, sender: string) {
  const salt = randomBytes(16)
  return inLine(sender, async () => saltAndHash(salt, await derive(password, salt, 32)))
}
/** Holds up every other request: only for the start of the process. */
export function hashAtStart(password: string) {
  const salt = randomBytes(16)
  return saltAndHash(salt, scryptSync(password, salt, 32))
}

/** Takes just as long without a stored password: else the time would tell who has an account. */
async function fits(password: string, stored: string) {
  const [salt, hash] = stored.split(':').map(part => Buffer.from(part, 'hex'))
  const derived = await derive(password, salt, 32)
  return !!hash && timingSafeEqual(derived, hash)
}

const LETTERS = 'abcdefghijkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const newPassword = () => Array.from({ length: 12 }, () => LETTERS[randomInt(LETTERS.length)]).join('')

/** Wrong passwords within a quarter of an hour. */
const MOST_OF_SENDER = 50
const MOST_OF_SENDER_AT_ONE = 10
/**
 * Wrong passwords for one account in a day, from all senders together. After that each sender may still try once, so
 * that whoever knows the password gets in.
 */
const MANY_AT_ONE = 200

/** Gives the account whose password was typed, and refuses who keeps guessing. */
export function passwordGuard(ctx: Context) {
  const guesses = guessCounter(ctx, 15 * 60_000)
  const ofAll = guessCounter(ctx, 86_400_000)

  async function compare(mobile: string, typed: string, sender: string, result: number) {
    const account = accountByMobile(ctx, mobile)
    const stored = account?.password ?? ''
    // Guesses at an older password don't count any more.
    const guessed = `${mobile} ${stored}`
    const own = `${sender} ${guessed}`
    const tries = ofAll.of(guessed) < MANY_AT_ONE ? MOST_OF_SENDER_AT_ONE : 1
    if (guesses.of(sender) >= MOST_OF_SENDER || guesses.of(own) >= tries)
      refuse('尝试次数过多，请15分钟后再登录')
    const isRight = await fits(typed, stored)
    // It may have been changed meanwhile, which ends all that was opened with it.
    if (!account || !isRight || accountByMobile(ctx, mobile)?.password !== stored) {
      guesses.count(sender, own)
      ofAll.count(guessed)
      throw new Refusal('密码不正确', result)
    }
    guesses.forget(own)
    return account
  }
  return (mobile: string, typed: string, sender: string, result = 0) =>
    inLine(`${sender} ${mobile}`, () => inLine(sender, () => compare(mobile, typed, sender, result)))
}
