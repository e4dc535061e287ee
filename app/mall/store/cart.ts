import { toast } from '@phone/page'
import { wanted } from '@/framework/requests'
import type { bizShopCart } from './services'

/** Puts one piece into the cart; false when it was refused, and the user knows why. */
export async function addToCart(cart: bizShopCart, goodsId: number | string) {
  const answer = await wanted(cart.AddRemoteItem, goodsId, 1)
  if (!answer) return false
  toast('添加成功.', 1000)
  cart.AddLoclItem(answer.goodsId)
  return true
}
