/** Log-in with the messenger: it names its user by an openid, which the log-in page then looks up. */
import { alert, closeToast, run } from '@phone/page'
import {
  authorise,
  checkToken,
  exchangeCode,
  refreshTokens,
  userInfo,
  type MessengerError,
  type MessengerTokens,
} from '@phone/messenger'
import { ExStorage, read, write } from '@/framework/storage'

/** The user's last log-in, under `wxLoginData`. */
export interface MessengerLogin {
  openId: string
  accessToken: string
  refreshToken: string
  /**
   * Absent until the messenger has answered who the user is; the tokens are stored before that.
   */
  userInfo?: { openId: string; nickname: string; headImg: string }
}
export const lastMessengerLogin = () => read<MessengerLogin>('wxLoginData')

export const loginPage = { window: 'QX_login', popover: 'content' }

/** Goes into the messenger; false when there is none, and the user knows. */
type Enter = () => Promise<boolean>

/**
 * Shared by all Messenger objects: while one log-in is running, a further tap is ignored.
 */
let underWay = false
export async function logInWithMessenger(enter: Enter) {
  if (underWay) return
  underWay = true
  // Releases the lock after a failure as well, or no later tap could log in.
  const openid = await identify(enter).finally(() => (underWay = false))
  if (openid) run(loginPage, 'checkOpenId', openid, 'WX')
}

/**
 * Null stands for a log-in that has ended without an identity, be it refused, failed or without a
 * messenger.
 */
async function identify(enter: Enter) {
  const code = await permission(enter)
  const login = code && (await currentLogin(code))
  if (!login) return null
  const user = await userInfo(login.accessToken, login.openId)
  if ('errcode' in user) return complain('err:', user)
  const { openid, nickname, headimgurl } = user
  // The stored log-in may have gone while the user was being asked for, and must not come back by
  // this write.
  if (lastMessengerLogin())
    write('wxLoginData', { ...login, userInfo: { openId: openid, nickname, headImg: headimgurl } })
  return openid
}

async function permission(enter: Enter) {
  if (!(await enter())) return null
  const state = String(Math.floor(Math.random() * 10_000))
  const answer = await authorise(state)
  // Closes the busy toast that `enter` has left open.
  closeToast()
  // An answer to another request has a different state and counts as a refusal.
  return answer.errCode === 0 && answer.state === state ? answer.code : null
}

/** A log-in that the phone still holds goes before the new permission. */
async function currentLogin(code: string) {
  const held = lastMessengerLogin()
  if (!held) {
    const tokens = await exchangeCode(code)
    return 'errcode' in tokens ? complain('err:', tokens) : keep(tokens)
  }
  if ((await checkToken(held.accessToken, held.openId)).errcode === 0) return held
  const tokens = await refreshTokens(held.refreshToken)
  if (!('errcode' in tokens)) return keep(tokens)
  // Without this the next log-in would try the same dead tokens again instead of exchanging its
  // code.
  ExStorage.Remove('wxLoginData')
  return complain('刷新错误:', tokens)
}

/**
 * Replaces the whole entry, so the user's name and picture are missing until `identify` adds them.
 */
function keep(tokens: MessengerTokens) {
  const login: MessengerLogin = {
    openId: tokens.openid,
    accessToken: tokens.access_token,
    refreshToken: tokens.refresh_token,
  }
  write('wxLoginData', login)
  return login
}

function complain(what: string, { errcode }: MessengerError) {
  void alert('提示', `${what}errcode=${errcode}`)
  return null
}
