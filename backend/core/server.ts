import Fastify, { type FastifyInstance, type FastifyRequest } from 'fastify'
import multipart from '@fastify/multipart'
import { actions, type Actions } from './actions'
import { boundServer } from './connections'
import type { Context } from './context'
import { damageOf } from './damage'
import { allowOwnOrigins } from './origins'
import { servePages } from './pages'
import { restrictPages } from './policy'
import { Refusal } from './replies'
import { senderOf } from './senders'
import { sentBy } from './sessions'
import { turns } from './turns'

/** A folder of `backend/` registers its requests through one such function. */
export type Service = (on: Actions, ctx: Context, app: FastifyInstance) => void

/** A value that doesn't decode is taken as it came; a "+" stays a "+". */
function readPairs(text: string) {
  const pairs: Record<string, string> = Object.create(null)
  for (const pair of text.split('&')) {
    if (!pair) continue
    const cut = pair.indexOf('=')
    const [name, value] = cut < 0 ? [pair, ''] : [pair.slice(0, cut), pair.slice(cut + 1)]
    pairs[decoded(name)] = decoded(value)
  }
  return { ...pairs }
}
function decoded(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

const withoutEnding = (path: string): string => {
  let end = path.length
  while (path.endsWith('.json', end)) end -= 5
  return path.slice(0, end)
}

/** "/api//ep/addBreedRec.json?" and "/api/ep/addBreedRec" are one address. */
function plainAddress(url = '/') {
  const cut = url.indexOf('?')
  const [path, query] = cut < 0 ? [url, ''] : [url.slice(0, cut), url.slice(cut)]
  const single = path.replace(/\/{2,}/g, '/')
  return (single.startsWith('/api/') ? withoutEnding(single) : single) + query
}

/** Twice what the longest lists of any form hold. */
const MOST_VALUES = 60_000

/** More than any form has. */
const MOST_FIELDS = 1000
function readForm(text: string) {
  if (text.split('&', MOST_FIELDS + 1).length > MOST_FIELDS) throw new Refusal('请求内容不正确')
  return readPairs(text.replaceAll('+', ' '))
}

/** Endless lists, and records within records without end, would hold up everybody. */
function readBody(text: string): unknown {
  try {
    if (text.split(',').length > MOST_VALUES) throw new RangeError('too many')
    const body: unknown = text === '' ? {} : JSON.parse(text)
    let level = [body]
    for (let depth = 0; level.length; depth++) {
      if (depth > 20) throw new RangeError('too deep')
      level = level.flatMap(value => (value && typeof value === 'object' ? Object.values(value) : []))
    }
    return body
  } catch {
    throw new Refusal('请求内容不正确')
  }
}

export function buildServer(ctx: Context, services: Service[]): FastifyInstance {
  const app = Fastify({
    // Passwords, codes and identities travel in addresses and bodies: neither is ever logged.
    logger: false,
    // See `senderOf`.
    trustProxy: 'loopback',
    serverFactory: answer => boundServer(answer),
    // Whoever has not logged in sends little.
    bodyLimit: 16_384,
    rewriteUrl: request => plainAddress(request.url),
    routerOptions: { querystringParser: readPairs, ignoreTrailingSlash: true, maxParamLength: 2000 },
  })

  app.removeContentTypeParser(['application/json', 'text/plain'])
  // Each is read when its turn comes.
  const bodies = {
    'application/json': readBody,
    'application/x-www-form-urlencoded': readForm,
  }
  for (const [type, read] of Object.entries(bodies))
    app.addContentTypeParser(type, { parseAs: 'string' }, (_request, text, done) =>
      done(null, () => read(text as string)),
    )
  // Beside its pictures a form has a few short texts.
  app.register(multipart, {
    limits: { fileSize: 10 * 1024 * 1024, files: 4, fields: 10, fieldSize: 1000, parts: 14 },
  })

  let damageTold = -Infinity
  function log(request: FastifyRequest, error: unknown) {
    const damage = damageOf(error, ctx.settings.dataFile)
    if (!damage) return console.error(`${request.method} ${request.routeOptions.url}`, error)
    // Pages go on asking, and each request would tell of the same damage.
    if (ctx.now() - damageTold < 60_000) return
    damageTold = ctx.now()
    ctx.tell(damage)
  }
  app.setErrorHandler((error, request, reply) => {
    reply.header('cache-control', 'no-store')
    if (error instanceof Refusal) return { result: error.result, msg: error.message, ...error.extra }
    const { statusCode: status, code } = error as { statusCode?: number; code?: string }
    if (status && status < 500) return reply.code(status).send({ result: 0, msg: '请求内容不正确' })
    log(request, error)
    if (code === 'SQLITE_FULL') return { result: 0, msg: '服务器的磁盘已满，没有保存' }
    return reply.code(500).send({ result: 0, msg: '服务暂时不可用' })
  })

  allowOwnOrigins(app, ctx)
  restrictPages(app, ctx)
  // Services start once the plug-ins are there, so that they may use them.
  app.register(async inner => {
    const on = actions(inner, ctx)
    for (const service of services) service(on, ctx, inner)
    // After all that services have to wait for.
    const turn = turns()
    inner.addHook('preHandler', async request => {
      await turn(sentBy(ctx, request) ?? senderOf(ctx, request))
      if (typeof request.body === 'function') request.body = request.body()
    })
  })
  servePages(app, ctx)
  return app
}
