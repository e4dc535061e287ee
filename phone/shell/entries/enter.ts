/**
 * Entries, which somebody would miss. The back-end books one text under the number of each, whichever comes first.
 *
 * - On its form (this file): an entry is sent when its person saves it. Accepted, it is forgotten. Refused or without an
 *   answer, it stays for him to send again; another text about the same animal corrects it, and he is asked only if the
 *   first one was booked by then.
 * - Left (left.ts): he has gone on to another animal, or closed the form, before there was an answer. He has meant it, so
 *   the phone sends it again by itself, until it was booked or refused, or is too old.
 * - Settled (`fate`): the phone tells him what became of it. If the app is closed before he can have read that, the next
 *   start sends it again, and gets the same answer.
 * - Read: one that was saved is known for a day, as he may enter the same again; others are forgotten.
 */
import { isCorrection, isRecord, isSameSubject, kindOf } from '@contract/entries'
import { newNumber, type HttpRequest } from '../../http'
import { bookedOf, outdateAll, post, type Answer } from './delivery'
import type { Frame } from '../frames'
import {
  equalTo,
  insteadOf,
  meantAgain,
  named,
  RECORD_MS,
  sendLeft,
  tell,
  tellLost,
  THING_MS,
  timeOf,
} from './left'
import { ask, showNotice, whenSeen } from '../messages'
import { account, forget, isKept, isUnknown, keep, madeAt, placeOfEqual, textOf, type Entry } from './unheard'

/** Only who is logged in has records to change. */
export const isOwnEntry = (request: HttpRequest) =>
  Boolean(request.headers?.token) && kindOf(request) !== 'asked'

const refused = (msg: string): Answer => ({ result: 0, msg })

export async function enter(from: Frame, request: HttpRequest): Promise<string> {
  const entry = await entryOf(from, request)
  if ('result' in entry) return JSON.stringify(entry)
  try {
    const meant = await notTwice(from, entry)
    return JSON.stringify(meant ? await book(from, meant) : refused('没有提交'))
  } catch (error) {
    outdateAll(from)
    if (from.gone && !entry.sentFor) tellLost(entry)
    throw error
  }
}

const PATIENCE_MS = 3000

/** To which entry a request belongs, or the answer when it isn't sent. */
async function entryOf(from: Frame, request: HttpRequest): Promise<Entry | Answer> {
  const { address, body, form, headers } = request
  const { page, begunAt } = from.records
  const { title } = from.element
  const [path] = address.split('?')
  const text = textOf(request)
  const next = {
    number: newNumber(),
    page,
    title,
    begunAt,
    at: Date.now(),
    texts: [text],
    latest: 0,
    request,
  }
  const kind = kindOf(request)
  // The import of a herd numbers its entries itself.
  if (headers!.requestNumber || kind === 'secret') return { ...next, place: '', sentFor: 0 }

  if (!isRecord(request)) {
    // What sets or ends a thing needs no form: it is the same until it is set otherwise. What undoes it takes its place.
    const place = `${account()} ${path.replace('unblock', 'block')}`
    const begun = madeAt(place)
    // Of an order that was placed after all nobody has heard; a thing may have been set otherwise since.
    const isOver = !begun || Date.now() - begun.at > THING_MS || (begun.fate === 'saved' && begun.sentFor)
    if (!isOver && begun.texts.includes(text)) return begun
    if (begun && !isSameSubject(begun.request, request)) release(begun)
    if (kind === 'order' || kind === 'passing') return { ...next, place, sentFor: 0 }
    return inTurn({
      ...next,
      place,
      sentFor: kind === 'ending' || isCorrection(request) ? RECORD_MS : THING_MS,
    })
  }

  const place = `${page} ${form ?? path}`
  const entry = { ...next, place, sentFor: RECORD_MS }
  const begun = madeAt(place)
  if (begun) {
    const known = placeOfEqual(begun, text, true)
    const isCorrected = known >= 0 || isSameSubject(begun.request, request) || (await isNewTag(begun, body))
    if (isCorrected === null) return refused('没有提交')
    if (isCorrected)
      return Object.assign(begun, { request, latest: known < 0 ? begun.texts.push(text) - 1 : known })
    release(begun)
  }

  return inTurn(entry)
}

/** What came first is booked first, unless it hangs. */
async function inTurn(entry: Entry) {
  keep(entry)
  await Promise.race([sendLeft(), new Promise(goOn => setTimeout(goOn, PATIENCE_MS))])
  return entry
}

/** The entry, or an equal one of another form that is meant again; null when its person goes back instead of telling. */
async function notTwice(from: Frame, entry: Entry) {
  const equal = equalTo(entry)
  equal.forEach(release)
  if (equal.some(isUnknown)) await sendLeft()
  if (equal.some(isUnknown)) throw new Error('It may be the same as one that has had no answer yet.')
  // Once its form was left, it is sent with the others.
  const known = from.gone ? undefined : await meantAgain(entry)
  if (known === null) forget(entry)
  // Sent again, it gets its first answer.
  if (known) Object.assign(known, { place: entry.place, page: entry.page, request: entry.request })
  return known === undefined ? entry : known
}

/** Its form goes on to something else. */
const release = (entry: Entry) => void Object.assign(entry, { place: entry.number, page: '' })

/** A new sow has no number yet: her tag may have been mistyped. Null when its person goes back instead of telling. */
async function isNewTag(entry: Entry, body: unknown) {
  const { request, title, fate, texts } = entry
  const [before, now] = [request.body, body].map(sent => (sent as { earTag1?: string }).earTag1)
  if (!before || !now || fate) return false
  const answer = await ask(title, `${before}还没有等到回复。${now}是另外一头吗？`, '是另外一头', '只是改耳标')
  if (answer === 1) entry.unsaved = texts.length
  return answer < 0 ? null : answer === 1
}

/** Also for when the app starts again. */
function note(entry: Entry, known: Partial<Entry>) {
  Object.assign(entry, known)
  if (isKept(entry)) keep(entry)
}

async function book(from: Frame, entry: Entry): Promise<Answer> {
  // It was left while earlier ones were sent: it is sent after them.
  if (from.gone && entry.sentFor) return refused('')
  if (entry.place) keep(Object.assign(entry, { fate: undefined, isUnread: false }))
  const answer = await post(entry, from)
  if (from.gone) void tell(entry, answer)
  // Once its person has logged in again, it is sent.
  if (from.gone || answer.result < 0) return answer
  const { texts, latest } = entry
  if (answer.result !== 1) {
    note(entry, { fate: 'refused', isUnread: true, unsaved: texts.length })
    whenSeen(() => note(entry, { isUnread: false }))
    return answer
  }
  const isSaid = kindOf(entry.request) === 'said'
  if (bookedOf(entry, answer) === latest) {
    note(entry, { fate: 'saved', isUnread: true })
    whenSeen(() => forget(entry))
    const news = insteadOf(entry)
    if (news) showNotice(await named(entry), news)
    return answer
  }

  outdateAll(from)
  const time = timeOf(entry.at)
  const question = `${time}提交的已保存。这次是另外一条吗？`
  if (isSaid || (await ask(entry.title, question, '不提交', '另外一条')) === 1) {
    forget(entry)
    return book(from, { ...entry, number: newNumber(), at: Date.now(), texts: [texts[latest]], latest: 0 })
  }
  note(entry, { fate: 'saved', readAt: Date.now(), unsaved: texts.length })
  // A form may see by the first answer what is done.
  return { ...answer, ...refused(`这次的没有提交。请返回核对${time}的记录`) }
}
