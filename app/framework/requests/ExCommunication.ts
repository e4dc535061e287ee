/*
 * Turns what a caller asks for into a request and brings the answer back as text or as a record.
 * `Post` and `Get` build address and headers, then `request` hands them to `exchange`, which
 * checks for repeats, sends and calls back once. `Login` and `GetListMap` go round `exchange`, so
 * they are neither counted as open nor checked for repeats. The host read at construction serves
 * two address forms; the others look up their base at each request.
 */
import { send, type HttpRequest } from '@phone/http'
import { connectFail, ExApp } from '../messages'
import { settings } from '../settings'
import {
  plainQuery,
  query,
  versionedAddress,
  withoutLast,
  withoutMark,
  wordsOf,
  type Indata,
} from './addresses'
import {
  answerTo,
  askForRestart,
  baseOf,
  exchange,
  headers,
  REPEATED,
  route,
  SLOW,
  type Call,
  type Exchange,
  type Send,
} from './exchange'
import { NO_ANSWER, type AnswerText, type Failed, type Heard } from './index'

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
    // An entry that names no address gives null and asks for a restart; one that can't be parsed
    // doesn't. With an empty `host`, forms 2 and 6 get no address and their requests end in
    // `unanswered`.
    const host = baseOf(bizName)
    this.host = host ?? ''
    if (host === null) void askForRestart()
  }

  /**
   * A field and not a method, so that it keeps its `this` when passed to `ask`.
   */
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
        // Plain callers get `succeed` for refusals too, so of all answers only -1 and -9 reach
        // their `failure`, with an empty text.
        route(answer, succeed, records ? () => failure(answer, data) : succeed, failure)
      },
      unanswered() {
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
    // For `QX_PigRecord2` the array [12, 3] becomes `/12/3`; otherwise { id: 5 } becomes `?id=5&`,
    // and each form below treats the last "&" in its own way.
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
        // Where there is a "?" the last character goes: `?id=5&` loses its "&", and empty params
        // lose their bare "?". A path of plain values stays whole.
        return withoutLast(`${module}/${action}${rest()}`, '?')
      case 4: {
        const path = [base, words.applicationName, words.moduelName, words.version, words.eventWord].join('/')
        const address = path + plainQuery(params)
        // Without pairs there is no "&" to find, so `lastIndexOf` gives -1 and the slice takes off
        // the bare "?"; `?a=1&` becomes `?a=1`.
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
    // Both handlers go to one `then`, so an error thrown in `success` doesn't lead to `failure`.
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
    // Sent without `answerTo`, which would reject the wrapped answer because it isn't JSON.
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
