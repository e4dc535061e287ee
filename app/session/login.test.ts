// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { farm, open, press, said } from '@/testPage'
import QX_login_content from './pages/QX_login_content.vue'
import QX_user_retrieve_content from './pages/QX_user_retrieve_content.vue'
import QX_userRegister_content from './pages/QX_userRegister_content.vue'

vi.mock('@phone/page')

const field = (placeholder: string) =>
  document.querySelector<HTMLInputElement>(`input[placeholder="${placeholder}"]`)!
/**
 * Puts the whole text in with a single input event, as a paste does. The tick at the end lets Vue
 * render before the caller looks at the page.
 */
async function type(into: HTMLInputElement, text: string) {
  into.dispatchEvent(new Event('focus'))
  into.value = text
  into.dispatchEvent(new Event('input'))
  await nextTick()
}
/**
 * Undefined means that there is no output element, since an empty one would give an empty text.
 */
const magnified = () => document.querySelector('output')?.textContent

it('repeats the number in groups while it is typed, and a password only when it is shown', async () => {
  open(QX_login_content)
  const mobile = field('请输入您手机号')
  // The second sample has twelve digits: the last one, 2, is dropped and the other eleven are
  // shown as 138-0000-0001.
  for (const [typed, shown] of [
    ['13800', '138-00'],
    ['138000000012', '138-0000-0001'],
    ['', undefined],
  ] as const) {
    await type(mobile, typed)
    expect(magnified()).toBe(shown)
  }
  await type(field('请输入您的密码'), 'pigfarm123')
  expect(magnified()).toBeUndefined()
  document.querySelector<HTMLElement>('[aria-label="显示密码"]')!.click()
  await nextTick()
  expect(magnified()).toBe('pigfarm123')
})

it('keeps errors on the screen from the seventh tap on the logo', () => {
  open(QX_login_content)
  const logo = document.querySelector<HTMLElement>('[aria-label="丰栏管家"]')!
  for (let tap = 1; tap <= 6; tap++) logo.click()
  expect(localStorage.getItem('DebugSwitch')).toBeNull()
  logo.click()
  expect(localStorage.getItem('DebugSwitch')).toBe('true')
})

// The first sample fails by its length of twelve digits. The second has the right eleven, so it is
// the start, 129, that is refused.
it.each([
  ['139000000012', '输入的长度必须小于12位'],
  ['12900000001', '输入的电话号码格式错误'],
])('empties a new number that is pasted as %s', async (pasted, problem) => {
  open(QX_userRegister_content)
  const mobile = field('请输入您手机号')
  await type(mobile, pasted)
  // One more tick, for a field that is emptied only after it has rendered the pasted text.
  await nextTick()
  expect(said()).toBe(problem)
  expect(mobile.value).toBe('')
})

it('sends for a code although the start has brought no addresses', async () => {
  const sent = farm()
  open(QX_userRegister_content)
  await type(field('请输入您手机号'), '13900000001')
  await press('获取验证码')
  await vi.waitFor(() => expect(sent).toEqual([{ action: 'SendCode', mobile: '13900000001', type: '1' }]))
})

it('lets a number be corrected at once that no code is sent to', async () => {
  // Before the page opens, so that the timers it starts can be moved on by hand.
  vi.useFakeTimers()
  farm(() => ({ result: 0, msg: '该手机号尚未注册' }))
  open(QX_user_retrieve_content)
  const mobile = field('请输入您的手机号')
  await type(mobile, '13900000001')
  await press('获取验证码')
  await vi.advanceTimersByTimeAsync(3000)
  expect(said()).toBe('该手机号尚未注册')
  expect(mobile.disabled || mobile.readOnly).toBe(false)
  vi.useRealTimers()
})

// Without spaces and hyphens each sample ends in the same eleven digits; what stands before them
// has to go.
it.each(['+86 139 0000 0001', '17951 139-0000-0001', '013900000001', '008613900000001'])(
  'knows the number in %s, pasted or typed',
  async number => {
    open(QX_userRegister_content)
    const mobile = field('请输入您手机号')
    await type(mobile, number)
    expect(mobile.value).toBe('13900000001')
    await type(mobile, '')
    // Reads the field anew for each sign, because the page may have cut off a prefix since the
    // last one.
    for (const sign of number) await type(mobile, mobile.value + sign)
    expect(mobile.value).toBe('13900000001')
    expect(said()).toBeUndefined()
  },
)
