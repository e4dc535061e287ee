/** Measures real screens as a modest phone shows them: from the tap to the last change on the screen. */
import { chromium, type Browser } from '@playwright/test'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PASSWORD, Phone, System } from '../../tests/system'
import { OWNER, writeFarm } from './farm'
import { median, type Measured } from './measured'

const SOWS = 2500
const ROUNDS = 3
const SLOWER = 4
const LATENCY_MS = 70
/**
 * Nine megabits a second, in bytes as the devtools want them: 1,125,000.
 */
const BYTES_A_SECOND = 9_000_000 / 8
const QUIET_MS = 1200
const HOME = 700
const LIST = 400
const FORM = 150
const REPORT = 500

declare global {
  interface Window {
    tapped: number
    changed: number
  }
}

/** Runs in every frame; what waiting frames do isn't seen by anybody. */
function watchScreen() {
  // Each frame counts performance.now() from its own start; with timeOrigin added, moments from
  // different frames can be subtracted from each other.
  const now = () => performance.timeOrigin + performance.now()
  const phone = parent
  // Listens while the click is on its way down, so a handler that stops it there can't hide it.
  // Both moments become equal: a tap that changes nothing measures 0, and the quiet time starts
  // anew.
  addEventListener('click', () => (phone.tapped = phone.changed = now()), true)
  if (phone === window) return
  // Looks at the first added node, or else at the changed node itself. Text is placed by its
  // parent element; what has no element to measure, such as the document, counts as on screen.
  const onScreen = ({ target, addedNodes: [added = target] }: MutationRecord) => {
    const { top, bottom } =
      (added instanceof Element ? added : added.parentElement)?.getBoundingClientRect() ?? {}
    return top === undefined || (top < innerHeight && bottom! > 0)
  }
  const seen = new MutationObserver(changes => {
    // Frames without data-page are ignored. It is read at each change, so a frame that gets it
    // later counts from then on.
    if (!(window.frameElement as HTMLElement | null)?.dataset.page) return
    const painted = () => {
      // Taken before the elements are measured, since getBoundingClientRect may force a layout
      // that would add to the time.
      const moment = now()
      if (changes.some(onScreen)) phone.changed = moment
    }
    // The timeout runs after the frame that the callback belongs to, so the moment includes its
    // style, layout and paint.
    requestAnimationFrame(() => setTimeout(painted))
  })
  seen.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
}

/** A modest phone on a modest network, whose app is open at the log-in. */
export async function modestPhone(browser: Browser, address: string) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true })
  // The script runner marks functions with this helper, which pages don't have.
  await page.addInitScript('globalThis.__name = named => named')
  await page.addInitScript(watchScreen)
  const phone = new Phone(page, address)
  await phone.enter()
  // The phone fetches its pages' code ahead.
  await page.waitForTimeout(8000)
  // Slowed down only now, so that the fetching ahead runs at full speed. measureScreens listens to
  // network events on this same session, which need Network.enable.
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: LATENCY_MS,
    downloadThroughput: BYTES_A_SECOND,
    uploadThroughput: BYTES_A_SECOND,
  })
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  return {
    page,
    phone,
    devtools,
    // Looks every 200 ms until more than 1200 ms have passed since the last change. Before any tap
    // or change the difference is NaN, so it goes on waiting.
    settled: () =>
      page.waitForFunction(
        quiet => performance.timeOrigin + performance.now() - window.changed > quiet,
        QUIET_MS,
        { polling: 200 },
      ),
    taken: () => page.evaluate(() => window.changed - window.tapped),
  }
}
type ModestPhone = Awaited<ReturnType<typeof modestPhone>>

/** From the log-in to the last figure of the home tab. */
export async function logIn({ phone, settled, taken }: ModestPhone) {
  await phone.logIn(OWNER, PASSWORD)
  await phone.on('QX_index_main/QX_index_content').getByText('总母猪数').waitFor()
  await settled()
  return taken()
}

export async function measureScreens() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const file = join(folder, 'farm.db')
  writeFarm(file, SOWS)
  const system = new System({ DATA_FILE: file, SAMPLE_FARM: 'off' })
  await system.start()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  try {
    const homes: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      // A new page has a browser context of its own, so each log-in starts without the cache of
      // the one before.
      const first = await modestPhone(browser, system.address)
      homes.push(await logIn(first))
      await first.page.close()
    }
    const slow = await modestPhone(browser, system.address)
    const { phone, devtools, settled, taken } = slow
    const fetched = new Set<string>()
    const kept = new Set<string>()
    devtools.on('Network.requestServedFromCache', ({ requestId }) => kept.add(requestId))
    devtools.on('Network.responseReceived', ({ requestId, type, response }) => {
      const { url, fromDiskCache, fromPrefetchCache } = response
      // Counts only scripts that came over the network: a request served from the memory cache is
      // noted in kept, by an event that comes before its response.
      if (type === 'Script' && !fromDiskCache && !fromPrefetchCache && !kept.has(requestId)) fetched.add(url)
    })

    const home = phone.on('QX_index_main/QX_index_content')
    const entry = (name: string) =>
      phone.on('QX_index_main/QX_manage_content').getByText(name, { exact: true })
    const listed = () => phone.on('QX_pig_search/content').getByRole('button', { name: '详情' }).first()
    const todos = () => phone.on('QX_TaskDetail/content').getByRole('checkbox')
    const house = () => phone.on('QX_houseList/QX_houseList_content').getByText('育肥11舍')
    const add = () => phone.on('QX_pig_BreedList/content').getByRole('button', { name: '添加记录' })
    const leave = async (...windows: string[]) => {
      for (const window of windows) await phone.leave(window)
    }
    // The order matters: each tap needs the screen that the entry before has left open. The pig
    // list stays open for the sow profile, which then closes both; the last entry goes back to the
    // home tab for the next round.
    const screens: [
      screen: string,
      goal: number,
      tap: () => Promise<unknown>,
      after?: () => Promise<unknown>,
    ][] = [
      ['pig list', LIST, () => home.getByRole('button', { name: '总母猪数' }).click()],
      ['sow profile', LIST, () => listed().click(), () => leave('QX_pig_info', 'QX_pig_search')],
      ['to-dos', LIST, () => home.getByRole('button', { name: '待配种' }).click()],
      [
        'form of a to-do',
        FORM,
        async () => {
          await todos().first().click()
          await phone.on('QX_TaskDetail').getByRole('button', { name: '正常处理' }).click()
        },
        () => leave('QX_TaskConfirm', 'QX_TaskDetail'),
      ],
      ['menu', LIST, () => phone.on('QX_index_main').getByRole('tab', { name: '管理' }).click()],
      ['matings', LIST, () => entry('配种记录').click()],
      ['form of a mating', FORM, () => add().click(), () => leave('QX_pig_BreedAdd', 'QX_pig_BreedList')],
      ['form of a new sow', FORM, () => entry('添加母猪').click(), () => leave('QX_pig_manage')],
      ['houses', LIST, () => entry('舍栏管理').click()],
      ['a house and its pens', LIST, () => house().click(), () => leave('QX_houseManage', 'QX_houseList')],
      [
        'reports',
        REPORT,
        () => entry('报表记录').click(),
        () => leave('QX_market').then(() => phone.tab('首页')),
      ],
    ]
    const times = new Map(screens.map(([screen]) => [screen, [] as number[]]))
    await logIn(slow)
    for (let round = 0; round <= ROUNDS; round++)
      for (const [screen, , tap, after] of screens) {
        // Without this wait, late changes from closing the former screens could come after the tap
        // and count as its own.
        await settled()
        await tap()
        await settled()
        // The first round also fills the browser's memory.
        if (round) times.get(screen)!.push(await taken())
        await after?.()
      }
    const row = (screen: string, goal: number, measured: number[]): Measured => {
      // The goal is compared before rounding: 400.3 against 400 shows as 400 ms and is missed.
      const time = median(measured)
      return { what: screen, figure: `${time.toFixed(0)} ms`, goal: `at most ${goal} ms`, met: time <= goal }
    }
    const rows = screens.map(([screen, goal]) => row(screen, goal, times.get(screen)!))
    rows.unshift(row('home after the log-in', HOME, homes))
    const files = [...fetched].map(url => url.split('/').pop())
    rows.push({
      what: 'scripts asked for after a tap',
      figure: `${files.length} ${files.slice(0, 3).join(' ')}`,
      goal: 'none',
      met: !files.length,
    })
    return rows
  } finally {
    // The browser goes before the system it talks to, and the folder last, as the system's data
    // file is in it.
    await browser.close()
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
