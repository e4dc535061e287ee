/**
 * The browser's back button as the phone's back key: each press leads one entry down, and the next tap leads up again.
 * A press while the browser is on its way up is lost, so it goes up by itself only where few entries are left.
 * Browsers pass over entries that were laid without a tap (Safari), or on which nobody has tapped (Firefox). So the first
 * taps lay some more, several at once for presses that follow each other fast.
 */
const STOCK = 12
const PER_TAP = 8
const ENOUGH = STOCK + 3 * PER_TAP
const FEW = STOCK + 3
const LAST_PRESS_MS = 100

let top = 0
let place = 0

function lay(entries: number) {
  for (; entries > 0; entries--) history.pushState(++top, '')
  place = top
}

function goUp() {
  if (place < top) history.go(top - place)
}

export function fillHistory() {
  if (place === top && top < ENOUGH) lay(PER_TAP)
  else goUp()
}

export function listenForBack(back: () => void) {
  // They outlive a reload.
  place = top = history.state ?? 0
  history.replaceState(top, '')
  lay(STOCK - top)
  let rise = 0
  addEventListener('popstate', ({ state }) => {
    const down = place - state
    place = state
    clearTimeout(rise)
    // Where the browser passed over some, the next press could already leave the app.
    if (down > 1) goUp()
    else if (place < FEW) rise = window.setTimeout(goUp, LAST_PRESS_MS)
    if (down > 0) back()
  })
}
