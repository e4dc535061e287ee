/**
 * The messenger's layer: is it there, sign-in, sharing and payment. All codes are the messenger's own. What only its
 * user could decide is asked on a screen of the messenger.
 */
import type { messengerIdentity } from '@contract/account'
import type { Reply } from '@contract/action'
import { ask } from './link'
import type { OutsideApp } from './outside'
import { amountOf, reportPayment } from './payment'
import { askProvider } from './providers'
import { stored } from './store'

const APP_NAME = '丰栏管家'
const Cancelled = -2
const Refused = -4
const NOT_REGISTERED = { errCode: -6 }

const open = (app: Omit<OutsideApp, 'look'>) => ask<number>('openApp', { ...app, look: 'messenger' })

let registered = ''
/** Sharing, sign-in and payment are refused to an app that isn't registered. */
export const registerApp = (appId: string) => void (registered = appId)
/** 0 yes, 1 no. */
export const isInstalled = () => Promise.resolve(0)
export const installPage = () => Promise.resolve('https://weixin.qq.com/')
/** 0 yes, 1 no. */
export const supportsPay = () => Promise.resolve(0)

export interface SharedLink {
  thumbnail: string
  link: string
  /** 0 a chat, 1 the user's moments. */
  scene: 0 | 1
  title: string
  description: string
}
/** 0: shared. */
export async function shareLink({ link, scene, title, description, thumbnail }: SharedLink) {
  if (!registered) return NOT_REGISTERED.errCode
  const button = await open({
    name: '微信',
    title: scene ? '分享到朋友圈' : '发送给微信好友',
    text: '复制链接后可在微信里粘贴发送。',
    link: {
      address: link,
      title,
      text: description,
      picture: thumbnail.startsWith('res:') ? '/icon-192.png' : thumbnail,
    },
    buttons: [{ text: '已发送' }, { text: '发送失败' }, { text: '取消' }],
  })
  return [0, -3][button] ?? Cancelled
}

/** `errCode` 0 paid, -1 failed, -2 cancelled. */
export async function payWithMessenger(request: string) {
  if (!registered) return NOT_REGISTERED
  const button = await open({
    name: '微信支付',
    title: amountOf(request),
    text: '向 丰栏精选 付款\n示例环境，不会真的扣款。',
    buttons: [{ text: '立即支付' }, { text: '支付失败' }, { text: '取消支付' }],
  })
  if (button !== 0) return { errCode: button === 1 ? -1 : Cancelled }
  return { errCode: (await reportPayment(request)).result === 1 ? 0 : -1 }
}

// Sign-in

export interface Authorisation {
  /** 0 allowed, -4 refused, -2 cancelled. */
  errCode: number
  code?: string
  state?: string
}
export interface MessengerTokens {
  openid: string
  access_token: string
  refresh_token: string
}
export interface MessengerError {
  errcode: number
}
export interface MessengerUser {
  openid: string
  nickname: string
  headimgurl: string
}
const ACCOUNT = 'messenger/account'
const BAD_CODE: MessengerError = { errcode: 40029 }
const BAD_TOKEN: MessengerError = { errcode: 40001 }
const randomText = () => Math.random().toString(36).slice(2) + Date.now().toString(36)

let givenCode = ''
export async function authorise(state: string): Promise<Authorisation> {
  if (!registered) return NOT_REGISTERED
  const button = await open({
    name: '微信登录',
    title: APP_NAME,
    text: '申请获得你的公开信息（昵称、头像等）',
    buttons: [{ text: '允许' }, { text: '拒绝' }],
  })
  if (button !== 0) return { errCode: button === 1 ? Refused : Cancelled }
  givenCode = randomText()
  return { errCode: 0, code: givenCode, state }
}

/** The phone keeps its user's identity; the back-end renews one that it doesn't know, for example after a reset. */
async function identity(known: string | undefined) {
  const { data } = await askProvider<Reply<typeof messengerIdentity>>(
    `/wechat/identity?openid=${encodeURIComponent(known ?? '')}`,
  )
  return data?.openid
}

async function newTokens(): Promise<MessengerTokens | MessengerError> {
  const known = await stored.read<MessengerTokens>(ACCOUNT)
  const openid = await identity(known?.openid)
  if (!openid) return { errcode: -1 }
  const tokens = { openid, access_token: randomText(), refresh_token: known?.refresh_token ?? randomText() }
  await stored.write(ACCOUNT, tokens)
  return tokens
}

/** The next log-in gets an identity of its own, as with another user's messenger. */
export const forgetUser = () => stored.remove(ACCOUNT)

/** A code counts once. */
export async function exchangeCode(code: string) {
  if (!code || code !== givenCode) return BAD_CODE
  givenCode = ''
  return newTokens()
}
/** `errcode` 0: still valid. */
export async function checkToken(accessToken: string, openid: string): Promise<MessengerError> {
  const account = await stored.read<MessengerTokens>(ACCOUNT)
  const valid = account?.access_token === accessToken && (await identity(openid)) === openid
  return valid ? { errcode: 0 } : BAD_TOKEN
}
export async function refreshTokens(refreshToken: string) {
  const account = await stored.read<MessengerTokens>(ACCOUNT)
  return account?.refresh_token === refreshToken ? newTokens() : BAD_TOKEN
}
export async function userInfo(accessToken: string, openid: string): Promise<MessengerUser | MessengerError> {
  const account = await stored.read<MessengerTokens>(ACCOUNT)
  if (account?.access_token !== accessToken || account.openid !== openid) return BAD_TOKEN
  return { openid, nickname: '微信用户', headimgurl: `${location.origin}/icon-192.png` }
}
