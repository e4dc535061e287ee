import { isIPv6 } from 'node:net'

const groups = (part: string) => (part ? part.split(':') : [])

/** Whom limits count: a household has 2^64 addresses of IPv6, which begin with the same 64 bits. */
export function senderOf({ ip }: { ip: string }) {
  const address = ip.replace(/^::ffff:(?=[\d.]+$)/i, '')
  if (!isIPv6(address)) return address
  const [start, end = []] = address.split('%')[0].split('::').map(groups)
  return start
    .concat(Array(8 - start.length - end.length).fill('0'), end)
    .slice(0, 4)
    .join(':')
}
