/** Litters or pens that are ticked, each with a number of heads. */
import { shallowReactive } from 'vue'

export function useCounted<Row>(keyOf: (row: Row) => string | number) {
  const ticked = shallowReactive(new Set<string | number>())
  const counts = shallowReactive(new Map<string | number, { row: Row; heads: number }>())

  /** Without heads a ticked row doesn't count. */
  function set(row: Row, heads: number) {
    if (heads > 0) counts.set(keyOf(row), { row, heads })
    else counts.delete(keyOf(row))
  }
  return {
    has: (row: Row) => ticked.has(keyOf(row)),
    headsOf: (row: Row) => counts.get(keyOf(row))?.heads ?? 0,
    set,
    /** `heads` is what a row begins with. */
    toggle(row: Row, heads = 0) {
      const isNew = !ticked.delete(keyOf(row))
      if (isNew) ticked.add(keyOf(row))
      set(row, isNew ? heads : 0)
    },
    /** In the order in which they got their heads. */
    all: () => [...counts.values()],
    size: () => ticked.size,
  }
}
