import type { Database, Statement } from 'better-sqlite3'
import { setImmediate as others } from 'node:timers/promises'
import { getHeapStatistics } from 'node:v8'
import { LRUCache } from 'lru-cache'
import type { Context } from '../core/context'
import { mayBeUndone, prepared } from '../core/database'

/**
 * Rows derived from the farm's diary stay in memory while their farm is in use. Any write that touches an animal, by
 * whatever module, marks it as stale through a trigger, and the next reader derives it anew.
 * Within an open step readers see its changes, and the animals stay marked: the step may yet be undone.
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
  // The age of piglets that other sows nurse.
  `after update on event when new.kind = 'farrow' begin
     select touch(new.farm, ?sow, sow_id) from litter
       where id in (select litter_id from fostered where born_id = new.id); end`,
  `after update on disease when new.kind = 1 begin
     select touch(new.farm, ?sow, obj_id) from disease_obj where disease_id = new.id; end`,
  // Names of houses stand in many rows, and seldom change.
  'after update on house begin select touch(new.farm, ?sow, id) from sow where farm = new.farm; end',
  'after update on house begin select touch(new.farm, ?batch, id) from batch where farm = new.farm; end',
  `after update on pen begin
     select touch(farm, ?batch, id) from batch where farm = (select farm from house where id = new.house_id); end`,
]

/** With what is kept beside it. */
const BYTES_A_ROW = 450
/** Half of the memory is theirs. The farms that were not asked for longest are let go. */
const MOST_ROWS = Math.round(getHeapStatistics().heap_size_limit / 2 / BYTES_A_ROW)

/** The rows of one list of a farm. */
interface Shelf {
  /** None until they are asked for. */
  rows: readonly unknown[] | null
  stale: Set<number>
}
interface Memory {
  shelves: LRUCache<string, Shelf>
  /** Changes when another process has written into the data file. */
  version: Statement<[], number>
  seen: number
}
const memories = new WeakMap<Database, Memory>()
const lists: Record<Owner, string[]> = { sow: [], batch: [] }

function shelfOf({ shelves }: Memory, farm: number, list: string) {
  const key = `${farm} ${list}`
  let shelf = shelves.get(key)
  if (!shelf) shelves.set(key, (shelf = { rows: null, stale: new Set() }))
  return shelf
}

/** Begins to watch what is written. Within an open step it can't: triggers would be gone if that is undone. */
export function watchHerds(db: Database): Memory | null {
  const known = memories.get(db)
  if (known || db.inTransaction) return known ?? null
  const version = db.prepare<[], number>('pragma data_version').pluck()
  const memory: Memory = {
    shelves: new LRUCache({ maxSize: MOST_ROWS, sizeCalculation: ({ rows }) => 1 + (rows?.length ?? 0) }),
    version,
    seen: version.get()!,
  }
  db.function('touch', (farm: number, owner: Owner, id: number | null) => {
    if (id !== null) for (const list of lists[owner]) shelfOf(memory, farm, list).stale.add(id)
    return null
  })
  for (const [number, mark] of marks.entries())
    db.exec(`create temp trigger touched_${number} ${mark.replace(/\?(sow|batch)/g, "'$1'")}`)
  memories.set(db, memory)
  return memory
}

/** What the data file holds now: another process may have written into it. */
function memoryOf(db: Database) {
  const memory = watchHerds(db)
  const version = memory?.version.get()
  if (memory && version !== memory.seen) {
    for (const shelf of memory.shelves.values()) shelf.rows = null
    memory.seen = version!
  }
  return memory
}

/** Rows that are derived in one go. */
const AT_ONCE = 1000
/** Each derives a part of its list; false when nothing large is left. */
const parts: ((ctx: Context, farm: number, every: boolean) => boolean)[] = []

/** With `every`, the lists that are seldom read too. */
export async function deriveParts(ctx: Context, farm: number, every = false) {
  for (const part of parts)
    // Where memory is short, rows may be let go before the last ones are there.
    for (let left = MOST_ROWS / AT_ONCE; left > 0 && part(ctx, farm, every); left--) await others()
}

/** Before a large herd is read, it is derived part by part, and the others' requests come in between. */
export function herdReader(ctx: Context) {
  const underWay = new Map<number, Promise<void>>()
  return (farm: number) => {
    const known = underWay.get(farm)
    if (known) return known
    const work = deriveParts(ctx, farm).finally(() => underWay.delete(farm))
    underWay.set(farm, work)
    return work
  }
}

/**
 * `read` derives the rows of the given sows or batches, or of the whole farm. What comes back gives all rows of the
 * farm in order; nobody may change them.
 */
export function remembered<Row extends object>(
  owner: Owner,
  list: string,
  read: (ctx: Context, farm: number, owners: number[] | null) => Row[],
  ownerOf: (row: Row) => number,
  order: (a: Row, b: Row) => number,
  { isSeldomRead = false } = {},
) {
  lists[owner].push(list)

  /** The known rows with those of the given owners derived anew; without any, all are. */
  function derive(ctx: Context, farm: number, known: readonly unknown[] | null, owners: Set<number>) {
    // Wide rows come from the database as dictionaries, which take four times the memory of a copy.
    const fresh = read(ctx, farm, known && [...owners]).map(row => ({ ...row }))
    const rows = known ? (known as Row[]).filter(row => !owners.has(ownerOf(row))).concat(fresh) : fresh
    return rows.sort(order)
  }

  parts.push((ctx, farm, every) => {
    const memory = memoryOf(ctx.db)
    if (!memory) return false
    let { rows, stale } = shelfOf(memory, farm, list)
    if (!rows) {
      if (isSeldomRead && !every) return false
      stale = new Set(
        prepared(ctx.db, `select id from ${owner} where farm = ?`).pluck().all(farm) as number[],
      )
      rows = []
    }
    if (stale.size <= AT_ONCE) return false
    const some = new Set<number>()
    for (const id of stale) if (some.add(id).size === AT_ONCE) break
    rows = derive(ctx, farm, rows, some)
    for (const id of some) stale.delete(id)
    memory.shelves.set(`${farm} ${list}`, { rows, stale })
    return true
  })

  return (ctx: Context, farm: number): readonly Row[] => {
    const memory = memoryOf(ctx.db)
    if (!memory) return read(ctx, farm, null).sort(order)
    const { rows: known, stale } = shelfOf(memory, farm, list)
    if (known && !stale.size) return known as readonly Row[]
    const rows = derive(ctx, farm, known, stale)
    memory.shelves.set(`${farm} ${list}`, { rows, stale: mayBeUndone(ctx.db) ? stale : new Set() })
    return rows
  }
}
