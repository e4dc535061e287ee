/** The requests of all pages. What a page can't hear any more, as it has closed meanwhile, is heard here. */
import { deliver, newNumber, type HttpRequest } from '../http'
import type { Frame } from './frames'
import { showToast } from './messages'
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

/** They load again as soon as they are in sight. What follows from its own change a page sees to itself. */
function outdateOthers(from: Frame) {
  for (const frame of allFrames()) if (frame !== from) frame.outdated = true
  if (from.gone) tellOutdated()
}

export async function send(from: Frame, answer: (text: string | null) => void, request: HttpRequest) {
  const sentAt = performance.now()
  const wasOutdated = from.outdated
  from.outdated = false
  try {
    // Only who is logged in can change records. Any other request ends with its page.
    const { text, changed } =
      request.method === 'POST' && request.headers?.token
        ? await enter(from, request)
        : await deliver(request, from.element.contentWindow!)
    for (const entry of unheard.values())
      if (entry.lostAt < sentAt) entry.shownAt = Math.min(entry.shownAt, performance.now())
    if (changed === 'farm' || (changed && from.gone)) outdateOthers(from)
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
  try {
    const headers = { requestNumber: entry.number, ...request.headers }
    const answer = await deliver({ ...request, headers })
    const { result, msg } = JSON.parse(answer.text)
    // A refusal leaves open what became of an earlier try.
    if (result === 1 || !earlier) unheard.delete(key)
    if (result === 0 && from.gone) showToast(msg, 2000, 5)
    return answer
  } catch (error) {
    entry.lostAt = performance.now()
    entry.shownAt = Infinity
    from.outdated = true
    outdateOthers(from)
    throw error
  }
}
