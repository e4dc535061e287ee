import { randomInt } from 'node:crypto'
import { MOBILE } from '@contract/mobile'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'

/** `code1` registration and binding, `code2` password reset, `invite` into a farm, `text` any other message. */
type Kind = 'code1' | 'code2' | 'invite' | 'text'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** The forms free their button after 60 seconds. */
const PAUSE_MS = 50_000
const MOST_TRIES = 5
/** A new code every minute would else let somebody guess for days. */
const MOST_TRIES_A_DAY = 50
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
  ctx.tell(`Text message to ${mobile}: ${text}`)
}

function checkMobile(mobile: string) {
  if (!MOBILE.test(mobile)) refuse('请填写正确的手机号')
}

/** `sender` is who asks: an address, or an account. */
export function sendCode(
  ctx: Context,
  mobile: string,
  kind: keyof typeof LASTS_MS,
  sender: string,
  farm = 0,
) {
  checkMobile(mobile)
  const justSent = ctx.db.prepare('select 1 from sms where mobile = ? and kind = ? and sent_at > ?')
  if (justSent.get(mobile, kind, ctx.now() - PAUSE_MS)) refuse('验证码已发送，请一分钟后再试')
  const lately = ctx.db
    .prepare<[string, number], number>('select count(*) from sms where sender = ? and sent_at > ?')
    .pluck()
    .get(sender, ctx.now() - 60 * MINUTE)!
  if (lately >= MOST_OF_SENDER_AN_HOUR) refuse('获取验证码次数过多，请一小时后再试')
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const text =
    kind === 'invite' ? `您的猪场邀请码是 ${code}，24小时内有效` : `您的验证码是 ${code}，10分钟内有效`
  sendText(ctx, mobile, text, kind, code, sender, farm)
}

/**
 * The message that holds this code. To be called outside the step that the code is for, because a wrong one must
 * stay counted when the step is undone.
 */
export function findCode(ctx: Context, mobile: string, kind: keyof typeof LASTS_MS, code: string, farm = 0) {
  const sent = ctx.db
    .prepare<[string, string, number, number], { id: number; code: string; tries: number; used: number }>(
      `select id, code, tries, used from sms
       where mobile = ? and kind = ? and coalesce(farm_id, 0) = ? and sent_at > ? order by id desc limit 1`,
    )
    .get(mobile, kind, farm, ctx.now() - LASTS_MS[kind])
  const triesToday = ctx.db
    .prepare<[string, number], number>('select total(tries) from sms where mobile = ? and sent_at > ?')
    .pluck()
    .get(mobile, ctx.now() - DAY)!
  const wrong = kind === 'invite' ? '邀请码不正确' : '验证码不正确'
  if (!sent || sent.used || sent.tries >= MOST_TRIES || triesToday >= MOST_TRIES_A_DAY) refuse(wrong)
  if (sent.code !== code) {
    ctx.db.prepare('update sms set tries = tries + 1 where id = ?').run(sent.id)
    refuse(wrong)
  }
  return sent.id
}

/** An answer may get lost: then the same request comes once more, with a code that has served. */
export const hasServed = (ctx: Context, mobile: string, kind: keyof typeof LASTS_MS, code: string) =>
  !!ctx.db
    .prepare('select 1 from sms where mobile = ? and kind = ? and code = ? and used = 1 and sent_at > ?')
    .get(mobile, kind, code, ctx.now() - LASTS_MS[kind])

/** A code serves once, also when two requests carry it at the same time. */
export function useCode(ctx: Context, id: number) {
  if (!ctx.db.prepare('update sms set used = 1 where id = ? and used = 0').run(id).changes)
    refuse('验证码不正确')
}
