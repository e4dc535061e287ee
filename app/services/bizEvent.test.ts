// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import * as page from '@phone/page'
import { bizEvent } from './bizEvent'

vi.mock('@phone/page')
const phone = vi.mocked(page)

/**
 * The methods can be taken off the instance because they are arrow functions in fields, which keep
 * their `this`.
 */
const { toDoClick, getToDoItemTitle, setDegree } = new bizEvent()
const datetime = '2026-05-08'
/**
 * Hands back the exact text that was tapped, so a test can compare it with what was stored.
 */
const tap = (fixEventId: number, qty = 5) => {
  const todo = JSON.stringify({ datetime, fixEventId, qty })
  toDoClick(todo)
  return todo
}
/**
 * Copies what the store holds into a plain object, so a comparison also catches keys that
 * shouldn't be there.
 */
const left = () => ({ ...localStorage })

beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
})

describe('a tapped to-do', () => {
  // Kind 20 has no entry of its own, so it falls back to empty names but still opens the task
  // screen.
  it.each([
    [30, 'QX_TaskDetail', 'mz', '配种事件'],
    [130, 'QX_TaskDetail', 'by', '转育肥事件'],
    [20, 'QX_TaskDetail', '', ''],
    [140, 'QX_pigForSuch', 'yc', '出栏事件'],
  ])('%i opens %s with what is to be done', (kind, window, objectType, taskName) => {
    localStorage.setItem('todoPiglsObj', 'chosen before')
    tap(kind)
    expect(phone.openWindow).toHaveBeenCalledWith(window)
    expect(JSON.parse(localStorage.getItem('event_msg')!)).toMatchObject({
      pigfixeventId: kind,
      taskName,
      objectType,
      date: datetime,
    })
    // Sows chosen before are blanked for the task screen; a sale returns earlier and leaves them
    // as they were.
    expect(localStorage.getItem('todoPiglsObj')).toBe(kind === 140 ? 'chosen before' : '')
  })

  it('leads weaned litters to their pens, and immunisations to their own list', () => {
    tap(120)
    expect(phone.openWindow).toHaveBeenLastCalledWith('QX_houseCol_forDispatchInfants')
    expect(JSON.parse(localStorage.getItem('houseColManObj')!).data).toEqual({ todoDate: datetime })
    // Emptied in between, so that the check below sees only what the immunisation leaves behind.
    localStorage.clear()

    const todo = tap(-10)
    expect(phone.openWindow).toHaveBeenLastCalledWith('QX_imTasklist')
    expect(left()).toEqual({ immTaskTodo: todo })
  })

  it('opens nothing on a day without any', () => {
    for (const kind of [30, 120, 140, -10]) tap(kind, 0)
    // An empty text is read as a to-do without kind or quantity, so it is ignored instead of
    // failing to parse.
    toDoClick('')
    expect(phone.openWindow).not.toHaveBeenCalled()
    expect(left()).toEqual({})
  })
})

it('fills a cell anew, also when nothing is due any more', () => {
  // The ids are made of day, part and item, so '1_grp_by' is the ring of item 'by' on day 1. The
  // cell starts out as one with nothing due.
  document.body.innerHTML = `<div id="1_grp_by" class="ring degree0"></div><i id="1_noneData_by"></i>
    <span id="1_ts_by" class="uhide"></span>`
  const look = () => ['grp', 'noneData', 'ts'].map(part => document.getElementById(`1_${part}_by`)!.className)
  setDegree('by', 12, 1)
  expect(look()).toEqual(['ring degree20', 'uhide', ''])
  // The unit follows from the item: 'by' stands for kind 120, which is counted in 窝.
  expect(document.body.textContent!.trim()).toBe('12窝')
  setDegree('by', undefined, 1)
  expect(look()).toEqual(['ring degree20 degree0', '', 'uhide'])
})

// A count of '0' as text or a missing one reads as none. Kind 120 shows its title without a prefix
// because it begins with 转, and the unknown kind 7 has no title at all.
it.each([
  [30, 5, '待配种'],
  [30, '0', '无配种'],
  [-10, undefined, '无免疫'],
  [120, 0, '转保育'],
  [7, 1, ''],
])('names the to-dos of kind %i, of which there are %s: %s', (kind, count, title) => {
  expect(getToDoItemTitle(kind, count)).toBe(title)
})
