/** Stops a request and undoes its step; the text becomes the answer's `msg`. */
export class Refusal extends Error {
  constructor(
    msg: string,
    readonly result = 0,
    readonly extra: Record<string, unknown> = {},
  ) {
    super(msg)
  }
}

// Some pages never show a text that holds one of these.
const UNSEEN = /失败|请稍后|重复请求|超时/

export function refuse(msg: string, extra?: Record<string, unknown>): never {
  if (UNSEEN.test(msg)) throw new Error(`the app would not show this refusal: ${msg}`)
  throw new Refusal(msg, 0, extra)
}
