// npm run bench: what the system should take, and what it takes on this machine. "npm run bench backend" for a part.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from './chromium.mjs'
import { root, setUp } from './setup.mjs'

await setUp()
const CHROMIUM = findChromium()
// Large farms are written here, and go also when the run is cut off.
const folder = mkdtempSync(join(tmpdir(), 'bench-'))
const run = spawn(process.execPath, ['--import', 'tsx', 'scripts/bench/run.ts', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
  env: { ...process.env, CHROMIUM, TMPDIR: folder },
})
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => run.kill(signal))
run.once('exit', status => {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  process.exit(status ?? 1)
})
