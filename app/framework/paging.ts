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
  /** Pulling for more at the end of the list loads all of it again, as others may have changed or added rows. */
  endAgain?: boolean
  /** Rows added at the head push others on to the next page; by their keys those aren't shown twice. */
  keyOf?(row: Row): unknown
  /** What is chosen stays when the list loads again. For what is due leave it out: what has gone from there is done. */
  keeps?(row: Row): boolean
}

/**
 * Chosen rows stay in the list, in their places, even if the new answer no longer has them. They go when somebody
 * unticks them, or when the back-end refuses them by name.
 */
export function withChosen<Row>(
  found: Row[],
  shown: Row[],
  keyOf: (row: Row) => unknown,
  isChosen: (row: Row) => boolean,
) {
  const listed = new Set(found.map(keyOf))
  const all = [...found]
  let place = 0
  for (const row of shown)
    if (listed.has(keyOf(row))) place++
    else if (isChosen(row)) all.splice(place++, 0, row)
  return all
}

export function usePages<Row>({
  first,
  size,
  load,
  grows = false,
  endAgain = false,
  isLast = (_, rows) => !grows && rows.length < size,
  keyOf = row => row,
  keeps = () => false,
}: Source<Row>) {
  const rows = shallowRef<Row[]>([])
  const state = ref<'idle' | 'loading' | 'done' | 'error'>('idle')
  /** First pages that have come. */
  const begun = ref(0)
  /** Times that the first page was asked for. */
  let asked = 0
  let next = first as number
  let underWay: Promise<void> | undefined
  let renewals = 0

  const ask = (page: number) => (underWay = take(page))
  async function take(page: number) {
    // A late answer to an older question never mixes into the list, and a failed page is asked again.
    const mine = asked
    state.value = 'loading'
    const found = await load(page)
    if (mine !== asked) return
    if (!found) return void (state.value = 'error')
    if (page === first) {
      rows.value = withChosen(found, rows.value, keyOf, keeps)
      begun.value++
    } else {
      const shown = new Set(rows.value.map(keyOf))
      rows.value = [...rows.value, ...found.filter(row => !shown.has(keyOf(row)))]
    }
    noteEnd(page, found)
  }
  function noteEnd(page: number, found: Row[]) {
    if (found.length || !grows) next = page + 1
    state.value = isLast(page, found) ? 'done' : 'idle'
  }

  /**
   * Loads again what is shown, all of it before any of it changes. What is under way comes first, and what is asked for
   * meanwhile has it begin anew. False when something failed, or another renewal has taken over.
   */
  async function renew(): Promise<boolean> {
    const mine = ++renewals
    while (state.value === 'loading') await underWay
    const latest = underWay
    const come = new Map<unknown, Row>()
    for (let page = first as number; mine === renewals; page++) {
      const found = await load(page)
      if (latest !== underWay) return mine === renewals && renew()
      if (!found || mine !== renewals) return false
      for (const row of found) if (!come.has(keyOf(row))) come.set(keyOf(row), row)
      if (found.length && come.size < rows.value.length && !isLast(page, found)) continue
      rows.value = withChosen([...come.values()], rows.value, keyOf, keeps)
      begun.value ||= 1
      noteEnd(page, found)
      return true
    }
    return false
  }

  return {
    rows,
    state,
    begun,
    renew,
    empty: computed(
      () => begun.value > 0 && rows.value.length === 0 && ['idle', 'done'].includes(state.value),
    ),
    reload() {
      asked++
      next = first
      return ask(first)
    },
    more: async () => {
      if (state.value === 'idle' || state.value === 'error') await ask(next)
      else if (state.value === 'done' && endAgain) await renew()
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
