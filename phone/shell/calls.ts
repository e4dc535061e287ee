import type { BodyPage, Place } from '../page'
import { onTouch, type Host, type Receive } from '../link'
import { devices } from './devices'
import { fillHistory } from './history'
import { covers, endBusy, messages, showBusy, showDialog, showToast } from './messages'
import { later } from './queue'
import { isSecondTap, noteTap, shieldTap } from './taps'
import type { Frame } from './frames'
import { send } from './requests'
import * as windows from './windows'

/** A call's answer goes to `answer`, at once or later, once or many times; a page that is gone never hears it. */
type Answer = (value?: unknown) => void
export type Call = (from: Frame, answer: Answer, ...args: never[]) => void

/** Pages that load again by themselves show no messages until somebody touches the phone, on whatever page. */
function touched() {
  for (const { records } of windows.allFrames()) records.quiet = false
}

/** All that pages may ask. */
export const calls: Record<string, Call> = {
  openWindow: (from, _, name: string, page: string) => windows.openWindow(from, name, page),
  closeWindow(from, _, name: string) {
    const own = from.opening.window
    if (!from.windowClosed || (name && name !== own)) windows.closeWindow(name || own)
  },
  announce: (from, _, heading: string) => windows.announce(from.opening.window, heading),
  closeOtherWindows: from => windows.closeOthers(from.opening.window),
  openPopover: (from, _, window: string, name: string, page: string, place: Place, ours?: boolean) =>
    windows.openPopover(from, window || from.opening.window, name, page, place, ours),
  placePopover: (_from, _, window: string, name: string, place: Place) =>
    windows.placePopover(window, name, place),
  closePopover(from, _, window: string, name: string) {
    // A page that is gone by then leaves the one that has taken its place.
    const isOwn = from.opening.window === window && from.opening.popover === name
    if (!isOwn || windows.frameOf(window, name) === from) windows.closePopover(window, name)
  },
  openBodies: (from, _, window: string, name: string, pages: BodyPage[], place: Place) =>
    windows.openBodies(from, window, name, pages, place),
  leavePopover: from => void (from.leaving = true),
  reopenPage: from => windows.reopenPage(from),
  hearReturn: (from, answer) => void from.returned.push(answer as Receive),
  hearOutdated: (from, answer) => void from.records.reloads.push(answer as Receive),
  beginEntry: from => from.records.beginEntry(),
  selectBody: (_from, _, window: string, name: string, index: number) =>
    windows.selectBody(window, name, index),

  run: (_from, _, window: string, popover: string, name: string, args: unknown[]) =>
    windows.frameOf(window, popover)?.run(name, args),
  publish: (_from, _, channel: string, message: unknown) => windows.publish(channel, message),
  subscribe: (from, answer, channel: string) => void from.channels.push([channel, answer as Receive]),
  send,

  toast: (from, _, text: string, ms: number, position: number) =>
    void (from.records.quiet || showToast(text, ms, position)),
  busyToast: (from, _, text: string) => showBusy(text, from),
  closeToast: endBusy,
  confirm: (from, answer, title: string, text: string, buttons: string[], goesOn = 0) =>
    showDialog({ title, text, buttons, goesOn, answer, page: from }),

  takeBackKey: (from, answer) => void (from.backKey = answer as Receive),
  freeBackKey: from => void (from.backKey = null),
  back: () => pressBack(),
  touched,
  tapped(from, _, x: number, y: number, age: number) {
    fillHistory()
    const { left, top } = from.element.getBoundingClientRect()
    noteTap(left + x, top + y, age)
  },
  isSecondTap(from, answer, x: number, y: number, age: number) {
    const { left, top } = from.element.getBoundingClientRect()
    answer(isSecondTap(left + x, top + y, age))
  },
  changedUnderTap: shieldTap,

  exitApp() {
    windows.closeAll()
    messages.away = 'closed'
  },
  restartApp: () => location.reload(),
  moveToBack: () => void (messages.away = 'background'),
  appVersion: (_from, answer) => answer({ version: __APP_VERSION__ }),
  openOutside(_from, _, address: string) {
    if (/^https?:/.test(address)) open(address, '_blank', 'noopener')
  },

  ...devices,
}

/**
 * Calls that are answered before pages that are just opening: requests, what tells of taps, and who takes the back key,
 * as it may be pressed at any moment.
 */
const AT_ONCE = new Set([
  'send',
  'touched',
  'tapped',
  'changedUnderTap',
  'isSecondTap',
  'takeBackKey',
  'freeBackKey',
])

/** What pages from another address may ask: never the store, never files. */
const REMOTE = new Set([
  'openWindow',
  'closeWindow',
  'run',
  'publish',
  'subscribe',
  'toast',
  'busyToast',
  'closeToast',
  'confirm',
  'takeBackKey',
  'freeBackKey',
  'back',
  'hearOutdated',
  'touched',
  'tapped',
  'changedUnderTap',
  'isSecondTap',
  'exitApp',
  'restartApp',
  'appVersion',
])

/**
 * The back key closes what the phone itself shows before it reaches a page. It leaves a question without an answer; a
 * notice stays until it was read.
 */
export function pressBack() {
  touched()
  if (messages.away) return
  if (covers.length) return covers.at(-1)!.close()
  if (!messages.dialogs.length) return windows.back()
  if (messages.dialogs[0].buttons.length > 1) messages.dialogs.shift()!.answer(-1)
}

function answering(frame: Frame, receive?: Receive): Answer {
  return value => {
    if (frame.gone) return
    try {
      receive?.(value as never)
    } catch (error) {
      // One page's fault; the others on the channel still hear.
      console.error(error)
    }
  }
}

export function listenToPages() {
  const host: Host = {
    call(page, name, text, receive) {
      const frame = windows.allFrames().find(frame => frame.element.contentWindow === page)
      const call = calls[name]
      // Spare frames warm up with a sample that may call the phone too; nobody waits for it.
      if (!frame || !call) return
      const args = JSON.parse(text) as never[]
      const job = () => call(frame, answering(frame, receive), ...args)
      if (AT_ONCE.has(name)) job()
      else later(job)
    },
  }
  window.phone = host
  onTouch(touched)

  addEventListener('message', event => {
    const { phoneCall, args, id } = event.data ?? {}
    if (typeof phoneCall !== 'string' || !REMOTE.has(phoneCall)) return
    const frame = windows.allFrames().find(frame => frame.element.contentWindow === event.source)
    if (!frame?.ours || new URL(frame.opening.page).origin !== event.origin) return
    host.call(event.source as Window, phoneCall, String(args), value =>
      (event.source as Window | null)?.postMessage({ phoneAnswer: id, value }, event.origin),
    )
  })
}
