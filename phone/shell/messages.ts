import { reactive, shallowReactive, type Component } from 'vue'

/** Toasts and dialogs are the phone's own: they lie above all pages and outlive them. */
interface Dialog {
  title: string
  text: string
  buttons: string[]
  /** The number of the button that does what was asked. */
  goesOn: number
  answer(button: number): void
  page: Page
  /** Of a notice: what each of its titles has to do once it was read. */
  readers?: (() => void)[]
}
/** Who asked. */
interface Page {
  readonly gone: boolean
}

export const messages = reactive({
  toast: null as null | { text: string; place: 'top' | 'middle' | 'bottom' },
  /** What became of entries whose form was left: beside what the page that is seen now says. */
  passing: [] as string[],
  /** Stays until its page ends it; a toast covers it for a while. */
  busy: null as null | { text: string; page: Page },
  /** The first one is shown, the others wait for it. */
  dialogs: [] as Dialog[],
  /** What a page sees of the app when it was left. */
  away: '' as '' | 'closed' | 'background',
})

const places = { 1: 'top', 2: 'top', 3: 'top', 7: 'bottom', 8: 'bottom', 9: 'bottom' } as Record<
  number,
  'top' | 'bottom'
>
let timer = 0

/** Slow readers need so long for a sign. */
const SIGN_MS = 150

export function showToast(text: string, ms: number, position: number) {
  clearTimeout(timer)
  messages.toast = { text, place: places[position] ?? 'middle' }
  timer = window.setTimeout(() => (messages.toast = null), Math.max(ms || 2000, text.length * SIGN_MS))
}
const PASSING_MS = 4000
export const MOST_PASSING = 3
/** As soon as somebody looks at the phone. */
export const whenSeen = (work: () => void) =>
  document.hidden ? document.addEventListener('visibilitychange', work, { once: true }) : work()
/** Shows a text for `PASSING_MS`. When there is no room for it, it waits until earlier ones have gone. */
export function tellInPassing(text: string) {
  const { passing } = messages
  const turns = Math.floor(passing.length / MOST_PASSING) + 1
  passing.push(text)
  setTimeout(() => passing.shift(), turns * PASSING_MS)
}
/** For when a question or a pop-up opens: an older toast would lie over it. */
export const endToast = () => void (messages.toast = null)
export const showBusy = (text: string, page: Page) => void (messages.busy = { text, page })
export const endBusy = () => void (messages.busy = null)

export const showDialog = (dialog: Dialog) => void messages.dialogs.push(dialog)
/** Gives the number of the button, -1 for none. Who taps in haste presses the first. The question outlives its page. */
export const ask = (title: string, text: string, ...buttons: string[]) =>
  new Promise<number>(answer =>
    showDialog({ title, text, buttons, goesOn: 0, answer, page: { gone: false } }),
  )
/** Stays until it was read. What several pages have to tell alike is said once. */
export function showNotice(title: string, text: string, hasRead = () => {}) {
  const same = messages.dialogs.find(dialog => dialog.text === text && dialog.readers)
  same?.readers!.push(hasRead)
  if (same) return void (same.title += `\n${title}`)
  const readers = [hasRead]
  const answer = () => readers.forEach(hear => hear())
  showDialog({ title, text, buttons: ['知道了'], goesOn: 0, answer, readers, page: { gone: false } })
}

/** What only a page that is gone could end or answer goes with it; a notice stays until it was read. */
export function dropOrphans() {
  if (messages.busy?.page.gone) endBusy()
  messages.dialogs = messages.dialogs.filter(({ page, buttons }) => !page.gone || buttons.length === 1)
}

/** Screens of the device and of other apps, above everything; the last one is on top. */
interface Cover {
  id: number
  view: Component
  settings: Record<string, unknown>
  close(answer?: number): void
}
export const covers = shallowReactive<Cover[]>([])
let lastId = 0
/** The answer is -1 when its user went back. */
export function cover(
  view: Component,
  settings: Record<string, unknown>,
  answer: (value: number) => void = () => {},
) {
  const shown: Cover = {
    id: ++lastId,
    view,
    settings,
    close(value = -1) {
      const place = covers.indexOf(shown)
      if (place < 0) return
      covers.splice(place, 1)
      answer(value)
    },
  }
  covers.push(shown)
}
