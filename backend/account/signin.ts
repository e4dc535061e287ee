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
import { hashOf, passwordGuard } from './passwords'
import { codeFinder, hasServed, sendCode, useCode } from './textMessages'

/** A messenger identity that this back-end has issued; any other text could be somebody else's. */
function isIssued(ctx: Context, openid: string) {
  const [id, signature] = openid.split('-')
  return !!signature && isSigned(ctx, `openid ${id}`, signature)
}

export const signIn: Service = (on, ctx) => {
  const guard = passwordGuard(ctx)
  const findCode = codeFinder(ctx)

  /** The account that the same request has made, or given this password, before its answer got lost. */
  async function alreadyDone(
    mobile: string,
    kind: 'code1' | 'code2',
    code: string,
    password: string,
    sender: string,
  ) {
    const account = hasServed(ctx, mobile, kind, code) && accountByMobile(ctx, mobile)
    if (!account) return null
    return guard.check(account, password, sender).then(
      () => account,
      () => null,
    )
  }

  on.open(UserLogin, async ({ mobile, password }, _who, request) => {
    if (!mobile && !password) {
      const token = tokenOf(request)
      const account = accountOf(ctx, token)
      // The start page shows this text itself: a -1 would be routed elsewhere.
      if (account === null) refuse('登录已过期，请重新登录')
      return signedIn(ctx, account, token)
    }
    const account = accountByMobile(ctx, mobile)
    if (!account) refuse('该手机号尚未注册')
    await guard.check(account, password, senderOf(request), -2)
    return signedIn(ctx, account.id)
  })

  on.open(UserLogout, (_input, _who, request) => closeSession(ctx, tokenOf(request)))

  on.open(SendCode, ({ mobile, type }, _who, request) => {
    if (type === 2 && !accountByMobile(ctx, mobile)) refuse('该手机号尚未注册')
    sendCode(ctx, mobile, type === 2 ? 'code2' : 'code1', senderOf(request))
  })

  on.open(UserRegister, async ({ mobile, password, key }, _who, request) => {
    const done = await alreadyDone(mobile, 'code1', key, password, senderOf(request))
    if (done) return signedIn(ctx, done.id)
    const code = findCode(mobile, 'code1', key, senderOf(request))
    if (accountByMobile(ctx, mobile)) refuse('该手机号已注册')
    if (!newPassword.rule.test(password) || /\W/.test(password)) refuse('密码格式不正确')
    const hash = await hashOf(password)
    return inOneStep(ctx.db, () => {
      useCode(ctx, code)
      return signedIn(ctx, addAccount(ctx, mobile, hash))
    })
  })

  on.open(ResetPwd, async ({ mobile, key, newPwd }, _who, request) => {
    if (await alreadyDone(mobile, 'code2', key, newPwd, senderOf(request))) return
    const code = findCode(mobile, 'code2', key, senderOf(request))
    const account = accountByMobile(ctx, mobile)
    if (!account) refuse('该手机号尚未注册')
    if (!newPassword.rule.test(newPwd)) refuse('密码格式不正确')
    const hash = await hashOf(newPwd)
    inOneStep(ctx.db, () => {
      useCode(ctx, code)
      ctx.db.prepare('update account set password = ?, openid = null where id = ?').run(hash, account.id)
      closeSessions(ctx, account.id)
    })
    guard.forget(mobile)
  })

  on.read(VerifyPassword, async ({ password }, who, request) => {
    await guard.check(accountById(ctx, who.account), password, senderOf(request))
  })

  on.open(messengerIdentity, ({ openid }) => {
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
    return account === undefined ? {} : signedIn(ctx, account)
  })

  on.open(bindMobile, ({ mobile, code, userInfo }, _who, request) => {
    if (!isIssued(ctx, userInfo.openId)) refuse('微信身份无效')
    const known = accountByMobile(ctx, mobile)
    if (known?.openid === userInfo.openId && hasServed(ctx, mobile, 'code1', code))
      return signedIn(ctx, known.id)
    const sent = findCode(mobile, 'code1', code, senderOf(request))
    return inOneStep(ctx.db, () => {
      useCode(ctx, sent)
      const account = accountByMobile(ctx, mobile)?.id ?? addAccount(ctx, mobile, '')
      ctx.db.prepare('update account set openid = null where openid = ?').run(userInfo.openId)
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
