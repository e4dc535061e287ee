/** How an order is paid: by the wallet or the messenger, each with the order as the mall has signed it. */
import { toast } from '@phone/page'
import { paySignedOrder } from '@phone/wallet'
import { APP_ID } from '@/framework/settings'
import { read } from '@/framework/storage'
import { Action, WeixinCommForDealer, WeixinCommShared } from '@/session/messenger'

/** The messenger's layer for this edition of the app; the user hears when there is none. */
export function messengerOfApp() {
  const messenger = { [APP_ID]: WeixinCommShared, FLSJ: WeixinCommForDealer }[
    read('appInfo')?.appId ?? APP_ID
  ]
  if (!messenger) toast('抱歉，无法识别身份信息')
  return messenger
}

/** Paid, not paid, or null when the payment never began or nobody knows how it ended; the user has been told. */
export async function payWithWallet(order: string, isPaid: () => Promise<boolean | null>) {
  const { error, message } = await paySignedOrder(order)
  const paid = !error || (await isPaid())
  if (paid !== null) toast(paid ? '支付成功' : `支付失败: ${message}`)
  return paid
}
export async function payWithMessenger(order: object | string, isPaid: () => Promise<boolean | null>) {
  let paid: boolean | null = null
  await messengerOfApp()?.weixinInit(Action.Pay, {
    param: order,
    isPaid,
    weixinPaySucc: () => void (paid = true),
    weixinPayFail: () => void (paid = false),
  })
  if (paid !== null) toast(paid ? '支付成功' : '支付失败')
  return paid
}
