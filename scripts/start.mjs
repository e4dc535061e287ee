// npm start: the whole system. Where something changed, the version before runs until the new one is ready.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import * as setup from './setup.mjs'

if (!existsSync(dirname(setup.dataFile))) setup.fail(`There is no folder for DATA_FILE: ${setup.dataFile}`)
// The same farm, from wherever it is started.
process.chdir(setup.root)
await setup.noteDataFile()

if (!setup.isReady()) {
  const older = setup.hasOlder() && startOlder()
  try {
    setup.prepare()
  } catch (error) {
    if (!older) setup.fail(error.message)
    console.error(`\n${error.message}\n\nThe new version can't run yet; the one before goes on.\n`)
    await endWith(older)
  }
  if (older) await stop(older)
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

function stop(older) {
  const ended = new Promise(done => older.once('exit', done))
  older.kill()
  return ended
}

/** Whoever stops this process stops the older version. */
async function endWith(older) {
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => older.kill(signal))
  process.exit(await new Promise(done => older.once('exit', done)))
}
