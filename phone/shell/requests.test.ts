// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { Frame } from './frames'
import { messages } from './messages'
import { Records } from './records'
import { send } from './requests'

vi.mock('./windows', () => ({ allFrames: () => [], tellOutdated() {} }))

const fetched = vi.fn()
vi.stubGlobal('fetch', fetched)
const openForm = () =>
  ({
    records: new Records(),
    element: { contentWindow: window, title: '添加离场记录' },
    gone: false,
  }) as unknown as Frame & { gone: boolean }

beforeEach(() => void (messages.dialogs = []))

const ACCEPTED = '{"result":1}'
const REPEATED = '{"result":1,"repeated":true}'
async function ask(from: Frame, address: string, answer: string | null, body = {}, requestNumber?: string) {
  fetched.mockImplementation(async () => {
    if (answer === null) throw new TypeError('Failed to fetch')
    return new Response(answer)
  })
  const headers = { token: 'A', ...(requestNumber && { requestNumber }) }
  await new Promise(heard => void send(from, heard, { method: 'POST', address, headers, body }))
  return fetched.mock.lastCall![1].headers.requestNumber as string
}
/** The number under which a page sends an entry; null stands for a lost answer. */
const enter = (from: Frame, name: string, answer: string | null) => ask(from, '/add', answer, { name })

it('an entry keeps its number until somebody has heard that it was accepted', async () => {
  const form = openForm()
  const number = await enter(form, 'A1', null)
  expect(number).toMatch(/^\w{32}$/)
  const refused = await enter(form, 'A2', '{"result":0}')
  expect(refused).not.toBe(number)
  expect(await enter(form, 'A2', ACCEPTED)).not.toBe(refused)
  for (const answer of ['<!doctype html>', null, '{"result":0}', '{"result":-1}'])
    expect(await enter(form, 'A1', answer)).toBe(number)
  form.gone = true
  expect(await enter(form, 'A1', ACCEPTED)).toBe(number)
  expect(await enter(openForm(), 'A1', ACCEPTED)).toBe(number)
  expect(await enter(openForm(), 'A1', ACCEPTED)).not.toBe(number)
})

it.each([
  ['不用了', 0],
  ['再提交一次', 1],
])(
  'an equal entry of another form, where nobody has heard of the first, is asked about: %s',
  async (_, pressed) => {
    const first = openForm()
    const number = await enter(first, `B${pressed}`, null)
    // Its own form means the same one.
    expect(await enter(first, `B${pressed}`, REPEATED)).toBe(number)
    expect(messages.dialogs).toEqual([])

    await enter(first, `B${pressed}`, null)
    const second = enter(openForm(), `B${pressed}`, REPEATED)
    await vi.waitFor(() => expect(messages.dialogs).toHaveLength(1))
    const sent = fetched.mock.calls.length
    fetched.mockImplementation(async () => new Response(ACCEPTED))
    messages.dialogs[0].answer(pressed)
    await second
    expect(fetched.mock.calls.length - sent).toBe(pressed)
  },
)

it('a form that has gone on to another entry asks whether an equal one is the one that was lost', async () => {
  const form = openForm()
  // What is sent in parts is sent again in parts.
  for (const answer of [null, REPEATED])
    for (const batchId of [5, 6]) await ask(form, '/add', answer, { batchId })
  expect(messages.dialogs).toEqual([])

  await ask(form, '/add', null, { batchId: 7 })
  await ask(form, '/add', ACCEPTED, { batchId: 8 })
  void ask(form, '/add', REPEATED, { batchId: '7' })
  await vi.waitFor(() => expect(messages.dialogs).toHaveLength(1))
})

it.each([
  ['/api/bulletin/v1/delete-blog', undefined],
  ['/api/pigrecord/removeColumns.json', undefined],
  ['/api/receiver/update/4', undefined],
  ['/api/comments/save', undefined],
  ['/api/pigrecord/addBatchGuide.json', 'number of the import'],
])('nobody is asked about an equal entry to %s, which can only be the same', async (address, number) => {
  await ask(openForm(), address, null, {}, number)
  await ask(openForm(), address, REPEATED, {}, number)
  expect(messages.dialogs).toEqual([])
})

it('a question that hangs is asked a second time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fetched.mockImplementation(async () => new Response(ACCEPTED)).mockReturnValueOnce(new Promise(() => {}))
  const heard = vi.fn()
  void send(openForm(), heard, { address: '/getList' })
  await vi.advanceTimersByTimeAsync(6000)
  expect(heard).toHaveBeenCalledWith(ACCEPTED)
})

it('a page that got no answer loads again after a while, and asks then until there is one', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const list = openForm()
  list.records.reloads.push(() => {})
  await ask(list, '/getList', null)
  expect(list.records.outdated).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(list.records.outdated).toBe(true)
  list.records.loadAgain()
  fetched.mockRejectedValue(new TypeError('Failed to fetch'))
  const heard = vi.fn()
  void send(list, heard, { address: '/getList' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(heard).not.toHaveBeenCalled()
  // What changes meanwhile may concern what else the page has asked for.
  list.records.outdated = true
  fetched.mockImplementation(async () => new Response(ACCEPTED))
  await vi.advanceTimersByTimeAsync(5000)
  expect(heard).toHaveBeenCalledWith(ACCEPTED)
  expect(list.records.outdated).toBe(true)
})

it.each([
  ['/add', '{"result":1,"data":[{"objId":4}]}', undefined],
  ['/add', '{"result":0,"msg":"耳标号已存在"}', '耳标号已存在'],
  ['/add', '{"result":-1,"msg":"身份信息已过期"}', '没有保存：身份信息已过期'],
  ['/add', '{"result":1,"data":[{"eartag":"A1","msg":"还有哺乳仔猪"}]}', 'A1 还有哺乳仔猪'],
  ['/add', null, expect.stringContaining('可能没有保存')],
  ['/api/uic/UserLogout.json', null, undefined],
  ['/api//bulletin/v1/save-blog-like?', null, undefined],
])('of an entry to %s whose page has closed, the answer %s tells %s', async (address, answer, told) => {
  const form = openForm()
  form.gone = true
  await ask(form, address, answer)
  expect(messages.dialogs.map(({ title, text }) => [title, text])).toEqual(
    told ? [['添加离场记录', told]] : [],
  )
})

it('what became of an entry is told neither to another account nor once it is known', async () => {
  const late = async (name: string, meanwhile: () => unknown) => {
    const form = openForm()
    form.gone = true
    let lose = () => {}
    fetched.mockImplementation(() => new Promise((_, fail) => (lose = () => fail(new TypeError('lost')))))
    const body = { name }
    const heard = new Promise(heard => {
      void send(form, heard, { method: 'POST', address: '/add', headers: { token: 'A' }, body })
    })
    await meanwhile()
    lose()
    await heard
    return messages.dialogs.length
  }
  localStorage.setItem('lastUser', '1')
  expect(await late('D1', () => localStorage.setItem('lastUser', '2'))).toBe(0)
  expect(await late('D2', () => enter(openForm(), 'D2', ACCEPTED))).toBe(0)
  expect(await late('D3', () => {})).toBe(1)
})
