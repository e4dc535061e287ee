import { createServer, type RequestListener } from 'node:http'
import type { Socket } from 'node:net'
import { networkOf } from './senders'

/** Far more than the phones behind one router open. */
const MOST_OF_A_SENDER = 500
/** A proxy on this machine brings everybody. */
const PROXY = ['127.0.0.1', '::1'].map(networkOf)

/** Nobody fills the memory with connections, or with answers that he doesn't read. */
export function boundServer(answer: RequestListener) {
  const answering = new WeakSet<Socket>()
  const server = createServer((request, response) => {
    const { socket } = request
    // No browser asks again on a connection before it has its answer.
    if (answering.has(socket)) return socket.destroy()
    answering.add(socket)
    response.once('finish', () => answering.delete(socket))
    answer(request, response)
  })
  // As long as four pictures may take over a slow line.
  server.requestTimeout = 300_000
  server.timeout = 300_000
  server.keepAliveTimeout = 72_000

  const open = new Map<string, number>()
  server.on('connection', socket => {
    const sender = networkOf(socket.remoteAddress)
    if (PROXY.includes(sender)) return
    const count = (change: number) => open.set(sender, (open.get(sender) ?? 0) + change)
    count(1)
    socket.once('close', () => count(-1).get(sender) || open.delete(sender))
    if (open.get(sender)! > MOST_OF_A_SENDER) socket.destroy()
  })
  return server
}
