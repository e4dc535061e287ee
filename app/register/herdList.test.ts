// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { Stage } from '@contract/codes'
import type { PigListItem } from '@contract/herd'
import { read, write } from '@/framework/storage'
import { open, phone, runHere } from '@/testPage'
import QX_pig_search_content from './pages/QX_pig_search_content.vue'
import { chooseAmong, chosenSows, showHerd, useSowPicker, type PickerMode } from './picker'

// vi.mock is hoisted above the imports, so the list and the picker both talk to the mocked phone
// whose calls the tests read.
vi.mock('@phone/page')

/**
 * The ear tag and the house carry a blank on purpose: 'M 3' and '产房 1舍' must come out as 'M3' and
 * '产房1舍', on the card as well as in what is handed over.
 */
const sow = (pigId: number, more: Partial<PigListItem> = {}) => ({
  pigId,
  earTag1: `M ${pigId}`,
  milestoneId: 4,
  milestoneName: '哺乳',
  days: 12,
  bornDay: null,
  buildingMsg: '产房 1舍',
  statusId: 1,
  statusName: '健康',
  nextEvent: {
    fixEventId: 90,
    beginDays: 9,
    endDays: 23,
    startDate: '2017-05-03',
    endDate: '2017-05-17',
    todoId: '5',
  },
  nestInfo: { infantCurrentNumber: 11 },
  ...more,
})
type Sow = ReturnType<typeof sow>
/**
 * Without a total the rows are all there is, so no further page is due; answer([sow(1)], 2) leaves
 * one more sow to be asked for.
 */
const answer = (data: Sow[], totalQty = data.length) =>
  new Response(JSON.stringify({ result: 1, data, totalQty }))

/** The back-end: each request waits for its answer. */
let requests: { body: Record<string, unknown>; give(response: Response): void; fail(): void }[]
/**
 * The count runs from the start of the test and must match exactly, so one request too many fails
 * here as well as one too few. Gives back the latest one.
 */
const request = async (count: number) => {
  await vi.waitFor(() => expect(requests).toHaveLength(count))
  return requests[count - 1]
}

const openList = () => open(QX_pig_search_content)
/**
 * The prefix counts too: a sow still in the herd reads 耳标:, one that has left it 耳标号:.
 */
const cards = () => [...document.querySelectorAll('.earTag')].map(tag => tag.textContent)
const shown = (...tags: string[]) => vi.waitFor(() => expect(cards()).toEqual(tags))
const tap = (part: string) => document.querySelector<HTMLElement>(part)!.click()
/**
 * Puts a new question to the back-end, unlike the onOutdated callback, by which the list loads
 * again by itself.
 */
const reload = () => runHere('ReLoadPage')

const noRows = { contentId: '', dataArray: [] }
beforeEach(() => {
  // The page reads its back-end address and the filters' choices from storage, so both are written
  // before a test opens it.
  write('QX_PigRecord', { api: 'http://farm' })
  write('conditionDatas', {
    statusList: noRows,
    milestoneList: noRows,
    locationList: noRows,
  })
  requests = []
  // No promise settles until the test calls give or fail, so answers can come late, in another
  // order or not at all. The TypeError is what a real fetch rejects with when the network is down.
  vi.stubGlobal(
    'fetch',
    (_: string, { body }: RequestInit) =>
      new Promise((give, reject) =>
        requests.push({ body: JSON.parse(String(body)), give, fail: () => reject(new TypeError()) }),
      ),
  )
})

describe('a form that needs a sow', () => {
  // The first mode is used up by one tap: its name in onSelectFunc is emptied, so the second tap
  // hands over nothing. The board mode keeps its name and takes both taps.
  it.each<[mode: PickerMode, left: string, times: number]>([
    ['onSelectPigItemTag_wean', '', 1],
    ['onSelectPigItemTag_board', 'onSelectPigItemTag_board', 2],
  ])('gets the one that was tapped twice, on %s', async (mode, left, times) => {
    const picked = vi.fn()
    useSowPicker(mode, picked).pick({ milestoneIdList: '4' })
    expect(phone.openWindow).toHaveBeenCalledWith('QX_pig_search')
    openList()
    const { body, give } = await request(1)
    expect(body).toMatchObject({ milestoneIdList: '4', pageIndex: 0, pageSize: 50 })
    give(answer([sow(3)]))
    await shown('耳标:M3')
    tap('.earTag')
    tap('.earTag')
    expect(picked).toHaveBeenCalledTimes(times)
    expect(phone.openWindow).toHaveBeenCalledOnce()
    expect(picked).toHaveBeenCalledWith({
      pigId: 3,
      pigEarTag: 'M3',
      pigLocation: '产房1舍',
      infantnum: 11,
      stoneDays: 12,
    })
    expect(localStorage.getItem('onSelectFunc')).toBe(left)
    expect(phone.run).toHaveBeenLastCalledWith({ window: 'QX_pig_search' }, 'closeSelf')
  })

  // Her card is shown, but a tap on it must not reach the form.
  it('gets none that has left the herd', async () => {
    const picked = vi.fn()
    useSowPicker('onSelectPigItemTag_Leave', picked).pick({})
    openList()
    ;(await request(1)).give(
      answer([sow(3, { nextEvent: null, statusId: Stage.Culled, statusName: '淘汰' })]),
    )
    await shown('耳标号:M3')
    tap('article')
    expect(picked).not.toHaveBeenCalled()
  })
})

it('closes an open filter by the back key, and the list by the next press', async () => {
  openList()
  const titles = await vi.waitFor(() => {
    const found = document.querySelectorAll<HTMLElement>('.van-dropdown-menu__item')
    expect(found).toHaveLength(3)
    return found
  })
  // Taking the back key returns a function that gives it back. Zero calls of the latest one mean
  // that a filter still holds the key, one call that it has let go.
  const takesKey = (taken: boolean) =>
    vi.waitFor(() => expect(phone.onBackKey.mock.results.at(-1)?.value).toHaveBeenCalledTimes(taken ? 0 : 1))
  titles[0].click()
  await takesKey(true)
  titles[1].click()
  // Going from one filter to the next closes the first. The pause gives that closing time to
  // release the key by mistake, which the next check would then see.
  await new Promise(resolve => setTimeout(resolve, 50))
  await takesKey(true)
  // Stands for the press of the back key: it runs the handler that was registered last.
  phone.onBackKey.mock.lastCall![0]!()
  await takesKey(false)
})

it('offers the given sows without asking, and keeps the ticked ones for the immunisation', async () => {
  chooseAmong([sow(3), sow(4)])
  openList()
  await shown('耳标:M3', '耳标:M4')
  tap('.earTag')
  // The chosen sow spells it mileStoneName, with a capital S, where the list item has
  // milestoneName.
  expect(chosenSows()).toMatchObject([{ pigId: 3, earTag1: 'M3', mileStoneName: '哺乳' }])
  expect(requests).toHaveLength(0)
})

it('collects overdue sows as to-dos, each once however often they are asked for', async () => {
  write('abnormalMsg', { abnormalId: '88', abnormalName: '断奶超期' })
  localStorage.setItem('onSelectFunc', 'onSelectError')
  openList()
  // Both rounds bring the same sow, and the match also checks the array's length: after the second
  // there must be one to-do, with 2 days and not 1. Its startDate is that of the overdue event,
  // not the 2017-05-03 of the next event.
  for (const days of [1, 2]) {
    const { body, give } = await request(days)
    expect(body).toMatchObject({ abnormalEventId: '88' })
    const abnormalInfo = { abnormalEventId: 88, abnormalDays: days, abnormalEventDate: '2017-05-17' }
    give(answer([sow(3, { abnormalInfo })]))
    const todo = { pigId: 3, fixEventId: 90, days, startDate: '2017-05-17' }
    await vi.waitFor(() => expect(read('todoPiglsObj')).toMatchObject([todo]))
    reload()
  }
  expect(read('event_msg')).toMatchObject({ pigfixeventId: '90', isAbnormal: true })

  // Who is overdue no more isn't ticked any more either.
  ;(await request(3)).give(answer([sow(3), sow(4)]))
  await shown('耳标:M3', '耳标:M4')
  for (const column of document.querySelectorAll<HTMLElement>('.column')) column.click()
  // Sow 3 is ticked but missing from this answer. In this mode she goes from the cards, the to-dos
  // and the chosen sows alike, whereas the plain herd list keeps a ticked sow.
  phone.onOutdated.mock.lastCall![0]()
  ;(await request(4)).give(answer([sow(4)]))
  await shown('耳标:M4')
  expect(read('todoPiglsObj')).toMatchObject([{ pigId: 4 }])
  expect(chosenSows()).toMatchObject([{ pigId: 4 }])
})

it('ticked sows go to the house that was chosen, and the list begins anew', async () => {
  showHerd()
  openList()
  ;(await request(1)).give(answer([sow(3), sow(4)]))
  await shown('耳标:M3', '耳标:M4')
  for (const column of document.querySelectorAll<HTMLElement>('.column')) column.click()
  const move = () =>
    runHere('TranstoBuildValue', JSON.stringify({ type: 'location', content: '产房2舍', id: 6 }))
  // Not awaited, since the move waits for an answer that the test gives only further down.
  void move()
  const first = await request(2)
  expect(first.body).toMatchObject({ locationId: 6, pigs: [{ id: 3 }, { id: 4 }] })
  // The refusal names sow 4 with no heads left, so the second try must send sow 3 alone.
  const gone = { result: 0, msg: 'M4已离场', present: [{ id: 4, heads: 0 }] }
  first.give(new Response(JSON.stringify(gone)))
  await vi.waitFor(() => expect(phone.alert.mock.lastCall?.[1]).toBe('M4已离场'))
  void move()
  const { body, give } = await request(3)
  expect(body).toMatchObject({ pigs: [{ id: 3 }] })
  give(new Response(JSON.stringify({ result: 1, msg: '' })))
  // After a move that worked the list asks for its first page again without being told to.
  expect((await request(4)).body).toMatchObject({ pageIndex: 0 })
})

it('the searched ear tag stays when another list above has looked for other sows', async () => {
  showHerd({ milestoneIdList: '4', EarTag1: 'M3' })
  openList()
  ;(await request(1)).give(answer([sow(3)]))
  await shown('耳标:M3')
  // searchParam is shared by all lists. Once it is gone, the reload can only take stage and ear
  // tag from what this list has kept for itself.
  localStorage.removeItem('searchParam')
  phone.onReturn.mock.lastCall![0]()
  phone.onOutdated.mock.lastCall![0]()
  expect((await request(2)).body).toMatchObject({ milestoneIdList: '4', EarTag1: 'M3' })
})

it('ticked sows stay when the list loads again by itself, also those that have left it or the herd', async () => {
  showHerd()
  openList()
  ;(await request(1)).give(answer([sow(3), sow(4), sow(5), sow(6)]))
  await shown('耳标:M3', '耳标:M4', '耳标:M5', '耳标:M6')
  for (const column of document.querySelectorAll<HTMLElement>('.column')) column.click()
  expect(chosenSows()).toHaveLength(4)
  // Sow 4 is missing from the new answer but ticked, so she stays in her old second place: 5, 3, 6
  // becomes 5, 4, 3, 6. Sow 6 has left the herd, yet keeps her former card while she is ticked.
  phone.onOutdated.mock.lastCall![0]()
  ;(await request(2)).give(
    answer([sow(5), sow(3), sow(6, { nextEvent: null, statusId: Stage.Culled, statusName: '淘汰' })]),
  )
  await shown('耳标:M5', '耳标:M4', '耳标:M3', '耳标:M6')
  // The chosen sows keep the order in which they were ticked, whatever the order of the cards.
  expect(chosenSows()).toMatchObject([{ pigId: 3 }, { pigId: 4 }, { pigId: 5 }, { pigId: 6 }])
  const columns = document.querySelectorAll<HTMLElement>('.column')
  // These clicks untick all four. Only then does sow 6 get the card of one that has left, while
  // sow 4 stays in view.
  for (const column of columns) column.click()
  await shown('耳标:M5', '耳标:M4', '耳标:M3', '耳标号:M6')
})

describe('the herd, page by page', () => {
  // The button at the end of the list fetches the next page, or the same one again after a
  // failure.
  const more = () => [...document.querySelectorAll<HTMLElement>('.end button')].at(-1)!.click()

  it('never shows a late answer to an older question', async () => {
    showHerd()
    openList()
    const old = await request(1)
    reload()
    const recent = await request(2)
    recent.give(answer([sow(2)]))
    await shown('耳标:M2')
    old.give(answer([sow(1)], 500))
    // That nothing changes can't be polled for, as waitFor would pass at once; the late answer
    // gets 20 ms to do its harm. Had it counted, the total would speak of 500 sows and not of 1/1.
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(cards()).toEqual(['耳标:M2'])
    expect(phone.run).toHaveBeenLastCalledWith({ window: 'QX_pig_search' }, 'countTotal', '1/1')
  })

  it('stays as it was while it loads again by itself, until all of it has come', async () => {
    showHerd()
    openList()
    const loadAgain = phone.onOutdated.mock.lastCall![0]
    ;(await request(1)).give(answer([sow(1)], 2))
    await shown('耳标:M1')
    more()
    ;(await request(2)).give(answer([sow(2)], 2))
    await shown('耳标:M1', '耳标:M2')
    // Two pages are on show, so both are asked for again. After the first of them the old cards
    // must still stand, and only the second swaps the whole list at once.
    loadAgain()
    ;(await request(3)).give(answer([sow(3)], 2))
    const last = await request(4)
    expect(cards()).toEqual(['耳标:M1', '耳标:M2'])
    last.give(answer([sow(1)], 2))
    await shown('耳标:M3', '耳标:M1')

    // A reload that nobody asked for fails quietly: the old cards stay and no retry is offered.
    loadAgain()
    ;(await request(5)).fail()
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(document.querySelector('.end')!.textContent).not.toContain('重试')
    expect(cards()).toEqual(['耳标:M3', '耳标:M1'])

    // Another question doesn't wait for an answer that may never come.
    loadAgain()
    // Request 6 is left without an answer for good; the new question must go out as request 7 all
    // the same.
    await request(6)
    reload()
    ;(await request(7)).give(answer([sow(4)]))
    await shown('耳标:M4')
  })

  it('asks again for a page that failed', async () => {
    showHerd()
    openList()
    ;(await request(1)).give(answer([sow(1)], 2))
    await shown('耳标:M1')
    more()
    const failing = await request(2)
    failing.fail()
    await vi.waitFor(() => expect(document.querySelector('.end')!.textContent).toContain('重试'))
    more()
    const again = await request(3)
    // An equal body means the same page index: the failed page must not be skipped.
    expect(again.body).toEqual(failing.body)
    again.give(answer([sow(2)], 2))
    await shown('耳标:M1', '耳标:M2')
  })
})
