/*
 * Sends the mall's requests through `exchange`, with the loader shown from before the sending
 * until the outcome is known. Result 1 reaches `success` as a record. Results -1 and -9 are dealt
 * with here, while other refusals go to `failure` as they came.
 */
import type { HttpRequest } from '@phone/http'
import { alert, exitApp } from '@phone/page'
import { ExLoader } from '../loader'
import { baseOf, endSession, exchange, headers, notLogin } from './exchange'
import { NO_ANSWER, type AnyReply } from './index'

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
    // Only undefined and null drop out: { page: 0, name: null } asks for `page=0`.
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
      // No repeat is turned away, so `repeated` is never called and needn't hide the loader.
      isRepeat: () => false,
      repeated() {},
      answered(answer) {
        ExLoader.forcesHide()
        if (answer.result === 1) return success(answer as never)
        // Both handlers tell the user themselves, hence the empty `NO_ANSWER` for the caller.
        // Neither is awaited, so `failure` doesn't wait until the alert is closed.
        const told = { [-1]: notLogin, [-9]: lowVersion }[answer.result]
        void told?.()
        failure(told ? NO_ANSWER : answer)
      },
      unanswered() {
        ExLoader.forcesHide()
        failure(NO_ANSWER)
      },
    })
  }
}
