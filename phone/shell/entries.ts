/**
 * Entries, which somebody would miss. What adds a record is one entry with its form: all that is sent on it until somebody
 * hears that it was accepted has one number, under which the back-end books one text, whichever comes first. Until then
 * another form that begins with the same asks first whether it is the same entry.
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

interface Entry {
  number: string
  /** On which form it is made. */
  form: string
  /** All that were sent under it. */
  texts: string[]
  /** When the latest was sent, 0 once its person was told or asked. */
  at: number
}

/** The latest first. They outlive the app, for a day: what is equal after that is another one. */
let unheard: Entry[] = []
const STORED = 'unheardEntries'
const KEPT_MS = 86_400_000
const MOST_KEPT = 20
try {
  unheard = JSON.parse(localStorage.getItem(STORED) ?? '[]')
} catch {
  // Whatever it is, the app starts.
}
function keep(entries: Entry[]) {
  unheard = entries
  try {
    localStorage.setItem(STORED, JSON.stringify(unheard.slice(0, MOST_KEPT)))
  } catch {
    // There is no room: they are known until the app is closed.
  }
}
const forget = (entry: Entry) => keep(unheard.filter(one => one !== entry))

/** One page sends a number where another one sends its text. */
const textOf = ({ address, body }: HttpRequest) =>
  `${account()} ${address}${JSON.stringify(body, (_, value: unknown) => (typeof value === 'number' ? String(value) : value))}`

const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')
const hourOf = (time: number) => new Date(time).toTimeString().slice(0, 5)

/** One of `known` may be the same, which only its person can tell; null when he goes back instead. */
async function begin(form: string, text: string, known: Entry[], say: Say): Promise<Entry | null> {
  for (const entry of known) {
    // The form sets the day by itself, and a picture has another name each time.
    const varies = new RegExp(`/pic/\\w+|${dayOf(entry.at)}|${dayOf(Date.now())}`, 'g')
    const place = entry.texts.findIndex(one => one.replace(varies, '') === text.replace(varies, ''))
    if (place < 0 || Date.now() - entry.at >= KEPT_MS) continue
    const question = `相同的内容在${hourOf(entry.at)}提交过，当时没有等到回复。这次是同一条吗？`
    const answer = await say(question, '是同一条', '另外一条')
    if (answer < 0) return null
    entry.at = 0
    if (answer === 1) break
    entry.texts[place] = text
    return Object.assign(entry, { form })
  }
  return { number: newNumber(), form, texts: [], at: 0 }
}

// ---- The way of an entry

interface Answer {
  result: number
  msg: string
  data?: unknown
  /** It was booked before, as what was sent under this number. */
  repeated?: string
}
/** Gives the number of the button, -1 for none. Who taps in haste presses the first. */
type Say = (text: string, ...buttons: string[]) => Promise<number>

export async function enter(from: Frame, request: HttpRequest): Promise<string> {
  const sender = account()
  const at = Date.now()
  const say: Say = async (text, ...buttons) => {
    if (account() !== sender) return -1
    // Who has left several forms knows by the hour which one it was.
    const title = `${from.element.title || '提示'}${from.gone ? ` ${hourOf(at)}` : ''}`
    return new Promise(answer => showDialog({ title, text, buttons, goesOn: 0, answer, page: from }))
  }
  const tell = (news: string) => {
    if (from.gone && news && !UNTOLD.test(request.address)) void say(news, '知道了')
  }
  // The import of a herd numbers its entries itself.
  const isNumbered = Boolean(request.headers?.requestNumber)
  const text = textOf(request)
  try {
    const answer = await (isNumbered ? deliverWhole(from, request) : book(from, request, text, say))
    tell(newsOf(answer))
    return JSON.stringify(answer)
  } catch (error) {
    outdateAll(from)
    // Sent again, it may have been accepted meanwhile.
    if (isNumbered || unheard.some(({ texts }) => texts.includes(text)))
      tell('没有收到回复，可能没有保存。请核对一下，没有保存的话再提交一次')
    throw error
  }
}

async function book(from: Frame, request: HttpRequest, text: string, say: Say): Promise<Answer> {
  const kind = formEntry(request.address, request.body)
  const form = `${from.records.page} ${(kind && request.form) || request.address.split('?')[0]}`
  const latest = unheard.find(entry => entry.form === form)
  // What sets or ends a thing is the same until another one is set or ended there.
  const isSame = kind || latest?.texts.includes(text)
  // What is said of a thing once is the same without a question.
  const known = unheard.filter(({ texts }) => kind === 'adds' || (kind && texts.includes(text)))
  const ask: Say = kind === 'adds' ? say : async () => 0
  const entry = (isSame && latest) || (await begin(form, text, known, ask))
  if (!entry) return { result: 0, msg: '没有提交' }

  const { number, texts } = entry
  const isFirst = !texts.length
  if (!texts.includes(text)) texts.push(text)
  entry.at = Date.now()
  keep([entry, ...unheard.filter(one => one.form !== form)])

  const requestNumber = `${number}.${texts.indexOf(text)}`
  const answer = await deliverWhole(from, { ...request, headers: { ...request.headers, requestNumber } })
  const { result, repeated = requestNumber } = answer
  if (result !== 1) {
    // What became of an earlier try stays open.
    if (isFirst) forget(entry)
    return answer
  }
  if (repeated === requestNumber) {
    if (!from.gone) forget(entry)
    if (texts.length > 1) void say('已保存这次提交的内容，之前的没有保存', '知道了')
    return answer
  }
  entry.at = 0
  // The next thing on that form is another one.
  if (kind === 'answers') forget(entry)
  outdateAll(from)
  const kept =
    texts.length > 2
      ? `先后提交了${texts.length}种内容，只保存了第${Number(repeated.split('.')[1]) + 1}种`
      : '上一次提交的已保存，这次的没有保存'
  const isInFront = !from.gone && !from.element.inert
  // Without a yes it stays the entry of its form: a hasty second tap books nothing either.
  if (!isInFront || (await ask(`${kept}。要把这次的作为另外一条提交吗？`, '不用了', '再提交一次')) !== 1)
    return { ...answer, result: 0, msg: `${kept}。请返回核对记录` }
  forget(entry)
  return book(from, request, text, say)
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
