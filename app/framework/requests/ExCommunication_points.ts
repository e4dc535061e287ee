/*
 * Builds one form of address, sends it through `exchange` with a repeat check of its own, and
 * gives the answer's text to `success` whatever its result, except for -1.
 */
import { ExApp, isMomentAgo, recordRequest } from '../messages'
import { ExStorage, read } from '../storage'
import { plainQuery, withoutMark, type Indata } from './addresses'
import { baseOf, exchange, headers, notLogin } from './exchange'
import type { AnswerText, Failed, Heard } from './index'

/** The edition of the points pages, which are served apart and get farm and token handed over. */
export class ExCommunication_points {
  constructor(private readonly bizName: string) {}

  /**
   * Needs its `this`, so `ask` can't take it bare. The values of `params` go into the address
   * unencoded.
   */
  Get<A>({ domain, version, action, params }: Indata, success: Heard<AnswerText<A>>, failure: Failed) {
    const base = baseOf(this.bizName)
    const { token, unitId } = headers()
    void exchange({
      request: {
        address: withoutMark(base && `${base}/api/${domain}/${version}/${action}${plainQuery(params)}`),
        headers: { token, unitId, AppVersion: ExStorage.Get('AppVersion') },
        timeout: 50_000,
      },
      // A repeat isn't recorded, so it doesn't move the time from which the next one is measured.
      isRepeat(address) {
        const last = read('lastUrlInfo')
        const now = Date.now()
        if (last?.lastUrl === address && isMomentAgo(last, now)) return true
        recordRequest(address, now)
        return false
      },
      repeated: () => failure(''),
      answered({ result }, text) {
        // With -1 neither callback runs: the session ends and the window closes instead. With -9
        // `success` still gets the text.
        if (result === -1) return notLogin()
        if (result === -9) void ExApp.chckVersionFail()
        success(text, undefined)
      },
      unanswered: () => failure(''),
    })
  }
}
