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
  /\/(add|ask|openTopic|save-\w+-co|receiver\/save|comments\/save|generate|OrderSave|\w+Reg\b|editColumns\b|eventProcess|finishBatch|immuneTodoConfirm|subAccountRegister)/
/** All other entries set or end a thing, as does what corrects the figures that its form has shown. */
export const isRecord = (address: string, body?: unknown) =>
  RECORDS.test(address) && !(body as { shown?: unknown } | undefined)?.shown
