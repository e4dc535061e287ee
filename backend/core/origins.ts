import type { FastifyInstance } from 'fastify'
import { CHANGED } from './actions'
import type { Context } from './context'

/** The app itself, and the pages that run on the second port. */
function ownOrigins({ publicUrl, appOrigins }: Context['settings']) {
  const first = new URL(publicUrl)
  const second = secondAddress(publicUrl)
  return [first.origin, new URL(second).origin, ...appOrigins]
}

export function secondAddress(publicUrl: string) {
  const address = new URL(publicUrl)
  const port = Number(address.port || (address.protocol === 'https:' ? 443 : 80))
  address.port = String(port + 1)
  return address.origin
}

export function allowOwnOrigins(app: FastifyInstance, ctx: Context) {
  const allowed = new Set(ownOrigins(ctx.settings))
  app.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers
    reply.header('vary', 'origin')
    if (!origin || !allowed.has(origin)) return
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
}
