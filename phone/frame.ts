/** How a frame becomes a page: the phone keeps frames warm and tells one what to show when it is needed. */
import { follow, isRemote, onTouch, stopSecondTaps, tell } from './link'
import { here, runExposed } from './page'

export interface Opening {
  window: string
  popover: string
  page: string
  /** Address of the page that opened this one: a bare name is looked for beside it first. */
  from: string
}

/** What the app gives: its pages by name. */
export interface Pages {
  /** Fetches the page's code; null when there is no such page. Nothing of the page runs yet. */
  load(page: string, from: string): Promise<Loaded | null>
  /** Draws a small sample, so that the shared code is warm before the first page needs it. */
  warmUp(): void
}
export interface Loaded {
  /** Full address of the page, which its own openings are relative to. */
  page: string
  start(): void
}

/** The phone's side of a frame. */
export interface FrameSide {
  /** For a frame that waits for its page. */
  warmUp(): void
  prepare(opening: Opening): Promise<string | null>
  start(): void
  run(name: string, args: unknown[]): void
}

export function serveFrame(pages: Pages) {
  let loaded: Loaded | null = null
  const side: FrameSide = {
    warmUp: () => pages.warmUp(),
    async prepare(opening) {
      // The phone's document is of a build that the back-end has no longer, and its calls are others.
      if (location.search !== `?${__BUILD__}`) window.parent.location.reload()
      here.window = opening.window
      here.popover = opening.popover
      loaded = await pages.load(opening.page, opening.from)
      return loaded && loaded.page
    },
    start: () => loaded?.start(),
    run: runExposed,
  }
  // A text field that the on-screen keyboard would cover comes back into view; what is in view stays where it is.
  addEventListener('resize', () => {
    const field = document.activeElement
    if (field && field !== document.body) field.scrollIntoView({ block: 'nearest' })
  })
  addEventListener('keydown', event => event.key === 'Escape' && tell('back'))
  onTouch(() => tell('touched'))
  stopSecondTaps((x, y, age, answer) => {
    tellChange()
    follow(answer, 'isSecondTap', x, y, age)
  })
  addEventListener('click', noteTap, true)
  // Screen readers read a frame's name, not its document's.
  new MutationObserver(() => tell('announce', document.title)).observe(document.querySelector('title')!, {
    childList: true,
  })

  if (isRemote || window.parent === window) void startAlone(pages)
  else (window.frameElement as HTMLIFrameElement & { ready?: (side: FrameSide) => void }).ready?.(side)
}

const nothing = () => {}
/** Until the last tap is dealt with. */
let tellChange = nothing

/** A button can change its meaning, or make room for another one, while the finger is still on its way back. */
function noteTap({ target, clientX: x, clientY: y, timeStamp }: MouseEvent) {
  tell('tapped', x, y, performance.now() - timeStamp)
  const tapped = target as Element
  const text = tapped.textContent
  const tellThis = (tellChange = () => {
    const now = document.elementFromPoint(x, y)
    if (now !== tapped || now.textContent !== text) tell('changedUnderTap')
  })
  setTimeout(() => {
    tellThis()
    if (tellChange === tellThis) tellChange = nothing
  })
}

/** A page asked for by its own address, such as the points pages on the second port. */
async function startAlone(pages: Pages) {
  const page = decodeURIComponent(location.pathname.split('/').pop() ?? '').replace(/\.html$/, '')
  const loaded = await pages.load(page, '')
  if (loaded) loaded.start()
  else document.body.textContent = '没有找到该页面'
}
