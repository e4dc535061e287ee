/** Entries of which nobody has heard yet that they were accepted. */

export interface Entry {
  number: string
  /** The form on which it is made; of what only sets or ends a thing, its address. */
  place: string
  /** All that were sent under its number. */
  texts: string[]
  /** When it was begun. */
  at: number
  /** One of them is booked, but not the latest, or its form had been left by then. */
  isSaved?: boolean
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
function store(entries: Entry[]) {
  unheard = entries
  try {
    localStorage.setItem(STORED, JSON.stringify(unheard.slice(0, MOST_KEPT)))
  } catch {
    // There is no room: they are known until the app is closed.
  }
}

/** What was made in its place before gives way. */
export const keep = (entry: Entry) => store([entry, ...unheard.filter(({ place }) => place !== entry.place)])
export const forget = (entry: Entry) => store(unheard.filter(one => one !== entry))
export const madeAt = (place: string) => unheard.find(entry => entry.place === place)

const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')

/**
 * Which of an entry's texts says the same: but for the day of sending, which forms set by themselves, for pictures, which
 * have new names each time, and for what a form has shown, which the entry itself may have changed.
 */
export function placeOfEqual({ texts, at }: Entry, text: string) {
  const varies = new RegExp(
    `/pic/[\\w.]+|"shown\\w+":"\\w*"|(${dayOf(at)}|${dayOf(Date.now())})( [\\d:]+)?`,
    'g',
  )
  const fixed = (one: string) => one.replace(varies, '')
  return texts.findIndex(one => fixed(one) === fixed(text))
}
export const equalTo = (text: string) =>
  unheard.find(entry => Date.now() - entry.at < KEPT_MS && placeOfEqual(entry, text) >= 0)
