/** Records grouped by month. A month asks for its records when it is opened, and keeps them when it is closed. */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { Middle } from '@phone/page'
import { ExLoader } from '@/framework/loader'
import { OpenToastMsg, say } from '@/framework/messages'
import { usePages, type Paged } from '@/framework/paging'
import { ask, type AnswerText, type AnyReply } from '@/framework/requests'
import { ExStorage } from '@/framework/storage'
import type { Failure } from '@/services/operations'
import type { StoredKey } from '@/framework/stored'

/** Some answers hold their rows directly, others one level deeper. */
export interface Answer<Row> extends AnyReply {
  data: Row[] | { result: Row[]; totalPage?: number }
  totalPages?: number
}
export type Operation<Inputs extends unknown[], Row> = (
  ...all: [...inputs: Inputs, success: (answer: AnswerText<Answer<Row>>) => void, failure: Failure]
) => void

export interface MonthSource<Month, Item> {
  /** From `useSummary`; several lists can share one. */
  months: Paged<Month>
  records: Operation<[page: number, size: number, month: string], Item>
  recordsAPage: number
  /** The month as `records` takes it, YYYY-MM. */
  monthOf(month: Month): string
  /** Records of a month; without it their answer tells how many pages there are. */
  count?(month: Month): number
  noRecordsText?: string
  /** For the person who looks for a fault. */
  failureText?: string
  /** Where the service object notes the month whose records are under way. */
  monthKey?: StoredKey
  /** Months that this list shows; by default all. */
  shows?(month: Month): boolean
  /** Opens the first month of every page, instead of the newest one alone. */
  opensEachPage?: boolean
}

interface ShownMonth<Month, Item> {
  text: string
  month: Month
  open: Ref<boolean>
  records: Paged<Item>
  toggle(): Promise<unknown>
}

const rowsOf = <Row>({ data }: Answer<Row>) => (Array.isArray(data) ? data : (data?.result ?? []))
const pagesOf = ({ data, totalPages }: Answer<unknown>) =>
  totalPages ?? (Array.isArray(data) ? 1 : (data?.totalPage ?? 1))

/** The months with their figures, page by page. */
export const useSummary = <Month>(months: Operation<[page: number, size: number], Month>, size: number) =>
  usePages<Month>({
    first: 1,
    size,
    async load(page) {
      if (page === 1) ExLoader.Create()
      const answer = await ask(months, page, size)
      if (page === 1) ExLoader.forcesHide()
      if (answer.result === 1) return rowsOf(answer)
      OpenToastMsg(Middle, answer.msg, 2000, true)
      return null
    },
  })

export function useMonths<Month extends object, Item>(source: MonthSource<Month, Item>) {
  const { months: summary, recordsAPage, monthKey, noRecordsText, failureText, shows = () => true } = source

  const known = new Map<string, ShownMonth<Month, Item>>()
  function recordsOf(text: string): Paged<Item> {
    let complete = false
    return usePages<Item>({
      first: 1,
      size: recordsAPage,
      async load(page) {
        const answer = await ask(source.records, page, recordsAPage, text)
        if (answer.result !== 1) {
          OpenToastMsg(Middle, answer.msg || failureText, 2000, true)
          return null
        }
        const rows = rowsOf(answer)
        if (!rows.length && noRecordsText) say(noRecordsText)
        complete =
          page * recordsAPage >= (source.count?.(known.get(text)!.month) ?? pagesOf(answer) * recordsAPage)
        if (complete && monthKey) ExStorage.Remove(monthKey)
        return rows
      },
      isLast: () => complete,
    })
  }

  function shown(month: Month) {
    const text = source.monthOf(month)
    const there = known.get(text)
    if (there?.month === month) return there
    const added = there ? { ...there, month } : newMonth(text, month)
    known.set(text, added)
    return added
  }
  function newMonth(text: string, month: Month) {
    const open = ref(false)
    const records = recordsOf(text)
    async function toggle() {
      open.value = !open.value
      const { rows, state, reload } = records
      if (open.value && !rows.value.length && state.value !== 'loading') await reload()
    }
    return { text, month, open, records, toggle }
  }

  const rows = shallowRef<ShownMonth<Month, Item>[]>([])
  /** The newest month appears with its records: coming later, they would push all other months down. */
  const opening = ref(false)
  watch(
    summary.rows,
    async (months, before = []) => {
      const isNew = months[0] !== before[0]
      const added = (isNew ? months : months.slice(before.length)).filter(shows)
      const opens = added.map((month, position) => {
        const there = known.get(source.monthOf(month))
        const now = shown(month)
        if (there?.open.value) return now.records.renew()
        // A closed month has its new records when it is opened.
        if (there) return void (now.records.rows.value = [])
        return position === 0 && (isNew || source.opensEachPage) && now.toggle()
      })
      if (isNew && added.length) {
        opening.value = !rows.value.length
        await Promise.all(opens)
        if (months !== summary.rows.value) return
      }
      opening.value = false
      rows.value = months.filter(shows).map(shown)
    },
    { immediate: true, flush: 'sync' },
  )
  const state = computed(() => (opening.value ? 'loading' : summary.state.value))
  const { begun, more, reload, renew } = summary
  return {
    begun,
    more,
    reload,
    renew,
    rows,
    state,
    /** Older months may still hold something when none of the first ones is shown. */
    empty: computed(() => begun.value > 0 && !rows.value.length && ['idle', 'done'].includes(state.value)),
  }
}
