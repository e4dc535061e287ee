// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { ExStorage, read, write } from '@/framework/storage'
import { field, open, phone, press, said, signInAs, type } from '@/testPage'
import QX_ExtendFuncPop from './pages/QX_ExtendFuncPop.vue'
import QX_Pig_Eartag_content from './pages/QX_Pig_Eartag_content.vue'
import QX_pig_building from './pages/QX_pig_building.vue'
import QX_PswVerifyPop from './pages/QX_PswVerifyPop.vue'
import QX_suckingPigPop from './pages/QX_suckingPigPop.vue'
import QX_WarningPop from './pages/QX_WarningPop.vue'

vi.mock('@phone/page')

/** What the farm answers, by the end of the address, and what it was sent. */
let answers: Record<string, object>
/**
 * Holds the last body for each name; a second request to the same address replaces the first.
 */
let sent: Record<string, Record<string, unknown>>
beforeEach(() => {
  write('QX_PigRecord', { api: 'http://farm' })
  write('QX_UIC', { api: 'http://farm' })
  answers = {}
  sent = {}
  // Stands in for the farm: the word before `.json` picks the answer, and what a test puts into
  // `answers` is spread last, so it overrides the default success. An address without such a word
  // makes the stub throw.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    const name = /(\w+)\.json/.exec(address)![1]
    sent[name] = body ? JSON.parse(String(body)) : {}
    return new Response(JSON.stringify({ result: 1, msg: '', ...answers[name] }))
  })
})
const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))

// Sow 2 is overdue but not ticked, so she must be missing from what is worked off. The order 3, 1
// is that of the ticks, not of the overdue list.
it('ticked sows are culled together, and of the overdue ones only they are worked off', async () => {
  write(
    'SelectPigList',
    [3, 1].map(pigId => ({ pigId, earTag1: `A${pigId}` })),
  )
  write(
    'todoPiglsObj',
    [1, 2, 3].map(pigId => ({ pigId })),
  )
  write('event_msg', { pigfixeventId: '90' })
  ExStorage.Set('abnormalStatus', true)
  open(QX_ExtendFuncPop)
  await nextTick()
  await press('淘汰')
  expect(read('ttfrom')).toEqual({ ids: '3,1', erTags: 'A3,A1' })
  await press('处理超期待办')
  expect(read('todoPiglsObj')).toEqual([{ pigId: 3 }, { pigId: 1 }])
  expect(phone.openWindow.mock.calls).toEqual([['QX_pig_LeaveAdd'], ['QX_TaskConfirm']])
  // The account changes while the popup is open, so the right is looked at when the button is
  // pressed. The refusal leaves the popup where it is.
  signInAs('ORG_PIG_VIEW')
  await press('淘汰')
  expect(said()).toBe('本账号不能使用淘汰功能')
  expect(phone.closePopover).not.toHaveBeenCalled()
})

// Both rows carry the same reminder id, 105, so the stage can only come from the name.
it.each([
  ['母猪增料90天', 3],
  ['母猪哺乳料', 4],
])('the feed reminder %s opens the sows of stage %i', async (reamndName, mileStone) => {
  write('openType', [{ reamnId: '105', reamndName, reamndQty: 4 }])
  open(QX_suckingPigPop)
  await nextTick()
  await press(`${reamndName} 4头`)
  expect(read('geStationname')).toMatchObject({ titleName: reamndName, Qty: 4, type: '105', mileStone })
})

it('a kind of overdue work opens its sows, with nothing left of an earlier list', async () => {
  answers.getUnitAbnormalList = {
    data: { abnormalList: [{ abnormalEventId: 88, abnormalEventName: '断奶超期', pigCount: 2 }] },
  }
  ExStorage.Set('PopType', 'AbnormalPop')
  // A selection left over from earlier work; it has to be gone once the new list opens.
  write('SelectPigList', [{ pigId: 1 }])
  open(QX_WarningPop)
  await shows('断奶超期 2 头')
  await press('断奶超期 2 头')
  expect(read('abnormalMsg')).toEqual({ abnormalId: 88, abnormalName: '断奶超期' })
  expect([ExStorage.Get('onSelectFunc'), read('SelectPigList')]).toEqual(['onSelectError', null])
})

it('a stage is put right only after the right password', async () => {
  write('SelectPigList', [{ pigId: 1, earTag1: 'A1' }])
  open(QX_PswVerifyPop)
  await press('提交')
  expect(said()).toBe('您还未输入验证密码')
  const password = document.querySelector('input')!
  password.value = 'wrong'
  // Setting `value` from code fires no event, so the page would not notice the password without
  // this one.
  password.dispatchEvent(new Event('input'))
  answers.VerifyPassword = { result: 0, msg: '密码不正确' }
  await press('提交')
  await vi.waitFor(() => expect(said()).toBe('密码不正确'))
  expect(phone.openWindow).not.toHaveBeenCalled()
  // With no answer of its own, `VerifyPassword` falls back to the default `result: 1`.
  answers = {}
  // The press is inside the wait and is repeated until one of them opens the window.
  await vi.waitFor(async () => {
    await press('提交')
    expect(phone.openWindow).toHaveBeenCalledWith('QX_Pigmileage')
  })
})

it('an electronic tag is taken away, and the ear tag stays as a colleague has changed it meanwhile', async () => {
  // Conditions without rows, so that the list page finds each of the three it may read.
  const noRows = { contentId: '', dataArray: [] }
  write('conditionDatas', { statusList: noRows, milestoneList: noRows, locationList: noRows })
  const sow = { pigId: 7, earTag1: 'A7', earTag2: '123', milestoneName: '妊娠', nextEvent: { beginDays: 3 } }
  const other = { ...sow, pigId: 8, earTag1: 'A8' }
  answers.ListPig_v2 = { data: [sow, other], totalQty: 2 }
  open(QX_Pig_Eartag_content)
  await shows('A7')
  await press('修改')
  // Saving without a change is refused; the electronic tag has to differ first.
  await press('保存')
  expect(said()).toBe('与以前的耳标相同,无需修改')
  await type({ 电子耳标号: '' })
  // A colleague renames A7 to B7 while the form is open. The list takes over the new name, but the
  // form keeps the values it was opened with.
  answers.ListPig_v2 = { data: [{ ...sow, earTag1: 'B7' }, other], totalQty: 2 }
  phone.onOutdated.mock.lastCall![0]()
  await shows('B7')
  await press('保存')
  await vi.waitFor(() => expect(said()).toBe('修改成功'))
  const tags = { newEarTag1: 'A7', newEarTag2: '' }
  // `newEarTag1` equals the tag in `shown`, which marks it as untouched here; only the emptied
  // electronic tag is a change. The list therefore still reads B7 afterwards.
  expect(sent.adjustEarTag).toMatchObject({ pigId: 7, ...tags, shown: { newEarTag1: 'A7' } })
  await shows('B7')
  await press('修改')
  // The form now holds the tag of the other sow, with nothing left of the first one's.
  expect(field('耳标号').value).toBe('A8')
})

it('a house is added by name, and the chosen one goes to whoever asked', async () => {
  // Names the channel on which the choice is published; the last check expects the same name.
  ExStorage.SetCallbackFunction('SetBuildValue')
  answers.ListBuildingMsg = { data: [{ id: 5, desc: '产房1舍' }] }
  open(QX_pig_building)
  await shows('产房1舍')
  await press('新增')
  // Nothing was typed, so the house is sent under the name that the form offers by itself.
  document.querySelector('form')!.dispatchEvent(new Event('submit'))
  await vi.waitFor(() => expect(sent.LocationReg).toMatchObject({ description: '默认' }))
  await vi.waitFor(() => expect(document.querySelector('form')).toBeNull())
  await press('产房1舍')
  // The message is compared as text, so the order of its keys counts too.
  expect(phone.publish).toHaveBeenCalledWith(
    'SetBuildValue',
    JSON.stringify({ type: 'location', content: '产房1舍', id: 5 }),
  )
})
