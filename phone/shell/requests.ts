/** The requests of all pages. What a page can't hear any more, as it has closed meanwhile, is heard here. */
import { isEntry } from '@contract/entries'
import { deliver, newNumber, type HttpRequest } from '../http'
import type { Frame } from './frames'
import { showDialog } from './messages'
import { allFrames, publish, tellOutdated } from './windows'

/**
 * An entry without an answer may have been booked. Under its number the back-end books it once, however often it comes:
 * from its own page, or from one that was opened before any answer could have shown what became of it.
 */
interface Entry {
  number: string
  lostAt: number
  shownAt: number
}
const unheard = new Map<string, Entry>()

/** When the app itself closes, the browser still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0

/** They load again as soon as they are in sight. What follows from its own change a page sees to itself. */
function outdateOthers(from: Frame) {
  for (const frame of allFrames()) if (frame !== from) frame.outdated = true
  tellOutdated()
}

/** For a page that has closed meanwhile. */
function tellFor({ gone, element }: Frame, text: string) {
  if (gone && text)
    showDialog({
      title: element.title || '提示',
      text,
      buttons: ['知道了'],
      goesOn: 0,
      answer() {},
      page: { gone },
    })
}

/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : [])).join('\n')

export async function send(from: Frame, answer: (text: string | null) => void, request: HttpRequest) {
  const sentAt = performance.now()
  const wasOutdated = from.outdated
  from.outdated = false
  try {
    // Only who is logged in has records to change. Any other request ends with its page.
    const { text, changed } =
      request.headers?.token && isEntry(request.method ?? 'GET', request.address)
        ? await enter(from, request)
        : await deliver(request, from.element.contentWindow!)
    from.lastAnswer = Date.now()
    for (const entry of unheard.values())
      if (entry.lostAt < sentAt) entry.shownAt = Math.min(entry.shownAt, performance.now())
    if (changed) outdateOthers(from)
    if (changed === 'farm') publish('QX_index_refresh', '')
    answer(text)
  } catch {
    from.outdated ||= wasOutdated
    answer(null)
  }
}

async function enter(from: Frame, request: HttpRequest) {
  const key = request.address + JSON.stringify(request.body)
  const known = unheard.get(key)
  const earlier = known && from.openedAt < known.shownAt ? known : undefined
  const entry = earlier ?? { number: newNumber(), lostAt: Infinity, shownAt: Infinity }
  unheard.set(key, entry)
  const { size } = new Blob([key])
  const keepalive = underWay + size < KEPT_ALIVE
  if (keepalive) underWay += size
  try {
    const headers = { requestNumber: entry.number, ...request.headers }
    const answer = await deliver({ ...request, headers }, window, keepalive)
    const { result, msg, data } = JSON.parse(answer.text)
    // A refusal leaves open what became of an earlier try.
    if (result === 1 || !earlier) unheard.delete(key)
    if (result === 0) tellFor(from, msg)
    else if (Array.isArray(data)) tellFor(from, refusedOf(data))
    return answer
  } catch (error) {
    entry.lostAt = performance.now()
    entry.shownAt = Infinity
    from.outdated = true
    outdateOthers(from)
    tellFor(from, '没有收到回复，可能没有保存。请核对记录，没有的话再录一次')
    throw error
  } finally {
    if (keepalive) underWay -= size
  }
}
