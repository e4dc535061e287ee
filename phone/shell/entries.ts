/**
 * Entries, which somebody would miss. What a form sends until it hears that it was accepted is one entry, whatever its
 * text by then: it has one number, under which the back-end books one text, whichever comes first.
 */
import { formEntry, isEntry } from '@contract/entries'
import { deliver, newNumber, type HttpRequest } from '../http'
import type { Frame } from './frames'
import { showDialog } from './messages'
import { allFrames, tellOutdated } from './windows'

/** Only who is logged in has records to change. */
export const isOwnEntry = ({ method = 'GET', address, headers }: HttpRequest) =>
  Boolean(headers?.token) && isEntry(method, address)

/** The phone may go to somebody else while an entry is under way. */
const account = () => localStorage.getItem('lastUser') ?? ''

// ---- Entries of which nobody has heard yet what became of them

export interface Entry {
  number: string
  /** All that were sent under it. */
  texts: string[]
  since: number
  /** Another form has sent an equal one: only its person knows whether it is the same. */
  isDoubtful?: boolean
}

/** They outlive the app, for a day: what is equal after that is another one. */
let unheard: Entry[] = []
const STORED = 'unheardEntries'
const KEPT_MS = 86_400_000
const MOST_KEPT = 20
const isRecent = ({ since }: Entry) => Date.now() - since < KEPT_MS
try {
  unheard = JSON.parse(localStorage.getItem(STORED) ?? '[]').filter(isRecent)
} catch {
  // Whatever it is, the app starts.
}
const isUnheard = ({ number }: Entry) => unheard.some(entry => entry.number === number)
function keep(entries: Entry[]) {
  unheard = entries
  try {
    localStorage.setItem(STORED, JSON.stringify(unheard.slice(-MOST_KEPT)))
  } catch {
    // There is no room: they are known until the app is closed.
  }
}
const forget = ({ number }: Entry) => keep(unheard.filter(entry => entry.number !== number))

const unheardWith = (text: string) => unheard.find(entry => entry.texts.includes(text) && isRecent(entry))

/** One page sends a number where another one sends its text. */
const textOf = ({ address, body }: HttpRequest) =>
  `${account()} ${address}${JSON.stringify(body, (_, value: unknown) => (typeof value === 'number' ? String(value) : value))}`

// ---- The way of an entry

interface Answer {
  result: number
  msg: string
  data?: unknown
  /** It was booked before, as what was sent under this number. */
  repeated?: string
}

export async function enter(from: Frame, request: HttpRequest): Promise<string> {
  const sender = account()
  const tell = (news: string) => {
    if (from.gone && news && account() === sender && !UNTOLD.test(request.address))
      void askFor(from, news, ['知道了'])
  }
  // The import of a herd numbers its entries itself.
  const isNumbered = Boolean(request.headers?.requestNumber)
  const text = textOf(request)
  try {
    const answer = await (isNumbered ? deliverWhole(from, request) : book(from, request, text))
    tell(newsOf(answer))
    return JSON.stringify(answer)
  } catch (error) {
    outdateAll(from)
    // Sent again, it may have been accepted meanwhile.
    if (isNumbered || unheardWith(text))
      tell('没有收到回复，可能没有保存。请核对一下，没有保存的话再提交一次')
    throw error
  }
}

/** Under the number of its form's entry. It is told as accepted only if it is the text that was booked. */
async function book(from: Frame, request: HttpRequest, text: string): Promise<Answer> {
  const { entries } = from.records
  const kind = formEntry(request.address)
  const place = kind ? (request.form ?? request.address.split('?')[0]) : text
  const equal = unheardWith(text)
  const entry: Entry =
    entries.get(place) ??
    (equal
      ? { ...equal, isDoubtful: kind === 'adds' }
      : { number: newNumber(), texts: [], since: Date.now() })
  const { texts, isDoubtful } = entry
  const isFirst = !texts.length
  if (!texts.includes(text)) texts.push(text)
  entries.set(place, entry)
  keep(isUnheard(entry) ? unheard : [...unheard, entry])

  const requestNumber = `${entry.number}.${texts.indexOf(text)}`
  const answer = await deliverWhole(from, { ...request, headers: { ...request.headers, requestNumber } })
  if (answer.result !== 1) {
    // What became of an earlier try stays open.
    if (isFirst) forget(entry)
    if (isFirst || isDoubtful) entries.delete(place)
    return answer
  }
  if (answer.repeated && answer.repeated !== requestNumber) {
    forget(entry)
    outdateAll(from)
    const kept = keptOf(answer, entry)
    const isAnother = kind === 'adds' && (await isMeant(from, `${kept}。要把这次的作为另外一条提交吗？`))
    // Else what was added stays the entry of its form: a hasty second tap books nothing either.
    if (isAnother || kind === 'answers') entries.delete(place)
    return isAnother ? book(from, request, text) : { ...answer, result: 0, msg: `${kept}。请返回核对记录` }
  }
  entries.delete(place)
  // Of what somebody has heard or was asked meanwhile nobody is asked again.
  const isAsked = isDoubtful && isUnheard(entry)
  if (isDoubtful || !from.gone) forget(entry)
  if (isAsked && (await isMeant(from, equalTo(entry)))) return book(from, request, text)
  if (texts.length > 1 && !isDoubtful) void askFor(from, '已保存这次提交的内容，之前的没有保存', ['知道了'])
  return answer
}

/** When the app itself closes, the browser still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0
async function deliverWhole(from: Frame, request: HttpRequest): Promise<Answer> {
  const { size } = new Blob([request.address + JSON.stringify(request.body)])
  const keepalive = underWay + size < KEPT_ALIVE
  if (keepalive) underWay += size
  try {
    const { text, changed } = await deliver(request, window, keepalive)
    const answer: Answer = JSON.parse(text)
    if (changed) outdateOthers(from)
    else if (answer.result !== 1) outdateAll(from)
    return answer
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

// ---- What its person is told and asked, also when the page has closed

/** Nobody has to check these. */
const UNTOLD = /\/(UserLogout|save-\w+-like)\b/

/** Empty when all went well. Below 0 the session has ended, or the app is too old. */
function newsOf({ result, msg, data }: Answer) {
  if (result === 1) return Array.isArray(data) ? refusedOf(data) : ''
  return result < 0 ? `没有保存：${msg}` : msg
}
/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : [])).join('\n')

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
const isMeant = async (from: Frame, question: string) =>
  (await askFor(from, question, ['不用了', '再提交一次'])) === 1

/** Several, where somebody has gone on from sow to sow without an answer. */
const keptOf = ({ repeated }: Answer, { texts: { length } }: Entry) =>
  length > 2
    ? `先后提交了${length}种内容，只保存了第${Number(repeated!.split('.')[1]) + 1}种`
    : '上一次提交的已保存，这次的没有保存'
/** By the hour he knows whether that was his latest try. */
const equalTo = ({ since }: Entry) =>
  `相同的内容在${new Date(since).toTimeString().slice(0, 5)}提交过，并已保存。还要再提交一次吗？`
