import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import type { Context } from './context'
import { addressFor } from './origins'
import { buildsOf } from './pages'

/** Web addresses that the app was built with, as the policy names their hosts. */
const builtIn = () =>
  Object.values((import.meta.env ?? {}) as Record<string, unknown>)
    .map(value => /^https?:\/\/[^/]+/.exec(String(value))?.[0].replace('{s}', '*'))
    .filter(host => host !== undefined)

/** The pages' first script stands in the pages themselves, for browsers that know no other kind; see vite.config.ts. */
function firstScript(appFolder: string) {
  const page = join(appFolder, 'index.html')
  const [, text] = (existsSync(page) && /<script>([^]+?)<\/script>/.exec(readFileSync(page, 'utf8'))) || []
  return text ? [`'sha256-${createHash('sha256').update(text).digest('base64')}'`] : []
}

/** Every page says what it may load and whom it may ask, whatever somebody has managed to write into it. */
export function restrictPages(app: FastifyInstance, { settings }: Context) {
  const outside = new Set(builtIn())
  const firstScripts = new Set([...buildsOf(settings.appFolder).values()].flatMap(firstScript))
  function policy(home: string) {
    const hosts = ["'self'", home, ...outside].join(' ')
    return [
      "default-src 'none'",
      ["script-src 'self'", ...firstScripts].join(' '),
      "style-src 'self' 'unsafe-inline'",
      `img-src ${hosts} data: blob:`,
      `connect-src ${hosts} blob:`,
      "font-src 'self' data:",
      "manifest-src 'self'",
      // Adverts and price pages of other hosts.
      "frame-src 'self' http: https:",
      `frame-ancestors 'self' ${home}`,
      "base-uri 'none'",
      "form-action 'self'",
      "object-src 'none'",
    ].join('; ')
  }

  app.addHook('onSend', async (request, reply) => {
    reply.header('x-content-type-options', 'nosniff')
    if (!String(reply.getHeader('content-type')).startsWith('text/html')) return
    for (const [name, value] of [
      ['content-security-policy', policy(new URL(addressFor(request, settings)).origin)],
      ['referrer-policy', 'no-referrer'],
    ])
      if (!reply.hasHeader(name)) reply.header(name, value)
  })
}
