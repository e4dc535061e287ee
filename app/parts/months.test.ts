// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@phone/page'
import { useMonths, useSummary, type Answer, type MonthSource, type Operation } from './months'

vi.mock('@phone/page')

interface Month {
  yearMonth: string
  list: number
}

/** Answers that come only when they are told to, in any order. */
function service<Inputs extends unknown[], Row>() {
  // Each request stays here, in the order of asking, until the test answers it by its position.
  const open: { inputs: unknown[]; answer(rows: Row[] | null): Promise<void> }[] = []
  const operation = ((...all: unknown[]) => {
    // The two callbacks come last whatever the inputs are; splice takes them off, and what is left
    // in `all` are the inputs.
    const [success, failure] = all.splice(-2) as [(text: string) => void, (problem: string) => void]
    open.push({
      inputs: all,
      async answer(rows) {
        if (rows) success(JSON.stringify({ result: 1, data: rows } satisfies Answer<Row>))
        else failure('')
        // A timeout runs after all pending promise callbacks, so the list has dealt with the
        // answer by the time this resolves.
        await new Promise(done => setTimeout(done))
      },
    })
  }) as Operation<Inputs, Row>
  return { operation, open }
}

function farm(more: Partial<MonthSource<Month, number>> = {}) {
  const months = service<[number, number], Month>()
  const records = service<[number, number, string], number>()
  const summary = useSummary(months.operation, 2)
  const list = useMonths<Month, number>({
    months: summary,
    records: records.operation,
    recordsAPage: 5,
    monthOf: month => month.yearMonth,
    count: month => month.list,
    monthKey: 'CurrengBreedDate',
    noRecordsText: '没有配种详情记录',
    ...more,
  })
  // Not awaited, because the load can't end before the test answers it.
  void list.reload()
  return { list, summary, months: months.open, records: records.open }
}

/**
 * At five records a page May needs two pages (6), while April (5) and March (1) are complete after
 * one.
 */
const may = { yearMonth: '2026-05', list: 6 }
const april = { yearMonth: '2026-04', list: 5 }
const march = { yearMonth: '2026-03', list: 1 }

beforeEach(() => {
  localStorage.clear()
  vi.mocked(toast).mockReset()
})

it('months that were opened stay so when the list loads again, also on its next page and meanwhile', async () => {
  const { list, months, records } = farm()
  await months[0].answer([may, april])
  await records[0].answer([1])
  void list.more()
  await months[1].answer([march])
  void list.rows.value[2].toggle()
  void list.reload()
  // Copies are new objects, and a different first month is how the list recognises a reload. May
  // is open and asks for its records again; April is closed and only loses its old ones.
  await months[2].answer([{ ...may }, { ...april }])
  // The old rows are still shown while May loads. They share their `open` with the new ones, so
  // April stays open afterwards.
  void list.rows.value[1].toggle()
  // The last request is April's, just opened; the one before it renews May.
  await records.at(-2)!.answer([1, 2])
  void list.more()
  await months[3].answer([{ ...march }])
  expect(list.rows.value.map(({ open }) => open.value)).toEqual([true, true, true])
})

it('appears with the records of the newest month, and puts each answer under the month that asked', async () => {
  const { list, months, records } = farm()
  await months[0].answer([may, april])
  // The months are known by now, but the list holds them back until May's records are there.
  expect([list.rows.value, list.state.value]).toEqual([[], 'loading'])
  await records[0].answer([1, 2, 3, 4, 5])
  const [first, second] = list.rows.value
  expect([first.open.value, second.open.value]).toEqual([true, false])

  // May's second page and April's first are under way together and are answered in reverse order
  // below.
  void first.records.more()
  second.toggle()
  expect(records.map(({ inputs }) => inputs)).toEqual([
    [1, 5, '2026-05'],
    [2, 5, '2026-05'],
    [1, 5, '2026-04'],
  ])
  // Stands for the note of the month under way. April is complete with 1 × 5 of 5 records, which
  // removes it.
  localStorage.setItem('CurrengBreedDate', '2026-04')
  await records[2].answer([11, 12, 13, 14, 15])
  // Page 2 covers 2 × 5 records, enough for May's 6, so May is done as well.
  await records[1].answer([6])
  expect(first.records.rows.value).toEqual([1, 2, 3, 4, 5, 6])
  expect(second.records.rows.value).toEqual([11, 12, 13, 14, 15])
  expect([first.records.state.value, second.records.state.value]).toEqual(['done', 'done'])
  expect(localStorage.getItem('CurrengBreedDate')).toBeNull()

  // Closing and opening again sends nothing, since the month still has its rows.
  first.toggle()
  first.toggle()
  expect(records).toHaveLength(3)
})

it('loses no month and no record to a request that failed', async () => {
  const { list, months, records } = farm()
  await months[0].answer([may, april])
  await records[0].answer(null)
  const [first] = list.rows.value
  // May was opened without records, so closing and opening it asks for page 1 again.
  first.toggle()
  first.toggle()
  await records[1].answer([1, 2, 3, 4, 5])
  void first.records.more()
  await records[2].answer(null)
  // The failed page isn't skipped: the next call asks for page 2 once more.
  void first.records.more()
  expect(records[3].inputs).toEqual([2, 5, '2026-05'])

  void list.more()
  await months[1].answer(null)
  void list.more()
  expect(months[2].inputs).toEqual([2, 2])
  await months[2].answer([march])
  expect(list.rows.value.map(({ text, open }) => [text, open.value])).toEqual([
    ['2026-05', true],
    ['2026-04', false],
    ['2026-03', false],
  ])
})

it('leaves out months of which the list shows nothing, and opens the first one of each page if asked to', async () => {
  const { list, months, records } = farm({ shows: ({ list }) => list > 0, opensEachPage: true })
  await months[0].answer([{ ...may, list: 0 }, april])
  void list.more()
  await months[1].answer([march])
  // May has no records to show, so April counts as the first of its page; March is opened as the
  // first of the next.
  expect(records.map(({ inputs }) => inputs[2])).toEqual(['2026-04', '2026-03'])
  // April's records were never answered, yet the second page ends the waiting for them.
  expect(list.state.value).toBe('done')
})

it('asks once for the months of several tabs, and each tab opens the newest that it shows', async () => {
  const { list, summary, months, records } = farm()
  await months[0].answer([{ ...may, list: 0 }, april])
  await records[0].answer([1])
  const sold = service<[number, number, string], number>()
  // The summary already has its rows, and the tab takes them over at once. May has a count of 0
  // now and is filtered out here, so April is the newest month of this tab.
  const tab = useMonths<Month, number>({
    months: summary,
    records: sold.operation,
    recordsAPage: 5,
    monthOf: month => month.yearMonth,
    shows: month => month.list > 0,
  })
  await sold.open[0].answer([7])
  expect(months).toHaveLength(1)
  expect([list, tab].map(({ rows }) => rows.value.find(({ open }) => open.value)!.text)).toEqual([
    '2026-05',
    '2026-04',
  ])
})
