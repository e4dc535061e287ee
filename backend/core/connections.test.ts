/*
 * Runs the bounded server on a free local port and meets it with raw sockets, which can ask again
 * too early, open hundreds of connections or leave answers unread. The helper farm starts the
 * server and counts the requests that reach its handler; the tests then check who is cut off and
 * who is still served.
 */
import { once } from 'node:events'
import { connect, type AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { boundServer } from './connections'

const REQUEST = 'GET / HTTP/1.1\r\nHost: farm\r\n\r\n'
const LONG = 8 * 1024 * 1024

async function farm(mostBytes?: number) {
  let answered = 0
  const server = boundServer(async ({ url }, response) => {
    answered++
    await pause(5)
    response.end(url === '/long' ? 'x'.repeat(LONG) : 'ok')
  }, mostBytes)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close().closeAllConnections())
  const open = async (localAddress?: string) => {
    const { port } = server.address() as AddressInfo
    const socket = connect({ port, host: '127.0.0.1', localAddress }).setEncoding('utf8')
    // The empty listener stays after the connection is made: a reset by the server would otherwise
    // be thrown as an uncaught error.
    await once(
      socket.on('error', () => {}),
      'connect',
    )
    return socket
  }
  return { open, answered: () => answered }
}

it('a connection asks again once it has its answer, and is closed if it asks before', async () => {
  const { open, answered } = await farm()
  const browser = await open()
  for (let times = 0; times < 3; times++) {
    browser.write(REQUEST)
    expect(await once(browser, 'data')).toEqual([expect.stringContaining('200 OK')])
  }
  const flood = await open()
  flood.write(REQUEST.repeat(1000))
  await once(flood, 'close')
  // Three from the browser and the first of the flood. The second of the flood arrives during the
  // 5 ms of the first and destroys the connection, so the handler sees none of the other 999.
  expect(answered()).toBe(4)
})

it('one sender has 500 connections at most, and others still get through', async () => {
  const { open } = await farm()
  const isAnswered = async (sender: string) => {
    const socket = await open(sender)
    socket.write(REQUEST)
    return new Promise(tell => socket.once('data', () => tell(true)).once('close', () => tell(false)))
  }
  // The usual loopback address counts as the proxy and has no bound per sender, so this test sends
  // from its neighbours.
  const [first] = await Promise.all(Array.from({ length: 500 }, () => open('127.0.0.2')))
  expect([await isAnswered('127.0.0.2'), await isAnswered('127.0.0.3')]).toEqual([false, true])
  first.destroy()
  await expect.poll(() => isAnswered('127.0.0.2')).toBe(true)
})

it('answers that nobody reads are given up before they fill the memory, the others stay', async () => {
  const { open } = await farm(3.5 * LONG)
  const isWhole = async (socket: Awaited<ReturnType<typeof open>>) => {
    let length = 0
    for await (const text of socket) if ((length += text.length) > LONG) return true
    return false
  }
  const idle = await Promise.all(Array.from({ length: 8 }, () => open()))
  for (const socket of idle) socket.write(REQUEST.replace('/', '/long'))
  await pause(200)
  const browser = await open()
  browser.write(REQUEST)
  expect(await once(browser, 'data')).toEqual([expect.stringContaining('200 OK')])
  // Three unread answers of 8 MiB make 24 and fit under the limit of 28; a fourth would make about
  // 32, so five of the eight connections are closed.
  expect((await Promise.all(idle.map(isWhole))).filter(Boolean)).toHaveLength(3)
})
