// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { Frame } from './frames'
import { messages } from './messages'
import { send } from './requests'

vi.mock('./windows', () => ({ allFrames: () => [], publish() {}, tellOutdated() {} }))

const fetched = vi.fn()
vi.stubGlobal('fetch', fetched)
const openPage = () =>
  ({ openedAt: performance.now(), element: { contentWindow: window } }) as unknown as Frame

/** The number under which a page sends an entry; null stands for a lost answer. */
async function enter(page: Frame, name: string, answer: string | null) {
  fetched.mockImplementation(async () => {
    if (answer === null) throw new TypeError('Failed to fetch')
    return new Response(answer)
  })
  const request = { method: 'POST', address: '/add', headers: { token: 'A' }, body: { name } } as const
  await new Promise(heard => void send(page, heard, request))
  await new Promise(done => setTimeout(done, 2))
  return fetched.mock.lastCall![1].headers.requestNumber as string
}
const ACCEPTED = '{"result":1}'

it('an entry keeps its number until it is accepted', async () => {
  const page = openPage()
  const number = await enter(page, 'A1', null)
  expect(number).toMatch(/^\w{32}$/)
  expect(await enter(page, 'A2', ACCEPTED)).not.toBe(number)
  for (const answer of ['<!doctype html>', null, '{"result":-1}', ACCEPTED])
    expect(await enter(page, 'A1', answer)).toBe(number)
  expect(await enter(page, 'A1', ACCEPTED)).not.toBe(number)
})

it('a page that was opened after others could show what became of a lost entry means another one', async () => {
  const list = openPage()
  const number = await enter(openPage(), 'B1', null)
  const hasty = openPage()
  await enter(list, 'B2', ACCEPTED)
  expect(await enter(hasty, 'B1', null)).toBe(number)
  await enter(list, 'B2', ACCEPTED)
  expect(await enter(openPage(), 'B1', ACCEPTED)).not.toBe(number)
})

it.each([
  ['{"result":1,"data":[{"objId":4}]}', undefined],
  ['{"result":0,"msg":"耳标号已存在"}', '耳标号已存在'],
  ['{"result":1,"data":[{"eartag":"A1","msg":"还有哺乳仔猪"}]}', 'A1 还有哺乳仔猪'],
  [null, expect.stringContaining('可能没有保存')],
])('of an entry whose page has closed, the answer %s tells %s', async (answer, told) => {
  messages.dialogs = []
  const page = openPage()
  Object.assign(page, { gone: true })
  Object.assign(page.element, { title: '添加离场记录' })
  await enter(page, `C${answer}`, answer)
  expect(messages.dialogs.map(({ title, text }) => [title, text])).toEqual(
    told ? [['添加离场记录', told]] : [],
  )
})
