/** Requests to the back-end: their addresses and headers, and the way back of each answer. */
import { send, type HttpRequest } from '@phone/http'
import { alert, closeWindow, confirm, exitApp, Middle, openWindow, restartApp, run, toast } from '@phone/page'
import { ExLoader } from './loader'
import { clearLocalStorage, connectFail, ExApp, isMomentAgo, recordRequest } from './messages'
import { settings } from './settings'
import { currentFarm, ExStorage, ifRoom, read } from './storage'
import type { StoredKey } from './stored'

declare const holds: unique symbol
/** An answer's text as it arrived; the type remembers what is in it. */
export type AnswerText<A> = string & { readonly [holds]?: A }
export const parsed = <A>(text: AnswerText<A>) => JSON.parse(text) as A

export interface AnyReply {
  result: number
  msg?: string
}
/** Why there is no success: the refusal, or a text; both are empty when the user has been told already. */
export type Problem = AnyReply | string

export type Heard<A, D = undefined> = (answer: A, callBackData: D) => void
export type Failed<D = undefined> = (problem: Problem, callBackData?: D) => void

/** Words of an address, for services with versions. */
export interface ActionWords {
  version?: string
  eventWord?: string
  postfix?: string
  applicationName?: string
  moduelName?: string
}
type Pairs = Record<string, unknown>

/** What a service object asks for. */
export interface Indata {
  action?: string | ActionWords
  /** Query pairs; for the older addresses of `QX_PigRecord2` the values that follow in the path. */
  params?: Pairs | unknown[]
  reqData?: unknown
  /** Form of the address, 1 to 6; 1 when left out. */
  urlType?: number
  domain?: string
  version?: string
}

// ---- Addresses

/** As `encodeURI`, which leaves the four marks that would end or change a value. */
const encodeValue = (value: unknown) =>
  encodeURI(String(value ?? '').replace(/\p{Surrogate}/gu, '')).replace(/[&#+=]/g, encodeURIComponent)

/** Whatever isn't a letter, a digit or one of -_.~ */
const encodeWhole = (value: unknown) =>
  encodeURIComponent(String(value ?? '').replace(/\p{Surrogate}/gu, '')).replace(
    /[!'()*]/g,
    mark => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`,
  )

const pairsOf = (params: Indata['params']) =>
  (Array.isArray(params) ? params : [params]).flatMap(record => Object.entries((record ?? {}) as Pairs))
export const query = (params: Indata['params'], encode = encodeValue) =>
  params
    ? `?${pairsOf(params)
        .map(([name, value]) => `${name}=${encode(value)}&`)
        .join('')}`
    : ''
const plainQuery = (params: Indata['params']) =>
  `?${pairsOf(params)
    .map(([name, value]) => `${name}=${value}&`)
    .join('')}`

const withoutLast = (address: string, mark: string) =>
  address.includes(mark) ? address.slice(0, -1) : address
const wordsOf = (action: Indata['action']): ActionWords => (typeof action === 'object' ? action : {})

/** Addresses of services with versions: a word that is left out leaves its slash out too. */
function versionedAddress(base: string, { action, params }: Indata, encode?: typeof encodeValue) {
  const { version, eventWord, postfix } = wordsOf(action)
  const path = [version && `/${version}`, eventWord ? `/${eventWord}` : action, postfix && `/${postfix}`]
  return withoutLast(
    base + path.filter(part => typeof part === 'string').join('') + query(params, encode),
    '&',
  )
}

/** The first "qx_" of an address never reaches the back-end. Behind the "?" stands what users have typed. */
const withoutMark = (address: string | null) => address && address.replace(/^([^?]*?)qx_/, '$1')

// ---- Headers

interface Session {
  token: string
  unitId: string
  appVersion: string
  appId: string
}
function getHeaderInfo(): Session {
  const app = read('appInfo')
  return {
    token: ExStorage.Get('mytoken'),
    unitId: currentFarm()?.curPigfarmId ?? '',
    appVersion: app?.appVersion ?? '',
    appId: app?.appId ?? '',
  }
}
function headers(encode: (text: string) => string = text => text) {
  const { token, unitId, appVersion, appId } = getHeaderInfo()
  return { token: encode(token), AppVersion: encode(appVersion), unitId: encodeURI(unitId), appId }
}

// ---- One way there and back

/** The answer and its text. What isn't a record in JSON, such as a page of another server, is no answer. */
async function answerTo(request: HttpRequest) {
  const text = await send(request)
  const answer = JSON.parse(text) as AnyReply | null
  if (typeof answer !== 'object' || !answer) throw new Error(`${request.address}: no record`)
  return { answer, text }
}

interface Exchange {
  /** Without an address (the module's base is unknown) nothing is sent. */
  request: Omit<HttpRequest, 'address'> & { address: string | null }
  isRepeat?: (address: string) => boolean
  repeated: () => void
  answered: (answer: AnyReply, text: string) => void
  unanswered: () => void
}

/** Calls exactly one of the last three. The request no longer counts as open by then, so `Hide` may do its work. */
async function exchange({ request, isRepeat = ExApp.reqIsRepeat, repeated, answered, unanswered }: Exchange) {
  const { address } = request
  if (!address) return unanswered()
  if (ifRoom(() => isRepeat(address))) return repeated()
  ifRoom(ExLoader.IncCount)
  const received = await answerTo({ ...request, address }).catch(() => null)
  ifRoom(ExLoader.DecCount)
  if (received) answered(received.answer, received.text)
  else unanswered()
}

const REPEATED = '重复请求!'
const SLOW = '亲,有点卡呢~'
/** What callers get who expect a record where there was no answer. */
const NO_ANSWER: AnyReply = { result: 0, msg: '' }

function route(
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
function baseOf(bizName: string): string | null {
  let entry: unknown
  try {
    entry = JSON.parse(ExStorage.Get(bizName as StoredKey))
  } catch {
    // Accounts are made, and their passwords reset, also when the start has brought no addresses.
    return bizName === 'QX_UIC' ? settings.userService || location.origin : ''
  }
  return typeof entry === 'string' ? entry : (entry as { api?: string } | null)?.api || null
}

async function askForRestart() {
  if ((await confirm('提示', '环境信息已经更新,需要重启应用!', ['好的'])) !== 0) return
  ExApp.clearCatcheData()
  ExApp.clearEnvData()
  restartApp()
}

// ---- What service objects use

/** With call data, or on a compatible instance, callers get records: an answer, or why there is none. */
interface Send<Compatible extends '' | 'true'> {
  <A, D>(indata: Indata, success: Heard<A, D>, failure: Failed<D>, callBackData: D): void
  <A>(indata: Indata, success: Heard<Compatible extends 'true' ? A : AnswerText<A>>, failure: Failed): void
}
/** The same call, whatever its caller expects. */
type Call = [indata: Indata, success: Heard<never, never>, failure: Failed<never>, callBackData?: unknown]

/**
 * Plain callers get the answer's text for success and refusal alike and look at `result` themselves; compatible ones
 * get the record, and a refusal through the failure callback.
 */
export class ExCommunication<Compatible extends '' | 'true' = ''> {
  private readonly host: string

  constructor(
    private readonly bizName: string,
    private readonly bizDomain: string,
    private readonly compatible = '' as Compatible,
  ) {
    const host = baseOf(bizName)
    this.host = host ?? ''
    if (host === null) void askForRestart()
  }

  Post: Send<Compatible> = (...call: Call) =>
    this.request(call, {
      method: 'POST',
      address: this.urlFactory(call[0]),
      headers: headers(encodeURI),
      body: call[0].reqData,
      timeout: 30_000,
    })

  Get: Send<Compatible> = (...call: Call) =>
    this.request(call, {
      address: withoutMark(this.urlFactory(call[0])),
      headers: headers(),
      timeout: 50_000,
    })

  private request([, success, failure, callBackData]: Call, request: Exchange['request']) {
    const data = callBackData as never
    const records = Boolean(this.compatible || callBackData)
    void exchange({
      request,
      repeated: () => failure(REPEATED),
      answered(answer, text) {
        ExApp.setMaintenance(false)
        const succeed = () => success((records ? answer : text) as never, data)
        route(answer, succeed, records ? () => failure(answer, data) : succeed, failure)
      },
      unanswered() {
        void connectFail(SLOW)
        if (records) failure(NO_ANSWER, data)
        else failure('')
      },
    })
  }

  private urlFactory(indata: Indata): string | null {
    const { action, params, urlType, domain, version } = indata
    const base = urlType === 2 || urlType === 6 ? this.host : baseOf(this.bizName)
    if (!base) return null
    const module = `${base}/api/${this.bizDomain}`
    const rest = () =>
      this.bizName === 'QX_PigRecord2' && Array.isArray(params)
        ? params.map(value => `/${value}`).join('')
        : query(params)
    const words = wordsOf(action)
    switch (urlType) {
      case 2: {
        const { version: edition = '', eventWord = action, postfix } = words
        const path = [`${base}/api/${this.bizDomain.toLowerCase()}`, edition, eventWord]
        if (postfix) path.push(postfix)
        return withoutLast(path.join('/') + query(params), '&')
      }
      case 3:
        return withoutLast(`${module}/${action}${rest()}`, '?')
      case 4: {
        const path = [base, words.applicationName, words.moduelName, words.version, words.eventWord].join('/')
        const address = path + plainQuery(params)
        return address.slice(0, address.lastIndexOf('&'))
      }
      case 5:
        return `${base}/api/${domain}/${version}/${action}${plainQuery(params)}`
      case 6:
        return versionedAddress(`${base}/api/${this.bizDomain.toLowerCase()}`, indata)
      default:
        return `${module}/${action}.json${rest()}`
    }
  }

  /** Always at the fixed address of the user service; the caller reads the answer's result. */
  Login<A>(indata: Indata, success: Heard<AnswerText<A>>, failure: Failed) {
    const { token, ...others } = headers()
    const request: HttpRequest = {
      method: 'POST',
      address: `${settings.userService}/api/uic/UserLogin.json`,
      headers: token ? { token, ...others } : others,
      body: indata.reqData,
      timeout: 30_000,
    }
    answerTo(request).then(
      ({ text }) => {
        ExApp.setMaintenance(false)
        success(text, undefined)
      },
      () => {
        void connectFail(SLOW)
        failure('')
      },
    )
  }

  /** Places near a point, from the map service, whose answer comes wrapped in a call of `callback`. */
  GetListMap({ reqData }: { reqData: MapQuestion }, success: Heard<string>, failure: Failed) {
    const { ak, callback, location, output, pois } = reqData
    const question = query([{ ak, callback, location, output, pois }])
    // A plain content type spares another host the question whether this page may ask.
    const headers = { 'content-type': 'text/plain' }
    send({ address: `${settings.mapService}/geocoder/v2/${question}`, headers }).then(
      text => success(text, undefined),
      () => {
        void connectFail(SLOW)
        failure('')
      },
    )
  }
}
export interface MapQuestion {
  ak: string
  callback: string
  location: string
  output: string
  pois: string | number
}

/** The community's services, with versioned addresses; always compatible. */
export class ExCommunication_v2 {
  private readonly base: string

  constructor(bizName: string, name: string) {
    const host = baseOf(bizName)
    this.base = host ? `${host}/api//${name.toLowerCase()}` : ''
    if (host === null) void askForRestart()
  }

  Post: Send<'true'> = (...call: Call) => this.request('POST', call)
  Get: Send<'true'> = (...call: Call) => this.request('GET', call)

  private request(method: 'GET' | 'POST', [indata, success, failure, callBackData]: Call) {
    const data = callBackData as never
    const posting = method === 'POST'
    void exchange({
      request: {
        method,
        address: withoutMark(this.base && versionedAddress(this.base, indata, encodeWhole)),
        headers: headers(),
        body: posting ? indata.reqData : undefined,
        timeout: posting ? 30_000 : 5_000,
      },
      repeated: () => failure(REPEATED),
      answered: answer =>
        route(
          answer,
          () => success(answer as never, data),
          () => failure(answer, data),
          failure,
        ),
      unanswered() {
        void connectFail(SLOW)
        failure(NO_ANSWER, data)
      },
    })
  }
}

/** The pages of the points and the mall may be served apart, with a store of their own. */
function endSession() {
  clearLocalStorage()
  run({ window: 'root' }, 'clearLocalStorage')
  closeWindow()
}
function notLogin() {
  toast('身份信息已过期,请重新登录!', 2000, Middle)
  endSession()
  openWindow('QX_login')
}

/** The edition of the points pages, which are served apart and get farm and token handed over. */
export class ExCommunication_points {
  constructor(private readonly bizName: string) {}

  Get<A>({ domain, version, action, params }: Indata, success: Heard<AnswerText<A>>, failure: Failed) {
    const base = baseOf(this.bizName)
    const { token, unitId } = headers()
    void exchange({
      request: {
        address: withoutMark(base && `${base}/api/${domain}/${version}/${action}${plainQuery(params)}`),
        headers: { token, unitId, AppVersion: ExStorage.Get('AppVersion') },
        timeout: 50_000,
      },
      isRepeat(address) {
        const last = read('lastUrlInfo')
        const now = Date.now()
        if (last?.lastUrl === address && isMomentAgo(last, now)) return true
        recordRequest(address, now)
        return false
      },
      repeated: () => failure(''),
      answered({ result }, text) {
        if (result === -1) return notLogin()
        if (result === -9) void ExApp.chckVersionFail()
        success(text, undefined)
      },
      unanswered() {
        void connectFail(SLOW)
        failure('')
      },
    })
  }
}

async function lowVersion() {
  await alert('提示', '您的当前版本太低,请重新启动并选择立即升级!')
  endSession()
  exitApp()
}

/** The mall's edition: whatever isn't accepted is a failure. */
export class ExCommunication_mall {
  private readonly base = baseOf('QX_MARK')

  Get = <A>(
    path: string,
    record: object,
    success: (answer: A) => void,
    failure: (problem: AnyReply) => void,
  ) => {
    const pairs = Object.entries(record).filter(([, value]) => value !== undefined && value !== null)
    const question = pairs.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')
    this.request({ address: question ? `${path}?${question}` : path }, success, failure)
  }
  Post = <A>(
    path: string,
    record: object,
    success: (answer: A) => void,
    failure: (problem: AnyReply) => void,
  ) => this.request({ method: 'POST', address: path, body: record }, success, failure)

  private request<A>(
    request: HttpRequest,
    success: (answer: A) => void,
    failure: (problem: AnyReply) => void,
  ) {
    const { token, AppVersion, unitId } = headers()
    ExLoader.Show()
    void exchange({
      request: {
        ...request,
        address: this.base && `${this.base}/api/${request.address}`,
        headers: { token, AppVersion, unitId },
        timeout: 30_000,
      },
      isRepeat: () => false,
      repeated() {},
      answered(answer) {
        ExLoader.forcesHide()
        if (answer.result === 1) return success(answer as never)
        const told = { [-1]: notLogin, [-9]: lowVersion }[answer.result]
        void told?.()
        failure(told ? NO_ANSWER : answer)
      },
      unanswered() {
        ExLoader.forcesHide()
        void connectFail(SLOW)
        failure(NO_ANSWER)
      },
    })
  }
}

/** A request to a full address, outside the classes: not counted, not guarded, and its result is the caller's. */
export function plainRequest<A, D = undefined>(
  request: HttpRequest,
  success: Heard<AnswerText<A>, D>,
  failure: (problem: AnyReply, data: D) => void,
  data?: D,
) {
  answerTo(request).then(
    ({ text }) => success(text, data as D),
    () => failure(NO_ANSWER, data as D),
  )
}

function plainHeaders() {
  const { token, unitId, appId } = getHeaderInfo()
  return { token, unitId, appId }
}
export const simpelGet = <A, D = undefined>(
  address: string,
  success: Heard<AnswerText<A>, D>,
  failure: (problem: AnyReply, data: D) => void,
  data?: D,
) => plainRequest({ address, headers: plainHeaders(), timeout: 50_000 }, success, failure, data)
export const simpelPost = <A, D = undefined>(
  address: string,
  body: unknown,
  success: Heard<AnswerText<A>, D>,
  failure: (problem: AnyReply, data: D) => void,
  data?: D,
) =>
  plainRequest(
    { method: 'POST', address, headers: plainHeaders(), body: body ?? {}, timeout: 50_000 },
    success,
    failure,
    data,
  )

type Operation<Inputs extends unknown[], A> = (
  ...all: [...Inputs, success: (answer: A) => void, failure: (problem?: Problem) => void]
) => unknown
type Parsed<A> = A extends AnswerText<infer Record> ? Record : A

/**
 * Makes an operation of a service object something to await: `await ask(records.addBorn, farrowing)`. The operation
 * must not need its `this`. Without an answer `result` is 0 and `msg` empty, since the user was told already.
 */
export const ask = <Inputs extends unknown[], A>(operation: Operation<Inputs, A>, ...inputs: Inputs) =>
  new Promise<Parsed<A>>(resolve => {
    const give = (answer: unknown) => resolve(answer as never)
    operation(
      ...inputs,
      answer => give(typeof answer === 'string' ? JSON.parse(answer) : answer),
      problem => give(typeof problem === 'object' ? problem : NO_ANSWER),
    )
  })

/** A refusal has a text. Without one no answer came back, and the user has been told. */
export const isAnswer = ({ result, msg }: AnyReply) => result === 1 || Boolean(msg)

/** The same, but null when no answer came, for pages with words of their own for that. */
export async function answerOrNull<Inputs extends unknown[], A>(
  operation: Operation<Inputs, A>,
  ...inputs: Inputs
) {
  const answer = await ask(operation, ...inputs)
  return answer === NO_ANSWER ? null : answer
}

/**
 * The answer when it was accepted; else null, and the user has been told why: a refusal in whatever words it came, or
 * `failure`, the page's own text where the back-end gives none.
 */
export function accepted<A extends AnyReply>(answer: A, failure?: string) {
  if (answer.result === 1) return answer
  if (answer.msg) toast(answer.msg, 2000, Middle)
  else if (failure) void connectFail(failure)
  return null
}

/** The usual way to ask: the accepted answer, or null. */
export const wanted = async <Inputs extends unknown[], A>(
  operation: Operation<Inputs, A>,
  ...inputs: Inputs
) => accepted((await ask(operation, ...inputs)) as Parsed<A> & AnyReply)
