/** The wallet's payments. What only its user could decide is asked on a screen of the wallet. */
import { ask } from './link'
import type { OutsideApp } from './outside'
import { amountOf, reportPayment, yuan } from './payment'
import { askProvider, type ProviderAnswer } from './providers'

export interface WalletAnswer {
  /** Not paid; `message` says why. */
  error: boolean
  message: string
}

async function pay(
  amount: string,
  text: string,
  report: () => Promise<ProviderAnswer>,
): Promise<WalletAnswer> {
  const button = await ask<number>('openApp', {
    name: '支付宝',
    look: 'wallet',
    title: amount,
    text: `${text}\n示例环境，不会真的扣款。`,
    buttons: [{ text: '确认付款' }, { text: '付款失败' }, { text: '取消付款' }],
  } satisfies OutsideApp)
  if (button === 1) return { error: true, message: '订单支付失败' }
  if (button !== 0) return { error: true, message: '用户中途取消' }
  const { result, msg } = await report()
  return result === 1 ? { error: false, message: '' } : { error: true, message: msg || '付款未完成' }
}

/** Pays an order that the shop's server has signed. */
export const paySignedOrder = (order: string) =>
  pay(amountOf(order), '向 丰栏精选 付款', () => reportPayment(order))

export interface Merchant {
  partner: string
  seller: string
  rsaPublic: string
  /** The wallet reports a payment here, with these headers. */
  notifyUrl: string
  headers?: Record<string, string>
}
let merchant: Merchant | null = null
export const setMerchant = (to: Merchant) => void (merchant = to)

export interface WalletOrder {
  number: string
  subject: string
  body: string
  amount: string
}
/** Pays to the merchant set before. */
export async function payOrder({ number, subject, body, amount }: WalletOrder): Promise<WalletAnswer> {
  const to = merchant
  if (!to) return { error: true, message: '商户信息未设置' }
  return pay(yuan(amount), `${subject} ${body}\n订单 ${number}`, () =>
    askProvider(to.notifyUrl, { orderNumber: number }, to.headers),
  )
}
