/** Rows that are ticked in a list, in the order of ticking. Whole as they are, the next page finds them under `key`. */
import { computed, shallowRef } from 'vue'
import { ExStorage, write } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

export function useTicked<Row>(key: StoredKey, idOf: (row: Row) => number) {
  const rows = shallowRef<Row[]>([])
  const ids = computed(() => new Set(rows.value.map(idOf)))

  function set(now: Row[]) {
    rows.value = now
    if (now.length) write(key, now)
    else ExStorage.Remove(key)
  }
  return {
    rows,
    ids,
    set,
    has: (row: Row) => ids.value.has(idOf(row)),
    toggle(row: Row) {
      const id = idOf(row)
      set(ids.value.has(id) ? rows.value.filter(one => idOf(one) !== id) : [...rows.value, row])
    },
    /** All of the list, or none when all are ticked. */
    toggleAll: (all: Row[]) => set(rows.value.length < all.length ? all : []),
  }
}
