/** Requests to the back-end. The phone sends them for its pages, so that it hears also what a closed page can't. */
import { ask, hasPhone } from './link'

export interface HttpRequest {
  method?: 'GET' | 'POST'
  address: string
  headers?: Record<string, string>
  /** Sent as JSON. */
  body?: unknown
  /** Milliseconds. */
  timeout?: number
  /** On which of its page's forms it was made. */
  form?: string
}

let form: string | undefined
/** What `work` sends is made on this form. */
export async function onForm<T>(name: string, work: () => Promise<T>) {
  form = name
  try {
    return await work()
  } finally {
    // Another one may have begun meanwhile.
    if (form === name) form = undefined
  }
}

/** The answer's text. Fails without a network, on an HTTP error and after the time-out. */
export async function send(request: HttpRequest) {
  // A page from another address sends for itself.
  const text = hasPhone()
    ? await ask<string | null>('send', { form, ...request })
    : (await deliver(request)).text
  if (text === null) throw new Error(`${request.address}: no answer`)
  return text
}

/** Asked again, the system would say the same. */
export class AnsweredError extends Error {}
/** While it starts, a proxy answers in its place. */
const NOT_THERE = [502, 503, 504]

/** The browser ends the request with its sender. `changed` says that the back-end has changed records. */
export async function deliver(
  { method = 'GET', address, headers, body, timeout }: HttpRequest,
  sender: Pick<Window, 'fetch'> = window,
  keepalive = false,
) {
  const response = await sender.fetch(address, {
    method,
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
    keepalive,
    cache: 'no-store',
    signal: timeout ? AbortSignal.timeout(timeout) : undefined,
  })
  if (!response.ok)
    throw new (NOT_THERE.includes(response.status) ? Error : AnsweredError)(
      `${address}: HTTP ${response.status}`,
    )
  return {
    text: await response.text(),
    changed: response.headers.get('changed'),
    date: response.headers.get('date'),
  }
}

/** Not `randomUUID`: browsers have that only where pages come over https. */
export const newNumber = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
