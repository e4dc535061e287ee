import { createServer, type RequestListener } from 'node:http'
import type { Socket } from 'node:net'
import { getHeapStatistics } from 'node:v8'
import { networkOf } from './senders'

/** Far more than the phones behind one router open. */
const MOST_OF_A_SENDER = 500
/** A proxy on this machine brings everybody. */
const PROXY = ['127.0.0.1', '::1'].map(networkOf)

/** Of requests that came and answers that nobody has read yet, over all connections. */
const MOST_BYTES = getHeapStatistics().heap_size_limit / 4
/** Connections whose request isn't answered yet, with the bytes that each had received before it. */
const answering = new Map<Socket, number>()

/** The connections that hold most are closed first: those of phones on slow lines hold little. */
function boundMemory(most: number) {
  const held = ([socket, before]: [Socket, number]) => socket.writableLength + socket.bytesRead - before
  let all = 0
  for (const one of answering) all += held(one)
  if (all <= most) return
  for (const one of [...answering].sort((a, b) => held(b) - held(a))) {
    if (all <= most) break
    all -= held(one)
    one[0].destroy()
  }
}

/** Connections so far. */
export const taken = { count: 0 }

/** Nobody fills the memory with connections, with requests, or with answers that he doesn't read. */
export function boundServer(answer: RequestListener, mostBytes = MOST_BYTES) {
  const server = createServer((request, response) => {
    const { socket } = request
    // No browser asks again on a connection before it has its answer.
    if (answering.has(socket)) return socket.destroy()
    answering.set(socket, socket.bytesRead)
    response.once('finish', () => answering.delete(socket))
    boundMemory(mostBytes)
    request.once('end', () => boundMemory(mostBytes))
    response.once('prefinish', () => boundMemory(mostBytes))
    answer(request, response)
  })
  // As long as four pictures may take over a slow line.
  server.requestTimeout = 300_000
  server.timeout = 300_000
  server.keepAliveTimeout = 72_000

  const open = new Map<string, number>()
  server.on('connection', socket => {
    taken.count++
    socket.once('close', () => answering.delete(socket))
    const sender = networkOf(socket.remoteAddress)
    if (PROXY.includes(sender)) return
    const count = (change: number) => open.set(sender, (open.get(sender) ?? 0) + change)
    count(1)
    socket.once('close', () => count(-1).get(sender) || open.delete(sender))
    if (open.get(sender)! > MOST_OF_A_SENDER) socket.destroy()
  })
  return server
}
