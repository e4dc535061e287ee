// npm run bench: what the system should take, and what it takes on this machine. "npm run bench backend" for a part.
import { spawnSync } from 'node:child_process'
import { findChromium } from './chromium.mjs'
import { root, setUp } from './setup.mjs'

setUp()
const { status } = spawnSync(
  process.execPath,
  ['--import', 'tsx', 'scripts/bench/run.ts', ...process.argv.slice(2)],
  { cwd: root, stdio: 'inherit', env: { ...process.env, CHROMIUM: findChromium() } },
)
process.exit(status ?? 1)
