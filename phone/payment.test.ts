/*
 * Plays through the messenger's sign-in and both providers' payments, with the user, the store and
 * the back-end replaced by variables. A test sets `user.presses` and calls `backEnd`, then the
 * module under test: the mocked `ask` turns the button's text into its position, and the stubbed
 * `fetch` notes each request in `sent` before answering. The payment tests compare the result with
 * what the shop was told, since a payment succeeds only once the shop has accepted it.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { MessengerTokens } from './messenger'
import type { OutsideApp } from './outside'

/** The button that the user presses on the other app's screen, and what that screen said. */
const user = vi.hoisted(() => ({ presses: '', saw: '' }))
vi.mock('./link', () => ({
  hasPhone: () => false,
  ask: async (_name: string, { title, buttons }: OutsideApp) => {
    user.saw = title
    // A text that no button has gives -1, which is also the answer for going back; so 'back key'
    // needs no case of its own.
    return buttons.findIndex(button => button.text === user.presses)
  },
}))
const kept = vi.hoisted(() => new Map<string, unknown>())
vi.mock('./store', () => ({
  stored: {
    read: async (path: string) => kept.get(path),
    write: async (path: string, value: unknown) => void kept.set(path, value),
  },
}))

const messenger = await import('./messenger')
const wallet = await import('./wallet')

interface Sent {
  address: string
  body?: unknown
}
let sent: Sent[] = []
/**
 * Empties `sent` too, so a test sees only the requests since its latest call.
 */
function backEnd(answer: (request: Sent) => unknown) {
  sent = []
  const fetch = async (address: string, { body }: RequestInit) => {
    const request = { address, ...(body && { body: JSON.parse(String(body)) }) }
    sent.push(request)
    return Response.json(answer(request))
  }
  vi.stubGlobal('window', { fetch })
}
beforeEach(() => {
  vi.stubGlobal('location', { origin: 'http://app' })
  vi.stubGlobal('localStorage', { getItem: () => 'session' })
  kept.clear()
  messenger.registerApp('wx0000000000000000')
})

const signed = JSON.stringify({ orderNumber: '2024', amount: 99.5 })
const refused = { result: 0, msg: '该订单不能支付' }

it.each([
  { presses: '立即支付', shop: { result: 1 }, errCode: 0, told: 1 },
  { presses: '立即支付', shop: refused, errCode: -1, told: 1 },
  { presses: '支付失败', shop: { result: 1 }, errCode: -1, told: 0 },
  { presses: 'back key', shop: { result: 1 }, errCode: -2, told: 0 },
])(
  'messenger, $presses: $errCode, after the shop has heard of it',
  async ({ presses, shop, errCode, told }) => {
    backEnd(() => shop)
    user.presses = presses
    expect(await messenger.payWithMessenger(signed)).toEqual({ errCode })
    expect(user.saw).toBe('¥99.50')
    // With `told` 0 the expected list is empty: a failed or abandoned payment must not reach the
    // shop.
    expect(sent).toEqual(Array(told).fill({ address: '/pay/notify', body: { payInfo: signed } }))
  },
)

it('the wallet reports success only when the shop has taken the payment', async () => {
  user.presses = '确认付款'
  backEnd(() => ({ result: 1 }))
  expect(await wallet.paySignedOrder(signed)).toEqual({ error: false, message: '' })
  backEnd(() => refused)
  expect(await wallet.paySignedOrder(signed)).toEqual({
    error: true,
    message: refused.msg,
  })

  const order = { number: '7', subject: 'QX', body: '', amount: '12' }
  backEnd(() => ({ result: 1 }))
  // Has to come before `setMerchant`. This attempt must fail without a request: `sent` isn't
  // emptied before the next one, and yet holds a single entry at the end.
  expect((await wallet.payOrder(order)).error).toBe(true)
  wallet.setMerchant({ partner: '1', seller: 'a@b', rsaPublic: '', notifyUrl: 'http://shop/notify' })
  expect((await wallet.payOrder(order)).error).toBe(false)
  expect(sent).toEqual([{ address: 'http://shop/notify', body: { orderNumber: '7' } }])
})

it('a sign-in lasts until the back-end no longer knows the identity, and then begins anew', async () => {
  let issued = 0
  let known = ''
  backEnd(({ address }) => {
    // A known identity comes back unchanged, any other gets the next number: person-1 at first,
    // person-2 once `known` was emptied. Testing `openid` itself keeps an empty one from matching
    // an empty `known`.
    const openid = new URL(address, 'http://app').searchParams.get('openid')
    return {
      result: 1,
      data: { openid: openid && openid === known ? openid : (known = `person-${++issued}`) },
    }
  })
  const signIn = async () => {
    const { code = '' } = await messenger.authorise('42')
    return (await messenger.exchangeCode(code)) as MessengerTokens
  }
  user.presses = '允许'
  const first = await signIn()
  expect(await messenger.checkToken(first.access_token, first.openid)).toEqual({ errcode: 0 })
  expect(await signIn()).toMatchObject({ openid: 'person-1' })

  known = ''
  const second = await signIn()
  expect(second.openid).toBe('person-2')
  expect(await messenger.checkToken(first.access_token, first.openid)).not.toEqual({ errcode: 0 })
  expect(await messenger.userInfo(second.access_token, second.openid)).toMatchObject({ openid: 'person-2' })
  expect(await messenger.exchangeCode('a code of someone else')).toHaveProperty('errcode')

  user.presses = '拒绝'
  expect(await messenger.authorise('43')).toEqual({ errCode: -4 })
})
