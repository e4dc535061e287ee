/*
 * Serves a page for the person at the machine and takes in its forms. Each route runs the same
 * guard first, which wants a local request and the signed key, from the address or from the
 * cookie. A form is then written in one transaction and leads back to the page, or to a short page
 * with the reason if it was refused.
 */
import type { FastifyReply, FastifyRequest } from 'fastify'
import { priceKinds } from '@contract/prices'
import { cityByCode } from '@contract/regions'
import { setMaintenance } from '../account/maintenance'
import { answerChannel } from '../chat'
import { html, sendPage } from '../core/html'
import { isSigned } from '../core/signing'
import { Refusal, refuse } from '../core/replies'
import type { Service } from '../core/server'
import { answerDisease } from '../disease/vet'
import { enterPrice } from '../prices/book'
import { deskPage } from './page'

const LOOPBACK = ['127.0.0.1', '::1', '::ffff:127.0.0.1']

/** Only who sits at this machine, and no page of another site that he has open. */
function isAtTheMachine(request: FastifyRequest) {
  const { host = '', origin, 'x-forwarded-for': forwarded } = request.headers
  // A proxy on this machine would also come from a loopback address, so a forwarded request is
  // turned away. The host is checked because a foreign name can point to 127.0.0.1.
  const isLocal =
    LOOPBACK.includes(request.ip) && !forwarded && /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(host)
  return isLocal && (request.method === 'GET' || origin === `http://${host}`)
}

/** In a frame of another page its buttons could be pressed unawares. */
const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'"

type Form = Record<string, string | undefined>

/** For the person at the machine: what vets, service staff, the telephone network and the market would do. */
export const desk: Service = (_on, ctx, app) => {
  const guarded = {
    bodyLimit: 1024 * 1024,
    // The hook runs before the body is read. A reply sent here ends the request; without one the
    // handler follows.
    onRequest: async (request: FastifyRequest, reply: FastifyReply) => {
      const { key } = request.query as { key?: string }
      const kept = /(?:^|; )desk=(\w+)/.exec(request.headers.cookie ?? '')?.[1]
      if (!isAtTheMachine(request) || !isSigned(ctx, 'desk', key ?? kept ?? '')) return reply.code(403).send()
      // The redirect takes the key out of the address bar once the cookie holds it.
      if (key)
        return reply
          .header('set-cookie', `desk=${key}; Path=/desk; HttpOnly; SameSite=Strict`)
          .redirect('/desk')
    },
  }

  app.get('/desk', guarded, (_request, reply) =>
    sendPage(reply.header('content-security-policy', POLICY), '值班台', deskPage(ctx)),
  )

  function onForm(address: string, write: (form: Form) => void) {
    app.post<{ Body: Form }>(address, guarded, (request, reply) => {
      try {
        // A refusal thrown inside undoes the whole form: if the third price is wrong, the first
        // two are not saved either.
        ctx.db.transaction(() => write(request.body ?? {}))()
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        return sendPage(reply, error.message, html`<p><a href="/desk">返回</a></p>`)
      }
      // With 303 the browser fetches the page by GET, so reloading it does not send the form
      // again.
      return reply.redirect('/desk', 303)
    })
  }

  onForm('/desk/reply', ({ disease, channel, text = '' }) => {
    if (disease) answerDisease(ctx, Number(disease), text)
    else answerChannel(ctx, Number(channel), text)
  })

  onForm('/desk/price', form => {
    const city = cityByCode(form.city ?? '') ?? refuse('请选择城市')
    for (const kind of Object.keys(priceKinds).map(Number)) {
      const typed = form[`kind${kind}`]?.trim()
      if (!typed) continue
      const yuan = Number(typed)
      // Written as a negation so that NaN is refused too: "12,5" becomes NaN, for which both
      // comparisons are false.
      if (!(yuan > 0 && yuan < 1000)) refuse('请填写正确的价格')
      enterPrice(ctx, city.code, kind, yuan)
    }
  })

  onForm('/desk/maintenance', ({ state }) => setMaintenance(ctx, state === 'on'))
}
