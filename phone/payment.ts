/** What the messenger's and the wallet's payments share: the signed order, shown to the user and told to the shop. */
import { askProvider } from './providers'

/** A signed order is a record in JSON or a text like a web query; both name the amount. */
export function amountOf(signedOrder: string) {
  let order: Record<string, unknown>
  try {
    order = JSON.parse(signedOrder)
  } catch {
    order = Object.fromEntries(new URLSearchParams(signedOrder))
  }
  const amount = Number(order.amount ?? order.total_amount)
  return amount ? yuan(amount) : '付款'
}
export const yuan = (amount: number | string) => `¥${Number(amount).toFixed(2)}`

/** The provider tells the shop before the app hears of the payment, so that its lists show the order as paid. */
export const reportPayment = (signedOrder: string) => askProvider('/pay/notify', { payInfo: signedOrder })
