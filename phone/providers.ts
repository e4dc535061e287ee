/** The back-end answers for outside providers, such as the one that knows the messenger's users or takes payments. */
const { VITE_PROVIDERS: BASE = '' } = import.meta.env as Record<string, string | undefined>

export interface ProviderAnswer {
  result: number
  msg?: string
}

/** Reaches its server even when the page closes at once. Without an answer it says why in `msg`. */
export async function askProvider<A>(path: string, body?: unknown, headers: Record<string, string> = {}) {
  const address = /^https?:/.test(path) ? path : BASE + path
  try {
    const answer = await fetch(address, {
      ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
      headers: { ...(body !== undefined && { 'content-type': 'application/json' }), ...headers },
      keepalive: true,
    })
    return (await answer.json()) as ProviderAnswer & Partial<A>
  } catch {
    return { result: 0, msg: '网络连接异常' } as ProviderAnswer & Partial<A>
  }
}
