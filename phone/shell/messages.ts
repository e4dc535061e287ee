import { reactive, shallowReactive, type Component } from 'vue'

/** Toasts and dialogs are the phone's own: they lie above all pages and outlive them. */
interface Dialog {
  title: string
  text: string
  buttons: string[]
  answer(button: number): void
}

export const messages = reactive({
  toast: null as null | { text: string; place: 'top' | 'middle' | 'bottom'; busy: boolean },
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

export function showToast(text: string, ms: number, position: number) {
  clearTimeout(timer)
  messages.toast = { text, place: places[position] ?? 'middle', busy: false }
  timer = window.setTimeout(closeToast, ms || 2000)
}
export function showBusy(text: string) {
  clearTimeout(timer)
  messages.toast = { text, place: 'middle', busy: true }
}
export function closeToast() {
  clearTimeout(timer)
  messages.toast = null
}

export const showDialog = (dialog: Dialog) => void messages.dialogs.push(dialog)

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
