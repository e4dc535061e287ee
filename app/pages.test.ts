/*
 * Checks findPage against a fixed list of addresses, so the order of its lookups shows without the
 * real pages.
 */
import { expect, test } from 'vitest'
import { findPage } from './pages'

const MALL = 'QX_mall/groupBuy/page'
const known = [
  `${MALL}/address`,
  `${MALL}/orderList`,
  'QX_orderList',
  'QX_sharePop',
  'orderList',
  'AddPigs/addpig',
]

// For 'addpig' opened from the top folder neither exact address is known, so the ending '/addpig'
// decides; letter case counts throughout.
test.each([
  ['beside its opener first', 'orderList', `${MALL}/address`, `${MALL}/orderList`],
  ['then in the top folder', 'orderList', 'QX_sharePop', 'orderList'],
  ['then wherever it lies', 'addpig', 'QX_sharePop', 'AddPigs/addpig'],
  ['by its whole address', `${MALL}/orderList.html`, 'AddPigs/addpig', `${MALL}/orderList`],
  ['from folders above', '../../../QX_sharePop', `${MALL}/address`, 'QX_sharePop'],
  ['only by its own spelling', 'OrderList', `${MALL}/address`, null],
])('a page is found %s', (_, page, from, found) => {
  expect(findPage(page, from, known)).toBe(found)
})
