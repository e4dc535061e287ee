// npm run copy [FILE or FOLDER]: a whole copy of the data file at any time, also while people enter something.
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, dirname, join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { database, dataFileToCopy, fail, isFromBefore, root, systemWith, writeToDisk } from './setup.mjs'

const dataFile = dataFileToCopy()
const target = resolve(root, process.argv[2] ?? '')
const isFolder = statSync(target, { throwIfNoEntry: false })?.isDirectory()
const copy = isFolder ? join(target, 'farm-copy.db') : target
// An older copy stays until the new one is whole, and another run has a file of its own.
const unfinished = `${copy}.${process.pid}.part`
// Like the data file, it is nobody else's to read.
process.umask(0o077)
try {
  checkPlace()
  removeUnfinished()
  const system = await systemWith(dataFile)
  if (system) {
    system.write(unfinished)
    const answer = await text(system)
    if (answer !== 'copied') throw new Error(answer || 'the system has ended')
  } else {
    const db = open(dataFile)
    await db.backup(unfinished, { progress: () => 10_000 })
    db.close()
  }
  checkWhole()
  renameSync(unfinished, copy)
  // Whoever reads that it is there may pull out the stick.
  writeToDisk(dirname(copy))
  console.log(`Copied ${dataFile} to ${copy}`)
} catch (error) {
  rmSync(unfinished, { force: true })
  const isDamaged = /malformed|not a database/.test(error.message)
  fail(
    `${dataFile} could not be copied to ${copy}: ${isDamaged ? 'it is damaged.' : error.message}`,
    ...(isDamaged
      ? ['An older copy stays as it was. README.md tells under "Restore" how to put it back.']
      : []),
  )
}

function open(file) {
  const SQLite = createRequire(import.meta.url)(database)
  return new SQLite(file, { fileMustExist: true })
}

/** A copy takes damaged pages along without a word. */
function checkWhole() {
  const db = open(unfinished)
  const state = db.pragma('integrity_check(1)', { simple: true })
  db.close()
  if (state !== 'ok') throw new Error('malformed')
}

/** What a power cut has left of earlier runs. */
function removeUnfinished() {
  const folder = dirname(copy)
  for (const name of readdirSync(folder))
    if (/\.\d+\.part/.test(name) && name.startsWith(basename(copy)) && isFromBefore(join(folder, name)))
      rmSync(join(folder, name))
}

/** Each data file has made its own, and its copies have the same. */
function keyOf(file) {
  const db = open(file)
  const key = db.prepare("select value from setting where key = 'signing'").pluck().get()
  db.close()
  return key
}

/** Nothing is replaced but an older copy. */
function checkPlace() {
  if (/-(journal|wal|shm)$/.test(copy)) throw new Error('that name belongs to a data file')
  if (!existsSync(copy)) return
  const isSame = statSync(copy).ino === statSync(dataFile, { throwIfNoEntry: false })?.ino
  if (isSame || existsSync(`${copy}.copy`)) throw new Error('that is a data file in use')
  const key = keyOf(dataFile)
  let copied
  try {
    copied = keyOf(copy)
  } catch (cause) {
    const mayRead = cause.code !== 'SQLITE_CANTOPEN'
    throw new Error(
      mayRead ? 'what is there is no copy, or a damaged one' : 'this user may not read what is there',
      { cause },
    )
  }
  if (copied !== key) throw new Error('that is the data of another farm')
}
