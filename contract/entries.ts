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

/** What a form adds: beside it an equal record may be meant. */
const ADDS = /\/(add|ask|openTopic|save-\w+-co|receiver\/save|generate|OrderSave|\w+Reg\b|editColumns\b)/
/** What a form says of something that is there, once: said again, it is the same. */
const ANSWERS = /\/(eventProcess|finishBatch|immuneTodoConfirm|subAccountRegister|comments\/save)\b/

/** All other entries set or end one thing, as does what corrects the figures that its form has shown. */
export function formEntry(address: string, body?: unknown) {
  if ((body as { shown?: unknown } | undefined)?.shown) return null
  return ADDS.test(address) ? 'adds' : ANSWERS.test(address) ? 'answers' : null
}
