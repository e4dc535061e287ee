/** The requests of the guided import. They go beside the app's own request layer and have rules of their own. */
import type { Reply } from '@contract/action'
import type { addPigGuide, ListPigVariety } from '@contract/herd'
import type { addBatchGuide } from '@contract/housing'
import { newNumber, send, type HttpRequest } from '@phone/http'
import { confirm, openWindow, toast } from '@phone/page'
import { ExLoader } from '@/framework/loader'
import { connectFail, recordRequest } from '@/framework/messages'
import { parsed, type AnswerText, type AnyReply } from '@/framework/requests'
import { getHeaderInfo } from '@/framework/requests/exchange'
import { APP_ID, settings } from '@/framework/settings'
import { environmentOf, ExStorage, read } from '@/framework/storage'

type Success<A> = (answer: AnswerText<A>) => void
type Failure = () => void

interface PostRecord {
  token: string
  unitId: string
  data: unknown
}

const REPEAT_MS = 1000
const counted = () => parseInt(ExStorage.Get('reqCount')) || 0
/** Requests of this page alone. All windows share the count, so a page that closes takes its own ones off. */
let ours = 0
addEventListener('pagehide', () => ours && ExStorage.Set('reqCount', Math.max(0, counted() - ours)))

/** An empty answer, or the page of another server, has no result. */
export function answerIn<A extends AnyReply>(text: AnswerText<A>): Partial<A> {
  try {
    return parsed(text) ?? {}
  } catch {
    return {}
  }
}

export const command = {
  /** Each operation says whether it has sent: a repeated request is dropped, and nobody hears of it again. */
  defaultPost: <A>(
    address: string,
    { token, unitId, data }: PostRecord,
    success: Success<A>,
    failure: Failure,
  ) => {
    // Each sow and pen has a number of its own: the phone needn't ask whether they are the same.
    const headers = { token, unitId: encodeURIComponent(unitId), requestNumber: newNumber() }
    return request({ method: 'POST', address, headers, body: data }, success, failure)
  },
  defaultGet: <A>(address: string, { token }: { token: string }, success: Success<A>, failure: Failure) =>
    request({ address, headers: { token, AppVersion: command.getVersion() } }, success, failure),

  isGivupRequest(address: string) {
    const last = read('lastUrlInfo')
    const now = Date.now()
    recordRequest(address, now)
    return last?.lastUrl === address && now >= last.lasttime && now - last.lasttime <= REPEAT_MS
  },
  /** 1 for an accepted request. Otherwise the user has been told why. */
  IsSuccess(text: AnswerText<AnyReply>) {
    const { result, msg } = answerIn(text)
    if (result === -1) void command.openToLogin()
    else if (result !== 1) toast(msg || '数据请求失败,请重试')
    return result
  },
  async openToLogin() {
    if (ExStorage.Get('alertAlready')) return
    ExStorage.Set('alertAlready', 'yes')
    const text = '没有您的登录信息或登录失效,马上登录？'
    const pressed = await confirm('提示', text, ['去登录', '再看看'])
    ExStorage.Remove('alertAlready')
    if (pressed === 0) openWindow('QX_login')
  },
  shadeShow() {
    ExLoader.Show()
    ExStorage.Set('reqCount', counted() + 1)
    ours++
  },
  shadeHide() {
    ExStorage.Set('reqCount', ExStorage.Get('reqCount') ? counted() - 1 : 0)
    ours--
    if (counted() <= 0) ExLoader.Hide()
  },
  connectFail,
  getVersion: () => read<{ version?: string }>('AppInfo')?.version ?? '',
}

function request<A>({ headers, ...more }: HttpRequest, success: Success<A>, failure: Failure) {
  if (command.isGivupRequest(more.address)) return false
  command.shadeShow()
  send({ ...more, headers: { ...headers, appId: APP_ID }, timeout: 20_000 }).then(
    text => {
      command.shadeHide()
      success(text)
    },
    () => {
      command.shadeHide()
      failure()
    },
  )
  return true
}

const address = (action: string) =>
  `${environmentOf('QX_PigRecord')?.api ?? settings.farmRecords}/api/pigrecord/${action}.json`

export const NetWOrk = {
  getAllpigType: (success: Success<Reply<typeof ListPigVariety>>, failure: Failure) =>
    command.defaultGet(`${address('ListPigVariety')}?`, getHeaderInfo(), success, failure),
  addSowList: (data: object, success: Success<Reply<typeof addPigGuide>>, failure: Failure) =>
    command.defaultPost(address('addPigGuide'), { ...getHeaderInfo(), data }, success, failure),
  addOtherList: (batchPigs: object[], success: Success<Reply<typeof addBatchGuide>>, failure: Failure) => {
    const data = { test1: '', test2: '', batchPigs }
    return command.defaultPost(address('addBatchGuide'), { ...getHeaderInfo(), data }, success, failure)
  },
}
