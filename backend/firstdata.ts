import type { Database } from 'better-sqlite3'
import type { Context } from './core/context'
import { openDatabase } from './core/database'
import { fillLibrary } from './library'
import { makeSampleFarm } from './sample'

/** What a new data file holds before the first log-in: all of it, or nothing when the start was cut off. */
export function prepareData(ctx: Context) {
  if (ctx.db.prepare("select 1 from setting where key = 'prepared'").get()) return fillLibrary(ctx)
  // Thousands of entries are made in memory, and reach the disk in one step.
  const told: string[] = []
  const made = { ...ctx, db: openDatabase(':memory:'), tell: (line: string) => void told.push(line) }
  fillLibrary(made)
  if (ctx.settings.sampleFarm) makeSampleFarm(made)
  made.db.prepare("insert into setting (key, value) values ('prepared', '1')").run()
  copyAll(made.db, ctx.db)
  made.db.close()
  told.forEach(ctx.tell)
}

function copyAll(from: Database, to: Database) {
  const tables = from
    .prepare<[], string>("select name from sqlite_schema where type = 'table' and name not like 'sqlite_%'")
    .pluck()
    .all()
  to.transaction(() => {
    // A row may come before the one that it refers to.
    to.pragma('defer_foreign_keys = on')
    for (const table of tables) {
      const rows = from.prepare<[], unknown[]>(`select * from ${table}`).raw().all()
      if (!rows.length) continue
      const insert = to.prepare(`insert into ${table} values (${rows[0].map(() => '?').join()})`)
      for (const row of rows) insert.run(...row)
    }
  })()
}
