// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { read, write } from '@/framework/storage'
import { open, phone, press, said, signInAs } from '@/testPage'
import QX_gestationPop from './pages/QX_gestationPop.vue'
import QX_gestation_content from './pages/QX_gestation_content.vue'

vi.mock('@phone/page')

/**
 * The ear tag has a space in it, while the records that the page stores are expected to hold `A1`:
 * the space is dropped on the way.
 */
const sow = (pigId: number) => ({
  pigId,
  earTag1: `A ${pigId}`,
  milestoneName: '妊娠',
  days: 30,
  bornDay: null,
  buildingMsg: '妊娠1舍',
  statusId: 1,
  nextEvent: { fixEventId: 60, beginDays: 84, endDays: 86, startDate: '2026-12-01', endDate: '2026-12-03' },
  nestInfo: { infantCurrentNumber: 11 },
})
let reminders: string[]
let asked: Record<string, unknown>[]
// Reminders are answered apart and not noted, so `asked` counts only requests for sows. Their ids
// follow from their places: 返情检查 is 101, 上产床 102, 母猪哺乳料 103. Both sows come back whatever was
// asked, so a filter shows only in the request.
beforeEach(() => {
  write('QX_PigRecord', { api: 'http://farm' })
  write('QX_EP', { api: 'http://farm' })
  reminders = ['返情检查', '上产床', '母猪哺乳料', '哺乳检查']
  asked = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    if (address.includes('listUnitRmd')) {
      const data = reminders.map((reminderName, at) => ({
        id: 101 + at,
        reminderName,
        description: `${reminderName}!`,
      }))
      return new Response(JSON.stringify({ result: 1, data }))
    }
    asked.push(JSON.parse(String(body)))
    return new Response(JSON.stringify({ result: 1, data: [sow(1), sow(2)], totalQty: 2 }))
  })
})
/**
 * Returns once the first list has arrived; a test then counts its own requests from 2.
 */
const opened = (state: object) => {
  write('geStationname', { rmdId: '', titleName: '', Qty: '', type: '', mileStone: 3, ...state })
  open(QX_gestation_content)
  return answered(1)
}
/**
 * Waits for exactly `count` requests since the test began, so one too many fails as well. The
 * cards and the vanished spinner show that the last answer has been drawn, not merely asked for.
 */
const answered = (count: number) =>
  vi.waitFor(() => {
    expect(asked).toHaveLength(count)
    expect(document.querySelectorAll('article')).toHaveLength(2)
    expect(document.querySelector('.van-loading')).toBeNull()
  })
const tabs = () => [...document.querySelectorAll('[role=tab]')].map(tab => tab.textContent.trim())
const tap = async (tab: string) => {
  ;[...document.querySelectorAll<HTMLElement>('[role=tab]')]
    .find(one => one.textContent.trim() === tab)!
    .click()
  await nextTick()
}
const mark = async (at: number) => {
  document.querySelectorAll<HTMLElement>('[role=checkbox]')[at].click()
  await nextTick()
}
/**
 * Only the footer is looked at, as the cards may have buttons of their own.
 */
const buttons = () => [...document.querySelectorAll('footer button')].map(button => button.textContent.trim())

it('a marked sow goes to the form that fits her tab, and the list loads again after it', async () => {
  await opened({})
  expect([tabs(), buttons()]).toEqual([['妊娠前期', '妊娠中期', '妊娠后期', '更多'], ['更多操作']])
  await tap('妊娠前期')
  await answered(2)
  // The first tab asks for subperiod 1 of stage 3, with no reminder and from page 0.
  expect(asked[1]).toMatchObject({ milestoneIdList: 3, subperiod: 1, rmdIds: '', pageIndex: 0, pageSize: 50 })
  await press('孕检')
  // Without a marked sow the button only says so.
  expect(said()).toBe('请选择母猪后再添加操作!')
  await mark(0)
  // The second mark takes the place of the first: one box stays checked, and the stored record is
  // that of sow 2.
  await mark(1)
  expect(document.querySelectorAll('[aria-checked=true]')).toHaveLength(1)
  expect(read('communitDatatWnd')).toMatchObject({ data: { postData: [{ pigId: 2, earTag1: 'A2' }] } })
  await press('孕检')
  expect(localStorage.getItem('TempWindow')).toBe('pig_MatingCheck')
  expect(phone.openWindow).toHaveBeenLastCalledWith('QX_MatingCheckAdd')

  // The page exposes `TGestation` so that it can be called from outside; here it is taken from
  // what the mock was given.
  const { TGestation } = phone.expose.mock.calls
    .flatMap(([exposed]) => exposed)
    .find(one => 'TGestation' in one)! as {
    TGestation: { refreshinfo(): void }
  }
  // Refreshing drops the marked sow, as she may have changed, but keeps the tab: subperiod 1 is
  // asked for again.
  TGestation.refreshinfo()
  await nextTick()
  await answered(3)
  expect(read('communitDatatWnd')).toBeNull()
  expect(asked[2]).toMatchObject({ subperiod: 1 })

  await tap('妊娠后期')
  await answered(4)
  await mark(0)
  await press('产仔')
  // The form for a birth reads its sow from a record of its own, which also names the page she
  // came from.
  expect(read('needBornData')).toMatchObject({ bornEarTag: 'A1', bornPigId: 1, pageFrom: 'QX_gestation' })
})

it('opens on a reminder with its remark, and shows all sows when that is taken away', async () => {
  await opened({ titleName: '上产床', type: '102' })
  // A reminder narrows the list by its id and leaves the subperiod empty.
  expect(asked[0]).toMatchObject({ subperiod: '', rmdIds: '102' })
  expect(document.body.textContent).toContain('上产床!')
  expect(buttons()).toEqual(['更多操作', '产仔'])
  // Pressing the reminder's name takes it away: a second request goes out with neither filter, and
  // the remark disappears.
  await press('上产床')
  await answered(2)
  expect(asked[1]).toMatchObject({ subperiod: '', rmdIds: '' })
  expect(document.body.textContent).not.toContain('上产床!')
})

it('lactating sows have their own tabs, and go to the weaning with their litters', async () => {
  await opened({ mileStone: 4, titleName: '母猪哺乳料', type: '103' })
  // Of the four reminders, only this one becomes a tab for stage 4.
  expect(tabs()).toEqual(['母猪哺乳料'])
  await mark(0)
  // `currentNumber` is the 11 from the sow's `nestInfo`, so the litter goes along to the weaning.
  expect(read('selectgestation')).toMatchObject({ earTag1: 'A1', currentNumber: 11, pigId: 1 })
  await press('断奶')
  expect(phone.openWindow).toHaveBeenLastCalledWith('QX_pig_WeaningAdd')
  // The sow stays marked, so the refusal that follows can only be due to the account; the window
  // count stays at one.
  signInAs('ORG_PIG_VIEW')
  await press('断奶')
  expect(said()).toBe('抱歉 观察员无此权限')
  expect(phone.openWindow).toHaveBeenCalledOnce()
})

// The records of check, abortion and birth are offered only for stage 3 without a title; a title
// or stage 4 leaves the last two rows.
it.each([
  [
    { mileStone: 3, titleName: '' },
    ['添加孕检记录', '添加流产记录', '添加产仔记录', '添加离场记录', '调整繁育阶段'],
  ],
  [{ mileStone: 3, titleName: '孕检' }, ['添加离场记录', '调整繁育阶段']],
  [{ mileStone: 4, titleName: '' }, ['添加离场记录', '调整繁育阶段']],
])('more to do with %o', async (state, rows) => {
  write('geStationname', state)
  // An old selection that must not reach the page for stages; it is gone once the row was pressed.
  write('SelectPigList', [{ pigId: 9, earTag1: 'old' }])
  open(QX_gestationPop)
  await nextTick()
  const shown = () => [...document.querySelectorAll('.van-action-sheet__item')]
  expect(shown().map(row => row.textContent.trim())).toEqual(rows)
  await press('调整繁育阶段')
  expect(phone.openWindow).toHaveBeenCalledWith('QX_Pigmileage')
  expect(read('SelectPigList')).toBeNull()
})
