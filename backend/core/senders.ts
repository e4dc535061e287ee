import { isIP, isIPv6 } from 'node:net'
import type { FastifyRequest } from 'fastify'
import type { Context } from './context'

const groups = (part: string) => (part ? part.split(':') : [])

/** Whom limits count: a customer may have 2^80 addresses of IPv6, which begin with the same 48 bits. */
export function networkOf(ip = '') {
  const address = ip.replace(/^::ffff:(?=[\d.]+$)/i, '')
  if (!isIPv6(address)) return isIP(address) ? address : ''
  const [start, end = []] = address.split('%')[0].split('::').map(groups)
  return start
    .concat(Array(8 - start.length - end.length).fill('0'), end)
    .slice(0, 3)
    .join(':')
}

/** The name or number that a request has asked for, without its port. */
export const nameAsked = ({ headers }: FastifyRequest) => /^(.+?)(:\d+)?$/.exec(headers.host ?? '')?.[1]

/**
 * A proxy on this machine names the sender, and is asked for PUBLIC_URL. Anybody else here, such as a page of another
 * site, would name whom he likes.
 */
export function senderOf({ settings: { publicUrl } }: Context, request: FastifyRequest) {
  const isProxied = publicUrl && nameAsked(request) === new URL(publicUrl).hostname
  return networkOf(isProxied ? request.ip : request.socket.remoteAddress)
}
