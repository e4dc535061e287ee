import { computed, ref } from 'vue'
import type { CartLine } from '@contract/store'
import { wanted } from '@/framework/requests'
import { bizShopCart } from './services'

/** The goods of the cart that `goodsIds` names, joined by commas; none means all. */
export function useCart(goodsIds: string) {
  const cart = new bizShopCart()
  const lines = ref<CartLine[]>([])
  const state = ref<'loading' | 'ready' | 'failed'>('loading')

  /** Steps go out one after another, so the last one holds, and its answer alone is shown. */
  let last: Promise<unknown> = Promise.resolve()
  let steps = 0

  async function load() {
    if (state.value === 'failed') state.value = 'loading'
    let answer, known
    do {
      await last
      known = steps
      answer = await wanted(cart.GetRemoteShoppingCart, goodsIds)
    } while (known < steps)
    state.value = answer ? 'ready' : 'failed'
    if (answer) lines.value = answer.data
  }
  /**
   * The cart's answer no longer has goods of quantity 0. Their line stays, so that another number can be typed. Goods
   * that went with an order are missing too, and keep their number.
   */
  function change(changes: { goodsId: number; qty: number }[]) {
    const step = ++steps
    const show = (known: { goodsId: number; qty: number }[]) =>
      void (lines.value = lines.value.map(line => ({
        ...line,
        ...known.find(({ goodsId }) => goodsId === line.goodsId),
      })))
    show(changes)
    last = last.then(async () => {
      const answer = await wanted(cart.EditRemoteShopCart, changes)
      if (!answer) void load()
      else if (step === steps) show([...answer.data, ...changes.map(({ goodsId }) => ({ goodsId, qty: 0 }))])
    })
  }
  function remove(goodsIds: number[]) {
    lines.value = lines.value.filter(({ goodsId }) => !goodsIds.includes(goodsId))
    change(goodsIds.map(goodsId => ({ goodsId, qty: 0 })))
  }
  const count = computed(() => lines.value.reduce((sum, { qty }) => sum + qty, 0))
  const money = computed(() => lines.value.reduce((sum, { qty, price }) => sum + qty * price, 0).toFixed(2))
  return { lines, state, load, change, remove, count, money }
}
