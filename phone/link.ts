/**
 * The one way from a page to the phone. A page of the app lies in a frame of the phone's own document and calls it
 * directly; a page served from another address sends messages, and the phone answers those it allows.
 */
export type Receive = (answer: never) => void

/** What the phone's document offers its frames. Arguments travel as text, so that nothing stays tied to a page. */
export interface Host {
  call(page: Window, name: string, args: string, receive?: Receive): void
}

declare global {
  interface Window {
    phone?: Host
  }
}

function directHost(): Host | undefined {
  try {
    return window.parent.phone
  } catch {
    return undefined // the parent is of another origin
  }
}

function messageHost(): Host {
  const waiting = new Map<number, Receive>()
  const home = document.referrer ? new URL(document.referrer).origin : '*'
  let last = 0
  window.addEventListener('message', event => {
    if (event.source !== window.parent || !event.data?.phoneAnswer) return
    waiting.get(event.data.phoneAnswer)?.(event.data.value as never)
  })
  return {
    call(_page, name, args, receive) {
      const id = ++last
      if (receive) waiting.set(id, receive)
      window.parent.postMessage({ phoneCall: name, args, id }, home)
    },
  }
}

export const hasPhone = () => !!directHost()
export const isRemote = window.parent !== window && !hasPhone()
let remote: Host | undefined

function call(name: string, args: unknown[], receive?: Receive) {
  const host = directHost() ?? (isRemote ? (remote ??= messageHost()) : undefined)
  host?.call(window, name, JSON.stringify(args), receive)
}

/** Gives the phone an order; nothing comes back. */
export const tell = (name: string, ...args: unknown[]) => call(name, args)

/** Asks for one answer. A page that is gone by then never hears it. */
export const ask = <T>(name: string, ...args: unknown[]) =>
  new Promise<T>(resolve => call(name, args, resolve as Receive))

/** Goes on receiving: progress, channels, the back key. */
export const follow = <T>(receive: (answer: T) => void, name: string, ...args: unknown[]) =>
  call(name, args, receive as Receive)

/** Whatever a person does to a page or to the phone. A reader of the screen may bring a click alone. */
export function onTouch(heard: () => void) {
  for (const type of ['pointerdown', 'click', 'keydown', 'wheel'])
    addEventListener(type, heard, { capture: true, passive: true })
}

/**
 * Stops the taps that `judge` calls second halves of a double one, told how long ago the finger was there. A click without
 * a finger, as from the keys or a reader of the screen, has no `detail`.
 */
export function stopSecondTaps(
  judge: (x: number, y: number, age: number, answer: (isSecond: boolean) => void) => void,
) {
  let isSecond = false
  const hear = (event: MouseEvent) => {
    const { type, detail, clientX, clientY, timeStamp } = event
    if (!detail) return
    if (type === 'mousedown') {
      isSecond = false
      judge(clientX, clientY, performance.now() - timeStamp, answer => (isSecond = answer))
    }
    if (!isSecond) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('mousedown', hear, true)
  addEventListener('click', hear, true)
}
