/*
 * Signs people in by password, by a code sent to their phone, or by a messenger identity tied to
 * an account. Whatever needs a code follows one order: `find` checks it without using it up, any
 * slow hashing comes next, and `useCode` spends it in the same step as the change. A request
 * repeated after a lost answer is recognised by its used code and answered again. The counts of
 * wrong passwords, wrong codes and unknown numbers are set up once and shared by the handlers.
 */
import { randomBytes } from 'node:crypto'
import {
  bindMobile,
  checkOpenId,
  messengerIdentity,
  ResetPwd,
  SendCode,
  UserLogin,
  UserLogout,
  UserRegister,
  VerifyPassword,
} from '@contract/account'
import { newPassword } from '@contract/rules'
import type { Context } from '../core/context'
import { inOneStep } from '../core/database'
import { refuse } from '../core/replies'
import { senderOf } from '../core/senders'
import type { Service } from '../core/server'
import { accountOf, closeSession, closeSessions, tokenOf } from '../core/sessions'
import { isSigned, signatureOf } from '../core/signing'
import { accountById, accountByMobile, addAccount, signedIn } from './accounts'
import { guessCounter } from './guesses'
import { hashOf, passwordGuard } from './passwords'
import { codes, hasServed, useCode } from './textMessages'

/** Numbers without an account that a sender may try a day. */
const MOST_UNKNOWN = 20

/** A messenger identity that this back-end has issued; any other text could be somebody else's. */
function isIssued(ctx: Context, openid: string) {
  // Text without a dash has no signature and counts as not issued.
  const [id, signature] = openid.split('-')
  return !!signature && isSigned(ctx, `openid ${id}`, signature)
}

export const signIn: Service = (on, ctx) => {
  const checkPassword = passwordGuard(ctx)
  const { send, find } = codes(ctx)
  const unknown = guessCounter(ctx, 86_400_000)

  /** Helps who has mistyped his number. Who tries many isn't told which of them have an account. */
  function mustBeKnown(mobile: string, sender: string) {
    // With 19 counted, the next unknown number is still named as such and makes it 20. From then
    // on the function returns silently, and a login ends in the same wrong-password refusal that a
    // known number gets.
    if (accountByMobile(ctx, mobile) || unknown.of(sender) >= MOST_UNKNOWN) return
    unknown.count(sender)
    refuse('该手机号尚未注册')
  }

  /** The account that the same request has made, or given this password, before its answer got lost. */
  async function alreadyDone(
    mobile: string,
    kind: 'code1' | 'code2',
    code: string,
    password: string,
    sender: string,
  ) {
    // Asked first, so that a request with a fresh code costs no hashing and counts no wrong
    // password. A password that doesn't fit gives null, and the caller goes on to its normal
    // checks.
    if (!hasServed(ctx, mobile, kind, code)) return null
    return checkPassword(mobile, password, sender).catch(() => null)
  }

  on.open(UserLogin, async ({ mobile, password }, _who, request) => {
    // With both fields empty the app asks to resume the session of its token.
    if (!mobile && !password) {
      const token = tokenOf(request)
      const account = accountOf(ctx, token)
      // The start page shows this text itself: a -1 would be routed elsewhere.
      if (account === null) refuse('登录已过期，请重新登录')
      return signedIn(ctx, account, token)
    }
    const sender = senderOf(ctx, request)
    mustBeKnown(mobile, sender)
    // -2 is the result sent with a wrong password here; the other callers leave it at 0.
    return signedIn(ctx, (await checkPassword(mobile, password, sender, -2)).id)
  })

  on.open(UserLogout, (_input, _who, request) => closeSession(ctx, tokenOf(request)))

  on.open(SendCode, ({ mobile, type }, _who, request) => {
    const sender = senderOf(ctx, request)
    // Only a reset needs an existing account. Registration and binding share `code1`, which also
    // goes to new numbers.
    if (type === 2) mustBeKnown(mobile, sender)
    send(mobile, type === 2 ? 'code2' : 'code1', sender)
  })

  on.open(UserRegister, async ({ mobile, password, key }, _who, request) => {
    const sender = senderOf(ctx, request)
    // Must come before `find`, which refuses a used code, and before the refusal of a registered
    // number: a repeated request would fail at both.
    const done = await alreadyDone(mobile, 'code1', key, password, sender)
    if (done) return signedIn(ctx, done.id)
    const code = find(mobile, 'code1', key, sender)
    if (accountByMobile(ctx, mobile)) refuse('该手机号已注册')
    if (!newPassword.rule.test(password) || /\W/.test(password)) refuse('密码格式不正确')
    // Hashed before the step below, whose callback runs synchronously and can't wait for it.
    const hash = await hashOf(password, sender)
    return inOneStep(ctx.db, () => {
      // Comes first: two requests may both have passed `find` while hashing, and the second is
      // refused here before it adds an account.
      useCode(ctx, code)
      return signedIn(ctx, addAccount(ctx, mobile, hash))
    })
  })

  on.open(ResetPwd, async ({ mobile, key, newPwd }, _who, request) => {
    const sender = senderOf(ctx, request)
    // The new password already fits, so nothing is left to change, and the sessions opened since
    // stay open.
    if (await alreadyDone(mobile, 'code2', key, newPwd, sender)) return
    const code = find(mobile, 'code2', key, sender)
    const account = accountByMobile(ctx, mobile)
    if (!account) refuse('该手机号尚未注册')
    if (!newPassword.rule.test(newPwd)) refuse('密码格式不正确')
    const hash = await hashOf(newPwd, sender)
    inOneStep(ctx.db, () => {
      useCode(ctx, code)
      // Clearing `openid` shuts the messenger way in as well, until the number is bound again with
      // a code.
      ctx.db.prepare('update account set password = ?, openid = null where id = ?').run(hash, account.id)
      closeSessions(ctx, account.id)
    })
  })

  on.read(VerifyPassword, async ({ password }, who, request) => {
    // Shares its counts with the login, so wrong passwords typed here also use up tries there.
    await checkPassword(accountById(ctx, who.account).mobile, password, senderOf(ctx, request))
  })

  on.open(messengerIdentity, ({ openid }) => {
    // An issued identity comes back unchanged. A new one isn't stored here: its signature proves
    // it later, and `bindMobile` writes it to an account.
    if (openid && isIssued(ctx, openid)) return { data: { openid } }
    const id = randomBytes(16).toString('hex')
    return { data: { openid: `${id}-${signatureOf(ctx, `openid ${id}`)}` } }
  })

  on.open(checkOpenId, ({ openid }) => {
    if (!isIssued(ctx, openid)) refuse('微信身份无效')
    const account = ctx.db
      .prepare<[string], number>('select id from account where openid = ?')
      .pluck()
      .get(openid)
    // An empty answer means that the identity isn't bound to an account yet.
    return account === undefined ? {} : signedIn(ctx, account)
  })

  on.open(bindMobile, ({ mobile, code, userInfo }, _who, request) => {
    if (!isIssued(ctx, userInfo.openId)) refuse('微信身份无效')
    const known = accountByMobile(ctx, mobile)
    // A repeated binding: the account already has this identity and the code has served, so `find`
    // would refuse it.
    if (known?.openid === userInfo.openId && hasServed(ctx, mobile, 'code1', code))
      return signedIn(ctx, known.id)
    const sent = find(mobile, 'code1', code, senderOf(ctx, request))
    return inOneStep(ctx.db, () => {
      useCode(ctx, sent)
      const account = accountByMobile(ctx, mobile)?.id ?? addAccount(ctx, mobile, '')
      // Taken from its former account before it is given to this one, so that `checkOpenId` finds
      // one account at most.
      ctx.db.prepare('update account set openid = null where openid = ?').run(userInfo.openId)
      // The messenger's name and picture only fill gaps; what the account already has stays.
      ctx.db
        .prepare(
          `update account set openid = ?, name = coalesce(nullif(name, ''), ?), head_img = coalesce(nullif(head_img, ''), ?)
           where id = ?`,
        )
        .run(userInfo.openId, userInfo.nickname ?? '', userInfo.headImg ?? '', account)
      return signedIn(ctx, account)
    })
  })
}
