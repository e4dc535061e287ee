/** What the oldest browsers lack of what the app uses. A page asks for it only where something is missing. */
import 'core-js/es/array/at'
import 'core-js/es/array/find-last'
import 'core-js/es/object/has-own'
import 'core-js/es/string/at'
import 'wicg-inert'

AbortSignal.timeout ??= ms => {
  const stop = new AbortController()
  setTimeout(() => stop.abort(), ms)
  return stop.signal
}
Element.prototype.checkVisibility ??= function (this: Element) {
  return this.getClientRects().length > 0
}
