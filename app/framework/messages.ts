/** Short messages to the user, and what the app as a whole does when a session or a version has run out. */
import { send } from '@phone/http'
import { alert, closeWindow, confirm, exitApp, Middle, networkState, openWindow, toast } from '@phone/page'
import { ExLoader } from './loader'
import { openPop } from './popups'
import { APP_ID, settings } from './settings'
import { ExStorage, read, write } from './storage'
import type { StoredKey } from './stored'

/** Errors then become dialogs, which stay until they were read. */
const debugging = () => ExStorage.Get('DebugSwitch') === 'true'

/** Toasts hold back texts that contain one of the given words: the user can do nothing about them. */
function messages(heldBack: string[]) {
  const checkIshow = (text: unknown) =>
    typeof text !== 'string' || heldBack.some(word => text.includes(word)) ? 1 : 0

  function zqOpenToastMsg(position: number, text: string | undefined, duration: number, isError = false) {
    if (isError && debugging()) void confirm('提示', text ?? '', ['知道了'])
    else if (text) toast(text, duration, position)
  }
  function OpenToastMsg(position: number, text: string | undefined, duration: number, isError = false) {
    if ((isError && debugging()) || !checkIshow(text)) zqOpenToastMsg(position, text, duration, isError)
  }
  return { checkIshow, OpenToastMsg, zqOpenToastMsg }
}

/** After a request without an answer: says that the phone is offline, or else the given text, if any. */
const afterFailure =
  (say: (position: number, text: string | undefined, duration: number) => void) =>
  async (text?: string | null) => {
    ExStorage.Remove('requestpageFrom')
    const offline = (await networkState()) === '-1'
    // The question for a new log-in says it all.
    if (ExStorage.Get('weaning')) return
    if (offline) toast('当前网络不可用,请检查网络设置', 2000, Middle)
    else if (text && text !== 'null') say(Middle, text, 2000)
  }

const shared = {
  showLog(label: string, value: unknown) {
    if (ExStorage.Get('platform') === '2' || ExStorage.Get('debugSet')) console.log(`${label}==> ${value}`)
  },
  /** Pages hand their log records over; none leaves the phone. */
  SendLog(_record: unknown) {},
}

const farm = messages(['请稍后', '失败', '重复请求', '超时'])
export const ExMsg = { ...farm, ...shared, connectFail: afterFailure(farm.zqOpenToastMsg) }
export const { OpenToastMsg, zqOpenToastMsg, connectFail } = ExMsg
/** The usual message: in the middle, for two seconds. */
export const say = (text?: string) => OpenToastMsg(Middle, text, 2000)
/** One that stays until it was read. */
export const inform = (text: string) => alert('提示', text, '知道了')

const mall = messages(['请稍后', '失败'])
/** The edition of the discover, mall and checkout pages. */
export const ExMsg_mall = { ...mall, ...shared, connectFail: afterFailure(mall.OpenToastMsg) }

const SESSION: StoredKey[] = [
  'mytoken',
  'pigfarm',
  'defaultAccount',
  'UserInfo',
  'pigCount',
  'DebugSwitch',
  'iClickCount',
  'userId',
]
/** Copies of the log-in answer and the user record, which nobody may read after the session. */
const LEFTOVERS: StoredKey[] = ['totalEventData', 'pigFarmConfig', 'userInfo']
const ENVIRONMENT: StoredKey[] = [
  'QX_CMS_ADV',
  'QX_Dealer',
  'QX_EP',
  'QX_MARK',
  'QX_PIC',
  'QX_POINTS',
  'QX_PigRecord',
  'QX_PigRecord2',
  'QX_SSO',
  'QX_SUB_MOD',
  'QX_Store',
]

/** Ends the session's records; run in the start window at log-out. */
export const clearLocalStorage = () => ExStorage.Remove(...SESSION, ...LEFTOVERS)

export const ExApp = {
  /** Asks once for a new log-in, however many requests of however many windows find the session expired. */
  async authenticationFail() {
    if (ExStorage.Get('weaning')) return
    ExStorage.Set('weaning', 'Y')
    // A page that closes with the question open never hears the answer: then the next request asks again.
    const askAgain = () => ExStorage.Remove('weaning')
    addEventListener('pagehide', askAgain)
    const pressed = await confirm('提示', '身份信息已过期,请重新登录!', ['好的'])
    removeEventListener('pagehide', askAgain)
    if (pressed !== 0) return
    ExApp.clearCatcheData()
    closeWindow()
    openWindow('QX_login')
  },
  async chckVersionFail() {
    const text =
      ExStorage.Get('platform') === '1'
        ? '您的当前版本太低,请重新启动并选择立即升级!'
        : '您的当前版本太低,请退出后打开应用市场,升级后再使用!'
    if ((await confirm('提示', text, ['是'])) !== 0) return
    closeWindow()
    exitApp()
  },
  incRequestCount: ExLoader.IncCount,
  decRequestCount: ExLoader.DecCount,
  clearCatcheData: () => ExStorage.Remove(...SESSION, 'weaning', ...LEFTOVERS),
  clearEnvData: () => ExStorage.Remove(...ENVIRONMENT),

  /** Whether this address was asked for less than a moment ago. Only addresses already on record are watched. */
  reqIsRepeat(address: string) {
    const last = read('lastUrlInfo')
    if (last?.lastUrl !== address) return false
    const now = Date.now()
    if (isMomentAgo(last, now)) return true
    recordRequest(address, now)
    return false
  },

  /** While the content host has a maintenance notice, shows it; otherwise the app goes on with `pass`. */
  async checkIsMaintenance(stop?: () => void, pass?: () => void) {
    if (ExStorage.Get('isMaintenance')) openPop('QX_serveShutPOP')
    const address = `${settings.contentHost}/flgjmaintain.txt`
    if (ExApp.reqIsRepeat(address)) return pass?.()
    const notice = await send({ address, headers: { appId: APP_ID }, timeout: 500 }).catch(() => null)
    if (notice === null) return pass?.()
    stop?.()
    ExApp.setMaintenance(true)
    openPop('QX_serveShutPOP')
  },
  setMaintenance(on: boolean) {
    if (on) ExStorage.Set('isMaintenance', true)
    else ExStorage.Remove('isMaintenance')
  },
}

/** The last request that was put on record, under `lastUrlInfo`. */
export interface LastRequest {
  lastUrl: string
  lasttime: number
}
const REPEAT_MS = 800
/** A clock that was set back makes no request a repeated one. */
export const isMomentAgo = ({ lasttime }: LastRequest, now: number) =>
  now >= lasttime && now - lasttime <= REPEAT_MS
export const recordRequest = (lastUrl: string, lasttime: number) =>
  write('lastUrlInfo', { lastUrl, lasttime } satisfies LastRequest)
