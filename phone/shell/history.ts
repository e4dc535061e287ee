/**
 * The browser's back button as the phone's back key: each press leads one entry down, and after the last one the phone
 * goes up again. Browsers pass over entries that were laid without a tap (Safari), or on which nobody has tapped
 * (Firefox). So the first taps lay some more, several at once for presses that follow each other fast.
 */
const STOCK = 12
const PER_TAP = 4
const ENOUGH = STOCK + 3 * PER_TAP
const LAST_PRESS_MS = 100

let top = 0
let place = 0

function lay(entries: number) {
  for (; entries > 0; entries--) history.pushState(++top, '')
  place = top
}

export function fillHistory() {
  if (place === top && top < ENOUGH) lay(PER_TAP)
}

export function listenForBack(back: () => void) {
  // They outlive a reload.
  place = top = history.state ?? 0
  history.replaceState(top, '')
  if (!top) lay(STOCK)
  let rise = 0
  addEventListener('popstate', ({ state }) => {
    const down = place - state
    place = state
    clearTimeout(rise)
    // Where the browser passed over some, the next press could already leave the app.
    const wait = down > 1 ? 0 : LAST_PRESS_MS
    if (place < top) rise = window.setTimeout(() => history.go(top - place), wait)
    if (down > 0) back()
  })
}
