/** The way there and back that all requests of service objects have in common. */
import { send, type HttpRequest } from '@phone/http'
import { closeWindow, confirm, Middle, openWindow, restartApp, run, toast } from '@phone/page'
import { ExLoader } from '../loader'
import { clearLocalStorage, connectFail, ExApp } from '../messages'
import { settings } from '../settings'
import { currentFarm, ExStorage, ifRoom, read } from '../storage'
import type { StoredKey } from '../stored'
import type { Indata } from './addresses'
import { noteAnswer, withTries } from './corrections'
import type { AnswerText, AnyReply, Failed, Heard } from './index'

interface Session {
  token: string
  unitId: string
  appVersion: string
  appId: string
}
export function getHeaderInfo(): Session {
  const app = read('appInfo')
  return {
    token: ExStorage.Get('mytoken'),
    unitId: currentFarm()?.curPigfarmId ?? '',
    appVersion: app?.appVersion ?? '',
    appId: app?.appId ?? '',
  }
}
export function headers(encode: (text: string) => string = text => text) {
  const { token, unitId, appVersion, appId } = getHeaderInfo()
  return { token: encode(token), AppVersion: encode(appVersion), unitId: encodeURI(unitId), appId }
}

/** The answer and its text. What isn't a record in JSON, such as a page of another server, is no answer. */
export async function answerTo(request: HttpRequest) {
  const text = await send(request)
  const answer = JSON.parse(text) as AnyReply | null
  if (typeof answer !== 'object' || !answer) throw new Error(`${request.address}: no record`)
  return { answer, text }
}

export interface Exchange {
  /** Without an address (the module's base is unknown) nothing is sent. */
  request: Omit<HttpRequest, 'address'> & { address: string | null }
  isRepeat?: (address: string) => boolean
  repeated: () => void
  answered: (answer: AnyReply, text: string) => void
  unanswered: () => void
}

/**
 * Calls exactly one of the last three; without an answer the user has been told. The request no longer counts as open
 * by then, so `Hide` may do its work.
 */
export async function exchange({
  request,
  isRepeat = ExApp.reqIsRepeat,
  repeated,
  answered,
  unanswered,
}: Exchange) {
  const { address } = request
  const noAnswer = () => {
    void connectFail(SLOW)
    unanswered()
  }
  if (!address) return noAnswer()
  if (ifRoom(() => isRepeat(address))) return repeated()
  ifRoom(ExLoader.IncCount)
  const received = await answerTo({ ...request, address, body: withTries(request.body) }).catch(() => null)
  if (received) noteAnswer(request.body, received.answer.result === 1)
  ifRoom(ExLoader.DecCount)
  if (received) answered(received.answer, received.text)
  else noAnswer()
}

export const REPEATED = '重复请求!'
export const SLOW = '亲,有点卡呢~'

export function route(
  answer: AnyReply,
  success: () => void,
  refused: () => void,
  failure: (problem: string) => void,
) {
  if (answer.result === 1) success()
  else if (answer.result === -1) {
    failure('')
    void ExApp.authenticationFail()
  } else if (answer.result === -9) {
    failure('')
    void ExApp.chckVersionFail()
  } else refused()
}

/** The base address of a module at this moment; null when its entry is there, but names none. */
export function baseOf(bizName: string): string | null {
  let entry: unknown
  try {
    entry = JSON.parse(ExStorage.Get(bizName as StoredKey))
  } catch {
    // Accounts are made, and their passwords reset, also when the start has brought no addresses.
    return bizName === 'QX_UIC' ? settings.userService || location.origin : ''
  }
  return typeof entry === 'string' ? entry : (entry as { api?: string } | null)?.api || null
}

export async function askForRestart() {
  if ((await confirm('提示', '环境信息已经更新,需要重启应用!', ['好的'])) !== 0) return
  ExApp.clearCatcheData()
  ExApp.clearEnvData()
  restartApp()
}

/** With call data, or on a compatible instance, callers get records: an answer, or why there is none. */
export interface Send<Compatible extends '' | 'true'> {
  <A, D>(indata: Indata, success: Heard<A, D>, failure: Failed<D>, callBackData: D): void
  <A>(indata: Indata, success: Heard<Compatible extends 'true' ? A : AnswerText<A>>, failure: Failed): void
}
/** The same call, whatever its caller expects. */
export type Call = [
  indata: Indata,
  success: Heard<never, never>,
  failure: Failed<never>,
  callBackData?: unknown,
]

/** The pages of the points and the mall may be served apart, with a store of their own. */
export function endSession() {
  clearLocalStorage()
  run({ window: 'root' }, 'clearLocalStorage')
  closeWindow()
}
export function notLogin() {
  toast('身份信息已过期,请重新登录!', 2000, Middle)
  endSession()
  openWindow('QX_login')
}
