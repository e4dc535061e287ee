/**
 * Whether a request is an entry: something that somebody would miss if it got lost. Its method doesn't tell, as many
 * lists are asked for with POST and some changes are sent with GET; the last word of its address does.
 */
export function isEntry(method: 'GET' | 'POST', address: string) {
  const [path] = address.split('?')
  return method === 'GET'
    ? /\/(add|clean|delete|block|unblock|checkin)(?![a-z])/.test(path)
    : !/\/(get|list|search|locBy|verify|callback|img|UserLogin)[^/]*$|List(\.json)?$/i.test(path)
}

/** What is told on a form, once. */
const RECORDS =
  /\/(add|ask|openTopic|save-\w+-co|receiver\/save|comments\/save|\w+Reg\b|editColumns\b|eventProcess|finishBatch|immuneTodoConfirm|subAccountRegister)/
/** What corrects the figures that its form has shown: the back-end sees whether they were changed since. */
export const isCorrection = (body: unknown) => Boolean((body as { shown?: unknown } | undefined)?.shown)
/** All other entries set or end a thing, as corrections do. */
export const isRecord = (address: string, body?: unknown) => RECORDS.test(address) && !isCorrection(body)

/** The fields by which an entry is about another animal, pen or thing than the one before. */
const SUBJECT =
  /^(from)?(pig|infant|batch|obj|disObj|immune|rmd|loc|col|nest|blog)Ids?$|^(id|earTag1|subAccount)$/i
/** What is new has only a name. */
const NAME = /^(roomId|colName|vaccineName)$/
/** Pigs may go to another pen; a count belongs to its own. */
const COUNTED = /^columnId$/

type Subjects = Record<string, string[]>
function subjectsOf(body: unknown, found: Subjects = {}) {
  const own = isCorrection(body) ? COUNTED : NAME
  for (const [name, value] of Object.entries(body ?? {}))
    if (SUBJECT.test(name) || own.test(name))
      (found[name.replace(/^from|s$/g, '').toLowerCase()] ??= []).push(...String(value).split(','))
    else if (typeof value === 'object' && name !== 'shown') subjectsOf(value, found)
  return found
}
/** Of several animals some may have been added or left out. */
export function isSameSubject(one: unknown, other: unknown) {
  const [first, second] = [subjectsOf(one), subjectsOf(other)]
  return Object.keys({ ...first, ...second }).every(name =>
    first[name]?.some(id => second[name]?.includes(id)),
  )
}
