/** The way of an entry to the back-end, and what other pages learn from its answer. */
import { deliver, type HttpRequest } from '../../http'
import type { Frame } from '../frames'
import type { Entry } from './unheard'
import { allFrames, tellOutdated } from '../windows'

export interface Answer {
  result: number
  msg: string
  data?: unknown
  /** It was booked before, as what was sent under this number. */
  repeated?: string
}

export const post = ({ number, latest, request }: Entry, from?: Frame) =>
  deliverWhole({ ...request, headers: { requestNumber: `${number}.${latest}`, ...request.headers } }, from)
/** Which of its texts. */
export const bookedOf = ({ latest }: Entry, { repeated }: Answer) =>
  repeated ? Number(repeated.split('.')[1]) : latest

/** When the app itself closes, the browser still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0
async function deliverWhole(request: HttpRequest, from?: Frame): Promise<Answer> {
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
function outdateOthers(from?: Frame) {
  for (const frame of allFrames()) if (frame !== from) frame.records.outdated = true
  tellOutdated()
}
/** What a refused entry was made from is old as well, unless nobody has made it. */
export function outdateAll(from?: Frame) {
  if (!from?.records.quiet) outdateOthers()
}
