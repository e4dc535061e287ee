/*
 * Checks what a paged list holds when its answers come late, out of order, empty or not at all.
 * The helper parks the resolver of every `load` in `asked` and starts the first load itself, so
 * `asked[0]` is there from the beginning. The tests then answer by index, which is the order of
 * asking and not the page number.
 */
import { expect, it } from 'vitest'
import { usePages } from './paging'

/** A list whose answers come when they are told to. */
function listOf(options: Partial<Parameters<typeof usePages<string>>[0]> = {}) {
  const asked: { page: number; answer(rows: string[] | null): Promise<void> }[] = []
  const list = usePages<string>({
    first: 0,
    size: 2,
    load: page =>
      new Promise(resolve =>
        asked.push({
          page,
          async answer(rows) {
            resolve(rows)
            // A turn of the timer queue lets the awaits in `take` and `renew` run on, so a
            // follow-up question is in `asked` before the test continues.
            await new Promise(done => setTimeout(done))
          },
        }),
      ),
    ...options,
  })
  void list.reload()
  return { list, asked }
}

it('keeps the late answers of an earlier search out of the list', async () => {
  const { list, asked } = listOf()
  await asked[0].answer(['A1', 'A2'])
  void list.more()
  void list.reload()
  await asked[2].answer(['B1', 'B2'])
  await asked[1].answer(['A3', 'A4'])
  expect(list.rows.value).toEqual(['B1', 'B2'])
  // Page 1 is asked for again: the dropped answer never reached `noteEnd`, so `next` still follows
  // from page 0.
  void list.more()
  expect(asked[3].page).toBe(1)

  void list.reload()
  void list.reload()
  await asked[5].answer(['D1'])
  await asked[4].answer(['C1', 'C2'])
  expect([list.rows.value, list.state.value]).toEqual([['D1'], 'done'])
})

it('shows no card twice when a new one at the head has pushed the others on', async () => {
  const { list, asked } = listOf({ keyOf: row => row[0] })
  await asked[0].answer(['b', 'c'])
  list.add('a')
  void list.more()
  // `take` reads the rows only after its answer has come, so a change made meanwhile survives. The
  // key is the first letter, so 'b, liked' still counts as 'b'.
  list.replace('b', 'b, liked')
  await asked[1].answer(['c', 'd'])
  expect(list.rows.value).toEqual(['a', 'b, liked', 'c', 'd'])
})

it('shows whoever looks on at the end what has changed and what has come, at the head too', async () => {
  const { list, asked } = listOf({ endAgain: true, keyOf: row => row[0] })
  await asked[0].answer(['b', 'c'])
  void list.more()
  await asked[1].answer(['d'])
  void list.more()
  await asked[2].answer(null)
  expect(list.rows.value).toEqual(['b', 'c', 'd'])
  void list.more()
  await asked[3].answer(['a', 'b'])
  // Page 0 brought two rows, fewer than the three shown, so the renewal went on to page 1 before
  // changing anything.
  await asked[4].answer(['c', 'd, closed'])
  expect(list.rows.value).toEqual(['a', 'b', 'c', 'd, closed'])
})

it('asks again for an empty page of a list that grows', async () => {
  const { list, asked } = listOf({ grows: true })
  await asked[0].answer([])
  expect(list.empty.value).toBe(true)
  void list.more()
  await asked[1].answer(['first'])
  void list.more()
  // In a growing list an empty page leaves `next` at 1.
  await asked[2].answer([])
  void list.more()
  expect(asked.map(({ page }) => page)).toEqual([0, 0, 1, 1])
  expect(list.rows.value).toEqual(['first'])
})

it('a renewal comes after what is under way, begins anew after more rows, and changes nothing when it fails', async () => {
  const { list, asked } = listOf()
  void list.renew()
  expect(asked).toHaveLength(1)
  await asked[0].answer(['A1', 'A2'])
  expect(asked[1].page).toBe(0)
  void list.more()
  await asked[2].answer(['A3'])
  // `more` has replaced `underWay`, so this answer is thrown away and page 0 is asked for again as
  // `asked[3]`.
  await asked[1].answer(['B1', 'B2'])
  expect(list.rows.value).toEqual(['A1', 'A2', 'A3'])
  await asked[3].answer(['C1', 'C2'])
  expect(list.rows.value).toEqual(['A1', 'A2', 'A3'])
  await asked[4].answer(['C3'])
  expect([list.rows.value, list.state.value]).toEqual([['C1', 'C2', 'C3'], 'done'])

  void list.renew()
  await asked[5].answer(null)
  expect([list.rows.value, list.state.value]).toEqual([['C1', 'C2', 'C3'], 'done'])
})

it('keeps a chosen row in its place when the farm lists it no more, until it is left out', async () => {
  const chosen = new Set(['b', 'c'])
  const { list, asked } = listOf({ size: 9, keyOf: row => row[0], keeps: row => chosen.has(row[0]) })
  await asked[0].answer(['a', 'b', 'c', 'd'])
  void list.renew()
  // 'b' isn't found but is chosen, so it goes in at place 1, right after 'a'.
  await asked[1].answer(['a', 'c, moved', 'd', 'e'])
  expect(list.rows.value).toEqual(['a', 'b', 'c, moved', 'd', 'e'])
  chosen.delete('b')
  void list.reload()
  await asked[2].answer(['a', 'd', 'e'])
  expect(list.rows.value).toEqual(['a', 'c, moved', 'd', 'e'])
})
