import { randomInt } from 'node:crypto'
import { MOBILE } from '@contract/rules'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import { guessCounter } from './guesses'

/** `code1` registration and binding, `code2` password reset, `invite` into a farm, `text` any other message. */
type Kind = 'code1' | 'code2' | 'invite' | 'text'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** The forms free their button after 60 seconds. */
const PAUSE_MS = 50_000
/** Each costs a text message, and may go to somebody who has asked for none. */
const MOST_OF_SENDER_AN_HOUR = 20
const LASTS_MS = { code1: 10 * MINUTE, code2: 10 * MINUTE, invite: DAY }

export interface Message {
  mobile: string
  text: string
  sent_at: number
}
/** The latest ones of a day. */
export const sentMessages = (ctx: Context) =>
  ctx.db
    .prepare<[number], Message>(
      'select mobile, text, sent_at from sms where sent_at > ? order by id desc limit 100',
    )
    .all(ctx.now() - DAY)

/** Text messages go no further than the desk page and the console of the machine. */
export function sendText(
  ctx: Context,
  mobile: string,
  text: string,
  kind: Kind = 'text',
  code = '',
  sender = '',
  farm = 0,
) {
  // Old texts may hold passwords.
  ctx.db.prepare('delete from sms where sent_at <= ?').run(ctx.now() - DAY)
  ctx.db
    .prepare(
      'insert into sms (mobile, kind, code, text, sender, farm_id, sent_at) values (?, ?, ?, ?, ?, ?, ?)',
    )
    .run(mobile, kind, code, text, sender, farm || null, ctx.now())
  // A farm's name stands in some, with whatever its owner has typed.
  ctx.tell(`Text message to ${mobile}: ${text.replace(/\p{Cc}/gu, ' ')}`)
}

function checkMobile(mobile: string) {
  if (!MOBILE.test(mobile)) refuse('请填写正确的手机号')
}

type CodeKind = keyof typeof LASTS_MS

/** The latest code of a number, unless it is too old. */
const latestCode = (ctx: Context, mobile: string, kind: CodeKind, farm: number) =>
  ctx.db
    .prepare<[string, string, number, number], { id: number; code: string; used: number; sent_at: number }>(
      `select id, code, used, sent_at from sms
       where mobile = ? and kind = ? and coalesce(farm_id, 0) = ? and sent_at > ? order by id desc limit 1`,
    )
    .get(mobile, kind, farm, ctx.now() - LASTS_MS[kind])

/** Wrong codes a day. */
const MOST_OF_SENDER = 100
/** Wrong guesses at one number in a day. After that its codes are longer, so that nobody can guess them. */
const MOST_AT_ONE = 20
const DIGITS = 6
const MANY_DIGITS = 12

/** `sender` is who asks or guesses: a network, or an account. */
export function codes(ctx: Context) {
  const guesses = guessCounter(ctx, DAY)
  const digitsFor = (mobile: string) => (guesses.of(mobile) < MOST_AT_ONE ? DIGITS : MANY_DIGITS)

  return {
    /**
     * A code stays the same until it is used: whoever asks for one with somebody else's number can't make the code
     * invalid that this person is about to type in.
     */
    send(mobile: string, kind: CodeKind, sender: string, farm = 0, note = '') {
      checkMobile(mobile)
      const latest = latestCode(ctx, mobile, kind, farm)
      if (latest && latest.sent_at > ctx.now() - PAUSE_MS) refuse('验证码已发送，请一分钟后再试')
      const lately = ctx.db
        .prepare<[string, number], number>('select count(*) from sms where sender = ? and sent_at > ?')
        .pluck()
        .get(sender, ctx.now() - 60 * MINUTE)!
      if (lately >= MOST_OF_SENDER_AN_HOUR) refuse('获取验证码次数过多，请一小时后再试')
      const digits = digitsFor(mobile)
      const code =
        latest && !latest.used && latest.code.length >= digits
          ? latest.code
          : String(randomInt(10 ** digits)).padStart(digits, '0')
      const text =
        kind === 'invite' ? `您的猪场邀请码是 ${code}，24小时内有效` : `您的验证码是 ${code}，10分钟内有效`
      sendText(ctx, mobile, text + note, kind, code, sender, farm)
    },

    /** The message that holds a code, which is to be used then. */
    find(mobile: string, kind: CodeKind, code: string, sender: string, farm = 0) {
      const [name, way] = kind === 'invite' ? ['邀请码', ''] : ['验证码', '，或换一个网络']
      if (guesses.of(sender) >= MOST_OF_SENDER) refuse(`错误次数过多，请明天再试${way}`)
      const latest = latestCode(ctx, mobile, kind, farm)
      if (!latest || latest.used) refuse(`${name}不正确`)
      if (latest.code.length < digitsFor(mobile)) refuse(`${name}已失效，请重新获取`)
      if (latest.code === code) return latest.id
      guesses.count(sender, mobile)
      refuse(`${name}不正确`)
    },
  }
}

/** An answer may get lost: then the same request comes once more, with a code that has served. */
export const hasServed = (ctx: Context, mobile: string, kind: CodeKind, code: string) =>
  !!ctx.db
    .prepare('select 1 from sms where mobile = ? and kind = ? and code = ? and used = 1 and sent_at > ?')
    .get(mobile, kind, code, ctx.now() - LASTS_MS[kind])

/** A code serves once, also when two requests carry it at the same time. */
export function useCode(ctx: Context, id: number) {
  if (!ctx.db.prepare('update sms set used = 1 where id = ? and used = 0').run(id).changes)
    refuse('验证码不正确')
}
