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
