/** What browsers since 2020 lack of what the app uses. */
const add = (owner: object, name: string, value: unknown) =>
  name in owner || Object.defineProperty(owner, name, { value, writable: true, configurable: true })

function at(this: ArrayLike<unknown>, place: number) {
  return this[place < 0 ? this.length + place : place]
}
add(Array.prototype, 'at', at)
add(String.prototype, 'at', at)
add(Array.prototype, 'findLast', function (this: unknown[], fits: (one: unknown) => unknown) {
  return [...this].reverse().find(one => fits(one))
})
add(String.prototype, 'replaceAll', function (this: string, from: string, to: string) {
  return this.split(from).join(to)
})
add(Object, 'hasOwn', (owner: object, name: string) => Object.prototype.hasOwnProperty.call(owner, name))
add(AbortSignal, 'timeout', (ms: number) => {
  const stop = new AbortController()
  setTimeout(() => stop.abort(), ms)
  return stop.signal
})
add(Element.prototype, 'checkVisibility', function (this: Element) {
  return this.getClientRects().length > 0
})
