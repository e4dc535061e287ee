// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { Frame } from './frames'
import { messages } from './messages'
import { Records } from './records'
import { send } from './requests'

vi.mock('./windows', () => ({ allFrames: () => [], tellOutdated() {} }))

/**
 * Only the parts of a frame that these tests need. The title returns in the headings of notices,
 * and `gone` can be set to play a page that has closed.
 */
const openForm = () =>
  ({
    records: new Records(),
    element: { contentWindow: window, title: '添加离场记录' },
    gone: false,
  }) as unknown as Frame & { gone: boolean }

let booked: unknown[]
let known: Map<string, string>
/** As backend/core/repeats.ts does. */
function book({ headers: { requestNumber }, body }: { headers: { requestNumber: string }; body: string }) {
  // What stands before the dot identifies the entry. If abc.0 was booked and abc.1 arrives,
  // nothing more is booked and `repeated` is abc.0, which tells the sender which of its texts was
  // kept.
  const [number] = requestNumber.split('.')
  const repeated = known.get(number)
  // Only the first field is noted, so each test puts the value that it counts first in the body.
  if (!repeated) booked.push(Object.values(JSON.parse(body))[0])
  if (!repeated) known.set(number, requestNumber)
  return JSON.stringify({ result: 1, msg: '', repeated })
}

/** Late is what arrives after all that follows. */
type Network = 'good' | 'lost' | 'unheard' | 'late'
let network: Network
let arrive: (() => unknown)[]
const fetched = vi.fn()
vi.stubGlobal('fetch', fetched)
async function carry(_: string, request: never) {
  const fate = network
  // A fate holds for one request; what is sent after it gets through.
  network = 'good'
  if (fate === 'late') arrive.push(() => book(request))
  // "lost" is never booked, "late" not yet, and "unheard" is booked although its sender gets the
  // same error as for the other two.
  const answer = fate === 'lost' || fate === 'late' ? '' : book(request)
  if (fate !== 'good') throw new TypeError('Failed to fetch')
  return new Response(answer)
}
const settled = () => new Promise(done => setTimeout(done))
// This doesn't clear what the phone itself remembers of unanswered entries. The tests therefore
// put a name, seed or address into their bodies, so that one's entries don't equal another's.
beforeEach(() => {
  ;[booked, known, arrive, messages.dialogs] = [[], new Map(), [], []]
  fetched.mockImplementation(carry)
})

/** What its person hears, and is asked: whether this is another one. */
async function enter(
  form: Frame,
  body: object,
  fate: Network = 'good',
  isAnother: (question: string) => boolean = () => true,
  address = '/addDeath',
) {
  network = fate
  let answer: string | null | undefined
  const request = { method: 'POST', address, headers: { token: 'A' }, body, form: 'form 1' } as const
  // Not awaited: `send` may wait for a question that only the loop below answers.
  void send(form, text => (answer = text), request)
  const told: string[] = []
  // Goes on after the answer while a dialog is still open, so that no notice is left for the next
  // step.
  while (answer === undefined || messages.dialogs.length) {
    await settled()
    for (const { text, answer } of messages.dialogs.splice(0)) {
      told.push(text)
      // False becomes 0, the first button: yes, it is the same entry or a correction of it. True
      // becomes 1: it is another one.
      answer(Number(isAnother(text)))
    }
  }
  const { result, msg } = JSON.parse(answer ?? '{}')
  return { isAccepted: result === 1, told: [...told, result === 0 && msg].filter(Boolean).join() }
}

/**
 * Anchored at both ends, so a question followed by a refusal doesn't pass for the question alone.
 * The dots stand for the hour.
 */
const asks = (text: string) => expect.stringMatching(new RegExp(`^${text}$`))
const SAME = asks('相同的内容在..:..提交过，没有等到回复。这次是同一条吗？')
const CHANGED = asks('..:..在这里提交的内容没有等到回复。这次是对它的修改吗？')
const TOO_LATE = asks('.*这次是对它的修改吗？,之前提交的已保存，这次的没有保存。请返回核对记录')

type Step = [
  form: 0 | 1 | 2,
  dead: number,
  fate: Network,
  told?: unknown,
  isAnother?: boolean,
  address?: string,
]
// After the name come the numbers that must be booked in the end, then the steps. In "corrected
// while it is late" the 2 is booked under the number of the delayed 3; when the 3 arrives at last,
// its number is known and it is dropped, which leaves [2].
it.each<[name: string, booked: number[], ...Step[]]>([
  ['the same again', [3], [0, 3, 'unheard'], [0, 3, 'good']],
  [
    'corrected after it was booked',
    [3],
    [0, 3, 'unheard'],
    [0, 2, 'good', TOO_LATE, false],
    [0, 2, 'good', TOO_LATE, false],
    [0, 3, 'good'],
  ],
  ['corrected to a sale', [3], [0, 3, 'unheard'], [0, 3, 'good', TOO_LATE, false, '/addSale']],
  ['another one on the same form', [3, 2, 2], [0, 3, 'unheard'], [0, 2, 'good', CHANGED], [0, 2, 'good']],
  [
    'one after the other without an answer',
    [3, 2, 4],
    [0, 3, 'late'],
    [0, 2, 'unheard', CHANGED],
    [0, 4, 'good', CHANGED],
  ],
  ['corrected while it is late', [2], [0, 3, 'late'], [0, 2, 'good', CHANGED, false]],
  ['the same on another form', [3], [0, 3, 'late'], [1, 3, 'lost', SAME, false], [1, 3, 'good']],
  [
    'the same on another form, and corrected there',
    [3],
    [0, 3, 'unheard'],
    [1, 3, 'lost', SAME, false],
    [1, 2, 'good', TOO_LATE, false],
  ],
  ['three equal ones', [1, 1, 1], [0, 1, 'late'], [1, 1, 'late', SAME], [2, 1, 'good', SAME]],
  [
    'an equal one, corrected',
    [3, 2],
    [0, 3, 'unheard'],
    [1, 3, 'lost', SAME],
    [1, 2, 'good', CHANGED, false],
  ],
  [
    'another one, once its person was told',
    [3, 2],
    [0, 3, 'unheard'],
    [0, 2, 'good', TOO_LATE, false],
    [1, 2, 'good'],
  ],
])('as many piglets are dead as were meant, and their person knows: %s', async (name, expected, ...steps) => {
  const forms = [openForm(), openForm(), openForm()]
  for (const [form, dead, fate, told = '', isAnother = true, address] of steps)
    expect((await enter(forms[form], { dead, name }, fate, () => isAnother, address)).told).toEqual(told)
  for (const done of arrive) done()
  // Late requests are booked after all others, so only the amounts are compared, not their order.
  expect(booked.sort()).toEqual(expected.sort())
})

/** Always the same numbers, so that a fault shows again. */
function chance(seed: number) {
  // The product stays far below 2^53, so it is exact. Results lie between 0 and 1, both excluded,
  // as long as the seed is no multiple of the modulus.
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}

it('whatever gets lost, is corrected or entered anew, each record is booked once', async () => {
  for (let seed = 1; seed <= 60; seed++) {
    // The factor spreads the first draws: seed 1 starts at about 0.18. Unmultiplied, seeds 1 to 60
    // would all start below 0.002 and every story with the text "a".
    const next = chance(seed * 7919)
    const one = <T>(...list: T[]) => list[Math.floor(next() * list.length)]
    const story: string[] = []
    ;[booked, known, arrive] = [[], new Map(), []]
    let form = openForm()
    for (let record = 1; record <= 4; record++) {
      let text = one('a', 'b')
      const sent = new Set<string>()
      for (let isOver = false; !isOver;) {
        const fate = one<Network>('good', 'lost', 'unheard', 'late')
        // An equal text is another record unless this record has already sent it; a changed text
        // is always meant as a correction.
        const isAnother = (question: string) => question.startsWith('相同') && !sent.has(text)
        const { isAccepted, told } = await enter(form, { text, seed }, fate, isAnother)
        story.push(`${record} ${text} ${fate}: ${told}`)
        sent.add(text)
        // Told that an earlier text was booked, he is content with that. Or he doesn't wait for the answer.
        isOver = isAccepted || told.includes('没有保存') || (fate !== 'lost' && next() < 0.3)
        if (next() < 0.3) arrive.shift()?.()
        // A record that ended without acceptance always leaves its form; an accepted one may go on
        // in the same form. An unfinished record changes forms only while a single text was sent.
        if (isOver ? !isAccepted || next() < 0.5 : sent.size === 1 && next() < 0.3) {
          form.gone = true
          form = openForm()
        } else if (next() < 0.4) text = one('a', 'b')
      }
    }
    for (const done of arrive) done()
    expect(booked, story.join('\n')).toHaveLength(4)
  }
})

it('a row that is sent again is the same, until another one was sent', async () => {
  const list = openForm()
  for (const address of ['/obj/close', '/changePigMilestone', '/delete-blog'])
    for (const [id, fate] of [[1, 'unheard'], [1], [2, 'unheard'], [1]] as const)
      expect((await enter(list, { id: `${address} ${id}` }, fate, undefined, address)).told).toBe('')
  expect(booked).toHaveLength(9)
})

it('a lost entry is known for a day, whoever uses the phone meanwhile', async () => {
  const goTo = (account: string) => localStorage.setItem('lastUser', account)
  const clock = vi.spyOn(Date, 'now')
  const asksAt = async (day: number, hour: number, order: number, fate: Network = 'good') => {
    clock.mockReturnValue(+new Date(2026, 11, day, hour))
    const picture = `/pic/${Math.random().toString(36).slice(2)}.png`
    // Hour, day and picture differ at each sending, yet the question is expected below: they must
    // not count when entries are compared.
    const body = { order, shownBatch: hour, day: `2026-12-${day}`, picture }
    return (await enter(openForm(), body, fate)).told
  }
  goTo('1')
  for (const order of [1, 2]) expect(await asksAt(24, 20, order, 'unheard')).toBe('')
  goTo('2')
  expect(await asksAt(24, 21, 1)).toBe('')
  goTo('1')
  // Ten hours after the loss the entry is still known; order 2 is sent again after 25 hours and is
  // not. It needs an order of its own, as order 1 has been accepted by then.
  expect(await asksAt(25, 6, 1)).toEqual(SAME)
  expect(await asksAt(25, 21, 2)).toBe('')
  // Otherwise the tests below would run with the clock standing still.
  clock.mockRestore()
})

const ACCEPTED = '{"result":1}'
const REPEATED = '{"result":1,"repeated":"NUMBER"}'
/** The number under which a page sends an entry that is answered so; null stands for a lost answer. */
async function ask(from: Frame, address: string, answer: string | null, body = {}, requestNumber?: string) {
  fetched.mockImplementation(async (_, { headers }) => {
    if (answer === null) throw new TypeError('Failed to fetch')
    return new Response(answer.replace('NUMBER', headers.requestNumber))
  })
  const headers = { token: 'A', ...(requestNumber && { requestNumber }) }
  // Ends only when the page has its answer. If a question comes first, `answerNext` has to run
  // alongside, or this waits forever.
  await new Promise(heard => void send(from, heard, { method: 'POST', address, headers, body }))
  return fetched.mock.lastCall![1].headers.requestNumber as string
}
async function answerNext(button: number) {
  await vi.waitFor(() => expect(messages.dialogs).toHaveLength(1))
  messages.dialogs.shift()!.answer(button)
}
const add = (from: Frame, name: string, answer: string | null) => ask(from, '/add', answer, { name })

it('an entry keeps its number until somebody has heard that it was accepted', async () => {
  const form = openForm()
  // A refusal at the first attempt frees the number. After a lost answer it no longer does, as the
  // loop below shows: the first sending may have been booked all the same.
  const refused = await add(form, 'A1', '{"result":0}')
  const number = await add(form, 'A1', null)
  expect(number).toMatch(/^\w{32}\.0$/)
  expect(number).not.toBe(refused)
  for (const answer of ['<!doctype html>', null, '{"result":0}', '{"result":-1}'])
    expect(await add(form, 'A1', answer)).toBe(number)
  form.gone = true
  // The page is gone, so nobody heard of this success: the next form is still asked and sends the
  // same number. Only then does an equal entry get a new one.
  expect(await add(form, 'A1', ACCEPTED)).toBe(number)
  const again = add(openForm(), 'A1', REPEATED)
  await answerNext(0)
  expect(await again).toBe(number)
  expect(await add(openForm(), 'A1', ACCEPTED)).not.toBe(number)
})

it.each([
  ['/api/bulletin/v1/delete-blog', undefined],
  ['/api/pigrecord/removeColumns.json', undefined],
  ['/api/receiver/update/4', undefined],
  ['/api/pigrecord/addBatchGuide.json', 'number of the import'],
])('nobody is asked about an equal entry to %s, which can only be the same', async (address, number) => {
  await ask(openForm(), address, null, {}, number)
  await ask(openForm(), address, REPEATED, {}, number)
  expect(messages.dialogs).toEqual([])
})

it.each([
  ['/add', '{"result":1,"data":[{"objId":4}]}', undefined],
  ['/add', '{"result":0,"msg":"耳标号已存在"}', '耳标号已存在'],
  ['/add', '{"result":-1,"msg":"身份信息已过期"}', '没有保存：身份信息已过期'],
  ['/add', '{"result":1,"data":[{"eartag":"A1","msg":"还有哺乳仔猪"}]}', 'A1 还有哺乳仔猪'],
  ['/add', '{"result":1,"msg":"A2 已取消断奶","data":[]}', 'A2 已取消断奶'],
  ['/add', null, expect.stringContaining('可能没有保存')],
  ['/api/uic/UserLogout.json', null, undefined],
  ['/api//bulletin/v1/save-blog-like?', null, undefined],
])('of an entry to %s whose page has closed, the answer %s tells %s', async (address, answer, told) => {
  const form = openForm()
  form.gone = true
  // The answer is part of the body too, which keeps the rows for one address from equalling each
  // other.
  await ask(form, address, answer, { answer })
  expect(messages.dialogs.map(({ title, text }) => [title, text])).toEqual(
    told ? [[expect.stringMatching(/^添加离场记录 ..:..$/), told]] : [],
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
    // Lets `send` get as far as `fetch`, which puts the real function into `lose`; before that,
    // calling it does nothing.
    await settled()
    await meanwhile()
    lose()
    await heard
    return messages.dialogs.length
  }
  localStorage.setItem('lastUser', '1')
  expect(await late('D1', () => localStorage.setItem('lastUser', '2'))).toBe(0)
  // Both together, since the second sending waits for the answer to its question. Its success
  // settles the entry, so the later loss of the first is not told.
  const sendAgain = () => Promise.all([add(openForm(), 'D2', ACCEPTED), answerNext(0)])
  expect(await late('D2', sendAgain)).toBe(0)
  expect(await late('D3', () => {})).toBe(1)
  // Who has left several forms reads it once, with the hour of each.
  expect(await late('D4', () => {})).toBe(1)
  expect(messages.dialogs[0].title).toMatch(/^添加离场记录 ..:..\n添加离场记录 ..:..$/)
})
