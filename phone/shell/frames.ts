/**
 * Pages live in frames: timers, requests and ids end with their page, and no page can disturb another one. A new frame
 * takes a second on a slow phone, so four wait warm: as many as two windows with their bodies need when opened at once.
 */
import type { FrameSide, Opening } from '../frame'
import type { Place } from '../page'
import type { Receive } from '../link'
import { dropOrphans } from './messages'
import { later } from './queue'
import { Records } from './records'

const SPARES = 4
/** Enough for a window with its body: the others wait until the user has settled down to read. */
const NEXT_WINDOW = 2
const QUIET_MS = 1000
const READING_MS = 2000
const RETRY_MS = 2000

/** All frames lie side by side in one element, stacked by z-index: a frame that is moved would load anew. */
let screen: HTMLElement
export const setScreen = (element: HTMLElement) => void (screen = element)

type Element = HTMLIFrameElement & { ready?: (side: FrameSide) => void }

function newElement(address: string) {
  const element = document.createElement('iframe') as Element
  element.className = 'frame'
  element.src = address
  return element
}

// Frames that have run the shared code already and wait for a page.
interface Spare {
  element: Element
  side: Promise<FrameSide>
}
const spares: Spare[] = []

function newSpare(): Spare {
  const address = `/frame.html?${__BUILD__}`
  const element = newElement(address)
  element.inert = true
  let there = false
  const side = new Promise<FrameSide>(ready => {
    element.ready = side => {
      there = true
      ready(side)
    }
  })
  // Without a network the browser's own page came instead.
  element.onload = () => {
    element.classList.toggle('absent', !there)
    if (!there) setTimeout(() => (element.src = address), RETRY_MS)
  }
  screen.append(element)
  return { element, side }
}

let refill = 0
let quietFrom = 0

/** Pages that open go first: a frame that starts up meanwhile would slow them down. */
export function refillSpares(delay = QUIET_MS) {
  quietFrom = performance.now() + delay
  startNext()
}

function startNext() {
  clearTimeout(refill)
  const start = quietFrom + (spares.length < NEXT_WINDOW ? 0 : READING_MS)
  refill = window.setTimeout(async () => {
    if (spares.length >= SPARES) return
    const spare = newSpare()
    spares.push(spare)
    await warmUp(spare)
    startNext()
  }, start - performance.now())
}

/** Draws the sample several times, as browsers compile code for speed only after it has run a few times. */
async function warmUp(spare: Spare) {
  const side = await spare.side
  for (let times = 0; times < 4 && spares.includes(spare);) {
    const wait = quietFrom - performance.now()
    if (wait <= 0) {
      side.warmUp()
      times++
    }
    await new Promise(done => setTimeout(done, Math.max(wait, 50)))
  }
}

/** A frame can't tell what a browser shows in place of a web page that did not come. */
const isOnline = () =>
  fetch('/frame.html', { method: 'HEAD', cache: 'no-store' }).then(
    () => true,
    () => false,
  )

/** One page on the screen: a window's own page, or a popover. */
export class Frame {
  readonly element: Element
  page = ''
  gone = false
  /** Another one may have its name since. */
  windowClosed = false
  /** Runs out once the page's start-up script has ended, well or not. */
  readonly started: Promise<boolean>
  /** Whether there is a network for a web page. */
  readonly reached: Promise<boolean> = Promise.resolve(true)
  private side: FrameSide | null = null
  private waiting: (() => void)[] = []
  readonly channels: [string, Receive][] = []
  backKey: Receive | null = null
  /** Hear when the page comes to the front again. */
  readonly returned: Receive[] = []
  readonly records = new Records()
  /** A pop-up that has its answer and fades out. */
  leaving = false

  constructor(
    readonly opening: Opening,
    after: Promise<unknown> = Promise.resolve(),
    /** Served from another address of this system, so it may call the phone over messages. */
    readonly ours = false,
    /** A web address that can't be reached is shown by a page of the app, with a way to try again. */
    unreachable = false,
  ) {
    if (/^https?:/.test(opening.page) && !unreachable) {
      this.element = newElement(opening.page)
      // Without a sandbox a link in the page could replace the whole app. On the app's own address the page must not
      // keep its origin either, or it could reach the app and its store.
      const foreign = new URL(opening.page).origin !== location.origin
      this.element.setAttribute(
        'sandbox',
        `allow-scripts allow-forms allow-popups${foreign ? ' allow-same-origin' : ''}`,
      )
      this.name()
      this.element.classList.add('loading')
      this.element.onload = () => this.element.classList.remove('loading')
      screen.append(this.element)
      this.started = Promise.resolve(true)
      this.reached = isOnline()
      return
    }
    const spare = spares.shift() ?? newSpare()
    refillSpares()
    this.element = spare.element
    this.element.inert = false
    this.name()
    this.element.classList.add('loading')
    this.started = this.start(spare.side, after)
  }

  /** Its heading follows once it is there. */
  private name() {
    const { window, popover } = this.opening
    this.element.dataset.page = popover ? `${window}/${popover}` : window
    this.element.title = document.title
  }

  private async start(coming: Promise<FrameSide>, after: Promise<unknown>) {
    const side = await coming
    const page = await side.prepare(this.opening)
    if (page === null) return false
    this.page = page
    await after
    if (this.gone) return false
    this.element.classList.remove('loading')
    side.start()
    this.side = side
    for (const job of this.waiting.splice(0)) later(job)
    return true
  }

  /** Calls to a page that is still starting wait for it. */
  run(name: string, args: unknown[]) {
    const job = () => !this.gone && this.side?.run(name, args)
    if (this.side) job()
    else this.waiting.push(job)
  }

  place({ top = 0, bottom = 0 }: Place) {
    this.element.style.top = `${top}px`
    this.element.style.height = `calc(100% - ${top + bottom}px)`
  }

  /** A covered page keeps its state and its timers, but neither shows nor takes keys. */
  show(visible: boolean, layer: number) {
    if (visible && this.element.style.visibility === 'hidden') {
      this.records.seenAgain()
      for (const heard of this.returned) heard(undefined as never)
    }
    this.element.style.zIndex = String(layer)
    this.element.style.visibility = visible ? 'visible' : 'hidden'
    this.element.inert = !visible
  }

  focus() {
    this.element.contentWindow?.focus()
  }

  remove() {
    this.gone = true
    this.element.remove()
    dropOrphans()
  }
}
