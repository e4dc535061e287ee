import type { Database, Statement } from 'better-sqlite3'
import type { Context } from '../core/context'

/**
 * Sows, litters and batches are derived from the farm's diary. So that a list of 10,000 sows need not read three
 * years of it, the derived rows stay in memory. Any write that touches an animal, by whatever module, marks it
 * through a trigger, and the next reader derives it anew.
 */
type Owner = 'sow' | 'batch'

const marks = [
  'after insert on event when new.sow_id is not null begin select touch(new.farm, ?sow, new.sow_id); end',
  'after update on event when new.sow_id is not null begin select touch(new.farm, ?sow, new.sow_id); end',
  ...['insert', 'update'].flatMap(change => [
    `after ${change} on event when new.litter_id is not null begin
       select touch(new.farm, ?sow, sow_id) from litter
         where id in (new.litter_id, iif(new.kind = 'foster', new.to_id, 0)); end`,
    `after ${change} on event when new.batch_id is not null or new.to_id is not null begin
       select touch(new.farm, ?batch, new.batch_id), touch(new.farm, ?batch, new.to_id); end`,
    `after ${change} on sow begin select touch(new.farm, ?sow, new.id); end`,
    `after ${change} on litter begin select touch(new.farm, ?sow, new.sow_id); end`,
    `after ${change} on batch begin select touch(new.farm, ?batch, new.id); end`,
    `after ${change} on disease_obj begin
       select touch(farm, ?sow, new.obj_id) from disease where id = new.disease_id and kind = 1; end`,
  ]),
  `after update on disease when new.kind = 1 begin
     select touch(new.farm, ?sow, obj_id) from disease_obj where disease_id = new.id; end`,
  // Names of houses stand in many rows, and seldom change.
  'after update on house begin select forget(new.farm); end',
  'after update on pen begin select forget(farm) from house where id = new.house_id; end',
]

interface Shelf {
  rows: readonly unknown[]
  stale: Set<number>
}
interface Memory {
  shelves: Map<string, Shelf>
  /** Changes when another process has written into the data file. */
  version: Statement<[], number>
  seen: number
}
const memories = new WeakMap<Database, Memory>()

function memoryOf(db: Database): Memory | null {
  const known = memories.get(db)
  if (known) return known
  // Triggers made in a step that is undone would be gone with it.
  if (db.inTransaction) return null
  const memory: Memory = {
    shelves: new Map(),
    version: db.prepare<[], number>('pragma data_version').pluck(),
    seen: 0,
  }
  db.function('touch', (farm: number, owner: Owner, id: number | null) => {
    if (id !== null)
      for (const [key, shelf] of memory.shelves) if (key.startsWith(`${farm} ${owner} `)) shelf.stale.add(id)
    return null
  })
  db.function('forget', (farm: number) => {
    for (const key of memory.shelves.keys()) if (key.startsWith(`${farm} `)) memory.shelves.delete(key)
    return null
  })
  for (const [number, mark] of marks.entries())
    db.exec(`create temp trigger touched_${number} ${mark.replace(/\?(sow|batch)/g, "'$1'")}`)
  memories.set(db, memory)
  return memory
}

/**
 * `read` derives the rows of the given sows or batches, or of the whole farm. What comes back gives all rows of the
 * farm in order; nobody may change them.
 */
export function remembered<Row>(
  owner: Owner,
  name: string,
  read: (ctx: Context, farm: number, owners: number[] | null) => Row[],
  ownerOf: (row: Row) => number,
  order: (a: Row, b: Row) => number,
) {
  return (ctx: Context, farm: number): readonly Row[] => {
    const memory = memoryOf(ctx.db)
    if (!memory) return read(ctx, farm, null).sort(order)
    const version = memory.version.get()!
    if (version !== memory.seen) {
      memory.shelves.clear()
      memory.seen = version
    }
    const key = `${farm} ${owner} ${name}`
    const shelf = memory.shelves.get(key)
    if (!shelf) {
      const rows = read(ctx, farm, null).sort(order)
      if (!ctx.db.inTransaction) memory.shelves.set(key, { rows, stale: new Set() })
      return rows
    }
    if (shelf.stale.size) {
      const touched = read(ctx, farm, [...shelf.stale])
      const others = (shelf.rows as Row[]).filter(row => !shelf.stale.has(ownerOf(row)))
      shelf.rows = others.concat(touched).sort(order)
      // A step that is still open may be undone: its animals are read once more after it.
      if (!ctx.db.inTransaction) shelf.stale.clear()
    }
    return shelf.rows as readonly Row[]
  }
}
