/** A list that is asked for page by page. */
import { computed, ref, shallowRef } from 'vue'

interface Source<Row> {
  /** Number of the first page: the pig list counts from 0, the monthly lists from 1. */
  first: 0 | 1
  size: number
  /** null when the page could not be had; the user has been told why. */
  load(page: number): Promise<Row[] | null>
  /** The list is complete; by default after a page that isn't full. */
  isLast?(page: number, rows: Row[]): boolean
  /** New rows may come at any time: the list never ends, and a page that was empty is asked for again. */
  grows?: boolean
  /** Whoever looks on at the end gets a fresh copy of the last page, as others may have changed it. */
  endAgain?: boolean
  /** Rows added at the head push others on to the next page; by their keys those aren't shown twice. */
  keyOf?(row: Row): unknown
}

export function usePages<Row>({
  first,
  size,
  load,
  grows = false,
  endAgain = false,
  isLast = (_, rows) => !grows && rows.length < size,
  keyOf = row => row,
}: Source<Row>) {
  const rows = shallowRef<Row[]>([])
  const state = ref<'idle' | 'loading' | 'done' | 'error'>('idle')
  /** First pages that have come. */
  const begun = ref(0)
  /** Times that the first page was asked for. */
  const asked = ref(0)
  let next = first as number

  async function ask(page: number, again = false): Promise<void> {
    // A late answer to an older question never mixes into the list, and a failed page is asked again.
    const mine = asked.value
    state.value = 'loading'
    const found = await load(page)
    if (mine !== asked.value) return
    if (!found) return void (state.value = again ? 'done' : 'error')
    if (page === first && !again) {
      rows.value = found
      begun.value++
    } else {
      const before = again ? rows.value.slice(0, (page - first) * size) : rows.value
      const shown = new Set(before.map(keyOf))
      rows.value = [...before, ...found.filter(row => !shown.has(keyOf(row)))]
    }
    if (found.length || !grows) next = page + 1
    state.value = isLast(page, found) ? 'done' : 'idle'
  }

  return {
    rows,
    state,
    begun,
    asked,
    empty: computed(
      () => begun.value > 0 && rows.value.length === 0 && ['idle', 'done'].includes(state.value),
    ),
    reload() {
      asked.value++
      next = first
      return ask(first)
    },
    more: async () => {
      if (state.value === 'idle' || state.value === 'error') await ask(next)
      else if (state.value === 'done' && endAgain) await ask(next - 1, true)
    },
    /** A new row at the head. */
    add: (row: Row) => void (rows.value = [row, ...rows.value]),
    /** Puts a changed row in the place of the old one, which may have gone meanwhile. */
    replace(old: Row, changed: Row) {
      rows.value = rows.value.map(row => (keyOf(row) === keyOf(old) ? changed : row))
    },
  }
}
export type Paged<Row> = ReturnType<typeof usePages<Row>>
