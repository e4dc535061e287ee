/** Entries whose form was left, or has gone on to another animal, before their answer came; enter.ts has the others. */
import { isRecord, kindOf } from '@contract/entries'
import { AnsweredError, deliver, type HttpRequest } from '../../http'
import { bookedOf, post, type Answer } from './delivery'
import { ask, showNotice, tellInPassing, whenSeen } from '../messages'
import { bodyOf, equalBefore, forget, isKept, isOwn, keep, oldest, outliveApp, type Entry } from './unheard'
import { allFrames } from '../windows'

/** After that the back-end may have forgotten that it has booked a record, and a thing may have been set otherwise. */
export const RECORD_MS = 29 * 86_400_000
export const THING_MS = 10 * 60_000

const isLeft = (entry: Entry) =>
  !entry.fate &&
  entry.sentFor > 0 &&
  isOwn(entry) &&
  // Until its person has logged in again, nobody hears of it.
  Boolean(localStorage.getItem('mytoken')) &&
  !allFrames().some(({ records }) => records.page === entry.page)

const SENT_WITHIN_MS = 10_000
let sending: Promise<void> | undefined
/** One after the other, until one gets no answer. */
export const sendLeft = () => (sending ??= sendEach().finally(() => (sending = undefined)))
async function sendEach() {
  for (let entry; (entry = oldest(isLeft));)
    try {
      if (Date.now() - entry.at > entry.sentFor) throw new AnsweredError('too late')
      if ((await meantAgain(entry)) !== undefined) {
        forget(entry)
        continue
      }
      const answer = await post({ ...entry, request: late(entry) })
      if (answer.result < 0) return
      void tell(entry, answer)
    } catch (error) {
      if (error instanceof AnsweredError) tellLost(entry)
      else {
        for (let next; (next = oldest(one => isLeft(one) && !one.isPromised)); next.isPromised = true) {
          const soon = next.sentFor === THING_MS ? '10分钟内' : ''
          const stay = outliveApp ? '' : '，请先不要关闭应用'
          tellInPassing(`${headingOf(next)} 还没有保存，${soon}有网络后自动提交${stay}`)
        }
        return
      }
    }
}
/** Records from other forms that say the same. A thing that is set again stays as it is. */
export const equalTo = (entry: Entry) =>
  isRecord(entry.request) && entry.texts.length === 1 ? equalBefore(entry) : []

/**
 * The equal one that its person means again, null when he goes back instead of telling. He is asked unless he had read
 * that it was saved before he began.
 */
export async function meantAgain(entry: Entry) {
  const saved = equalTo(entry).filter(({ fate }) => fate)
  const known = saved.find(({ readAt = Infinity }) => readAt > entry.begunAt)
  if (known) {
    const question = `相同的内容${timeOf(known.at)}已保存。还要再添加一条吗？`
    const answer = await ask(await named(entry), question, '不用了', '再添加一条')
    if (answer < 1) return answer ? null : known
    entry.begunAt = Date.now()
  }
  saved.forEach(forget)
}
/** The back-end looks whether what it would book was entered elsewhere since then. */
function late({ request, at, begunAt }: Entry): HttpRequest {
  const waited = `waited=${Date.now() - Math.max(at, begunAt)}`
  return {
    ...asNow(request),
    address: `${request.address}${request.address.includes('?') ? '&' : '?'}${waited}`,
  }
}
/** Since it was made its person may have logged in again. */
const asNow = (request: HttpRequest): HttpRequest => ({
  ...request,
  headers: { ...request.headers, token: localStorage.getItem('mytoken') ?? '' },
  timeout: SENT_WITHIN_MS,
})

export function tellLost(entry: Entry) {
  if (!isOwn(entry) || kindOf(entry.request) === 'passing') return forget(entry)
  const text = '没有收到回复，可能没有保存。请核对一下，没有保存的话再提交一次'
  showNotice(headingOf(entry), text, settle(entry, { fate: 'refused' }))
}

/** Who opens a form later than this has read what was told in passing. */
const READ_MS = 500
/** It is known what became of an entry. Gives back what has to be called once its person can have read that. */
function settle(entry: Entry, known: Pick<Entry, 'fate'> & Partial<Entry>) {
  const note = (more: Partial<Entry>) => isKept(entry) && keep(Object.assign(entry, more))
  note({ ...known, isUnread: true })
  return () => {
    // It may have been sent again meanwhile.
    if (!entry.isUnread) return
    if (entry.fate === 'saved') note({ isUnread: false, readAt: Date.now() + READ_MS })
    else forget(entry)
  }
}
/** It may have been sent twice, and is told once. */
export async function tell(entry: Entry, answer: Answer) {
  const { latest, place, fate, texts } = entry
  if (!isOwn(entry) || (place && (fate || !isKept(entry) || answer.result < 0))) return
  const booked = bookedOf(entry, answer)
  const hasRead = settle(
    entry,
    answer.result === 1
      ? { fate: 'saved', latest: booked, texts: texts.map((text, at) => (at === booked ? text : '')) }
      : { fate: 'refused' },
  )
  const name = await named(entry)
  // A later text is empty if he was told so before, and the app was closed before he had read it.
  const isCorrected = booked !== latest || texts.includes('', booked)
  const news = isCorrected ? '已保存，后来的修改没有保存。请核对记录' : newsOf(answer) || insteadOf(entry)
  if (news) return showNotice(name, news, hasRead)
  whenSeen(() => {
    if (entry.sentFor) tellInPassing(`${name} 已保存`)
    hasRead()
  })
}

/** The news that another text about the same animal, sent before on the same form, was not saved; empty if there was none. */
export const insteadOf = ({ request, texts, latest, unsaved = 0 }: Entry) =>
  kindOf(request) !== 'said' && texts.some((_, at) => at >= unsaved && at !== latest)
    ? '之前提交的没有保存，这次的已保存。两条都要的话，请把前一条再提交一次'
    : ''

/** Of another day with its date. */
export function timeOf(at: number) {
  const [day, time] = new Date(at).toLocaleString('sv').split(' ')
  return `${day === new Date().toLocaleDateString('sv') ? '' : `${day.slice(5)} `}${time.slice(0, 5)}`
}
const headingOf = ({ title, at }: Entry, name = '') =>
  [title, title.includes(name) ? '' : name, timeOf(at)].filter(Boolean).join(' ')
/** With the animals or the pen that it is about. */
export async function named(entry: Entry) {
  const { request, texts, latest } = entry
  const address = new URL('/api/ep/getSubject', new URL(request.address, location.href)).href
  const hear = () =>
    deliver({ ...asNow(request), method: 'POST', address, body: { entry: bodyOf(texts[latest]) } })
  // Without the name nobody knows which animal a question is about.
  const name = await hear()
    .catch(hear)
    .then(
      ({ text }) => JSON.parse(text).name as string,
      () => '',
    )
  return headingOf(entry, name)
}

/** An accepted entry may tell what follows from it. */
const newsOf = ({ result, msg, data }: Answer) =>
  result === 1
    ? [msg, ...(Array.isArray(data) ? refusedOf(data) : [])].filter(Boolean).join('\n')
    : `没有保存：${msg}`
/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : []))
