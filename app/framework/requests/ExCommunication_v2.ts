/*
 * Sends GET and POST to a base address fixed at construction and gives back records: result 1 to
 * `success`, refusals and missing answers to `failure` along with the call data.
 */
import { encodeWhole, versionedAddress, withoutMark } from './addresses'
import { askForRestart, baseOf, exchange, headers, REPEATED, route, type Call, type Send } from './exchange'
import { NO_ANSWER } from './index'

/** The community's services, with versioned addresses; always compatible. */
export class ExCommunication_v2 {
  private readonly base: string

  constructor(bizName: string, name: string) {
    const host = baseOf(bizName)
    // Lower case turns a `QX_` in the name into the `qx_` that `withoutMark` looks for. An empty
    // base makes `exchange` send nothing and end in `unanswered`.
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
      // A text without call data, as `route` gives for -1 and -9, so `failure` has to cope with
      // texts as well as records.
      repeated: () => failure(REPEATED),
      answered: answer =>
        route(
          answer,
          () => success(answer as never, data),
          () => failure(answer, data),
          failure,
        ),
      unanswered: () => failure(NO_ANSWER, data),
    })
  }
}
