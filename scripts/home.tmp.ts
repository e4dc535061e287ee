/*
 * Prints how many milliseconds each of several log-ins took to fill the home tab, on a farm of
 * 2500 sows. The first argument says how many, 5 without it; each has a phone page of its own.
 */
import { chromium } from '@playwright/test'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { System } from '../tests/system'
import { writeFarm } from './bench/farm'
import { logIn, modestPhone } from './bench/screens'
const file = join(mkdtempSync(join(tmpdir(), 'bench-')), 'farm.db')
writeFarm(file, 2500)
const system = new System({ DATA_FILE: file, SAMPLE_FARM: 'off' })
await system.start()
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
const times: number[] = []
for (let i = 0; i < Number(process.argv[2] ?? 5); i++) {
  const one = await modestPhone(browser, system.address)
  times.push(Math.round(await logIn(one)))
  await one.page.close()
}
console.log(times.join(' '))
await browser.close()
await system.end()
process.exit(0)
