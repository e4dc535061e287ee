// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { ExStorage, read, write } from '@/framework/storage'
import { farm, field, open, phone, press, runHere, said, type } from '@/testPage'
import type { PenPigs } from '@/housing/pens'
import QX_pig_LeaveAdd_content from './QX_pig_LeaveAdd_content.vue'
import QX_weedDefeatedPOP from './QX_weedDefeatedPOP.vue'

vi.mock('@phone/page')

/**
 * Does what a picker does when it closes: it calls the form's function with JSON text, in which
 * `type` says which field is meant.
 */
const choose = (type: string, content: string, id: number) =>
  runHere('pigLeaveSlec', JSON.stringify({ type, content, id }))
/** The tabs appear a moment after the form. */
function openForm() {
  open(QX_pig_LeaveAdd_content)
  return nextTick()
}
/**
 * Only the names of the functions, without the window in which they run.
 */
const ran = () => phone.run.mock.calls.map(([, name]) => name)
const tabs = () => [...document.querySelectorAll('[role=tab]')].map(tab => tab.textContent!.trim())

/**
 * `settledByPen` offers a single way: death for "death", sale for anything else. With this house
 * and stage the form is expected to settle on 保育猪.
 */
const nurseryPen = (direction: 'sale' | 'death', heads: number) => {
  const pen: Partial<PenPigs> = {
    _batchId: 31,
    _batchCode: '260501-保1-2',
    _avgAge: 60,
    _curQty: heads,
    _weightMean: 21.5,
    _milstoneId: 120,
    _deathOrSale: direction,
    _locType: 4,
  }
  // Says who gets the answer. Object and handler are joined when the form answers, hence
  // `houseColManageObj.refreshView` below.
  const [sourceName, sourcePopName] = ['QX_houseCol_colmanage', 'QX_houseCol_colmanage_content']
  const answer = { sourceObj: 'houseColManageObj', sourceHandler: 'refreshView' }
  write('houseColManObj', { sourceName, sourcePopName, ...answer, data: pen })
}

it('piglets leave the litter that they were chosen from, never more than it has', async () => {
  const sent = farm()
  // With nothing under `selectInfant`, `chosenLitter` goes on to this key and takes the litter as
  // weaned. A litter can be sold or die, but not be culled.
  write('selectwelfare', { pigId: 7, earTag: 'A7', infantId: 12, currentNumber: 6 })
  await openForm()
  expect(tabs()).toEqual(['出售', '死亡'])
  await type({ 数量: '9' })
  expect(field('数量').value).toBe('6')
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  expect(sent).toMatchObject([{ action: 'addSowSaleRec', pigtype: 2, pigId: 7, infantId: 12, count: '6' }])
  // A weaned litter reloads only its own part of the list; `refreshinfantData` is for one that
  // still suckles.
  expect(ran()).toEqual(['refurbishInfant'])
  expect(read('selectwelfare')).toBeNull()
})

it('sells a pen little by little, and closes its page with the last pigs', async () => {
  // A colleague has sold two as well.
  const sent = farm({ data: { isClear: 0, batchId: 31, curQty: 13 } })
  nurseryPen('sale', 20)
  await openForm()
  expect([tabs(), field('类型选择').value, field('舍栏选择').value]).toEqual([['出售'], '保育猪', '保1-2'])
  await type({ 数量: '5', 出售均重: '999.996' })
  await press('保存')
  expect(said()).toBe('出售均重不能大于999.99公斤')
  await type({ 出售均重: '22.5' })
  await press('保存')
  // The pen's new size comes from the answer: 20 - 5 would be 15, but the back-end counts 13.
  await vi.waitFor(() => expect(field('数量').placeholder).toBe('最多可输入13头'))
  expect(sent[0]).toMatchObject({
    action: 'addSaleRec',
    batchId: 31,
    count: '5',
    pigtype: 3,
    saleWeight: '22.5',
  })
  expect(ran()).toEqual(['houseColManageObj.refreshView'])

  farm({ data: { isClear: 1 } })
  await type({ 数量: '13' })
  await press('保存')
  await vi.waitFor(() =>
    expect(phone.openPopover).toHaveBeenCalledWith('QX_houseCol_clearBat', 'QX_houseCol_clearBat'),
  )
  // Covers both sales: the first leaves the form open for more, the second waits until the notice
  // of the empty pen is through.
  expect(phone.closeWindow).not.toHaveBeenCalled()
  // The notice is a popover that isn't really open here, so its callback is taken from what the
  // form exposed and called by hand.
  const noticed = phone.expose.mock.lastCall![0] as { pigLeaveBatchHandel: { cbAutoClearBatch(): void } }
  noticed.pigLeaveBatchHandel.cbAutoClearBatch()
  expect(phone.closeWindow.mock.calls).toEqual([['QX_houseCol_colmanage'], ['']])
})

it('tells which of the ticked sows stay, and why, before it closes their list', async () => {
  const refused = { objId: 2, eartag: 'A2', msg: '还有哺乳仔猪<br/>请先寄养或断奶', skipType: 2 }
  const sent = farm({ data: [refused] })
  // The ticked sows stand in one entry, joined by commas, and go out in a single request.
  write('ttfrom', { ids: '1,2,3', erTags: 'A1,A2,A3' })
  await openForm()
  const listed = [...document.querySelectorAll('li')].map(line => line.textContent.trim())
  expect([tabs(), listed]).toEqual([['淘汰'], ['A1', 'A2', 'A3']])
  await press('保存')
  expect(said()).toBe('请填写完整信息后再保存')
  await choose('leaveReason', '年老', 1)
  await press('保存')
  await vi.waitFor(() => expect(phone.openPopover).toHaveBeenCalled())
  expect(sent).toMatchObject([{ action: 'addTTrec', pigIds: '1,2,3', reasonId: 1 }])
  // Closing now would take the refusals away before anyone has read them.
  expect(phone.closeWindow).not.toHaveBeenCalled()

  // The phone has merely noted that the popover should open, so its page is opened here. The line
  // break of the message must arrive as a real one, not as a tag.
  open(QX_weedDefeatedPOP)
  expect(document.querySelector('.van-popup li')!.textContent).toBe('A2还有哺乳仔猪\n请先寄养或断奶')
  document.querySelector<HTMLElement>('.van-popup__close-icon')!.click()
  expect(phone.closeWindow.mock.calls).toEqual([['QX_pig_LeaveAdd'], ['QX_pig_search']])
  expect(phone.publish).toHaveBeenCalledWith('QX_index_refresh')
})

it('keeps the sow of the gestation list on every tab, and leads back there', async () => {
  farm()
  const list = { sourceName: 'QX_gestation', reFreshFunc: 'TGestation.refreshinfo' }
  const sow = { pigId: 7, earTag1: 'A7', milestoneId: 3, since: '2026-06-06', buildingMsg: '妊娠1舍' }
  write('communitDatatWnd', { ...list, data: { postData: [sow] } })
  await openForm()
  // The third tab is death. The sow isn't picked again, so saving succeeds only if she has
  // outlasted the change of tab.
  document.querySelectorAll<HTMLElement>('[role=tab]')[2].click()
  await choose('leaveReason', '难产', 15)
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  expect(phone.alert.mock.lastCall).toContain('添加离场记录成功，返回妊娠期列表。')
  expect(ran()).toEqual(['TGestation.refreshinfo'])
})

it('asks anew for each kind of pigs when the leaving list opened it', async () => {
  farm()
  // The tab is an index from 0, so 2 opens on death. Only culling settles the kind by itself
  // (sows); here it stays open, and the form has to ask.
  ExStorage.Set('leaveAddTab', 2)
  await openForm()
  await press('保存')
  expect(said()).toBe('您还未选择离场猪的类型')
  await choose('typeselec', '哺乳猪仔', 4)
  await phone.publish('onSelectPigItemTag_Leave', JSON.stringify({ pigId: 7, pigEarTag: 'A7' }))
  await choose('leaveReason', '压死', 11)
  expect(field('母猪耳标号').value).toBe('A7')
  await press('保存')
  expect(said()).toBe('猪仔的数量不能为空,请重新输入')
  // Another kind empties sow and reason, or a sow could be saved with a reason chosen for piglets.
  await choose('typeselec', '母猪', 1)
  expect([field('耳标号').value, field('原因').value]).toEqual(['', ''])
})
