// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@phone/page'
import { ask, type AnyReply, type Problem } from '../requests'
import { write } from '../storage'
import { useSave } from './save'

vi.mock('@phone/page')

/**
 * One form serves all cases, which works because `saving` is reset after each answer.
 */
const { save } = useSave()
/** A service operation that ends as given: with an answer, or with the text of one that never came. */
const ends =
  (end: AnyReply | string) => (success: (answer: AnyReply) => void, failure: (why: Problem) => void) =>
    typeof end === 'string' ? failure(end) : success(end)
/**
 * The check finds nothing, so the end of the request alone decides what the user is told.
 */
const saved = (end: AnyReply | string, failure?: string) =>
  save(
    () => undefined,
    () => ask(ends(end)),
    failure,
  )

beforeEach(() => {
  localStorage.clear()
  vi.mocked(toast).mockClear()
  // Has to follow the clearing, which would wipe it.
  write('UserInfo', {})
})

// A refusal's own words win over the form's text, which fills in where there are none.
it.each([
  ['a refusal', { result: 0, msg: '没有找到该舍' }, ['没有找到该舍']],
  ['a refusal without a word', { result: 0 }, ['编辑舍栏失败，请重试']],
  ['no answer', '', ['编辑舍栏失败，请重试']],
  ['a request that was held back', '重复请求!', ['编辑舍栏失败，请重试']],
  ['success', { result: 1 }, []],
])('after %s the form says what its user can use', async (_, end, told) => {
  await saved(end, '编辑舍栏失败，请重试')
  // The calls are compared again until they match, so a message that comes a little after the save
  // still counts.
  await vi.waitFor(() => expect(vi.mocked(toast).mock.calls.map(([text]) => text)).toEqual(told))
})
