import { AsyncLocalStorage } from 'node:async_hooks'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { CHANGED } from './actions'
import type { Context, Settings } from './context'

/** The points pages ask by the next port. */
export const isSecond = ({ port }: Settings, request: FastifyRequest) => request.socket.localPort === port + 1

function besides(address: string, ports: number) {
  const url = new URL(address)
  url.port = String(Number(url.port || (url.protocol === 'https:' ? 443 : 80)) + ports)
  return url.origin
}
export const secondAddress = (first: string) => besides(first, 1)

/** As long as the name of a machine may be, with its port. */
const ADDRESS = /^https?:\/\/.{1,260}$/

/**
 * Where phones find this system: at the address that PUBLIC_URL names, else at the one that this request has reached.
 * The machine's own may come late, change, or be one of several.
 */
export function addressFor(request: FastifyRequest, settings: Settings) {
  if (settings.publicUrl) return settings.publicUrl
  const reached = `${request.protocol}://${request.host}`
  if (!ADDRESS.test(reached) || !URL.canParse(reached)) return `http://127.0.0.1:${settings.port}`
  return besides(reached, isSecond(settings, request) ? -1 : 0)
}

const reachedAt = new AsyncLocalStorage<string>()
/** The same for code that answers a request, but doesn't get it handed over. */
export const ownAddress = ({ settings }: Context) => reachedAt.getStore() ?? settings.publicUrl

export function allowOwnOrigins(app: FastifyInstance, { settings }: Context) {
  /** The app itself, and the pages that run on the second port. */
  function isOwn(origin: string, request: FastifyRequest) {
    const first = addressFor(request, settings)
    return [new URL(first).origin, secondAddress(first), ...settings.appOrigins].includes(origin)
  }

  app.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers
    reply.header('vary', 'origin')
    if (!origin || !isOwn(origin, request)) return
    reply.header('access-control-allow-origin', origin)
    reply.header('access-control-allow-credentials', 'true')
    reply.header('access-control-expose-headers', CHANGED)
    if (request.method !== 'OPTIONS') return
    return reply
      .header('access-control-allow-methods', 'GET, POST')
      .header(
        'access-control-allow-headers',
        'token, AppVersion, appVersion, unitId, appId, requestNumber, content-type',
      )
      .header('access-control-max-age', '600')
      .code(204)
      .send()
  })
  app.options('/*', async (_request, reply) => reply.code(204).send())
  // Only once the body has been read: what is stored here earlier is lost while that happens.
  app.addHook('preHandler', (request, _reply, done) => reachedAt.run(addressFor(request, settings), done))
}
