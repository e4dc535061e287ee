import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import type { Context } from './context'
import { isSecond, secondAddress } from './origins'
import { nameAsked } from './senders'

const LASTING = 'public, max-age=31536000, immutable'

/**
 * The folders of the built app by the names of their builds, the present one first. A phone that has an older one open
 * goes on with it: its pages couldn't talk to those of another build.
 */
export function buildsOf(appFolder: string) {
  const name = join(appFolder, 'build.txt')
  const older = join(appFolder, '../older')
  return new Map([
    [existsSync(name) ? readFileSync(name, 'utf8') : '', appFolder],
    ...(existsSync(older) ? readdirSync(older) : []).map(build => [build, join(older, build)] as const),
  ])
}

/** The built app, on both ports. */
export function servePages(app: FastifyInstance, { settings }: Context) {
  const { appFolder, publicUrl } = settings
  if (!appFolder || !existsSync(appFolder)) return
  const builds = buildsOf(appFolder)
  const home = publicUrl && new URL(publicUrl)

  // Where the phones' address has a name, whoever comes by another one is led there: log-in and drafts lie in the
  // browser's store, and each host has its own.
  app.addHook('onRequest', async (request, reply) => {
    const path = request.url.split('?')[0]
    if (!home || request.method !== 'GET' || !(path === '/' || path.endsWith('.html'))) return
    const name = nameAsked(request)
    if (!name || name === home.hostname) return
    return reply.redirect(
      `${isSecond(settings, request) ? secondAddress(publicUrl) : home.origin}${request.url}`,
    )
  })

  app.register(fastifyStatic, {
    root: [...builds.values()],
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, file) {
      // Built files carry a digest in their names; pages and the manifest don't.
      const isBuilt = file.includes('/assets/')
      if (!reply.getHeader('cache-control')) reply.header('cache-control', isBuilt ? LASTING : 'no-cache')
      // A page asks for its script with an origin. The phone fetches it ahead without one, and it is to be the same file.
      if (isBuilt) reply.header('vary', 'accept-encoding')
    },
  })

  // The phone names its build when it asks for a frame: then windows open without a network too.
  app.get('/frame.html', (request, reply) => {
    const asked = builds.get(request.url.split('?')[1])
    return reply
      .header('cache-control', asked ? LASTING : 'no-cache')
      .sendFile('frame.html', asked ?? appFolder)
  })
  // The points pages and a goods are asked for by their own address; the frame finds the page by it.
  // Only there: such a page takes the session of its address into its store, which must not be the app's own.
  app.get('/:page(^(?:QX_\\w+|good_detail_content_S)\\.html$)', (request, reply) =>
    isSecond(settings, request) ? reply.sendFile('frame.html', appFolder) : reply.callNotFound(),
  )
}
