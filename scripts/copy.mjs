// npm run copy [FILE]: a whole copy of the data file at any time, also while people enter something.
import { renameSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { resolve } from 'node:path'
import { database, dataFile, fail, root } from './setup.mjs'

const copy = resolve(root, process.argv[2] ?? 'farm-copy.db')
// An older copy stays until the new one is whole.
const unfinished = `${copy}.part`
// Like the data file, it is nobody else's to read.
process.umask(0o077)
try {
  rmSync(unfinished, { force: true })
  const SQLite = createRequire(import.meta.url)(database)
  const db = new SQLite(dataFile, { fileMustExist: true })
  // Some 40 MB at a time: entries wait no longer than that, and after each the copy begins anew.
  await db.backup(unfinished, { progress: () => 10_000 })
  db.close()
  renameSync(unfinished, copy)
  console.log(`Copied to ${copy}`)
} catch (error) {
  fail(`${dataFile} could not be copied to ${copy}: ${error.message}`)
}
