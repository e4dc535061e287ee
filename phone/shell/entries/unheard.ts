/** Entries of which nobody has heard yet what became of them, and those that were saved after their form was left. */
import { isRecord } from '@contract/entries'
import type { HttpRequest } from '../../http'

export interface Entry {
  number: string
  /** The form on which it is made; of what only sets or ends a thing, its address. */
  place: string
  /** The page that still shows it. */
  page: string
  title: string
  /** When its form was opened, and when it was first sent. */
  begunAt: number
  at: number
  /** All that were sent under its number, and which of them is the latest, or was booked. */
  texts: string[]
  latest: number
  /** As which the latest is sent again. */
  request: HttpRequest
  /** For so long the phone sends it again by itself. */
  sentFor: number
  /** What became of it, if that is known. Refused is also what has had no answer, and is sent no more. */
  fate?: 'refused' | 'saved'
  /** Its person doesn't know yet what became of it. */
  isUnread?: boolean
  /** Its first so many texts weren't saved, as he has heard, or were mistyped, as he has said. */
  unsaved?: number
  /** Who opens a form after this has read that it was saved. */
  readAt?: number
  /** He has read that it will be sent as soon as there is a network. */
  isPromised?: boolean
}

/** The phone may go to somebody else while an entry is under way. */
export const account = () => localStorage.getItem('lastUser') ?? ''
export const isOwn = ({ texts }: Entry) => texts.some(text => text.startsWith(`${account()} `))

/** Whose it is, where it goes, and what is sent. One page sends a number where another one sends its text. */
export const textOf = ({ address, body }: HttpRequest) =>
  `${account()} ${address}${JSON.stringify(body, (_, value: unknown) => (typeof value === 'number' ? String(value) : value))}`
/** What was sent, by its text. */
export const bodyOf = (text: string): unknown => JSON.parse(/[[{].*/s.exec(text)?.[0] ?? 'null')

const STORED = 'unheardEntries'
const DAY_MS = 86_400_000
const MOST_KNOWN = 20
function stored(): Entry[] {
  try {
    const entries: Entry[] = JSON.parse(localStorage.getItem(STORED) ?? '[]')
    // Older versions have kept less of them.
    return entries.filter(({ request }) => request)
  } catch {
    // Whatever it is, the app starts.
    return []
  }
}
/**
 * The latest first. What nobody has read of is sent again, but for a thing that was set: somebody may have set it otherwise
 * since.
 */
let unheard = stored().map(entry => {
  const isSet = entry.fate === 'saved' && !isRecord(entry.request)
  return entry.isUnread ? { ...entry, fate: isSet ? entry.fate : undefined, isUnread: false } : entry
})
/** Others were made in another tab of the browser, which writes to the same store. */
const seen = new Set(unheard.map(({ number }) => number))
/** Else they are lost when the app is closed: there was no room. */
export let outliveApp = true

function store(entries: Entry[]) {
  // Nobody would miss those that are known or aren't sent again, and others may use this phone.
  let known = 0
  const isNew = ({ at }: Entry) => Date.now() - at < DAY_MS && ++known <= MOST_KNOWN
  unheard = entries.filter(entry => (entry.sentFor && (!entry.fate || entry.isUnread)) || isNew(entry))
  for (const { number } of entries) seen.add(number)
  const ofOtherTabs = stored().filter(({ number }) => !seen.has(number))
  try {
    // The session's key ends with the session.
    const text = JSON.stringify([...unheard, ...ofOtherTabs], (name, value: unknown) =>
      name === 'token' ? undefined : value,
    )
    localStorage.setItem(STORED, text)
    outliveApp = true
  } catch {
    outliveApp = false
  }
}

/** What was made in its place before gives way. */
export const keep = (entry: Entry) =>
  store([entry, ...unheard.filter(one => one !== entry && one.place !== entry.place)])
export const forget = (entry: Entry) => store(unheard.filter(one => one !== entry))
/** Nobody knows yet whether it was saved. */
export const isUnknown = (entry: Entry) => !entry.fate && isKept(entry)
export const isKept = (entry: Entry) => unheard.includes(entry)
export const madeAt = (place: string) => unheard.find(entry => entry.place === place)
export const oldest = (isMeant: (entry: Entry) => boolean) => unheard.findLast(isMeant)

const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')

/**
 * Which of an entry's texts says the same: but for the day of sending, which forms set by themselves, and for what a form
 * has shown, which the entry itself may have changed. Pictures have new names on each form.
 */
export function placeOfEqual({ texts, at }: Entry, text: string, isSameForm = false) {
  const varies = new RegExp(
    `${isSameForm ? '' : '/pic/[\\w.]+|'}"shown\\w+":"\\w*"|(${dayOf(at)}|${dayOf(Date.now())})( [\\d:]+)?`,
    'g',
  )
  const fixed = (one: string) => one.replace(varies, '')
  return texts.findIndex(one => fixed(one) === fixed(text))
}
/** From other forms, unless they were refused. */
export const equalBefore = (entry: Entry) =>
  unheard.filter(
    one =>
      one !== entry &&
      one.fate !== 'refused' &&
      one.at <= entry.at &&
      entry.at - one.at < DAY_MS &&
      placeOfEqual(one, entry.texts[entry.latest]) >= 0,
  )
