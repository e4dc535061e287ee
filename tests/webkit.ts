/*
 * Drives WebKit over the WebDriver protocol with plain `fetch` calls. `start` comes first: it runs
 * the driver, waits for it and opens a session. Then `tap` and `type` go through `find`, which
 * runs `placeOf` in the browser until the words sit still, and send pointer or key actions. They
 * share `address`, on which `ask` builds its requests. `end` closes the session and kills the
 * processes.
 */
import { expect } from '@playwright/test'
import { spawn, type ChildProcess } from 'node:child_process'
import { freePort } from './system'

/** The middle of the smallest thing that shows these words, once a finger can reach it. Runs in the browser. */
function placeOf(page: string, words: string) {
  const frame = document.querySelector<HTMLIFrameElement>(`iframe[data-page="${page}"]`)
  const root = page ? frame?.contentDocument : document
  if (!root) return null
  // White space is dropped from the texts but not from the words looked for, so these must have
  // none. Neighbours read as one: `46头妊娠期` is found even if number and label are separate
  // elements.
  const wordsOf = (element: Element) =>
    [element.textContent, element.getAttribute('aria-label'), element.getAttribute('placeholder')]
      .join(' ')
      .replace(/\s/g, '')
  const showing = [...root.body.querySelectorAll('*')].filter(
    one => one.getClientRects().length && wordsOf(one).includes(words),
  )
  // Of nested matches the innermost is taken, and of several such the first in the document.
  const found = showing.find(one => !showing.some(other => one !== other && one.contains(other)))
  if (!found) return null
  found.scrollIntoView({ block: 'nearest' })
  const box = found.getBoundingClientRect()
  const x = box.x + box.width / 2
  const y = box.y + box.height / 2
  const { x: left, y: top } = frame?.getBoundingClientRect() ?? { x: 0, y: 0 }
  const hit = root.elementFromPoint(x, y)
  // Anything laid over the spot, inside the frame or above it, gives null, and `find` goes on
  // looking.
  const isFree =
    (hit?.contains(found) || found.contains(hit)) &&
    (!frame || document.elementFromPoint(left + x, top + y) === frame)
  return isFree ? { x: Math.round(left + x), y: Math.round(top + y) } : null
}

/** Safari's engine, as Linux has it: one person with one phone. Pages are named as a `Phone` names them, '' is itself. */
export class WebKit {
  private constructor(
    private readonly driver: ChildProcess,
    private address: string,
  ) {}

  static async start() {
    const port = await freePort()
    // A group of its own, so that the display and the browser end with the driver.
    const driver = spawn('xvfb-run', ['-a', 'WebKitWebDriver', `--port=${port}`], {
      detached: true,
      stdio: 'ignore',
    })
    const webkit = new WebKit(driver, `http://127.0.0.1:${port}`)
    await expect(() => webkit.ask('status')).toPass()
    const { sessionId } = await webkit.ask('session', { capabilities: {} })
    // From here on `ask` speaks to the session, no longer to the driver itself.
    webkit.address += `/session/${sessionId}`
    await webkit.ask('window/rect', { width: 390, height: 844 })
    return webkit
  }
  async end() {
    // A failure here must not keep the kill below from running.
    await this.ask('', undefined, 'DELETE').catch(() => {})
    process.kill(-this.driver.pid!)
  }

  private async ask(what: string, body?: object, method = body ? 'POST' : 'GET') {
    const answer = await fetch(`${this.address}/${what}`, { method, body: body && JSON.stringify(body) })
    const { value } = await answer.json()
    if (value?.error) throw new Error(`${what}: ${value.error} ${value.message}`)
    return value
  }
  private act = (type: 'pointer' | 'key', actions: object[]) =>
    this.ask('actions', { actions: [{ type, id: type, actions }] })

  open = (url: string) => this.ask('url', { url })
  back = () => this.ask('back', {})
  picture = async () => Buffer.from(await this.ask('screenshot'), 'base64')

  async find(page: string, words: string) {
    // `placeOf` travels as source text, so it can use nothing else from this module.
    const look = () =>
      this.ask('execute/sync', { script: `return (${placeOf})(...arguments)`, args: [page, words] })
    let place: { x: number; y: number } | null = null
    // Two looks in a row must give the same point, so nothing is tapped while it still moves. Null
    // never counts.
    const isStill = async () => {
      const before = place
      place = await look()
      return place && JSON.stringify(place) === JSON.stringify(before)
    }
    // It draws without help from the machine's graphics.
    await expect.poll(isStill, { message: `${words} on ${page}`, timeout: 30_000 }).toBe(true)
    return place!
  }
  async tap(page: string, words: string) {
    const place = await this.find(page, words)
    await this.act('pointer', [
      { type: 'pointerMove', ...place },
      { type: 'pointerDown', button: 0 },
      { type: 'pointerUp', button: 0 },
    ])
  }
  async type(page: string, field: string, text: string) {
    await this.tap(page, field)
    await this.act(
      'key',
      [...text].flatMap(value => [
        { type: 'keyDown', value },
        { type: 'keyUp', value },
      ]),
    )
  }
}
