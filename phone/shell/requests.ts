/** The requests of all pages. What a page only asks for ends with it; entries go on, see entries/enter.ts. */
import { AnsweredError, deliver, type HttpRequest } from '../http'
import { enter, isOwnEntry } from './entries/enter'
import type { Frame } from './frames'
import { sendLeft } from './entries/left'
import { publish, tellOutdated } from './windows'

export async function send(from: Frame, answer: (text: string | null) => void, request: HttpRequest) {
  const { records } = from
  records.asking++
  const text = await (isOwnEntry(request) ? enter : load)(from, request).catch(() => null)
  records.asking--
  void sendLeft()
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

/** Answers may be on their way for a while. */
const NEARLY_MS = 5 * 60_000
/** From the phone's clock to the back-end's. */
let distance: number | undefined
/** Either of them may be put right while the app is open, and forms begin with the farm's day. */
function compareClocks(date: string | null) {
  if (!date) return
  const found = Date.parse(date) - Date.now()
  if (distance !== undefined) {
    if (Math.abs(found - distance) < NEARLY_MS) return
    publish('clockChanged', undefined)
  }
  distance = found
}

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
      const { text, date } = await deliverSoon(request, element.contentWindow!)
      compareClocks(date)
      records.lastAnswer = Date.now()
      // That its session has ended, somebody has to know.
      if (text.startsWith('{"result":-')) records.quiet = false
      return text
    } catch (error) {
      if (error instanceof AnsweredError) throw error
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
