/** What the messenger's and the wallet's payments share: the signed order, shown to the user and told to the shop. */
import type { Input } from '@contract/action'
import type { payNotify, SignedOrder } from '@contract/payment'
import { askProvider, ownSession } from './providers'

export function amountOf(signedOrder: string) {
  const { amount } = JSON.parse(signedOrder) as SignedOrder
  return yuan(amount)
}
export const yuan = (amount: number | string) => `¥${Number(amount).toFixed(2)}`

/** The provider tells the shop before the app hears of the payment, so that its lists show the order as paid. */
export const reportPayment = (signedOrder: string) =>
  askProvider('/pay/notify', { payInfo: signedOrder } satisfies Input<typeof payNotify>, ownSession())
