import { publish } from '@phone/page'
import { ExStorage, ifRoom } from './storage'
import { numbered } from './unanswered'

export interface HttpRequest {
  method?: 'GET' | 'POST'
  address: string
  headers?: Record<string, string>
  /** Sent as JSON. */
  body?: unknown
  /** Milliseconds. */
  timeout?: number
}

/** A page may close itself right after sending. The browser then still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0

function succeeded(answer: string) {
  try {
    return JSON.parse(answer)?.result === 1
  } catch {
    return false
  }
}

let askedAt = 0
/** Whether the farm was changed on another page after this one last asked for anything. */
export const hasMissedChange = () => Number(ExStorage.Get('farmChanged')) > askedAt

/** The answer's text. Fails without a network, on an HTTP error and after the time-out. */
export async function send({ method = 'GET', address, headers, body, timeout }: HttpRequest) {
  const text = body === undefined ? undefined : JSON.stringify(body)
  const size = text ? new Blob([text]).size : 0
  const keepalive = method === 'POST' && underWay + size < KEPT_ALIVE
  if (keepalive) underWay += size
  if (headers?.token) askedAt = Date.now()
  // Only who is logged in can change records; other hosts get neither token nor number.
  const sent = method === 'POST' && headers?.token ? numbered(address, text ?? '') : null
  try {
    const response = await fetch(address, {
      method,
      headers: {
        'content-type': 'application/json',
        ...(sent && { requestNumber: sent.number }),
        // A page may keep a number of its own.
        ...headers,
      },
      body: text,
      keepalive,
      cache: 'no-store',
      signal: timeout ? AbortSignal.timeout(timeout) : undefined,
    })
    if (!response.ok) throw new Error(`${address}: HTTP ${response.status}`)
    const answer = await response.text()
    // Any other answer leaves open what became of an earlier try.
    if (sent && succeeded(answer)) sent.forget()
    if (response.headers.has('farm-changed')) {
      // What follows from its own change a page sees to itself.
      askedAt = Date.now()
      ifRoom(() => ExStorage.Set('farmChanged', askedAt))
      publish('QX_index_refresh')
    }
    return answer
  } finally {
    if (keepalive) underWay -= size
  }
}
