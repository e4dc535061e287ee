// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Frame } from './frames'
import { Records } from './records'
import { send } from './requests'

/**
 * The mock factory below is lifted above the imports, so `publish` must be made there too or it
 * would not exist yet.
 */
const publish = vi.hoisted(() => vi.fn())
vi.mock('./windows', () => ({ allFrames: () => [], tellOutdated() {}, publish }))

const fetched = vi.fn()
// One mock serves all the tests and nothing resets it between them, so each test sets its own
// answers.
vi.stubGlobal('fetch', fetched)
const openForm = () =>
  ({ records: new Records(), element: { contentWindow: window }, gone: false }) as unknown as Frame

const ACCEPTED = '{"result":1}'
const getList = (from: Frame) =>
  new Promise(
    heard => void send(from, heard, { method: 'POST', address: '/getList', headers: { token: 'A' } }),
  )

it('a question that hangs is asked a second time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // The first fetch never settles; the next falls through to the accepted answer.
  fetched.mockImplementation(async () => new Response(ACCEPTED)).mockReturnValueOnce(new Promise(() => {}))
  const heard = vi.fn()
  void getList(openForm()).then(heard)
  await vi.advanceTimersByTimeAsync(6000)
  expect(heard).toHaveBeenCalledWith(ACCEPTED)
})

it('a page that got no answer loads again after a while, and asks then until there is one', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const list = openForm()
  // With no reload `loadAgain` would return early and leave `quiet` false, and the second request
  // would give up as the first does.
  list.records.reloads.push(() => {})
  fetched.mockRejectedValue(new TypeError('Failed to fetch'))
  await getList(list)
  expect(list.records.outdated).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(list.records.outdated).toBe(true)
  list.records.loadAgain()
  const heard = vi.fn()
  void getList(list).then(heard)
  // Several waits of 5000 ms fit in here, and a quiet page's failures stay inside the loop of
  // `load`.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(heard).not.toHaveBeenCalled()
  // What changes meanwhile may concern what else the page has asked for.
  list.records.outdated = true
  fetched.mockImplementation(async () => new Response(ACCEPTED))
  await vi.advanceTimersByTimeAsync(5000)
  expect(heard).toHaveBeenCalledWith(ACCEPTED)
  // `load` clears the mark only when it starts, so one set between two tries survives the answer.
  expect(list.records.outdated).toBe(true)
})

it.each([
  [404, '[]'],
  [500, '{"result":0}'],
])('a question that is answered with HTTP %i has been answered', async (status, text) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const list = openForm()
  // A quiet page asks again after a network failure, so a single fetch shows that an answered
  // error ends the loop.
  list.records.quiet = true
  fetched.mockClear().mockImplementation(async () => new Response(text, { status }))
  expect(await getList(list)).toBe(null)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(fetched).toHaveBeenCalledOnce()
  expect(list.records).toMatchObject({ asking: 0, outdated: false })
})

it('the day of the farm is measured again once the clock of the back-end or of the phone was put right', async () => {
  vi.useFakeTimers({ now: Date.parse('2026-06-15T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const askAt = async (backend: string) => {
    publish.mockClear()
    fetched.mockImplementation(async () => new Response(ACCEPTED, { headers: { date: backend } }))
    await getList(openForm())
    return publish.mock.calls.map(([channel]) => channel)
  }
  // Only sets the distance, here -24 hours. 30 seconds more stays under the 5 minutes allowed; a
  // jump to 0 is published and becomes the new distance.
  await askAt('Sun, 14 Jun 2026 10:00:00 GMT')
  expect(await askAt('Sun, 14 Jun 2026 10:00:30 GMT')).toEqual([])
  expect(await askAt('Mon, 15 Jun 2026 10:00:00 GMT')).toEqual(['clockChanged'])
  expect(await askAt('Mon, 15 Jun 2026 10:00:00 GMT')).toEqual([])
  // The phone goes back a day while the back-end stays: the distance goes from 0 to +24 hours.
  vi.setSystemTime(Date.parse('2026-06-14T10:00:00Z'))
  expect(await askAt('Mon, 15 Jun 2026 10:00:00 GMT')).toEqual(['clockChanged'])
})
