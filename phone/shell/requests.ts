/** The requests of all pages. What a page can't hear any more, as it has closed meanwhile, is heard here. */
import { isEntry } from '@contract/entries'
import { deliver, newNumber, type HttpRequest } from '../http'
import type { Frame } from './frames'
import { showDialog } from './messages'
import { allFrames, tellOutdated } from './windows'

export async function send(from: Frame, answer: (text: string | null) => void, request: HttpRequest) {
  const { records } = from
  // Only who is logged in has records to change. Any other request ends with its page.
  const isOwn = request.headers?.token && isEntry(request.method ?? 'GET', request.address)
  records.asking++
  const text = await (isOwn ? enter(from, request) : load(from, request)).catch(() => null)
  records.asking--
  // Its own wish to load again has waited for this.
  if (records.outdated) tellOutdated()
  answer(text)
}

const AGAIN_MS = 5000
/** On a bad network one request may hang while others get through, so it is sent a second time. */
function deliverSoon(request: HttpRequest, sender: Window) {
  let isOver = false
  const first = deliver(request, sender).finally(() => (isOver = true))
  const second = new Promise(done => setTimeout(done, AGAIN_MS)).then(() =>
    isOver ? first : deliver(request, sender),
  )
  return Promise.race([first, second.catch(() => first)])
}

/** Or as soon as somebody looks at the phone. */
const aWhile = () =>
  new Promise(goOn => {
    setTimeout(goOn, AGAIN_MS)
    document.addEventListener('visibilitychange', goOn, { once: true })
  })

/**
 * What a page asks for by itself is asked again until there is an answer. Where somebody was told that there is none,
 * the page loads again after a while. The browser ends it with its page.
 */
async function load(from: Frame, request: HttpRequest): Promise<string> {
  const { records, element } = from
  const isUnasked = records.quiet
  // While it asks for something else as well, what it has heard may be older than the change.
  if (records.asking === 1) records.outdated = false
  for (;;) {
    try {
      const { text } = await deliverSoon(request, element.contentWindow!)
      records.lastAnswer = Date.now()
      // That its session has ended, somebody has to know.
      if (text.startsWith('{"result":-')) records.quiet = false
      return text
    } catch (error) {
      if (!isUnasked || from.gone) {
        void aWhile().then(() => {
          records.outdated = true
          tellOutdated()
        })
        throw error
      }
    }
    await aWhile()
  }
}

/** The phone may go to somebody else while an entry is under way. */
const account = () => localStorage.getItem('lastUser') ?? ''

/**
 * Entries of which nobody has heard yet that they were accepted, with their numbers. The back-end books a number once,
 * however often and late it comes, so an equal entry goes under the same one. They outlive the app.
 */
const UNHEARD = 'unheardEntries'
const MOST_KEPT = 20
const unheard = new Map<string, string>()
try {
  for (const [entry, number] of JSON.parse(localStorage.getItem(UNHEARD) ?? '[]')) unheard.set(entry, number)
} catch {
  // Whatever it is, the app starts.
}
function note(entry: string, number?: string) {
  if (number) unheard.set(entry, number)
  else unheard.delete(entry)
  const own = [...unheard].filter(([entry]) => entry.startsWith(`${account()} `))
  try {
    localStorage.setItem(UNHEARD, JSON.stringify(own.slice(-MOST_KEPT)))
  } catch {
    // There is no room: they are known until the app is closed.
  }
}

/** One page sends a number where another one sends its text. */
const textOf = (body: unknown) =>
  JSON.stringify(body, (_, value: unknown) => (typeof value === 'number' ? String(value) : value))

async function enter(from: Frame, request: HttpRequest): Promise<string> {
  const { numbers } = from.records
  const sender = account()
  const entry = `${sender} ${request.address}${textOf(request.body)}`
  const earlier = unheard.get(entry)
  const number = earlier ?? newNumber()
  if (!earlier) numbers.add(number)
  note(entry, number)
  /** For a page that has closed meanwhile. */
  const tell = (text: string) => {
    if (from.gone && text && account() === sender && !UNTOLD.test(request.address))
      void askFor(from, text, ['知道了'])
  }
  try {
    const { text, changed } = await deliverWhole({
      ...request,
      headers: { requestNumber: number, ...request.headers },
    })
    const { result, msg, data, repeated } = JSON.parse(text)
    if (changed) outdateOthers(from)
    else if (result !== 1) outdateAll(from)
    if (result === 0) tell(msg)
    // The session has ended, or the app is too old.
    else if (result < 0) tell(`没有保存：${msg}`)
    else if (Array.isArray(data)) tell(refusedOf(data))
    if (result !== 1) {
      // What became of an earlier try stays open.
      if (!earlier) note(entry)
      return text
    }
    // Made on another page, the first one may be the same or not: only its person knows. What has a number of its own
    // is known to be the same.
    const isDoubtful =
      repeated &&
      !numbers.has(number) &&
      !request.headers?.requestNumber &&
      !ONLY_ONCE.test(request.address) &&
      !UNTOLD.test(request.address)
    if (isDoubtful || !from.gone) note(entry)
    // After a new one the page goes on, and what is equal to an earlier one that got lost may be meant as another.
    if (!earlier) numbers.clear()
    return isDoubtful && (await isAnother(from)) ? enter(from, request) : text
  } catch (error) {
    outdateAll(from)
    // Sent again, it may have been accepted meanwhile.
    if (unheard.get(entry) === number) tell('没有收到回复，可能没有保存。请核对一下，没有保存的话再提交一次')
    throw error
  }
}

/** When the app itself closes, the browser still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0
async function deliverWhole(request: HttpRequest) {
  const { size } = new Blob([request.address + JSON.stringify(request.body)])
  const keepalive = underWay + size < KEPT_ALIVE
  if (keepalive) underWay += size
  try {
    return await deliver(request, window, keepalive)
  } finally {
    if (keepalive) underWay -= size
  }
}

/** They load again as soon as they are in sight. What follows from its own change a page sees to itself. */
function outdateOthers(from: Frame) {
  for (const frame of allFrames()) if (frame !== from) frame.records.outdated = true
  tellOutdated()
}
/** What a refused entry was made from is old as well, unless nobody has made it. */
function outdateAll(from: Frame) {
  if (from.records.quiet) return
  from.records.outdated = true
  outdateOthers(from)
}

/** Nobody has to check these. */
const UNTOLD = /\/(UserLogout|save-\w+-like)\b/
/** What ends one thing, or can be said of it once: an equal entry is the same one. */
const ONLY_ONCE = /\/(delete|remove|close|refund|receiver?|payment|notification|comments|subAccount)/

/** In the name of a page, which may have closed meanwhile. */
const askFor = ({ element }: Frame, text: string, buttons: string[]) =>
  new Promise<number>(answer =>
    showDialog({
      title: element.title || '提示',
      text,
      buttons,
      // Who taps in haste means the same entry: it only got lost.
      goesOn: 0,
      answer,
      page: { gone: false },
    }),
  )
const isAnother = async (from: Frame) =>
  (await askFor(from, '相同的内容已经提交过，并已保存。还要再提交一次吗？', ['不用了', '再提交一次'])) === 1

/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : [])).join('\n')
