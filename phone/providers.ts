/** The back-end answers for outside providers, such as the one that knows the messenger's users or takes payments. */
import { send } from './http'

const { VITE_PROVIDERS: BASE = '' } = import.meta.env as Record<string, string | undefined>

export interface ProviderAnswer {
  result: number
  msg?: string
}

/** Never for another host. */
export const ownSession = (): Record<string, string> =>
  BASE ? {} : { token: localStorage.getItem('mytoken') ?? '' }

/**
 * What is sent with a session reaches its server also when the page closes at once, and other pages then load again.
 * Without an answer it says why in `msg`.
 */
export async function askProvider<A>(path: string, body?: unknown, headers: Record<string, string> = {}) {
  const address = /^https?:/.test(path) ? path : BASE + path
  try {
    const text = await send({ method: body === undefined ? 'GET' : 'POST', address, headers, body })
    return JSON.parse(text) as ProviderAnswer & Partial<A>
  } catch {
    return { result: 0, msg: '网络连接异常' } as ProviderAnswer & Partial<A>
  }
}
