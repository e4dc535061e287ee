/** Measures the phone: how fast a screen opens beside the same components in one document, scripts, memory. */
import { chromium, type Browser, type CDPSession } from '@playwright/test'
import { build } from 'vite'
import { System } from '../../tests/system'
import { compress } from '../compress.mjs'
import { median, type Measured } from './measured'

const FOLDER = 'dist/bench'
const ROUNDS = 15

/** The built app with the bench's own pages among the others. */
const withBenchPages = {
  name: 'bench-pages',
  enforce: 'pre' as const,
  transform: (code: string, id: string) =>
    id.endsWith('/app/pages.ts')
      ? code.replace("'./*/pages/**/*.vue'", "['./*/pages/**/*.vue', '../scripts/bench/pages/*.vue']")
      : undefined,
}

export async function measurePhone() {
  await build({ logLevel: 'warn', plugins: [withBenchPages], build: { outDir: FOLDER, manifest: false } })
  compress(FOLDER)
  const system = new System({ APP_FOLDER: FOLDER, SAMPLE_FARM: 'off' })
  await system.start()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true })
    // The script runner marks functions with this helper, which pages don't have.
    await page.addInitScript('globalThis.__name = named => named')
    const devtools = await page.context().newCDPSession(page)
    await page.goto(system.address)
    const start = page.frames().find(frame => frame.url().includes('/frame.html'))!
    await start.waitForSelector('#app > *')

    /** Asks the phone as the start page would, and gives the first message on a channel afterwards. */
    const call = (name: string, ...args: unknown[]) =>
      page.evaluate(
        ([name, args]) => {
          const from = document.querySelector<HTMLIFrameElement>('iframe[data-page="root"]')!.contentWindow!
          window.phone!.call(from, name, args)
        },
        [name, JSON.stringify(args)],
      )
    /** From the call to the painted screen, in ms; the call is made inside the page, without the driver's delay. */
    const timed = (name: string, ...args: unknown[]) =>
      page.evaluate(
        ([name, args]) =>
          new Promise<number>(done => {
            const from = document.querySelector<HTMLIFrameElement>('iframe[data-page="root"]')!.contentWindow!
            let asked = performance.timeOrigin + performance.now()
            const heard = {
              asked: (moment: number) => void (asked = moment),
              painted: (moment: number) => done(moment - asked),
            }
            for (const [channel, hear] of Object.entries(heard))
              window.phone!.call(from, 'subscribe', JSON.stringify([channel]), hear as never)
            window.phone!.call(from, name, args)
          }),
        [name, JSON.stringify(args)],
      )

    await page.waitForTimeout(4000)
    await call('openWindow', 'BenchWhole', 'BenchWhole')
    const rows: Measured[] = []
    for (const slower of [1, 4]) {
      await devtools.send('Emulation.setCPUThrottlingRate', { rate: slower })
      const frames: number[] = []
      const whole: number[] = []
      for (let round = 0; round < ROUNDS; round++) {
        await page.waitForTimeout(1500 * slower)
        frames.push(await timed('openWindow', 'BenchList', 'BenchList'))
        await call('closeWindow', 'BenchList')
        await page.waitForTimeout(300 * slower)
        whole.push(await timed('run', 'BenchWhole', '', 'draw', []))
        await call('run', 'BenchWhole', '', 'clear', [])
      }
      const ratio = median(frames) / median(whole)
      rows.push({
        what: `screen of 50 cards${slower > 1 ? `, processor slowed ${slower} times` : ''}`,
        figure: `${median(frames).toFixed(0)} ms; in one document ${median(whole).toFixed(0)} ms; ratio ${ratio.toFixed(2)}`,
        goal: 'ratio at most 1.5',
        met: ratio <= 1.5,
      })
    }
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })

    const heap = async () => (await memory(devtools)) / 2 ** 20
    const before = await heap()
    for (let window = 0; window < 20; window++) {
      await call('openWindow', `Bench${window}`, 'BenchList')
      await page.waitForTimeout(400)
    }
    await page.waitForTimeout(2000)
    rows.push({
      what: 'memory of the pages with 20 windows open',
      figure: `${(await heap()).toFixed(0)} MB; before ${before.toFixed(0)} MB`,
      goal: '',
      met: true,
    })

    const scripts = await firstScripts(browser, system.address)
    rows.push({
      what: 'scripts of the first screen over the wire',
      figure: `${(scripts / 1000).toFixed(0)} KB`,
      goal: 'at most 200 KB',
      met: scripts <= 200_000,
    })
    return rows
  } finally {
    await browser.close()
    await system.end()
  }
}

async function memory(devtools: CDPSession) {
  await devtools.send('HeapProfiler.collectGarbage')
  await devtools.send('Performance.enable')
  const { metrics } = await devtools.send('Performance.getMetrics')
  return metrics.find(metric => metric.name === 'JSHeapUsedSize')!.value
}

/** What a phone that has never seen the app loads until the start page is there. */
async function firstScripts(browser: Browser, address: string) {
  const page = await browser.newPage()
  // Other frames find the same files in the browser's cache.
  const sizes = new Map<string, Promise<number>>()
  page.on('requestfinished', request => {
    if (request.resourceType() === 'script' && !sizes.has(request.url()))
      sizes.set(
        request.url(),
        request.sizes().then(({ responseBodySize }) => responseBodySize),
      )
  })
  await page.goto(address)
  await page.frameLocator('iframe[data-page="root"]').locator('#app > *').first().waitFor()
  const bytes = await Promise.all(sizes.values())
  await page.close()
  return bytes.reduce((sum, size) => sum + size, 0)
}
