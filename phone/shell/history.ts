/**
 * The browser's back button as the phone's back key. The browser takes back entries that a page pushed without a
 * tap, so a stock of them is laid ahead and filled up again at each tap.
 */
const STOCK = 12

export function fillHistory() {
  for (let entry = (history.state ?? 0) + 1; entry <= STOCK; entry++) history.pushState(entry, '')
}

export function listenForBack(back: () => void) {
  history.replaceState(0, '')
  addEventListener('popstate', () => {
    back()
    if (!history.state) fillHistory()
  })
}
