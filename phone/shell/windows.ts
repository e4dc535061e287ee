import { Frame, refillSpares } from './frames'
import type { BodyPage, Place } from '../page'
import { covers, endToast, messages, showToast } from './messages'
import { shieldTap } from './taps'

/** Pages side by side, of which one is shown; each counts as a popover too. */
interface Bodies {
  names: string[]
  shown: number
  place: Place
  open(index: number): void
}

/** An open window: its own page, its popovers, and its bodies of several pages. */
interface Win {
  name: string
  frame: Frame
  popovers: Map<string, Frame>
  bodies: Map<string, Bodies>
}

/** From the bottom of the stack to its top. */
const stack: Win[] = []
/** The start window, which stays open for the whole session. */
export const START = 'root'

export const find = (name: string) => stack.find(win => win.name === name)
export const allFrames = () => stack.flatMap(win => [win.frame, ...win.popovers.values()])
export const frameOf = (window: string, popover: string) => {
  const win = find(window)
  return popover ? win?.popovers.get(popover) : win?.frame
}

export function publish(channel: string, message: unknown) {
  for (const frame of allFrames())
    for (const [name, heard] of frame.channels) if (name === channel) heard(message as never)
}

/** A page that belongs to a body of several is hidden while another one is shown. */
const hiddenInBody = (win: Win, popover: string) =>
  [...win.bodies.values()].some(({ names, shown }) => names.includes(popover) && names[shown] !== popover)

function arrange() {
  for (const [level, win] of stack.entries()) {
    const top = win === stack.at(-1)
    win.frame.show(top, level * 100)
    for (const [layer, [name, popover]] of layers(win).entries())
      popover.show(top && !hiddenInBody(win, name), level * 100 + layer + 1)
  }
  shieldTap()
  tellOutdated()
}

/** Pages hear that their records are outdated after this wait: most forms have made their list load again by then. */
const TOLD_MS = 100
let telling = 0
/**
 * Whether a page may load its outdated records again: only while nothing lies over it, and not before its own requests
 * are answered, as an older answer could arrive last.
 */
const hears = (frame: Frame, top?: Frame) =>
  frame.records.outdated &&
  !frame.records.asking &&
  (frame === top || (!frame.element.inert && top && !isPopup(top)))

export function tellOutdated() {
  clearTimeout(telling)
  telling = window.setTimeout(() => {
    const top = front()
    for (const frame of allFrames()) if (hears(frame, top)) frame.records.loadAgain()
  }, TOLD_MS)
}

/** The phone was laid aside, and somebody looks at it again. */
export function wakeUp() {
  for (const { records } of allFrames()) records.seenAgain()
  tellOutdated()
}

/** From the lowest to the highest: pop-ups lie above a body, also above one that came later. */
const layers = ({ popovers }: Win) =>
  [...popovers].sort(([, one], [, other]) => Number(isPopup(one)) - Number(isPopup(other)))
/** A body lies below its window's header; what covers the header too is a pop-up. */
const isPopup = ({ element }: Frame) => element.style.top === '0px'

/** Keys go to what lies in front, unless the phone itself asks something. */
function focusFront() {
  if (!messages.dialogs.length && !covers.length) front()?.focus()
}
/** Who types in the front window goes on when something else closes. */
function focusAfterClosing() {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLIFrameElement) || activeElement.inert) focusFront()
}
export function front() {
  const win = stack.at(-1)
  if (!win) return undefined
  return layers(win).findLast(([name]) => !hiddenInBody(win, name))?.[1] ?? win.frame
}

async function whenStarted(frame: Frame, close: () => void) {
  if (!(await frame.reached) && !frame.gone) return reopenPage(frame, true)
  if ((await frame.started) || frame.gone) {
    if (frame === front()) focusFront()
    return
  }
  close()
  showToast('该功能暂未开放', 2000, 5)
}

/** Screen readers announce a page by the heading of its window. */
export function announce(window: string, heading: string) {
  const win = find(window)
  if (win) for (const frame of [win.frame, ...win.popovers.values()]) frame.element.title = heading
}

/** The same page can be asked for with its folders or without. */
const isPage = (one: string, other: string) => lastPart(one) === lastPart(other)
const lastPart = (page: string) =>
  page
    .replace(/\.html$/, '')
    .split('/')
    .pop()

export function openWindow(from: Frame | null, name: string, page: string) {
  const open = find(name)
  if (open && name !== START && !isPage(open.frame.opening.page, page)) closeWindow(name)
  else if (open) {
    stack.push(...stack.splice(stack.indexOf(open), 1))
    arrange()
    focusFront()
    return
  }
  const frame = new Frame({ window: name, popover: '', page, from: from?.page ?? '' })
  stack.push({ name, frame, popovers: new Map(), bodies: new Map() })
  arrange()
  void whenStarted(frame, () => closeWindow(name))
}

export function closeWindow(name: string) {
  const win = find(name)
  if (!win || name === START) return
  stack.splice(stack.indexOf(win), 1)
  for (const frame of [...win.popovers.values(), win.frame]) {
    frame.windowClosed = true
    frame.remove()
  }
  arrange()
  focusAfterClosing()
  refillSpares()
}

export function closeOthers(kept: string) {
  for (const { name } of [...stack]) if (name !== kept) closeWindow(name)
}

/** Starts a page anew in its place, for one that did not come. */
export function reopenPage(old: Frame, unreachable = false) {
  const { window, popover } = old.opening
  const win = find(window)
  if (!win) return
  const frame = new Frame(old.opening, popover ? win.frame.started : undefined, old.ours, unreachable)
  frame.element.style.cssText = old.element.style.cssText
  frame.element.title = old.element.title
  if (popover) win.popovers.set(popover, frame)
  else win.frame = frame
  old.remove()
  void whenStarted(frame, () => (popover ? closePopover(window, popover) : closeWindow(window)))
}

export function openPopover(
  from: Frame,
  window: string,
  name: string,
  page: string,
  place: Place,
  ours = false,
  after?: Promise<unknown>,
) {
  const win = find(window)
  if (!win) return
  const open = win.popovers.get(name)
  if (open && open.opening.page === page && !open.leaving) {
    win.popovers.delete(name)
    win.popovers.set(name, open)
    open.place(place)
    arrange()
    return
  }
  open?.remove()
  win.popovers.delete(name)
  const frame = new Frame({ window, popover: name, page, from: from.page }, after ?? win.frame.started, ours)
  frame.place(place)
  frame.element.title = win.frame.element.title
  win.popovers.set(name, frame)
  if (isPopup(frame)) endToast()
  arrange()
  void whenStarted(frame, () => closePopover(window, name))
}

export function placePopover(window: string, name: string, place: Place) {
  const win = find(window)
  const bodies = win?.bodies.get(name)
  if (bodies) bodies.place = place
  for (const popover of bodies?.names ?? [name]) win?.popovers.get(popover)?.place(place)
}

export function closePopover(window: string, name: string) {
  const win = find(window)
  const popover = win?.popovers.get(name)
  if (!win || !popover) return
  popover.remove()
  win.popovers.delete(name)
  arrange()
  focusAfterClosing()
}

/** The first page has its records by then. */
const SOON_MS = 2500

export function openBodies(from: Frame, window: string, name: string, pages: BodyPage[], place: Place) {
  const win = find(window)
  if (!win || win.bodies.has(name)) return
  const bodies: Bodies = {
    names: pages.map(page => page.name),
    shown: 0,
    place,
    open(index) {
      const { name, page } = pages[index]
      // What is seen starts first.
      const seen = win.popovers.get(bodies.names[bodies.shown])
      openPopover(from, window, name, page, bodies.place, false, seen?.started)
    },
  }
  win.bodies.set(name, bodies)
  for (const [index, { name, late }] of pages.entries())
    if (!late) bodies.open(index)
    else if (late === 'soon')
      setTimeout(() => find(window) === win && !win.popovers.has(name) && bodies.open(index), SOON_MS)
}

export function selectBody(window: string, name: string, index: number) {
  const win = find(window)
  const body = win?.bodies.get(name)
  if (!body || !(index in body.names)) return
  body.shown = index
  if (!win!.popovers.has(body.names[index])) body.open(index)
  arrange()
  focusFront()
}

/** Back: a pop-up on top has it first, then the body and the window; nobody takes it: the front one closes. */
export function back() {
  const win = stack.at(-1)
  if (!win) return
  for (const [name, frame] of layers(win).reverse()) {
    if (hiddenInBody(win, name)) continue
    if (frame.backKey) return frame.backKey(undefined as never)
    if (isPopup(frame)) return closePopover(win.name, name)
  }
  if (win.frame.backKey) return win.frame.backKey(undefined as never)
  closeWindow(win.name)
}

export function closeAll() {
  for (const frame of allFrames()) frame.remove()
  stack.length = 0
}
