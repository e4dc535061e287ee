// npm start: the whole system. Where something changed, the version before runs until the new one is ready.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import * as setup from './setup.mjs'

if (!existsSync(dirname(setup.dataFile))) setup.fail(`There is no folder for DATA_FILE: ${setup.dataFile}`)
// The same farm, from wherever it is started.
process.chdir(setup.root)
await setup.noteDataFile()

if (!setup.isReady()) {
  const older = setup.hasOlder() ? startOlder() : null
  const ended = older && once(older, 'exit')
  try {
    await setup.prepare()
  } catch (error) {
    // Another Node.js may have ended the version before at once.
    if (!older?.connected) setup.fail(error.message)
    // Whoever stops this process stops the older version.
    for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => older.kill(signal))
    console.error(`\n${error.message}\n\nThe new version can't run yet; the one before goes on.\n`)
    const [code] = await ended
    process.exit(code)
  }
  older?.kill()
  await ended
  setup.putInPlace()
}
await import('../dist/main.js')
await setup.cleanUp()

/** In a process of its own, which ends with this one. */
function startOlder() {
  console.log('The version before runs until the new one is ready.')
  const main =
    "process.once('disconnect', () => process.kill(process.pid, 'SIGTERM')); import('./dist/main.js')"
  return spawn(process.execPath, ['-e', main], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
}
