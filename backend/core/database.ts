import type Database from 'better-sqlite3'
import { createRequire } from 'node:module'
import { steps } from './schema'

// Version 13 needs no compiler, but Node.js 22.
const SQLite: typeof Database = createRequire(import.meta.url)(
  parseInt(process.versions.node) < 22 ? 'better-sqlite3' : 'better-sqlite3-13',
)

/** Opens the data file and brings its tables up to date, one numbered step after another. */
export function openDatabase(file: string) {
  const db = new SQLite(file)
  // All records lie in this one file at every moment, so that a copy of it is whole. The journal beside it keeps its
  // room: on a full disk people can still log in, and whatever fits into the file's own gaps is booked.
  db.pragma('journal_mode = PERSIST')
  // Every answered write is on the disk: a killed process or a lost power supply takes none away.
  db.pragma('synchronous = FULL')
  db.pragma('foreign_keys = ON')
  db.pragma('cache_size = -65536')
  const done = db.pragma('user_version', { simple: true }) as number
  if (done > steps.length) throw new Error('The data file was written by a newer version of this system.')
  for (const [position, step] of steps.entries())
    if (position >= done)
      db.transaction(() => {
        db.exec(step)
        db.pragma(`user_version = ${position + 1}`)
      })()
  return db
}

const reading = new WeakSet<Database.Database>()

/** For what is read in a row, up to the first `await`: else SQLite opens the journal before each single query. */
export function inOneRead<T>(db: Database.Database, read: () => T) {
  let found!: T
  db.transaction(() => {
    reading.add(db)
    try {
      found = read()
    } finally {
      reading.delete(db)
    }
    // In a damaged file the read can't be ended either, and fails with that. Nobody awaits the promise any more then, and
    // Node.js ends the whole system for a failed promise that nobody has heard.
    if (found instanceof Promise) found.catch(() => {})
  })()
  return found
}

/** Whether what is written now, and what follows from it, counts only once an open step has ended. */
export const mayBeUndone = (db: Database.Database) => db.inTransaction && !reading.has(db)

/** All of the work or none of it, and no other writer in between. */
export function inOneStep<T>(db: Database.Database, work: () => T) {
  // It may be part of a read.
  reading.delete(db)
  return db.transaction(work).immediate()
}

const statements = new WeakMap<Database.Database, Map<string, Database.Statement>>()

/** A statement that is compiled once, for long queries and for those sent many times in one request. */
export function prepared(db: Database.Database, sql: string) {
  let known = statements.get(db)
  if (!known) statements.set(db, (known = new Map()))
  let statement = known.get(sql)
  if (!statement) known.set(sql, (statement = db.prepare(sql)))
  return statement
}
