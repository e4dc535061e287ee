import { post } from './action'
import { Packed } from './fields'

/** An order as the back-end signs it for the messenger or the wallet, which get it as JSON text. */
export interface SignedOrder {
  orderNumber: string
  /** In yuan. */
  amount: number
  signature: string
}

/** Sent by the messenger or the wallet with that very text, before the app hears that the order is paid. */
export const payNotify = post('/pay/notify', { payInfo: Packed })
