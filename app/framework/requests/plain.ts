/** Requests to full addresses, outside the classes. */
import type { HttpRequest } from '@phone/http'
import { answerTo, getHeaderInfo } from './exchange'
import { NO_ANSWER, type AnswerText, type AnyReply, type Heard } from './index'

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
