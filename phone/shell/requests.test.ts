// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Frame } from './frames'
import { messages } from './messages'
import { Records } from './records'
import { send } from './requests'

vi.mock('./windows', () => ({ allFrames: () => [], tellOutdated() {} }))

const fetched = vi.fn()
vi.stubGlobal('fetch', fetched)
function page(...reloads: (() => void)[]) {
  const element = { contentWindow: window, title: '添加离场记录', inert: false }
  const records = new Records(() => !element.inert)
  records.reloads.push(...reloads)
  return { records, element, gone: false } as unknown as Frame & { gone: boolean }
}
const openForm = () => page()
const openList = () => page(() => {})

let time = 0
beforeEach(() => {
  vi.useFakeTimers()
  time += 1000
  messages.dialogs = []
})
afterEach(() => void vi.useRealTimers())

const ACCEPTED = '{"result":1}'
/** The back-end answers a minute after the last time; null stands for a lost answer. */
async function ask(from: Frame, address: string, answer: string | null, body = {}) {
  time += 60
  fetched.mockImplementation(async () => {
    if (answer === null) throw new TypeError('Failed to fetch')
    return new Response(answer, { headers: { time: String(time) } })
  })
  const request = { method: 'POST', address, headers: { token: 'A' }, body } as const
  await new Promise(heard => void send(from, heard, request))
  return Number(fetched.mock.lastCall![1].headers.known)
}
async function show(from: Frame, address = '/getList') {
  await ask(from, address, ACCEPTED)
  await vi.advanceTimersByTimeAsync(500)
}
/** Up to when the person could know what was booked, as it is told with an entry. */
const enter = (from: Frame, name: string, answer: string | null) => ask(from, '/add', answer, { name })

it('an entry is the same until its own page has heard that it was accepted', async () => {
  await show(openList())
  const opened = time
  const form = openForm()
  for (const answer of [null, '<!doctype html>', '{"result":0}', '{"result":-1}'])
    expect(await enter(form, 'A1', answer)).toBe(opened)
  // Neither another entry nor what the form loads for itself shows what became of it.
  await enter(form, 'A2', ACCEPTED)
  await show(form)
  expect(await enter(form, 'A1', ACCEPTED)).toBe(opened)
  expect(await enter(openForm(), 'A1', ACCEPTED)).toBeGreaterThan(opened)
})

it('an entry is another one in a form that was opened after the person could see the first', async () => {
  const [list, hidden, left] = [openList(), openList(), openForm()]
  await show(list)
  const opened = time
  left.gone = true
  await enter(left, 'B1', ACCEPTED)
  hidden.element.inert = true
  await show(hidden)
  // Older records of the same list follow, and its first ones are still the old ones.
  await show(list, '/getList?page=2')
  // Nobody has read what has only just come.
  void ask(list, '/getList', ACCEPTED)
  await vi.advanceTimersByTimeAsync(100)
  expect(await enter(openForm(), 'B1', null)).toBe(opened)
  await show(list)
  expect(await enter(openForm(), 'B1', null)).toBeGreaterThan(opened)
})

it('what a page asks by itself is asked until it is answered; who is asked for something hears of a lost answer', async () => {
  const list = openList()
  expect(await ask(list, '/getList', null)).toBeNaN()
  list.records.loadAgain()
  const heard = vi.fn()
  void send(list, heard, { address: '/getList' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(heard).not.toHaveBeenCalled()
  await ask(openForm(), '/getOther', ACCEPTED)
  await vi.advanceTimersByTimeAsync(5000)
  expect(heard).toHaveBeenCalledWith(ACCEPTED)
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
