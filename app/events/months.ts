/** Records grouped by month. A month asks for its records when it is opened, and keeps them when it is closed. */
import { ref, type Ref } from 'vue'
import { ExLoader } from '@/framework/loader'
import { OpenToastMsg, say } from '@/framework/messages'
import { usePages, type Paged } from '@/framework/paging'
import { ask, type AnswerText, type AnyReply } from '@/framework/requests'
import { ExStorage } from '@/framework/storage'
import type { Failure } from '@/services/operations'

/** Some answers hold their rows directly, others one level deeper. */
export interface Answer<Row> extends AnyReply {
  data: Row[] | { result: Row[]; totalPage?: number }
  totalPages?: number
}
export type Operation<Inputs extends unknown[], Row> = (
  ...all: [...inputs: Inputs, success: (answer: AnswerText<Answer<Row>>) => void, failure: Failure]
) => void

export interface MonthSource<Month, Item> {
  months: Operation<[page: number, size: number], Month>
  monthsAPage: number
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
  monthKey?: string
  /** Months that this list shows; by default all. */
  shows?(month: Month): boolean
  /** Opens the first month of every page, instead of the newest one alone. */
  opensEachPage?: boolean
}

interface ShownMonth<Month, Item> {
  id: number
  text: string
  month: Month
  open: Ref<boolean>
  records: Paged<Item>
  toggle(): void
}

const rowsOf = <Row>({ data }: Answer<Row>) => (Array.isArray(data) ? data : (data?.result ?? []))
const pagesOf = ({ data, totalPages }: Answer<unknown>) =>
  totalPages ?? (Array.isArray(data) ? 1 : (data?.totalPage ?? 1))

export function useMonths<Month, Item>(source: MonthSource<Month, Item>) {
  const { monthsAPage, recordsAPage, monthKey, noRecordsText, failureText, shows = () => true } = source
  let made = 0

  function recordsOf(month: Month): Paged<Item> {
    let complete = false
    return usePages<Item>({
      first: 1,
      size: recordsAPage,
      async load(page) {
        const answer = await ask(source.records, page, recordsAPage, source.monthOf(month))
        if (answer.result !== 1) {
          OpenToastMsg(5, answer.msg || failureText, 2000, true)
          return null
        }
        const rows = rowsOf(answer)
        if (!rows.length && noRecordsText) say(noRecordsText)
        complete = page * recordsAPage >= (source.count?.(month) ?? pagesOf(answer) * recordsAPage)
        if (complete && monthKey) ExStorage.Remove(monthKey)
        return rows
      },
      isLast: () => complete,
    })
  }

  function shown(month: Month): ShownMonth<Month, Item> {
    const open = ref(false)
    const records = recordsOf(month)
    function toggle() {
      open.value = !open.value
      if (open.value && !records.rows.value.length) void records.more()
    }
    return { id: ++made, text: source.monthOf(month), month, open, records, toggle }
  }

  let complete = false
  return usePages<ShownMonth<Month, Item>>({
    first: 1,
    size: monthsAPage,
    async load(page) {
      if (page === 1) ExLoader.Create()
      const answer = await ask(source.months, page, monthsAPage)
      if (page === 1) ExLoader.forcesHide()
      if (answer.result !== 1) {
        OpenToastMsg(5, answer.msg, 2000, true)
        return null
      }
      const months = rowsOf(answer)
      complete = months.length < monthsAPage
      const rows = months.filter(shows).map(shown)
      if (page === 1 || source.opensEachPage) rows[0]?.toggle()
      return rows
    },
    isLast: () => complete,
  })
}
