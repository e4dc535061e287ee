/** The requests of all pages. What a page can't hear any more, as it has closed meanwhile, is heard here. */
import { isEntry } from '@contract/entries'
import { deliver, type HttpRequest } from '../http'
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
/** Or as soon as somebody looks at the phone. */
const aWhile = () =>
  new Promise(goOn => {
    setTimeout(goOn, AGAIN_MS)
    document.addEventListener('visibilitychange', goOn, { once: true })
  })

/** What a page asks for by itself is asked again until there is an answer. The browser ends it with its page. */
async function load(from: Frame, request: HttpRequest, isUnasked = from.records.quiet): Promise<string> {
  const { records, element } = from
  const { outdated } = records
  // While it asks for something else as well, what it has heard may be older than the change.
  if (records.asking === 1) records.outdated = false
  try {
    const { text, time } = await deliver(request, element.contentWindow!)
    records.show(request.address + JSON.stringify(request.body), time)
    // That its session has ended, somebody has to know.
    if (text.startsWith('{"result":-')) records.quiet = false
    return text
  } catch (error) {
    records.outdated ||= outdated
    if (!isUnasked || from.gone) throw error
    await aWhile()
    return load(from, request, isUnasked)
  }
}

/**
 * An entry says up to when its sender could know what was booked: an equal one that the back-end has booked since is the
 * same, sent again for want of an answer. Here is when pages have heard that theirs were accepted.
 */
const heard = new Map<string, number>()

/** When the app itself closes, the browser still delivers up to 64 KB, over all requests. */
const KEPT_ALIVE = 60_000
let underWay = 0

async function enter(from: Frame, request: HttpRequest) {
  const key = request.address + JSON.stringify(request.body)
  const known = Math.max(from.records.known, heard.get(key) ?? 0)
  const tell = teller(from, request.address)
  const { size } = new Blob([key])
  const keepalive = underWay + size < KEPT_ALIVE
  if (keepalive) underWay += size
  try {
    const headers = { known: String(known), ...request.headers }
    const { text, time, changed } = await deliver({ ...request, headers }, window, keepalive)
    const { result, msg, data } = JSON.parse(text)
    if (result === 1 && !from.gone) heard.set(key, time)
    if (changed) outdateOthers(from)
    else if (result !== 1) outdateAll(from)
    if (result === 0) tell(msg)
    // The session has ended, or the app is too old.
    else if (result < 0) tell(`没有保存：${msg}`)
    else if (Array.isArray(data)) tell(refusedOf(data))
    return text
  } catch (error) {
    outdateAll(from)
    if ((heard.get(key) ?? 0) <= known) tell('没有收到回复，可能没有保存。请核对记录，没有的话再录一次')
    throw error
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

/** The phone may have gone to somebody else. */
const account = () => localStorage.getItem('lastUser')
/** Nobody has to check these. */
const UNTOLD = /\/(UserLogout|openTopicAndChart|save-\w+-like)\b/

/** Tells what became of an entry whose page has closed meanwhile. */
function teller(from: Frame, address: string) {
  const sender = account()
  return (text: string) => {
    if (!from.gone || !text || account() !== sender || UNTOLD.test(address)) return
    showDialog({
      title: from.element.title || '提示',
      text,
      buttons: ['知道了'],
      goesOn: 0,
      answer() {},
      page: { gone: true },
    })
  }
}

/** Of several animals some may be refused by themselves. */
const refusedOf = (entries: { eartag?: string; msg?: string }[]) =>
  entries.flatMap(({ eartag, msg }) => (eartag && msg ? `${eartag} ${msg}` : [])).join('\n')
