import { UserLogin } from '@contract/account'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { accountOf, tokenOf } from '../core/sessions'
import { accountByMobile, signedIn } from './accounts'
import { passwordGuard } from './passwords'

export const signIn: Service = (on, ctx) => {
  const guard = passwordGuard(ctx)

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
    await guard.check(account, password, -2)
    return signedIn(ctx, account.id)
  })
}
