// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { onReturn, toast } from '@phone/page'
import { send } from '../http'
import { ask, type AnyReply, type Problem } from '../requests'
import { ExStorage, write } from '../storage'
import { reloadWhenUnsure, useSave } from './save'

vi.mock('@phone/page')

const { save } = useSave()
/** A service operation that ends as given: with an answer, or with the text of one that never came. */
const ends =
  (end: AnyReply | string) => (success: (answer: AnyReply) => void, failure: (why: Problem) => void) =>
    typeof end === 'string' ? failure(end) : success(end)
const saved = (end: AnyReply | string, failure?: string) =>
  save(
    () => undefined,
    () => ask(ends(end)),
    failure,
  )

beforeEach(() => {
  localStorage.clear()
  vi.mocked(toast).mockClear()
  write('UserInfo', {})
})

it.each([
  ['a refusal', { result: 0, msg: '没有找到该舍' }, ['没有找到该舍']],
  ['a refusal without a word', { result: 0 }, ['编辑舍栏失败，请重试']],
  ['no answer', '', ['编辑舍栏失败，请重试']],
  ['a request that was held back', '重复请求!', ['编辑舍栏失败，请重试']],
  ['success', { result: 1 }, []],
])('after %s the form says what its user can use', async (_, end, told) => {
  await saved(end, '编辑舍栏失败，请重试')
  await vi.waitFor(() => expect(vi.mocked(toast).mock.calls.map(([text]) => text)).toEqual(told))
})

it.each([
  ['window', () => vi.mocked(onReturn).mock.lastCall![0]()],
  ['pop-up', () => dispatchEvent(new Event('focus'))],
])(
  'a list loads again after a save in a %s of whose success nobody heard, and only then',
  async (_, seen) => {
    const reload = vi.fn()
    reloadWhenUnsure(reload)
    await saved({ result: 1 })
    seen()
    expect(reload).not.toHaveBeenCalled()
    await saved('')
    seen()
    seen()
    expect(reload).toHaveBeenCalledTimes(1)
  },
)

it('a list loads again when it is seen after another page has changed the farm, unless that page saw to it', async () => {
  vi.useFakeTimers()
  const reload = vi.fn()
  reloadWhenUnsure(reload)
  const seen = vi.mocked(onReturn).mock.lastCall![0]
  ExStorage.Set('farmChanged', Date.now())
  seen()
  await vi.runAllTimersAsync()
  expect(reload).toHaveBeenCalledTimes(1)

  ExStorage.Set('farmChanged', Date.now())
  seen()
  vi.stubGlobal('fetch', async () => new Response('{}'))
  await send({ address: 'http://farm/list', headers: { token: 'A' } })
  await vi.runAllTimersAsync()
  expect(reload).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
