/** What a page gets from the phone: windows, popovers, calls into other pages, channels, messages, the back key. */
import { ask, follow, tell } from './link'

/** Where a body or pop-up lies in its window, in px from its top and bottom; the whole window when left out. */
export interface Place {
  top?: number
  bottom?: number
}

/** The window this page belongs to, and the popover that it is ("" for the window's own page). */
export const here = { window: '', popover: '' }

// Windows. A name that is open already comes to the front, and is loaded again only for another page; one that is not
// open is passed over.
export const openWindow = (name: string, page = name) => tell('openWindow', name, page)
/** For a window that takes a hand-over record: one that is open already would never read it. */
export function openWindowAfresh(name: string, page = name) {
  tell('closeWindow', name)
  tell('openWindow', name, page)
}
export const closeWindow = (name = here.window) => tell('closeWindow', name)
/** Leaves the calling page's own window and the start window. */
export const closeOtherWindows = () => tell('closeOtherWindows')

// Popovers, over the window of the calling page unless another is named. `page` may be a web address.
export const openPopover = (name: string, page = name, place: Place = {}) =>
  tell('openPopover', here.window, name, page, place)
/** A page from another address of this system, which may use channels, toasts, dialogs and windows. */
export const openRemotePage = (name: string, address: string, place: Place = {}) =>
  tell('openPopover', here.window, name, address, place, true)
export const placePopover = (name: string, place: Place) => tell('placePopover', here.window, name, place)
export const closePopover = (name = here.popover, window = here.window) => tell('closePopover', window, name)

/** For a pop-up that has its answer and fades out: opened again meanwhile, it starts anew. */
export const leavePopover = () => tell('leavePopover')
/** Heard each time this page is seen again after another window or body page covered it. */
export const onReturn = (heard: () => void) => follow(heard, 'hearReturn')
/** Records may have changed since this page last asked for any. Heard while it is in sight, with nothing over it. */
export const onOutdated = (heard: () => void) => follow(heard, 'hearOutdated')
/** On a page that stays open for several entries: what is sent from now on may be meant as another one. */
export const beginEntry = () => tell('beginEntry')
/** The button that was tapped has got another meaning: the second half of a double tap must not press it again. */
export const changedUnderTap = () => tell('changedUnderTap')
/** Loads this page anew, in its place. */
export const reopenPage = () => tell('reopenPage')

export interface BodyPage {
  name: string
  page: string
  /** Opened when it is first shown: every page more makes the window slower to open. "soon": or when all is quiet. */
  late?: true | 'soon'
}
/** A body of several pages side by side, all alive; each page is addressed as a popover of its own name. */
export const openBodies = (name: string, pages: BodyPage[], place: Place = {}) =>
  tell('openBodies', here.window, name, pages, place)
export const selectBody = (name: string, index: number, window = here.window) =>
  tell('selectBody', window, name, index)

/** Runs a function that another page exposes: later, in sending order. A missing target is no error. */
export const run = (target: { window: string; popover?: string }, name: string, ...args: unknown[]) =>
  tell('run', target.window, target.popover ?? '', name, args)

type Exposed = { [name: string]: ((...args: never[]) => unknown) | Exposed }
const exposed: Exposed = {}

/** Says which functions, or objects of functions, other pages may run here. */
export function expose(functions: Exposed) {
  for (const [name, one] of Object.entries(functions))
    exposed[name] = typeof one === 'function' ? one : { ...(exposed[name] as Exposed), ...one }
}

/** The phone calls this; a name may be dotted. "window." stands before a function that belongs to no object. */
export function runExposed(name: string, args: unknown[]) {
  let owner: unknown = exposed
  const steps = name.replace(/^window\./, '').split('.')
  for (const step of steps.slice(0, -1)) owner = own(owner, step)
  const found = own(owner, steps.at(-1)!)
  if (typeof found === 'function') found.apply(owner, args)
}
const own = (owner: unknown, name: string) =>
  owner && typeof owner === 'object' && Object.hasOwn(owner, name)
    ? (owner as Record<string, unknown>)[name]
    : undefined

// Channels: a text to every open page that subscribed, this one included; nothing is kept for later.
export const publish = (channel: string, message: unknown = '') => tell('publish', channel, message)
export const subscribe = <T = string>(channel: string, heard: (message: T) => void) =>
  follow(heard, 'subscribe', channel)

// Messages. They belong to the phone, so they outlive the page.
export const Middle = 5
export const toast = (text: string, ms = 2000, position = Middle) => tell('toast', text, ms, position)
/** Stays until closed, or until the page is gone. */
export const busyToast = (text: string) => tell('busyToast', text)
export const closeToast = () => tell('closeToast')
export const alert = (title: string, text: string, button = '确定') =>
  ask<number>('confirm', title, text, [button])
/**
 * The position of the pressed button, from 0; -1 for the back key, which leaves a question with several. Dialogs asked
 * for together come one after another. `goesOn` is the button that does what was asked, where it isn't the first.
 */
export const confirm = (title: string, text: string, buttons = ['确定', '取消'], goesOn = 0) =>
  ask<number>('confirm', title, text, buttons, goesOn)

/** Takes the back key over for this page's window or popover, until what comes back is called. The latest has it. */
const backKeys: (() => void)[] = []
export function onBackKey(handler: () => void) {
  if (!backKeys.length) follow(() => backKeys.at(-1)?.(), 'takeBackKey')
  backKeys.push(handler)
  return () => {
    backKeys.splice(backKeys.indexOf(handler), 1)
    if (!backKeys.length) tell('freeBackKey')
  }
}

// The app and the device.
export const exitApp = () => tell('exitApp')
export const restartApp = () => tell('restartApp')
export const moveToBack = () => tell('moveToBack')
/** "1": the value with which every screen is complete, whatever the browser runs on. */
export const platform = () => '1'
export const appVersion = () => ask<{ version: string }>('appVersion')
/** "-1" without a network. */
export const networkState = () => Promise.resolve(navigator.onLine ? '1' : '-1')
/** Opens the dialler with a number. */
export const dial = (number: string) => tell('dial', number)
/** Web addresses only. */
export const openInBrowser = (address: string) => tell('openOutside', address)
