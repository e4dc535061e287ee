/*
 * Checks how a token's digits are scrambled, and that an odd number of them is refused.
 */
import { expect, it } from 'vitest'
import { Exencrypt } from './exencrypt'

it('scrambled digits hide the first half behind the second, and stand in another order', () => {
  const pairs = Exencrypt.creatToken('0102030405060708' + 'a1a2a3a4a5a6a7a8').match(/..../g)!
  // 0x01 ^ 0xA1 is 0xA0, and the byte of the second half follows it.
  const inOrder = ['A0A1', 'A0A2', 'A0A3', 'A0A4', 'A0A5', 'A0A6', 'A0A7', 'A0A8']
  expect(pairs).not.toEqual(inOrder)
  expect(pairs.sort()).toEqual(inOrder)
  expect(() => Exencrypt.creatToken('a1b')).toThrow()
})
