/** Rows that are ticked in a list, in the order of ticking. Whole as they are, the next page finds them under `key`. */
import { shallowReactive } from 'vue'
import { ExStorage, write } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

export function useTicked<Row>(key: StoredKey, idOf: (row: Row) => number) {
  /** By their ids, so that a tick redraws one row and not the list around it. */
  const rows = shallowReactive(new Map<number, Row>())

  function keep() {
    if (rows.size) write(key, [...rows.values()])
    else ExStorage.Remove(key)
  }
  function set(now: Row[]) {
    rows.clear()
    for (const row of now) rows.set(idOf(row), row)
    keep()
  }
  return {
    rows,
    set,
    toggle(row: Row) {
      if (!rows.delete(idOf(row))) rows.set(idOf(row), row)
      keep()
    },
    /** All of the list, or none when all are ticked. */
    toggleAll: (all: Row[]) => set(rows.size < all.length ? all : []),
  }
}
