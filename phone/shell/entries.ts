/**
 * Entries, which somebody would miss. Each has one number until somebody hears that it was accepted, under which the
 * back-end books one text, whichever comes first. Who sends another text on its form meanwhile, or the same from another
 * form, says first whether it is the same entry.
 */
import { isEntry, isRecord } from '@contract/entries'
import { deliver, newNumber, type HttpRequest } from '../http'
import type { Frame } from './frames'
import { showDialog, showNotice } from './messages'
import { equalTo, forget, keep, madeAt, placeOfEqual, type Entry } from './unheard'
import { allFrames, tellOutdated } from './windows'

/** Only who is logged in has records to change. */
export const isOwnEntry = ({ method = 'GET', address, headers }: HttpRequest) =>
  Boolean(headers?.token) && isEntry(method, address)

/** The phone may go to somebody else while an entry is under way. */
const account = () => localStorage.getItem('lastUser') ?? ''

/** One page sends a number where another one sends its text. */
const textOf = ({ address, body }: HttpRequest) =>
  `${account()} ${address}${JSON.stringify(body, (_, value: unknown) => (typeof value === 'number' ? String(value) : value))}`

const hourOf = (time: number) => new Date(time).toTimeString().slice(0, 5)

interface Answer {
  result: number
  msg: string
  data?: unknown
  /** It was booked before, as what was sent under this number. */
  repeated?: string
}

export async function enter(from: Frame, request: HttpRequest): Promise<string> {
  const sender = account()
  // Who has left several forms knows by the hour which one it was.
  const heading = `${from.element.title} ${hourOf(Date.now())}`
  const tell = (news: string) => {
    if (from.gone && news && account() === sender && !UNTOLD.test(request.address)) showNotice(heading, news)
  }
  // The import of a herd numbers its entries itself.
  const isNumbered = Boolean(request.headers?.requestNumber)
  const text = textOf(request)
  const entry = isNumbered ? undefined : await entryOf(from, request, text)
  if (entry === null) return JSON.stringify({ result: 0, msg: '没有提交' })
  const place = entry?.place
  try {
    const answer = await (entry ? book(from, request, text, entry) : deliverWhole(from, request))
    tell(newsOf(answer))
    return JSON.stringify(answer)
  } catch (error) {
    outdateAll(from)
    // Sent again from another form, it is that one's to tell.
    if (entry?.place === place) tell('没有收到回复，可能没有保存。请核对一下，没有保存的话再提交一次')
    throw error
  }
}

/** To which entry a text belongs. Null when its person goes back instead of telling. */
async function entryOf(
  from: Frame,
  { address, body, form }: HttpRequest,
  text: string,
): Promise<Entry | null> {
  const [path] = address.split('?')
  const isOfForm = isRecord(path, body)
  // What sets or ends a thing needs no form: it is the same until another one is set or ended there.
  const place = isOfForm ? `${from.records.page} ${form ?? path}` : `${account()} ${path}`
  const begun = madeAt(place)
  // A thing that is set already may have been set otherwise since.
  if (begun?.texts.includes(text) && (isOfForm || !begun.isSaved)) return begun
  const known = isOfForm ? (begun ?? equalTo(text)) : undefined
  if (known) {
    const time = hourOf(known.at)
    const fate = known.isSaved ? '已保存' : '没有等到回复'
    const answer = await (begun
      ? ask(from, `${time}在这里提交的内容${fate}。这次是对它的修改吗？`, '是修改', '另外一条')
      : ask(from, `相同的内容在${time}提交过，${fate}。这次是同一条吗？`, '是同一条', '另外一条'))
    if (answer < 0) return null
    if (answer === 0) {
      if (!begun) known.texts[placeOfEqual(known, text)] = text
      return Object.assign(known, { place })
    }
    forget(known)
  }
  return { number: newNumber(), place, texts: [], at: Date.now() }
}

/** Gives the number of the button, -1 for none. Who taps in haste presses the first: mostly an answer got lost. */
const ask = (from: Frame, text: string, ...buttons: string[]) =>
  new Promise<number>(answer =>
    showDialog({ title: from.element.title, text, buttons, goesOn: 0, answer, page: from }),
  )

async function book(from: Frame, request: HttpRequest, text: string, entry: Entry): Promise<Answer> {
  const { number, texts } = entry
  const isFirst = !texts.length
  if (!texts.includes(text)) texts.push(text)
  keep(entry)
  const requestNumber = `${number}.${texts.indexOf(text)}`
  const answer = await deliverWhole(from, { ...request, headers: { ...request.headers, requestNumber } })
  if (answer.result !== 1) {
    // What became of an earlier try stays open.
    if (isFirst) forget(entry)
    return answer
  }
  const isOther = Boolean(answer.repeated && answer.repeated !== requestNumber)
  entry.isSaved = true
  if (!isOther) {
    // Who has left may not know it, and enter it anew.
    if (!from.gone) forget(entry)
    return answer
  }
  // Sent again, it may be meant as another one.
  texts[texts.indexOf(text)] = ''
  outdateAll(from)
  return { ...answer, result: 0, msg: '之前提交的已保存，这次的没有保存。请返回核对记录' }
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

/** Below 0 the session has ended, or the app is too old. An accepted entry may tell what follows from it. */
const newsOf = ({ result, msg, data }: Answer) =>
  result < 0
    ? `没有保存：${msg}`
    : [msg, ...(Array.isArray(data) ? refusedOf(data) : [])].filter(Boolean).join('\n')
/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : []))
