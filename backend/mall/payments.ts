/*
 * Takes an order from unpaid to paid by two routes. The buyer reads a signed statement of order
 * number and amount, and a notice brings it back to be checked against a signature over the same
 * text. A friend instead submits a form on a small web page. Both routes end in the same database
 * step, which sets the time of payment once.
 */
import { OrderState } from '@contract/codes'
import { payInfo } from '@contract/mall'
import { payNotify, type SignedOrder } from '@contract/payment'
import type { Context } from '../core/context'
import { inOneStep } from '../core/database'
import { html, sendPage } from '../core/html'
import { Refusal, refuse } from '../core/replies'
import type { Service } from '../core/server'
import { isSigned, signatureOf } from '../core/signing'
import { amountDue, orderByNumber, ownOrder, type OrderRow } from './orders'
import { orderState } from './orderState'

const CANNOT = '该订单不能支付'

/**
 * Signing and checking must build exactly this text, so a change of format voids signatures
 * already handed out. An amount of 12.50 is printed as 12.5 on both sides.
 */
const proof = (sn: string, amount: number) => `order ${sn} ${amount}`

function signed(ctx: Context, order: OrderRow): SignedOrder {
  const amount = amountDue(order)
  return { orderNumber: order.sn, amount, signature: signatureOf(ctx, proof(order.sn, amount)) }
}

/** False when it was paid before: a notice may come twice, and a friend may pay what is paid already. */
const pay = (ctx: Context, sn: string) =>
  inOneStep(ctx.db, () => {
    const order = orderByNumber(ctx, sn)
    // Comes before the check of the state, so that a repeat gives false rather than a refusal.
    if (order.paid_at) return false
    if (orderState(order, ctx.now()) !== OrderState.Unpaid) refuse(CANNOT)
    ctx.db.prepare('update mall_order set paid_at = ? where id = ?').run(ctx.now(), order.id)
    return true
  })

/**
 * Text that is no JSON, or is a bare null, throws and is refused. Missing fields don't throw: they
 * become 'undefined' or NaN and are left to the signature check.
 */
function noticeIn(text: string): SignedOrder {
  try {
    const { orderNumber, amount, signature } = JSON.parse(text)
    return { orderNumber: String(orderNumber), amount: Number(amount), signature: String(signature) }
  } catch {
    return refuse(CANNOT)
  }
}

export const payments: Service = (on, ctx, app) => {
  on.read(payInfo, ({ orderNumber, way }, who) => {
    const order = ownOrder(ctx, who, orderNumber)
    // The state depends on the time, so pay checks it again later.
    if (orderState(order, ctx.now()) !== OrderState.Unpaid) refuse(CANNOT)
    const obj = signed(ctx, order)
    return { data: { obj: way === 'WX' ? obj : JSON.stringify(obj) } }
  })

  on.open(
    payNotify,
    ({ payInfo }) => {
      const { orderNumber, amount, signature } = noticeIn(payInfo)
      if (!isSigned(ctx, proof(orderNumber, amount), signature)) refuse(CANNOT)
      // The result is ignored: a repeated notice is answered like the first.
      pay(ctx, orderNumber)
    },
    { changes: true },
  )

  // A friend pays on a page that his messenger opens. The link holds the order's number, the page its amount.
  const FRIENDS_PAGE = '/wechat/weixin.html'
  app.get('/connect/oauth2/authorize', (request, reply) => {
    const { state = '' } = request.query as { state?: string }
    return reply.redirect(`${FRIENDS_PAGE}?state=${encodeURIComponent(state)}`)
  })
  app.get(FRIENDS_PAGE, (request, reply) => {
    const { state = '' } = request.query as { state?: string }
    try {
      const order = orderByNumber(ctx, state)
      if (orderState(order, ctx.now()) !== OrderState.Unpaid) refuse(CANNOT)
      return sendPage(
        reply,
        '代付订单',
        html`<p>您的朋友请您代付一笔订单。</p>
          <h2>¥${amountDue(order).toFixed(2)}</h2>
          <form method="post" action="${FRIENDS_PAGE}">
            <input type="hidden" name="state" value="${order.sn}" />
            <button>确认付款</button>
          </form>
          <p class="note">示例环境，不会真的扣款。</p>`,
      )
    } catch (error) {
      // Refusals become a page with their message; other errors go on to the server.
      if (!(error instanceof Refusal)) throw error
      return sendPage(reply, error.message, html``)
    }
  })
  app.post<{ Body: { state?: string } }>(FRIENDS_PAGE, (request, reply) => {
    try {
      // Here false does become a refusal, which the catch below shows as a page.
      if (!pay(ctx, String(request.body?.state ?? ''))) refuse('该订单已付过款，无需再付')
      return sendPage(reply, '付款成功', html`<p>感谢您的帮助，您的朋友会看到订单已付款。</p>`)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return sendPage(reply, error.message, html``)
    }
  })
}
