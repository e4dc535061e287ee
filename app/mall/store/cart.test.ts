// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import { farm, open, phone } from '@/testPage'
import QX_shoppingcart_content from '../pages/QX_shoppingcart_content.vue'

// Runs the cart page against a small store whose answers are held back, to show that late answers
// don't undo what the user did meanwhile.
vi.mock('@phone/page')

/** A store whose answers come when the test lets them. */
function store(cart: Record<number, number>) {
  write('QX_Store', { api: 'http://farm' })
  const waiting: (() => void)[] = []
  const lines = () =>
    Object.entries(cart).map(([id, qty]) => ({
      goodsId: Number(id),
      goodsName: id,
      picUrl: '',
      price: 1,
      qty,
    }))
  // The change is made and the answer composed when the request arrives; only the delivery waits.
  // A late answer thus shows the cart as it was then.
  farm(async ({ action, data }) => {
    for (const { goodsId, qty } of action === 'editCart' ? (data as { goodsId: number; qty: number }[]) : [])
      if (qty) cart[goodsId] = qty
      else delete cart[goodsId]
    const answer = { data: lines() }
    await new Promise<void>(resolve => waiting.push(resolve))
    return answer
  })
  // Releases the oldest waiting request, and the timeout then lets the page deal with it before
  // the test goes on.
  return async function answer() {
    await vi.waitFor(() => expect(waiting).not.toEqual([]))
    waiting.shift()!()
    await new Promise(resolve => setTimeout(resolve))
  }
}
const fields = () => [...document.querySelectorAll<HTMLInputElement>('[aria-label=数量]')]
const shown = () => fields().map(({ value }) => Number(value))
const add = async () => {
  document.querySelector<HTMLElement>('[aria-label=增加]')!.click()
  await vi.waitFor(() => {})
}

it('quick taps all count, however late their answers and that of a reload come', async () => {
  const cart: Record<number, number> = { 1: 1, 2: 5 }
  const answer = store(cart)
  open(QX_shoppingcart_content)
  await answer()
  expect(shown()).toEqual([1, 5])
  phone.onOutdated.mock.lastCall![0]()
  await add()
  await add()
  await answer()
  expect(shown(), 'asked for before the taps').toEqual([3, 5])
  await add()
  // These answers carry the quantities 2 and 3, while the field stands at 4. Were either shown,
  // the next tap would not reach 5.
  for (const _ of [1, 2]) await answer()
  await add()
  expect(shown()).toEqual([5, 5])
})

it('goods that an order has taken out of the cart keep their number while that of another one is changed', async () => {
  const cart: Record<number, number> = { 1: 1, 2: 5 }
  const answer = store(cart)
  open(QX_shoppingcart_content)
  await answer()
  // Goods 2 are missing from the coming answer, yet their field has to keep 5.
  for (const id of [1, 2]) delete cart[id]
  await add()
  await answer()
  expect(shown()).toEqual([2, 5])
})

it('goods that another phone puts into the cart are ordered only once they are ticked', async () => {
  const cart: Record<number, number> = { 1: 1, 3: 5 }
  const answer = store(cart)
  open(QX_shoppingcart_content)
  await answer()
  cart[2] = 1
  phone.onOutdated.mock.lastCall![0]()
  await answer()
  expect(shown()).toEqual([1, 1, 5])
  // Goods 1 and 3 are counted, not their six pieces; the newcomer is left out.
  expect(document.querySelector('footer')!.textContent).toContain('结算(2)')
})
