import { expect, test as base, type FrameLocator, type Locator, type Page } from '@playwright/test'
import { spawn, type ChildProcess } from 'node:child_process'
import { createServer, type AddressInfo, type Server } from 'node:net'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
export const PASSWORD = 'pigfarm123'

/** A free port whose successor is free too: the points pages are served there. */
export async function freePort(): Promise<number> {
  const listen = (port: number) =>
    new Promise<Server | null>(done => {
      const server = createServer()
      server.once('error', () => done(null)).listen(port, '127.0.0.1', () => done(server))
    })
  const first = (await listen(0))!
  const { port } = first.address() as AddressInfo
  const second = await listen(port + 1)
  first.close()
  second?.close()
  return second ? port : freePort()
}

/** The built system on a port and a data file of its own. */
export class System {
  private process!: ChildProcess
  private readonly folder = mkdtempSync(join(tmpdir(), 'farm-'))
  private port = 0
  output = ''

  constructor(private readonly settings: Record<string, string> = {}) {}

  get address() {
    return `http://127.0.0.1:${this.port}`
  }

  /** A port can be taken by another process just after it was found free: then another one is tried. */
  async start() {
    const again = this.port > 0
    for (let tries = again ? 0 : 3; ; tries--) {
      if (!again) this.port = await freePort()
      const problem = await this.launch()
      if (!problem) return
      if (tries <= 0 || !/in use/.test(problem)) throw new Error(`The system did not start:\n${problem}`)
    }
  }
  private async launch() {
    this.output = ''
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
    return new Promise<string>(done => {
      const heard = (text: Buffer) => {
        this.output += text
        if (this.output.includes('Data file:')) done('')
      }
      this.process.stdout!.on('data', heard)
      this.process.stderr!.on('data', heard)
      this.process.once('exit', () => done(this.output || 'no word'))
    })
  }
  async stop(signal: NodeJS.Signals = 'SIGTERM') {
    if (this.process.exitCode !== null || this.process.signalCode !== null) return
    const ended = new Promise(done => this.process.once('exit', done))
    this.process.kill(signal)
    await ended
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
  /** The newest code that the back-end has sent to a number. */
  async codeFor(mobile: string) {
    const codes = () => [...this.output.matchAll(new RegExp(`to ${mobile}: \\D*(\\d{6})`, 'g'))]
    await expect.poll(() => codes().length).toBeGreaterThan(0)
    return codes().at(-1)![1]
  }
  /** A new account without a farm: tests of one worker share the system, and a farm is set up once. */
  async register(mobile: string) {
    await this.request(`/api/uic/SendCode.json?mobile=${mobile}&type=1`)
    const key = await this.codeFor(mobile)
    await this.request('/api/uic/UserRegister.json', '', { mobile, password: PASSWORD, key })
  }
  /** Registers a sow of the sample farm, with the piglets that a lactating one has. */
  async addSow(earTag1: string, stage: number, days: number, childQty = 0) {
    const { token } = await this.login('13800000001')
    const sow = {
      buildingMsg: 3,
      cycleId: stage,
      days,
      earTag1,
      earTag2: '',
      pigVarieties: 1,
      pregnancyNum: 1,
      ...(childQty && { childQty, bornAvgWeight: 1.4 }),
    }
    expect(await this.request('/api/pigrecord/PigReg.json', token, sow)).toMatchObject({ result: 1 })
  }
}

/** A person with the phone in hand. */
export class Phone {
  constructor(
    readonly page: Page,
    private readonly address: string,
  ) {}

  /** The page of a window, or of one of its popovers: "QX_pig_search/content". */
  on = (title: string): FrameLocator => this.page.frameLocator(`iframe[data-page="${title}"]`)
  /** The phone's own button in a question. */
  press = (button: string) =>
    this.page.locator('.dialog').getByRole('button', { name: button, exact: true }).click()
  toast = (text: string | RegExp) => this.page.locator('.toast').getByText(text)

  async open() {
    await this.page.goto(this.address)
  }
  /** Past the cover, to the home tab or the log-in. */
  async enter() {
    await this.open()
    await this.on('root').getByRole('button', { name: '点击进入' }).click()
  }
  /** From the log-in to whatever the account sees first. */
  async logIn(mobile: string, password = PASSWORD) {
    const form = this.on('QX_login/content')
    await form.getByPlaceholder('请输入您手机号').fill(mobile)
    await form.getByPlaceholder('请输入您的密码').fill(password)
    await form.getByRole('button', { name: '登录', exact: true }).click()
  }
  /** From the cover to the home tab. */
  async signIn(mobile: string) {
    await this.enter()
    await this.logIn(mobile)
    await this.on('QX_index_main/QX_index_content').getByText('总母猪数').waitFor()
  }
  /** What a new account is asked first. The phone must know where it is. */
  async setUpFarm() {
    const farm = this.on('QX_pigfarm_manage/content')
    await farm.getByLabel('猪场名称').fill('新芽猪场')
    await farm.getByLabel('猪场联系人').fill('周平')
    await farm.getByLabel('详细地址').fill('新村1组')
    await farm.getByLabel('猪场区域').click()
    await expect(this.on('QX_BaiduMap/content').getByPlaceholder('请选择区域')).not.toHaveValue('')
    await this.on('QX_BaiduMap').getByRole('button', { name: '保存' }).click()
    await farm.getByRole('button', { name: '保存' }).click()
    await this.press('知道了')
  }
  /** A farm without pigs is offered their import, at any moment after the log-in. */
  declineImport = () =>
    this.page.addLocatorHandler(this.page.locator('.dialog', { hasText: '现在开始录入猪信息' }), () =>
      this.press('以后'),
    )
  /** Changes the main screen; the footer ignores a tap that follows another one within a moment. */
  tab = (name: string) =>
    expect(async () => {
      await this.on('QX_index_main').getByRole('tab', { name }).click()
      await expect(this.on('QX_index_main').getByRole('heading', { name })).toBeVisible({ timeout: 100 })
    }).toPass()
  /** The arrow in a window's header. */
  leave = (window: string) => this.on(window).getByRole('button', { name: '返回', exact: true }).click()

  /** The next request of this name never reaches the farm. */
  loseRequest = (name: string) => this.page.route(`**/${name}*`, route => route.abort(), { times: 1 })
  /** The farm books the next requests of this name, but their answers never arrive. */
  loseAnswer = (name: string, times = 1) =>
    this.page.route(
      `**/${name}*`,
      async route => {
        await route.fetch()
        await route.abort()
      },
      { times },
    )

  /** After it was laid aside for a minute. */
  lookAgain = () =>
    this.page.evaluate(() => {
      const now = Date.now
      Date.now = () => now() + 61_000
      document.dispatchEvent(new Event('visibilitychange'))
    })

  /** Twice within a moment, as hasty fingers do; the phone may show something else by the second time. */
  async doubleTap(element: Locator, pause = 120) {
    // A trial click may get through on a slow machine.
    await element.hover()
    const { x, y, width, height } = (await element.boundingBox())!
    // A finger doesn't wait until a slow phone has dealt with its first tap, and a busy machine doesn't slow it down.
    const screen = await this.page.context().newCDPSession(this.page)
    await screen.send('Emulation.setCPUThrottlingRate', { rate: 8 })
    const start = Date.now()
    const tap = (x: number, y: number, after: number) =>
      (['mousePressed', 'mouseReleased'] as const).map(type =>
        screen.send('Input.dispatchMouseEvent', {
          ...{ type, x, y, button: 'left', clickCount: 1 },
          timestamp: (start + after) / 1000,
        }),
      )
    const first = tap(x + width / 2, y + height / 2, 0)
    await this.page.waitForTimeout(pause)
    await Promise.all([...first, ...tap(x + width / 2 + 6, y + height / 2 - 6, pause)])
    await this.page.waitForTimeout(300)
    await screen.detach()
  }

  /** Finds the sow for a form's line by her ear tag. */
  async pickSow(form: string, earTag: string, line = '母猪耳标') {
    await this.on(form).getByText(line).click()
    const herd = this.on('QX_pig_search/content')
    await herd.getByPlaceholder('请输入猪耳标号').fill(earTag)
    await herd.getByPlaceholder('请输入猪耳标号').press('Enter')
    await herd.locator('article').filter({ hasText: earTag }).getByText('选中').click()
    await expect(this.on(form).getByLabel(line)).toHaveValue(earTag)
  }
  async pickHouse(window: string, house: string) {
    await this.on(`${window}/content`).getByText('转入栋舍').click()
    await this.on(`${window}/QX_readWritePop`).getByText(house).click()
  }

  /** Turns the date wheel of a form's line so many days back; gives back the day. */
  async turnBack(window: string, line: string, days: number) {
    const field = this.on(`${window}/content`).getByLabel(line)
    const today = new Date(await field.inputValue())
    const day = new Date(today.getTime() - days * 86_400_000).toISOString().slice(0, 10)
    await field.click()
    await this.pickDay(window, day)
    await expect(field).toHaveValue(day)
    return day
  }
  async pickDay(window: string, day: string) {
    const wheel = this.on(`${window}/QX_DatePicker`)
    const [year, month, date] = day.split('-')
    // Most of a wheel's days are out of sight, where a finger would turn them from.
    for (const part of [`${year}年`, `${month}月`, `${date}日`])
      await wheel.getByRole('button', { name: part }).dispatchEvent('click')
    await wheel.getByRole('button', { name: '确定' }).click()
  }

  /** Opens a window as a page of the app would; the start page must be there. */
  openWindow = (name: string, page = name) => this.ask('openWindow', name, page)
  /** Runs a function that a window has for other pages. */
  run = (window: string, name: string, ...args: unknown[]) => this.ask('run', window, '', name, args)
  private ask = (call: string, ...args: unknown[]) =>
    this.page.evaluate(
      ([call, args]) => {
        const start = document.querySelector<HTMLIFrameElement>('iframe[data-page="root"]')!
        window.phone!.call(start.contentWindow!, call, args)
      },
      [call, JSON.stringify(args)],
    )
}

/** The person at the desk answers the latest disease, or the latest message to the adviser. */
export async function answerAtDesk(phone: Phone, system: System, to: 'disease' | 'channel', text: string) {
  // In a window of its own: beside the phone's page it would put that to sleep.
  const desk = await phone.page.context().browser()!.newPage()
  await desk.goto(/desk: (\S+)/.exec(system.output)![1])
  const answer = desk.locator('form[action="/desk/reply"]', { has: desk.locator(`[name=${to}]`) }).last()
  await answer.getByLabel('回复').fill(text)
  const answered = desk.waitForResponse('**/desk/reply')
  await answer.getByRole('button').click()
  await answered
  await desk.close()
}

/** One system for the tests of a worker, and a phone for each test. */
export const test = base.extend<{ phone: Phone }, { system: System; farm: string }>({
  /** A file that names one shares its systems with no other file. */
  farm: ['', { scope: 'worker', option: true }],
  system: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const system = new System()
      await system.start()
      await use(system)
      await system.end()
    },
    { scope: 'worker' },
  ],
  phone: async ({ page, system }, use) => {
    const faults: string[] = []
    page.on('pageerror', error => faults.push(error.message))
    // On a machine without a network Chromium calls itself offline, though the system is on the same machine.
    await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: true }))
    // What the phone fetches ahead would take a quarter of the machine's time: it waits for a quiet moment.
    await page.addInitScript(() => {
      window.requestIdleCallback = () => 0
    })
    // As the last route ends, Chromium may lose what is under way, such as a page that opens: one stays for good.
    const addRoute = page.route.bind(page)
    page.route = async (...route) => {
      await addRoute('**/nothing', nothing => nothing.continue())
      return addRoute(...route)
    }
    // A change that the phone takes for a list might be sent twice, and other pages wouldn't load again.
    page.on('response', response => {
      const { requestnumber, token } = response.request().headers()
      const isOwners = /(List|SendCodeNew)\.json/.test(response.url())
      if (response.headers().changed && token && !requestnumber && !isOwners)
        faults.push(`${response.url()} was sent as a list`)
    })
    // The kit's icons have a second source on another host, and markup from others is read before it is cleaned.
    const harmless = /^(Loading the font|Executing inline event handler)/
    page.on('console', message => {
      const text = message.text()
      if (text.includes('Content Security Policy') && !harmless.test(text)) faults.push(text)
    })
    await use(new Phone(page, system.address))
    expect(faults, 'errors that no page caught').toEqual([])
  },
})
export { expect }
