// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { Frame } from '../frames'
import { sendLeft } from './left'
import { messages } from '../messages'
import { Records } from '../records'
import { send } from '../requests'

/**
 * Vitest lifts the mock factory below above the imports, so the set it closes over is made by
 * vi.hoisted, which runs before them too.
 */
const open = vi.hoisted(() => new Set<{ gone: boolean }>())
// A closed form stays in the set and is only filtered out here, so setting gone on a form is all
// it takes to close it. A row of forms that one case opened is dropped by open.clear() before the
// next.
vi.mock('../windows', () => ({ allFrames: () => [...open].filter(({ gone }) => !gone), tellOutdated() {} }))

type Form = Frame & { gone: boolean }
function openForm() {
  // The title matters: the notices and dialogs expected below begin with it. Each form gets
  // Records of its own, because the place of an entry is built from their page.
  const form = {
    records: new Records(),
    element: { contentWindow: window, title: '添加离场记录' },
    gone: false,
  } as unknown as Form
  open.add(form)
  return form
}
/** The list beneath it loads again, unless there is no network. */
async function leave(form: Form) {
  // The form counts as closed before the list is asked for. The cases below rely on left entries
  // having been sent again once this returns. The promise also has to resolve while isCut is set,
  // when the list itself fails, so heard must be called for a failed request as well.
  form.gone = true
  await new Promise<unknown>(
    heard => void send(openForm(), heard, { address: '/list', headers: { token: 'A' } }),
  )
  await settled()
}

/**
 * One string for each record made, in the order of arrival: the animal, a space and its figure,
 * such as '1 3'.
 */
let booked: string[]
/**
 * From the number of an entry to the whole requestNumber that was booked first under it, such as
 * 'n' to 'n.0'.
 */
let known: Map<string, string>
/** As backend/core/repeats.ts does. */
function book(headers: Record<string, string>, body: string) {
  // If 'n.0' was booked and the correction 'n.1' arrives, the number n is known already: nothing
  // is added, and repeated is 'n.0'. From that, bookedOf gets 0, which differs from latest, 1, so
  // the phone learns that the earlier text is the one that was saved.
  const [number] = headers.requestNumber.split('.')
  const repeated = known.get(number)
  const { dead, pigId, earTag1 } = JSON.parse(body)
  // The refusal comes before anything is remembered. The number stays free, and a corrected text
  // can still be booked under it.
  if (dead === 99) return { result: 0, msg: '数量大于当前存活数' }
  // A new sow has only an ear tag. Without a figure the join still leaves its space, hence 'A1 '
  // and '1 ' in the expectations below.
  if (!repeated) booked.push([pigId ?? earTag1, dead].join(' '))
  if (!repeated) known.set(number, headers.requestNumber)
  return { result: 1, msg: '', repeated }
}

/** Late is what arrives after all that follows. */
type Network = 'good' | 'lost' | 'unheard' | 'late'
/**
 * With lost, the back-end gets nothing. With unheard it books, but the answer fails. With late the
 * phone sees a failure at once, and the booking waits in arrive until a case runs it.
 */
let network: Network
/** The latest entry: what is sent again before it finds a good network. */
let latest: object
/** Not even a list comes. */
let isCut = false
let arrive: (() => unknown)[]
/** Until then nobody hears the name of an entry. */
let naming: Promise<void> | undefined
/** The next answer with a name never arrives. */
let isNameLost = false
const fetched = vi.fn()
vi.stubGlobal('fetch', fetched)
async function carry(address: string, { headers, body }: { headers: Record<string, string>; body: string }) {
  if (isCut) throw new TypeError('Failed to fetch')
  // The name is the animal followed by heads, so a case can tell by it which of two texts was
  // named: 1 and 三头 give '1三头'.
  if (address.endsWith('getSubject')) {
    const { pigId, heads = '' } = JSON.parse(body).entry
    await naming
    if (isNameLost) {
      isNameLost = false
      throw new TypeError('Failed to fetch')
    }
    return new Response(JSON.stringify({ name: `${pigId}${heads}` }))
  }
  if (address === '/list') return new Response('{"result":1}')
  // The fate meets only a body equal to the latest one, so older entries that are sent along the
  // way get through. It is used up by the first match, which lets the same body succeed when it is
  // sent again.
  const fate = body === JSON.stringify(latest) ? network : 'good'
  if (fate !== 'good') network = 'good'
  if (fate === 'late') arrive.push(() => book(headers, body))
  // For unheard the booking happens here, before the throw below: the record exists although the
  // phone sees the same failure as for lost.
  const answer = fate === 'lost' || fate === 'late' ? {} : book(headers, body)
  if (fate !== 'good') throw new TypeError('Failed to fetch')
  return new Response(JSON.stringify(answer))
}
/**
 * A timer fires only after the promise chains that are ready have run. Where a case fakes the
 * clock it fakes Date alone, so this timer keeps working.
 */
const settled = () => new Promise(done => setTimeout(done))
/**
 * Storage is not cleared between cases, so entries of earlier ones remain in it. A new account for
 * each case keeps them apart.
 */
let person = 0
beforeEach(() => {
  // Nobody else's entries matter to him.
  localStorage.setItem('lastUser', `${++person}`)
  localStorage.setItem('mytoken', 'A')
  open.clear()
  isCut = false
  // Dialogs that are still open are answered with -1, as if their person went back, so that no
  // code goes on waiting for them. Only then is the list emptied.
  for (const { answer } of messages.dialogs) answer(-1)
  ;[booked, known, arrive, messages.dialogs, messages.passing] = [[], new Map(), [], [], []]
  // The helper ask further down replaces this implementation, so it is put back before each case.
  fetched.mockImplementation(carry)
})

const DEATH = '/api/ep/addDeathPig'
/** What its person hears, and is asked. Who taps in haste presses the first button. */
async function enter(form: Frame, body: object, fate: Network = 'good', button = 0, address = DEATH) {
  ;[network, latest] = [fate, body]
  let answer: string | null | undefined
  // The form name is constant, so two entries on one open form share a place, and the second is
  // weighed against the first. Another openForm() has other Records and so another place.
  const request = { method: 'POST', address, headers: { token: 'A' }, body, form: 'form 1' } as const
  void send(form, text => (answer = text), request)
  const told: string[] = []
  // An entry may wait for a dialog before it is sent, and for another one after its answer. So
  // this goes on until there is an answer and no dialog is open, pressing the same button each
  // time.
  while (answer === undefined || messages.dialogs.length) {
    await settled()
    for (const { text, answer } of messages.dialogs.splice(0)) {
      told.push(text)
      answer(button)
    }
  }
  await settled()
  // Without an answer there is neither a result nor a message, so isAccepted is false and only the
  // dialogs count as told. The message of a refusal follows the questions after a comma, which is
  // the comma in NOT_SENT.
  const { result, msg } = JSON.parse(answer ?? '{}')
  return { isAccepted: result === 1, told: [...told, result === 0 && msg].filter(Boolean).join() }
}

/**
 * The text is matched from start to end, with a dot for each digit of the time.
 */
const asks = (text: string) => expect.stringMatching(new RegExp(`^${text}$`))
const EQUAL = asks('相同的内容(..-.. )?..:..已保存。还要再添加一条吗？')
const OTHER = '..:..提交的已保存。这次是另外一条吗？'
const NOT_SENT = asks(`${OTHER},这次的没有提交。请返回核对..:..的记录`)
const INSTEAD = asks('之前提交的没有保存，这次的已保存。.*')

type Step = [form: 0 | 1, pigId: number, dead: number, fate?: Network, told?: unknown, button?: number]
it.each<[name: string, booked: string[], ...Step[]]>([
  ['the same again', ['1 3'], [0, 1, 3, 'unheard'], [0, 1, 3]],
  ['corrected before it was booked', ['1 2'], [0, 1, 3, 'late'], [0, 1, 2, 'good', INSTEAD]],
  [
    'corrected after it was booked',
    ['1 3'],
    [0, 1, 3, 'unheard'],
    [0, 1, 2, 'good', NOT_SENT],
    [0, 1, 2, 'good', NOT_SENT],
    [0, 1, 3],
  ],
  [
    'refused, and corrected, whatever gets lost then',
    ['1 2'],
    [0, 1, 99, 'good', '数量大于当前存活数'],
    [0, 1, 2, 'unheard'],
    [0, 1, 2],
  ],
  ['another one of the same animal', ['1 2', '1 3'], [0, 1, 3, 'unheard'], [0, 1, 2, 'good', asks(OTHER), 1]],
  [
    'one animal after the other, whatever gets lost',
    ['1 3', '2 3', '3 3', '4 3'],
    [0, 1, 3, 'lost'],
    [0, 2, 3, 'unheard'],
    [0, 3, 3, 'late'],
    [0, 4, 3],
  ],
  ['the same on another form', ['1 3'], [0, 1, 3, 'lost'], [1, 1, 3, 'good', EQUAL]],
  ['the same on another form, and once more', ['1 3', '1 3'], [0, 1, 3, 'late'], [1, 1, 3, 'good', EQUAL, 1]],
])('as many are booked as were meant, and their person knows: %s', async (_, expected, ...steps) => {
  const forms = [openForm(), openForm()]
  for (const [form, pigId, dead, fate, told = '', button] of steps)
    expect((await enter(forms[form], { pigId, dead }, fate, button)).told).toEqual(told)
  // What was late arrives after everything else and must not add a record. In 'corrected before it
  // was booked', '1 2' is booked as n.1; then n.0 with '1 3' arrives, finds n known and is
  // dropped.
  for (const done of arrive) done()
  expect(booked.sort()).toEqual(expected)
})

it('a new sow whose tag was mistyped before an answer got lost is there once, and two sows are there twice', async () => {
  const ISNT = (tag: string) => expect.stringContaining(`${tag}还没有等到回复。`)
  const form = openForm()
  const register = (earTag1: string, fate: Network, button = 0) =>
    enter(form, { earTag1 }, fate, button, '/api/pigrecord/PigReg')
  await register('A1', 'lost')
  expect((await register('A2', 'unheard')).told).toEqual(ISNT('A1'))
  // Button 1 first says that only the tag was changed, so A22 goes out as the second text of A2's
  // entry. A2 was booked by then, so book asks again; button 1 now means another one, and A22 gets
  // a number of its own.
  expect((await register('A22', 'good', 1)).told).toMatch(/^A2还没.*,..:..提交的已保存/)
  expect(booked).toEqual(['A1 ', 'A2 ', 'A22 '])
})

it('who leaves a form without an answer has meant it: it is sent as soon as there is a network', async () => {
  const form = openForm()
  isCut = true
  await enter(form, { pigId: 1, dead: 3 })
  await leave(form)
  expect(messages.passing).toEqual([asks('添加离场记录 ..:.. 还没有保存，有网络后自动提交')])
  // This form stays open, so its entry is still up to its person and is not sent by itself: only
  // '1 3' is booked below.
  await enter(openForm(), { pigId: 2, dead: 3 })
  isCut = false
  messages.passing = []
  await leave(openForm())
  expect(booked).toEqual(['1 3'])
  expect(messages.passing).toEqual([asks('添加离场记录 1 ..:.. 已保存')])
  // He has read it, so an equal one is another one.
  vi.useFakeTimers({ now: Date.now() + 5000, toFake: ['Date'] })
  expect((await enter(openForm(), { pigId: 1, dead: 3 })).told).toBe('')
  vi.useRealTimers()
  expect(booked).toEqual(['1 3', '1 3'])
})

it('who corrects an entry that was booked, and leaves its form, reads which figure it has', async () => {
  const form = openForm()
  await enter(form, { pigId: 1, dead: 3, heads: '三头' }, 'unheard')
  isCut = true
  await enter(form, { pigId: 1, dead: 2, heads: '两头' })
  isCut = false
  // The first request for the name fails, so the dialog can only appear if the name is asked for
  // again. It has to be that of the booked text, 三头, not of the correction sent last.
  isNameLost = true
  await leave(form)
  await vi.waitFor(() =>
    expect(messages.dialogs[0]).toMatchObject({ title: asks('添加离场记录 1三头 ..:..') }),
  )
})

it('of two about one animal that were entered without a network, and left, the latter is saved, and its person reads that', async () => {
  const form = openForm()
  isCut = true
  await enter(form, { pigId: 1, dead: 3 })
  await enter(form, { pigId: 1, dead: 2 })
  isCut = false
  await leave(form)
  await vi.waitFor(() => expect(messages.dialogs).toMatchObject([{ text: INSTEAD }]))
  // Only the latest text of an entry is sent. The first never reached the back-end, so the number
  // was free for the correction.
  expect(booked).toEqual(['1 2'])
})

it('an equal entry is asked about until its person can have read that the first was saved', async () => {
  let tellName = () => {}
  // While the name is held back, the news that the first was saved can't be shown. The clock moves
  // on five seconds in that time, so an equal entry is still asked about only if the time for
  // reading starts with the news, not with the answer.
  naming = new Promise(done => (tellName = done))
  const form = openForm()
  await enter(form, { pigId: 1, dead: 3 }, 'lost')
  await leave(form)
  vi.useFakeTimers({ now: Date.now() + 5000, toFake: ['Date'] })
  const next = openForm()
  tellName()
  naming = undefined
  await settled()
  expect((await enter(next, { pigId: 1, dead: 3 })).told).toEqual(EQUAL)
  vi.useRealTimers()
  expect(booked).toEqual(['1 3'])
})

it('a refused entry is told once, though its form closes while an earlier one is sent', async () => {
  isCut = true
  const [first, second] = [openForm(), openForm()]
  await enter(first, { pigId: 1, dead: 3 })
  first.gone = true
  isCut = false
  const entered = enter(second, { pigId: 2, dead: 99 })
  // This runs while the entry still waits for the earlier one to be sent. book then finds the form
  // gone and returns a refusal without text; the real one comes once, from the sending of what was
  // left.
  second.gone = true
  const { told } = await entered
  await leave(openForm())
  expect([told, ...messages.dialogs.map(({ text }) => text)].filter(Boolean)).toEqual([
    '没有保存：数量大于当前存活数',
  ])
})

it('what ends one thing after the other without a network ends them all', async () => {
  const list = openForm()
  // The back-end above names a record by pigId, so the id is given twice.
  const close = (diseaseRecId: number) =>
    enter(list, { diseaseRecId, pigId: diseaseRecId }, 'lost', 0, '/api/diseases/v1/close')
  for (const id of [1, 2]) await close(id)
  await leave(list)
  expect(booked.sort()).toEqual(['1 ', '2 '])
})

/** The app in another tab, or once it was started again. */
async function otherApp() {
  // Newly loaded modules start with empty memory and message lists of their own, but share
  // localStorage with the first ones, as a second tab or a restarted app does.
  vi.resetModules()
  const [left, requests, { messages }] = await Promise.all([
    import('./left'),
    import('../requests'),
    import('../messages'),
  ])
  return { ...left, ...requests, messages }
}

it('what nobody has read before the phone closed the app is told after the next start', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  for (const [pigId, dead] of [
    [1, 3],
    [2, 99],
  ]) {
    const form = openForm()
    await enter(form, { pigId, dead }, 'lost')
    form.gone = true
    await sendLeft()
    await settled()
  }
  // The first is booked and the second refused, but while the page is hidden nobody is told. Sent
  // again after the start under the same number, the first is answered as a repeat, and no second
  // record is made.
  expect([booked, messages.passing]).toEqual([['1 3'], []])
  hidden.mockRestore()
  const app = await otherApp()
  await app.sendLeft()
  await settled()
  expect(app.messages.passing).toEqual([asks('添加离场记录 1 ..:.. 已保存')])
  expect(app.messages.dialogs).toMatchObject([{ text: '没有保存：数量大于当前存活数' }])
  expect(booked).toEqual(['1 3'])
})

it('a thing that was set before the phone closed the app is not set again after the next start', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await enter(openForm(), { pigId: 1, dead: 1 }, 'good', 0, '/api/pigrecord/adjustEarTag')
  hidden.mockRestore()
  open.clear()
  vi.useFakeTimers({ now: Date.now() + 3_600_000, toFake: ['Date'] })
  const app = await otherApp()
  await app.sendLeft()
  await settled()
  vi.useRealTimers()
  expect([app.messages.passing, app.messages.dialogs]).toEqual([[], []])
})

it('that a correction was not saved is told again after the next start, until its person has read it', async () => {
  const form = openForm()
  await enter(form, { pigId: 1, dead: 3 }, 'unheard')
  isCut = true
  await enter(form, { pigId: 1, dead: 2 })
  isCut = false
  await leave(form)
  const told = [{ title: asks('添加离场记录 1 ..:..'), text: '已保存，后来的修改没有保存。请核对记录' }]
  await vi.waitFor(() => expect(messages.dialogs).toMatchObject(told))
  // The dialog was never answered in the first app, so the news counts as unread and has to come
  // again.
  const app = await otherApp()
  await app.sendLeft()
  await vi.waitFor(() => expect(app.messages.dialogs).toMatchObject(told))
})

it('what waits in one tab of the browser stays, whatever another one enters', async () => {
  // The other app is loaded before anything is entered, so its memory knows nothing of what this
  // one stores later. Each has to keep the other's entries when it writes its own.
  const app = await otherApp()
  isCut = true
  await enter(openForm(), { pigId: 1, dead: 3 })
  const request = { method: 'POST', address: DEATH, headers: { token: 'A' }, body: { pigId: 2 } } as const
  await new Promise<unknown>(heard => void app.send(openForm(), heard, request))
  await enter(openForm(), { pigId: 3, dead: 3 })
  const kept: { texts: string[] }[] = JSON.parse(localStorage.getItem('unheardEntries')!)
  // Storage also holds entries of earlier cases; the account at the start of a text tells whose it
  // is. Numbers stand in quotes within these texts.
  const own = kept.flatMap(({ texts: [text] }) =>
    text.startsWith(`${person} `) ? /"pigId":"(.)"/.exec(text)![1] : [],
  )
  expect(own.sort()).toEqual(['1', '2', '3'])
})

it('what was set last holds, though an earlier answer got lost', async () => {
  const list = openForm()
  await enter(list, { pigId: 1, dead: 1 }, 'lost', 0, '/api/pigrecord/adjustEarTag')
  await enter(list, { pigId: 2, dead: 2 }, 'good', 0, '/api/pigrecord/adjustEarTag')
  await leave(list)
  // The order is compared unsorted on purpose: what was set first has to be booked before what was
  // set last, or the older value would win.
  expect(booked).toEqual(['1 1', '2 2'])
})

it('an order that was given up is placed only once its person orders again', async () => {
  for (const fate of ['lost', 'unheard'] as const) {
    booked = []
    const form = openForm()
    await enter(form, { pigId: fate, dead: 1 }, fate, 0, '/api/order/generate')
    await leave(form)
    // Leaving the form sends nothing here. A lost order stays unplaced, and an unheard one is the
    // single order that was placed at once. Ordering again then gives one in both rounds, the
    // second time as a repeat under the same number.
    expect(booked.length).toBe(fate === 'lost' ? 0 : 1)
    expect(await enter(openForm(), { pigId: fate, dead: 1 }, 'good', 0, '/api/order/generate')).toEqual({
      isAccepted: true,
      told: '',
    })
    expect(booked.length).toBe(1)
  }
})

it('a message can not be corrected once it was sent: the next one follows it', async () => {
  const talk = openForm()
  await enter(talk, { pigId: 1, dead: 1 }, 'unheard', 0, '/api/topic/v1/openTopicAndChart')
  // The same steps with a death would ask whether this is another one. Here nothing is asked, and
  // both are booked.
  expect((await enter(talk, { pigId: 1, dead: 2 }, 'good', 0, '/api/topic/v1/openTopicAndChart')).told).toBe(
    '',
  )
  expect(booked).toEqual(['1 1', '1 2'])
})

it('of two equal ones that were left without a network both are booked, if their person says so', async () => {
  isCut = true
  for (const _ of [1, 2]) {
    const form = openForm()
    await enter(form, { pigId: 1, dead: 3 })
    await leave(form)
  }
  isCut = false
  await leave(openForm())
  await vi.waitFor(() => expect(messages.dialogs.map(({ text }) => text)).toEqual([EQUAL]))
  // The second one waits for its person: until he presses the button for another one, only the
  // first is booked.
  expect(booked).toEqual(['1 3'])
  messages.dialogs.shift()!.answer(1)
  await vi.waitFor(() => expect(booked).toEqual(['1 3', '1 3']))
})

/** Always the same numbers, so that a fault shows again. */
function chance(seed: number) {
  // The product stays far below 2 to the 53rd, so the sequence is exact, and the result lies
  // between 0 and 1. A seed of 0 would give nothing but zeros.
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}

it('whatever gets lost, is corrected or left, there is one record of each animal, though its person reads nothing', async () => {
  for (let seed = 1; seed <= 100; seed++) {
    // With the bare seeds 1 to 100 each first value would be below 0.003, and every story would
    // begin without a network. Spread by the factor, seed 1 starts with 7919 × 48271 / 2147483647,
    // about 0.178.
    const next = chance(seed * 7919)
    const one = <T>(...list: T[]) => list[Math.floor(next() * list.length)]
    const story: string[] = []
    ;[booked, known, arrive] = [[], new Map(), []]
    let form = openForm()
    for (let pigId = 1; pigId <= 6; pigId++)
      do {
        isCut = next() < 0.2
        const [dead, fate] = [one(2, 3), one<Network>('good', 'lost', 'unheard', 'late')]
        // The account is the same for all stories, and the phone keeps its memory between them.
        // The seed in the body keeps an animal of one story from being taken for that of another.
        const { isAccepted, told } = await enter(form, { pigId, dead, seed }, fate)
        story.push(`${pigId} ${dead} ${isCut ? 'cut' : fate}: ${isAccepted} ${told}`)
        if (next() < 0.3) arrive.shift()?.()
        if (next() < 0.3) {
          await leave(form)
          form = openForm()
          break
        }
        if (isAccepted) break
      } while (next() < 0.5)
    isCut = false
    // While isCut is set a request fails before its fate is looked at, so the last fate may still
    // be pending and spoil the first of these rounds. The later ones get through.
    for (let times = 0; times < 5; times++) await leave(form)
    for (const done of arrive) done()
    // Only the animals are compared, since either figure may be the one that was booked.
    const pigs = booked.map(text => text.split(' ')[0]).sort()
    expect(pigs, `${seed}\n${story.join('\n')}`).toEqual(['1', '2', '3', '4', '5', '6'])
  }
})

it('a row that is sent again is the same, until another one was sent', async () => {
  const list = openForm()
  for (const address of ['diseases/v1/obj/close', 'pigrecord/changePigMilestone', 'bulletin/v1/delete-blog'])
    for (const [id, fate] of [[1, 'unheard'], [1], [2, 'unheard'], [1]] as const)
      expect((await enter(list, { id: `${address} ${id}` }, fate, 0, `/api/${address}`)).told).toBe('')
  // For each address, 1 is booked, its repeat is not, 2 is booked, and 1 is booked anew because 2
  // came between: three records, times three addresses.
  expect(booked).toHaveLength(9)
})

it('a lost entry is known for a day, whoever uses the phone meanwhile', async () => {
  const goTo = (account: string) => localStorage.setItem('lastUser', account)
  const clock = vi.spyOn(Date, 'now')
  const asksAt = async (day: number, hour: number, order: number, fate: Network = 'good') => {
    clock.mockReturnValue(+new Date(2026, 11, day, hour))
    const picture = `/pic/${Math.random().toString(36).slice(2)}.png`
    // Batch, day and picture differ each time, yet the entry at 6:00 on the 25th has to count as
    // equal to that of 20:00 the day before, ten hours earlier. At 21:00, after 25 hours, nobody
    // asks any more.
    const body = { order, shownBatch: hour, day: `2026-12-${day}`, picture }
    return (await enter(openForm(), body, fate)).told
  }
  goTo('1')
  for (const order of [1, 2]) expect(await asksAt(24, 20, order, 'unheard')).toBe('')
  goTo('2')
  expect(await asksAt(24, 21, 1)).toBe('')
  goTo('1')
  expect(await asksAt(25, 6, 1)).toEqual(EQUAL)
  expect(await asksAt(25, 21, 2)).toBe('')
  clock.mockRestore()
})

const ACCEPTED = '{"result":1}'
/** The number under which a page sends an entry that is answered so; null stands for a lost answer. */
async function ask(from: Frame, address: string, answer: string | null, body = {}, requestNumber?: string) {
  let number = ''
  fetched.mockImplementation(async (to: string, { headers }) => {
    // Requests for a name or a list go elsewhere. They get an answer of their own and leave the
    // noted number alone.
    if (!to.startsWith(address)) return new Response('{"name":"1栏"}')
    number = headers.requestNumber
    if (answer === null) throw new TypeError('Failed to fetch')
    return new Response(answer)
  })
  const headers = { token: 'A', ...(requestNumber && { requestNumber }) }
  await new Promise(heard => void send(from, heard, { method: 'POST', address, headers, body }))
  await settled()
  return number
}

it('an entry keeps its number until somebody has heard that it was accepted', async () => {
  const form = openForm()
  const add = (answer: string | null) => ask(form, DEATH, answer, { name: 'A1' })
  const number = await add(null)
  expect(number).toMatch(/^\w{32}\.0$/)
  // The page of HTML can't be read as an answer, so it counts as none. The text is the same each
  // time, so its index stays 0 and the whole requestNumber is equal.
  for (const answer of ['<!doctype html>', null, '{"result":0}', '{"result":-1}', ACCEPTED])
    expect(await add(answer)).toBe(number)
  expect(await add(ACCEPTED)).not.toBe(number)
})

it.each([
  ['/api/bulletin/v1/delete-blog', undefined],
  ['/api/pigrecord/removeColumns.json', undefined],
  ['/api/receiver/update/4', undefined],
  ['/api/pigrecord/addBatchGuide.json', 'number of the import'],
])('nobody is asked about an equal entry to %s, which can only be the same', async (address, number) => {
  await ask(openForm(), address, null, {}, number)
  await ask(openForm(), address, ACCEPTED, {}, number)
  expect(messages.dialogs).toEqual([])
})

const WAITS = asks('添加离场记录 ..:.. 还没有保存，有网络后自动提交')
it.each([
  [DEATH, '{"result":1,"data":[{"objId":4}]}', asks('添加离场记录 1栏 ..:.. 已保存')],
  [DEATH, '{"result":0,"msg":"耳标号已存在"}', '没有保存：耳标号已存在'],
  [DEATH, '{"result":-1,"msg":"身份信息已过期"}', undefined],
  [DEATH, '{"result":1,"data":[{"eartag":"A1","msg":"还有哺乳仔猪"}]}', 'A1 还有哺乳仔猪'],
  [DEATH, '{"result":1,"msg":"A2 已取消断奶","data":[]}', 'A2 已取消断奶'],
  [DEATH, null, WAITS],
  ['/api/pigrecord/changeLocation', null, asks('添加离场记录 ..:.. 还没有保存，10分钟内有网络后自动提交')],
  ['/api/diseases/v1/obj/close', null, WAITS],
  ['/api/store/payment', null, expect.stringContaining('可能没有保存')],
  ['/api/uic/UserLogout.json', null, undefined],
  ['/api//bulletin/v1/save-blog-like?', null, undefined],
])('of an entry to %s whose page has closed, the answer %s tells %s', async (address, answer, told) => {
  const form = openForm()
  form.gone = true
  await ask(form, address, answer, { answer })
  const heard = () => [...messages.passing, ...messages.dialogs.map(({ text }) => text)]
  // Each try sends what was left once more, and the list must hold exactly the one piece of news,
  // so telling it twice fails as well.
  await vi.waitFor(async () => {
    await sendLeft()
    expect(heard()).toEqual(told ? [told] : [])
  })
})

it('what became of an entry is told to nobody else; it is sent once its person has logged in again', async () => {
  const form = openForm()
  form.gone = true
  let lose = () => {}
  fetched.mockReturnValueOnce(new Promise((_, fail) => (lose = () => fail(new TypeError('lost')))))
  const body = { pigId: 1, dead: 3 }
  const heard = new Promise(heard => {
    void send(form, heard, { method: 'POST', address: DEATH, headers: { token: 'A' }, body })
  })
  await settled()
  // The account changes while the request is under way, so its failure arrives when somebody else
  // has the phone. Nothing may be sent or told until the first person is back.
  localStorage.setItem('lastUser', 'another')
  lose()
  await heard
  await leave(openForm())
  expect([booked, messages.passing]).toEqual([[], []])
  localStorage.setItem('lastUser', `${person}`)
  await leave(openForm())
  expect([booked, messages.passing]).toEqual([['1 3'], [asks('添加离场记录 1 ..:.. 已保存')]])
})
