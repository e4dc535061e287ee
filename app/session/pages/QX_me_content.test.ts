// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { ExStorage, read, write } from '@/framework/storage'
import { open, phone } from '@/testPage'
import QX_me_content from './QX_me_content.vue'

vi.mock('@phone/page')

let checkIn: object | null
/**
 * Real time, long enough for the mocked requests to be answered and the page to be rendered.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 20))
/**
 * The first button or cell that contains the text, undefined if there is none.
 */
const button = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button, .van-cell')].find(found =>
    found.textContent!.includes(text),
  )
async function openTab(roles: Record<string, string>) {
  signInAs(roles)
  open(QX_me_content)
  phone.publish('QX_Me_InitPage')
  await settled()
}
/**
 * Keeps the order in which the roles are written, on which the choice of the first known one
 * depends.
 */
const signInAs = (roles: Record<string, string>) =>
  write('UserInfo', {
    Role: Object.entries(roles).map(([role_code, role_name]) => ({ role_code, role_name })),
  })

beforeEach(() => {
  for (const key of ['QX_POINTS', 'QX_MARK'] as const) write(key, { api: 'http://farm' })
  write('signData', { result: 1, data: { isChecked: false, totalPoints: 35 } })
  const orders = { result: 1, data: { pendingPayment: 1, shipped: 2, pendingComment: 0, completed: 9 } }
  vi.stubGlobal('fetch', async (address: string) => {
    // `checkIn` is read at the time of the request, so a test can set it after the page has
    // opened. Null makes the request fail as it does without a network.
    const answer = address.includes('orders-count') ? orders : checkIn
    if (!answer) throw new Error('no network')
    return new Response(JSON.stringify(answer))
  })
})

// DEFAULT_APP is passed over as unknown, so the administrator behind it counts. In the second
// sample the administrator comes after the viewer, and the page treats the user as a viewer.
it.each([
  [{ DEFAULT_APP: '默认', ORG_PG_ADMIN: '管理员' }, '管理员', true],
  [{ ORG_PIG_VIEW: '观察员', ORG_PG_ADMIN: '管理员' }, '观察员', false],
  [{ ORG_PIG_OPR: '操作员' }, '操作员', false],
])('shows the first known role of %j, and the other accounts to owners only', async (roles, name, owner) => {
  await openTab(roles)
  expect(document.querySelector('.who b')!.textContent).toBe(name)
  expect(Boolean(button('子账号管理'))).toBe(owner)
})

it('shows the role of whoever signs in while the shell is open', async () => {
  await openTab({ ORG_PG_ADMIN: '管理员' })
  // The page stays open; the message published next is what makes it read the roles again.
  signInAs({ ORG_PIG_VIEW: '观察员' })
  phone.publish('QX_Me_InitPage')
  await settled()
  expect(button('子账号管理')).toBeUndefined()
})

// A refusal still opens the sign-in window but leaves the label and the celebration alone. Without
// an answer the window stays closed and the label says so.
it.each([
  { how: 'accepted', answer: { result: 1 }, label: '已签到', opened: true, celebrated: '1' },
  { how: 'refused', answer: { result: 0, msg: '今日已签到' }, label: '签到', opened: true, celebrated: '' },
  { how: 'unanswered', answer: null, label: '未签到', opened: false, celebrated: '' },
])('a check-in that is $how', async ({ answer, label, opened, celebrated }) => {
  await openTab({ ORG_PG_ADMIN: '管理员' })
  expect(button('积分')!.textContent).toContain('积分35')
  checkIn = answer
  button('签到')!.click()
  await settled()
  expect(document.querySelector('.sign')!.textContent).toBe(label)
  expect(phone.openWindow.mock.calls).toEqual(opened ? [['QX_signIn']] : [])
  expect(ExStorage.Get('firstsignIn')).toBe(celebrated)
})

it('a tile opens the orders that it counts', async () => {
  write('appInfo', { appId: 'FLGJ', appVersion: '1' })
  write('pigfarm', { curPigfarmId: '1' })
  await openTab({ ORG_PG_ADMIN: '管理员' })
  // The 2 is the `shipped` count from the mocked orders. Without a token the tap opens nothing.
  button('待收货(2)')!.click()
  expect(phone.openWindow).not.toHaveBeenCalled()

  ExStorage.Set('mytoken', 'a')
  button('待收货(2)')!.click()
  // The tile leaves its order types in storage, apart from the call that opens the window.
  expect(read('QX_me_content')).toEqual({ data: { orderType: '2,3' } })
  expect(phone.openWindow).toHaveBeenCalledWith('orderList', 'QX_mall/groupBuy/page/orderList')
})
