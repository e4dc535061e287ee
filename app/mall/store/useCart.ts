import { computed, ref } from 'vue'
import type { CartLine } from '@contract/store'
import { wanted } from '@/framework/requests'
import { bizShopCart } from './services'

/** The goods of the cart that `goodsIds` names, joined by commas; none means all. */
export function useCart(goodsIds: string) {
  const cart = new bizShopCart()
  const lines = ref<CartLine[]>([])
  const state = ref<'loading' | 'ready' | 'failed'>('loading')

  async function load() {
    if (state.value === 'failed') state.value = 'loading'
    const answer = await wanted(cart.GetRemoteShoppingCart, goodsIds)
    state.value = answer ? 'ready' : 'failed'
    if (answer) lines.value = answer.data
  }
  /**
   * At quantity 0 the cart loses the goods, and their line stays to be typed on. Steps go out one after another, so the
   * last one holds.
   */
  let last: Promise<unknown> = Promise.resolve()
  function change(changes: { goodsId: number; qty: number }[]) {
    for (const { goodsId, qty } of changes)
      lines.value = lines.value.map(line => (line.goodsId === goodsId ? { ...line, qty } : line))
    last = last.then(async () => {
      const answer = await wanted(cart.EditRemoteShopCart, changes)
      if (!answer) return load()
      lines.value = lines.value.map(
        line => answer.data.find(({ goodsId }) => goodsId === line.goodsId) ?? { ...line, qty: 0 },
      )
    })
    return last
  }
  function remove(goodsIds: number[]) {
    lines.value = lines.value.filter(({ goodsId }) => !goodsIds.includes(goodsId))
    return change(goodsIds.map(goodsId => ({ goodsId, qty: 0 })))
  }
  const count = computed(() => lines.value.reduce((sum, { qty }) => sum + qty, 0))
  const money = computed(() => lines.value.reduce((sum, { qty, price }) => sum + qty * price, 0).toFixed(2))
  return { lines, state, load, change, remove, count, money }
}
