/**
 * A request that got no answer may have been carried out. Until it has succeeded, the same one carries the same number,
 * also from a form that was opened anew: so the back-end books nothing twice.
 */
import { ifRoom, read, write } from './storage'

/** As long as the back-end remembers a number. */
const A_DAY = 86_400_000

type Unanswered = Record<string, { number: string; sentAt: number }>
const KEY = 'unansweredRequests'
const unanswered = () => read<Unanswered>(KEY) ?? {}
/** A shorter list always fits. */
const keep = (requests: Unanswered) => void ifRoom(() => write(KEY, requests))

/** A short text that stands for a long one, such as the body of a herd's import. */
function shortened(text: string) {
  const sums = [0x9e3779b9, 0x85ebca6b]
  for (let position = 0; position < text.length; position++) {
    const code = text.charCodeAt(position)
    sums[0] = Math.imul(sums[0] ^ code, 0x01000193)
    sums[1] = Math.imul(sums[1] ^ code, 0x5bd1e995) ^ (sums[1] >>> 15)
  }
  return `${text.length} ${sums.map(sum => (sum >>> 0).toString(36)).join('')}`
}

/** Not `randomUUID`: browsers have that only where pages come over https. */
export const newNumber = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')

/** The request's number, and how to forget it once it has succeeded. */
export function numbered(address: string, body: string) {
  const request = `${address} ${shortened(body)}`
  const now = Date.now()
  const recent = Object.entries(unanswered()).filter(([, { sentAt }]) => Math.abs(now - sentAt) < A_DAY)
  const known = Object.fromEntries(recent)
  const number = known[request]?.number ?? newNumber()
  keep({ ...known, [request]: { number, sentAt: known[request]?.sentAt ?? now } })
  return {
    number,
    forget() {
      const { [request]: _, ...others } = unanswered()
      keep(others)
    },
  }
}
