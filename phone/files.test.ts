/*
 * Tests downloads, the picture cache and size texts without a phone or a network. A Map stands in
 * for the store and a stubbed fetch for the server, so each test can look at what was kept and
 * what was asked for. The Map is shared by the tests and emptied before each one, while each call
 * of serve starts with fresh counts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { addressOfFile, download, fileExists, folderSize, sizeText } from './files'
import { cachePictures, clearPictureCache } from './pictures'

// The real module reads window.parent as it loads, and nothing tested here asks the phone.
vi.mock('./link', () => ({}))
/**
 * Vitest moves vi.mock above the imports, so the Map its factory uses has to be hoisted as well.
 */
const kept = vi.hoisted(() => new Map<string, Blob>())
vi.mock('./store', () => ({
  stored: {
    read: async (path: string) => kept.get(path),
    write: async (path: string, file: Blob) => void kept.set(path, file),
    remove: async (path: string) => kept.delete(path),
    readFolder: async (folder: string) =>
      [...kept].filter(([path]) => path.startsWith(folder)).map(([, file]) => file),
    removeFolder: async (folder: string) =>
      [...kept.keys()].filter(path => path.startsWith(folder)).forEach(path => kept.delete(path)),
  },
}))

/** A server that sends what lies under an address in parts of 100 bytes. */
function serve(files: Record<string, { type: string; parts: number; breaks?: boolean }>) {
  const asked: string[] = []
  let open = 0
  let most = 0
  vi.stubGlobal('fetch', async (address: string, { signal }: RequestInit) => {
    asked.push(address)
    // Counts requests still waiting for their answer; the 5 ms pause lets those sent together
    // overlap.
    most = Math.max(most, ++open)
    await new Promise(resolve => setTimeout(resolve, 5))
    open--
    // Stands in for the rejection a real fetch gives on abort; here it shows only after the pause.
    signal?.throwIfAborted()
    const file = files[address]
    if (!file) return new Response('', { status: 404 })
    let sent = 0
    const body = new ReadableStream({
      pull(out) {
        if (sent++ < file.parts) out.enqueue(new Uint8Array(100))
        else if (file.breaks) out.error(new Error('connection lost'))
        else out.close()
      },
    })
    // A breaking file promises one part more than it sends: 200 bytes are announced and the error
    // follows the first 100.
    const length = (file.parts + (file.breaks ? 1 : 0)) * 100
    return new Response(body, {
      headers: { 'content-type': file.type, 'content-length': String(length) },
    })
  })
  return { asked, most: () => most }
}

beforeEach(() => {
  kept.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.unstubAllGlobals())

it('a download tells how far it is, and leaves a file only when it is complete', async () => {
  serve({
    '/new.apk': { type: 'application/zip', parts: 4 },
    '/broken.apk': { type: 'application/zip', parts: 1, breaks: true },
  })
  const told: number[] = []
  const load = (address: string) => download(address, address, percent => told.push(percent))

  expect(await load('/new.apk').completed).toBe(true)
  // Four parts of 400 bytes give 25, 50 and 75; the 100 is held back until the file is written.
  expect(told).toEqual([25, 50, 75, 100])
  expect(await fileExists('/new.apk')).toBe(true)

  const cancelled = load('/new.apk?again')
  // Cancelled during the server's pause, so no part arrives and nothing is written.
  cancelled.cancel()
  for (const failing of [load('/broken.apk'), load('/missing.apk'), cancelled])
    expect(await failing.completed).toBe(false)
  expect([...kept.keys()]).toEqual(['/new.apk'])
})

it('pictures are fetched once each and three at a time, and one that fails holds up no other', async () => {
  const picture = { type: 'image/png', parts: 10 }
  const server = serve({
    a: picture,
    b: picture,
    c: picture,
    d: picture,
    'log-in page of a hotel': { type: 'text/html', parts: 1 },
  })
  const wanted = ['a', 'missing', 'b', 'a', 'log-in page of a hotel', 'c', 'd']
  const arrived: string[] = []
  const failed: string[] = []
  let folder = ''
  const cache = () =>
    cachePictures(wanted, {
      arrived(path, url) {
        arrived.push(url)
        // The cache picks its own folder, so the test takes it from a path it was given.
        folder = path.slice(0, path.indexOf('icache') + 'icache'.length)
      },
      failed: url => failed.push(url),
    })

  await cache()
  expect(arrived.sort()).toEqual(['a', 'b', 'c', 'd'])
  expect(failed.sort()).toEqual(['log-in page of a hotel', 'missing'])
  // Seven are wanted but "a" is named twice, which leaves six addresses.
  expect(server.asked).toHaveLength(6)
  expect(server.most()).toBe(3)

  // Empties the very array that the server goes on filling; the second round then asks only for
  // the two that weren't kept.
  server.asked.length = 0
  await cache()
  expect(server.asked.sort()).toEqual(['log-in page of a hotel', 'missing'])

  // Four pictures of 1000 bytes are 4000 / 1024 = 3.9, rounded up to 4.
  expect(await folderSize(folder)).toBe('4k')
  await clearPictureCache()
  expect(await folderSize(folder)).toBe('0k')
  expect(await addressOfFile(`${folder}/a`)).toBeNull()
})

// Kilobytes are rounded up, so a single byte shows as 1k; from 1024k on, the text changes to
// megabytes with one decimal.
it.each([
  [1, '1k'],
  [1024 * 1023, '1023k'],
  [1024 * 1024 * 2.5, '2.5M'],
])('%i bytes are shown as %s', (bytes, text) => expect(sizeText(bytes)).toBe(text))
