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
}

export function usePages<Row>({ first, size, load, isLast = (_, rows) => rows.length < size }: Source<Row>) {
  const rows = shallowRef<Row[]>([])
  const state = ref<'idle' | 'loading' | 'done' | 'error'>('idle')
  let next = first as number
  let query = 0

  async function ask(page: number) {
    // A late answer to an older question never mixes into the list, and a failed page is asked again.
    const mine = query
    state.value = 'loading'
    const found = await load(page)
    if (mine !== query) return
    if (!found) return void (state.value = 'error')
    rows.value = page === first ? found : [...rows.value, ...found]
    next = page + 1
    state.value = isLast(page, found) ? 'done' : 'idle'
  }

  return {
    rows,
    state,
    empty: computed(() => state.value === 'done' && rows.value.length === 0),
    reload() {
      query++
      next = first
      return ask(first)
    },
    more: async () => {
      if (state.value === 'idle' || state.value === 'error') await ask(next)
    },
  }
}
export type Paged<Row> = ReturnType<typeof usePages<Row>>
