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
}

/** The answer's text. Fails without a network, on an HTTP error and after the time-out. */
export async function send(request: HttpRequest) {
  // A page from another address sends for itself.
  const text = hasPhone() ? await ask<string | null>('send', request) : (await deliver(request)).text
  if (text === null) throw new Error(`${request.address}: no answer`)
  return text
}

/** The browser ends the request with its sender. `changed` says whose records the back-end has changed. */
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
  if (!response.ok) throw new Error(`${address}: HTTP ${response.status}`)
  return { text: await response.text(), changed: response.headers.get('changed') }
}

/** Not `randomUUID`: browsers have that only where pages come over https. */
export const newNumber = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
