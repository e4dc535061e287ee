/** Log-in with the messenger: it names its user by an openid, which the log-in page then looks up. */
import { alert, closeToast, run } from '@phone/page'
import {
  authorise,
  checkToken,
  exchangeCode,
  isInstalled,
  refreshTokens,
  registerApp,
  userInfo,
  type MessengerError,
  type MessengerTokens,
} from '@phone/messenger'
import { settings } from '@/framework/settings'
import { ExStorage, read, write } from '@/framework/storage'
import { WeixinComm } from './messenger'

/** The user's last log-in, under `wxLoginData`. */
export interface MessengerLogin {
  openId: string
  accessToken: string
  refreshToken: string
  userInfo?: { openId: string; nickname: string; headImg: string }
}
export const lastMessengerLogin = () => read<MessengerLogin>('wxLoginData')

const Missing = 1
const body = { window: 'QX_login', popover: 'content' }

/** Has the log-in page show or hide its entry. Where other messengers are rare, a missing one is named at the tap. */
export async function offerMessenger() {
  registerApp(settings.messengerApp)
  const hidden = (await isInstalled()) === Missing && ExStorage.Get('platform') === '0'
  run(body, 'showHideWx', hidden ? '0' : '1')
}

let underWay = false
export async function logInWithMessenger() {
  if (underWay) return
  underWay = true
  const openid = await identify().finally(() => (underWay = false))
  if (openid) run(body, 'checkOpenId', openid, 'WX')
}

async function identify() {
  const code = await permission()
  const login = code && (await currentLogin(code))
  if (!login) return null
  const user = await userInfo(login.accessToken, login.openId)
  if ('errcode' in user) return complain('err:', user)
  const { openid, nickname, headimgurl } = user
  if (lastMessengerLogin())
    write('wxLoginData', { ...login, userInfo: { openId: openid, nickname, headImg: headimgurl } })
  return openid
}

async function permission() {
  if (!(await WeixinComm.enter())) return null
  const state = String(Math.floor(Math.random() * 10_000))
  const answer = await authorise(state)
  closeToast()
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
  ExStorage.Remove('wxLoginData')
  return complain('刷新错误:', tokens)
}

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
