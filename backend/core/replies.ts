/**
 * Some pages never show a message that contains one of these words. A refusal may contain one by chance, as "超时" in
 * "超时1栏": an invisible sign within the word gets it shown.
 */
const UNSEEN = /失败|请稍后|重复请求|超时/g

/** Stops a request and undoes its step; the text becomes the answer's `msg`. */
export class Refusal extends Error {
  constructor(
    msg: string,
    readonly result = 0,
    readonly extra: Record<string, unknown> = {},
  ) {
    super(msg.replace(UNSEEN, word => [...word].join('\u200b')))
  }
}

export function refuse(msg: string, extra?: Record<string, unknown>): never {
  throw new Refusal(msg, 0, extra)
}
