import { test as base, type FrameLocator, type Page } from '@playwright/test'
import { spawn, type ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
export const PASSWORD = 'pigfarm123'

/** The built system on a port and a data file of its own. */
export class System {
  private process!: ChildProcess
  private readonly folder = mkdtempSync(join(tmpdir(), 'farm-'))
  readonly address: string
  output = ''

  constructor(
    private readonly port: number,
    private readonly settings: Record<string, string> = {},
  ) {
    this.address = `http://127.0.0.1:${port}`
  }

  async start() {
    this.process = spawn(process.execPath, ['dist/main.js'], {
      cwd: root,
      env: {
        ...process.env,
        PORT: String(this.port),
        DATA_FILE: join(this.folder, 'farm.db'),
        SAMPLE_PASSWORD: PASSWORD,
        ...this.settings,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    await new Promise<void>((ready, failed) => {
      const heard = (text: Buffer) => {
        this.output += text
        if (this.output.includes('Data file:')) ready()
      }
      this.process.stdout!.on('data', heard)
      this.process.stderr!.on('data', heard)
      this.process.once('exit', () => failed(new Error(`The system did not start:\n${this.output}`)))
    })
  }
  async stop(signal: NodeJS.Signals = 'SIGTERM') {
    if (this.process.exitCode !== null) return
    const ended = new Promise(done => this.process.once('exit', done))
    this.process.kill(signal)
    await ended
    this.output = ''
  }
  async end() {
    await this.stop('SIGKILL')
    rmSync(this.folder, { recursive: true, force: true })
  }

  async request(path: string, token = '', body?: object) {
    const answer = await fetch(this.address + path, {
      method: body ? 'POST' : 'GET',
      headers: { token, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    })
    return answer.json()
  }
  login = (mobile: string, password = PASSWORD) =>
    this.request('/api/uic/UserLogin.json', '', { mobile, password })
}

/** A person with the phone in hand. */
export class Phone {
  constructor(
    readonly page: Page,
    private readonly address: string,
  ) {}

  /** The page of a window, or of one of its popovers: "QX_pig_search/content". */
  on = (title: string): FrameLocator => this.page.frameLocator(`iframe[title="${title}"]`)
  /** The phone's own button in a question. */
  press = (button: string) =>
    this.page.locator('.dialog').getByRole('button', { name: button, exact: true }).click()
  toast = (text: string | RegExp) => this.page.locator('.toast').getByText(text)

  async open() {
    await this.page.goto(this.address)
  }
  /** From the cover through the log-in to whatever the account sees first. */
  async logIn(mobile: string) {
    await this.open()
    await this.on('root').getByRole('button', { name: '点击进入' }).click()
    const form = this.on('QX_login/content')
    await form.getByPlaceholder('请输入您手机号').fill(mobile)
    await form.getByPlaceholder('请输入您的密码').fill(PASSWORD)
    await form.getByRole('button', { name: '登录', exact: true }).click()
  }
  /** The same to the home tab. */
  async signIn(mobile: string) {
    await this.logIn(mobile)
    await this.on('QX_index_main/QX_index_content').getByText('总母猪数').waitFor()
  }
  /** Opens a window as a page of the app would; the start page must be there. */
  openWindow = (name: string, page = name) => this.ask('openWindow', name, page)
  private ask = (call: string, ...args: unknown[]) =>
    this.page.evaluate(
      ([call, args]) => {
        const start = document.querySelector<HTMLIFrameElement>('iframe[title="root"]')!
        window.phone!.call(start.contentWindow!, call, args)
      },
      [call, JSON.stringify(args)],
    )
}

/** One system for the tests of a worker, and a phone for each test. */
export const test = base.extend<{ phone: Phone }, { system: System }>({
  system: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use, worker) => {
      const system = new System(8500 + worker.parallelIndex * 10)
      await system.start()
      await use(system)
      await system.end()
    },
    { scope: 'worker' },
  ],
  phone: async ({ page, system }, use) => {
    const faults: string[] = []
    page.on('pageerror', error => faults.push(error.message))
    await use(new Phone(page, system.address))
    base.expect(faults, 'errors that no page caught').toEqual([])
  },
})
export { expect } from '@playwright/test'
