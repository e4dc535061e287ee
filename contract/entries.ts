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
/** What a form says of things that are there: said again, it is the same. */
const ANSWERS =
  /\/(eventProcess|finishBatch|immuneTodoConfirm|changePigMilestone|subAccountRegister|comments\/save)\b/

/** All other entries set or end one thing, whatever else their page may do: it is known by their text. */
export const formEntry = (address: string) =>
  ADDS.test(address) ? 'adds' : ANSWERS.test(address) ? 'answers' : null
