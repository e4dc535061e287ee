/**
 * A form that corrects a record says in `shown` how it has found it. Without an answer the correction may have been
 * accepted all the same, so the form's next one sends it along in `tried`: else the back-end would take its changes for
 * those of somebody else.
 */
interface Correction {
  shown: object
}
const isCorrection = (one: unknown): one is Correction => Boolean((one as Correction | null)?.shown)

/** A page may hold several forms, each for a record of its own. */
function formOf(one: Correction) {
  const ids = Object.entries(one).filter(([name]) => /id$/i.test(name) && !(name in one.shown))
  return JSON.stringify([ids, one.shown])
}
/** What each form has sent since one was accepted, but for what was refused. */
const tries = new Map<string, string[]>()

export function withTries(body: unknown): unknown {
  if (Array.isArray(body)) return body.map(withTries)
  if (!isCorrection(body)) return body
  const text = JSON.stringify(body)
  const all = [...new Set(tries.get(formOf(body))).add(text)]
  tries.set(formOf(body), all)
  // Sent again, it is the same word for word.
  const earlier = all.slice(0, all.indexOf(text))
  return earlier.length ? { ...body, tried: earlier.map(one => JSON.parse(one)) } : body
}
export function noteAnswer(body: unknown, isAccepted: boolean) {
  for (const one of [body].flat().filter(isCorrection)) {
    const others = tries.get(formOf(one))?.filter(text => text !== JSON.stringify(one))
    tries.set(formOf(one), (!isAccepted && others) || [])
  }
}
