// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { type Component } from 'vue'
import { read, write } from '@/framework/storage'
import { leave, open, phone } from '@/testPage'
import QX_generalPop from './QX_generalPop.vue'
import QX_readWritePop from './QX_readWritePop.vue'
import QX_remindPop from './QX_remindPop.vue'

// Opens three pop-up pages in a simulated document and checks what reaches the phone. A test
// stores a question first, mounts the page, taps a label and reads the calls recorded by the
// phone's fakes. Those calls add up, so a test that opens several pages must clear them in
// between.
vi.mock('@phone/page')

async function openPop(
  page: Component,
  ready = () => expect(document.querySelector('button')).not.toBeNull(),
) {
  open(page)
  // Tries the assertion again until it stops throwing. By default one button is enough; a list
  // that stays empty needs a condition of its own.
  await vi.waitFor(ready)
}
/** Twice, as impatient fingers do. */
function tap(text: string) {
  const button = [...document.querySelectorAll('button')].find(found => found.textContent!.trim() === text)!
  button.click()
  // The second click comes before Vue's batched redraw, so the button is still there and the page
  // itself must ignore it.
  button.click()
  // A timer fires after the promise callbacks already waiting, so their effects are in place when
  // the caller checks.
  return new Promise(resolve => setTimeout(resolve))
}
const handedBack = () => {
  // Fails on a second call as well as on none. The choice is parsed because handBack sends it as
  // text; the stage adjustment gets a plain object and can't be checked this way.
  expect(phone.run).toHaveBeenCalledOnce()
  const [target, name, choice] = phone.run.mock.calls[0]
  return [target, name, JSON.parse(String(choice))]
}

const fetched = vi.fn()
beforeEach(() => {
  vi.stubGlobal('fetch', fetched)
  for (const key of ['QX_EP', 'QX_PigRecord'] as const) write(key, { api: 'http://farm' })
})

/**
 * Object keys are strings, so the ids come out as '12' or '3', while lists built in the code keep
 * numbers such as 4.
 */
const rows = (titles: Record<string, string>) => ({
  contentId: '',
  dataArray: Object.entries(titles).map(([id, title]) => ({ id, title })),
})
const filters = {
  statusList: rows({ 1: '健康' }),
  milestoneList: rows({ '6,7,8,9': '空怀', 3: '妊娠' }),
  locationList: rows({ 12: ` 李'家"<b>舍 ` }),
}

const form = { callName: 'QX_pig_manage', callFunc: 'pigseltnbck' }
const body = { window: 'QX_pig_manage', popover: 'content' }

describe('the list of choices', () => {
  // The location case sets up no server reply and expects '12', the id in the stored filters: the
  // list falls back on these when no answer comes.
  it.each([
    ['a merged stage by its first', 'milestone', '空怀', '6'],
    ['a house by a name with marks in it', 'location', `李'家"<b>舍`, '12'],
    ['a kind of pig by the number of this list', 'typeselec', '哺乳猪仔', 4],
  ])('hands back %s, once', async (_, popName, content, id) => {
    localStorage.conditionDatas = JSON.stringify(filters)
    write('PopName', { ...form, popName })
    await openPop(QX_generalPop)
    await tap(content)
    expect(handedBack()).toEqual([body, 'pigseltnbck', { type: popName, content, id }])
    expect(localStorage.getItem('PopName')).toBeNull()
  })

  it.each([
    ['leaveReason', 'empty2', 1],
    ['leaveReason', 'empty3', 2],
    ['boardReason', 'empty2', 34],
  ])('asks for the reasons of %s (%s)', async (popName, reasonData, keyId) => {
    const data = { reason: [{ id: 16, valData: '疾病' }] }
    fetched.mockImplementation(async () => new Response(JSON.stringify({ result: 1, data })))
    write('PopName', { ...form, popName, reasonData })
    await openPop(QX_generalPop)
    await tap('疾病')
    expect(fetched.mock.lastCall![0]).toContain(`searchDict.json?keyId=${keyId}&`)
    expect(handedBack()[2]).toMatchObject({ content: '疾病', id: 16 })
  })

  it('finds the asker: the stage adjustment, a body of its own name, a window without a body', async () => {
    localStorage.conditionDatas = JSON.stringify(filters)
    write('PopName', { popName: 'milestone', callName: 'QX_Pigmileage', callFunc: 'changem' })
    await openPop(QX_generalPop)
    await tap('妊娠')
    const choice = { type: 'milestone', content: '妊娠', id: '3' }
    // changem is handled before a popover is worked out: the window alone is the target, the
    // function is another one and the choice stays an object.
    expect(phone.run.mock.calls).toEqual([[{ window: 'QX_Pigmileage' }, 'selectMileStone', choice]])

    leave()
    phone.run.mockClear()
    write('PopName', { popName: 'houseType', callName: 'QX_houseAdd', callFunc: 'locAdd.choose' })
    await openPop(QX_generalPop)
    await tap('育成')
    expect(handedBack()[0]).toEqual({ window: 'QX_houseAdd', popover: 'QX_houseAdd_content' })

    leave()
    phone.run.mockClear()
    // An empty callPopover is kept, since ?? replaces only null and undefined; leaving the field
    // out would give 'content'.
    write('PopName', { popName: 'typeselec', callName: 'QX_house', callPopover: '', callFunc: 'choose' })
    await openPop(QX_generalPop)
    await tap('母猪')
    expect(handedBack()[0]).toEqual({ window: 'QX_house', popover: '' })
  })

  it('says why the server gives no list', async () => {
    fetched.mockImplementation(async () => new Response('{"result":0,"msg":"没有权限"}'))
    write('PopName', { ...form, popName: 'variety' })
    await openPop(QX_generalPop, () => expect(phone.toast).toHaveBeenCalledWith('没有权限', 2000, 5))
  })

  it('leads from the vaccines to their management', async () => {
    write('PopName', { ...form, popName: 'immuneList', immuneData: '{"result":1,"data":{"obj":[]}}' })
    await openPop(QX_generalPop)
    await tap('自定义疫苗')
    expect(phone.openWindow.mock.calls).toEqual([['QX_imVaccine']])
  })
})

describe('the choice of a house', () => {
  // A named field gets its name, the label and the id as separate values. An empty name leads to
  // callFunc with the choice as JSON, compared as text, so its key order counts.
  it.each([
    ['the field that was named', 'bornLocation', ['setLocatValue', 'bornLocation', '产房1舍', 5]],
    ['the function', '', ['pigseltnbck', '{"type":"location","content":"产房1舍","id":5}']],
  ])('goes to %s', async (_, locatInputId, call) => {
    fetched.mockImplementation(async () => new Response('{"result":1,"data":[{"id":5,"desc":"产房1舍"}]}'))
    localStorage.conditionDatas = JSON.stringify(filters)
    write('PopName', { ...form, popName: 'location', locatInputId })
    await openPop(QX_readWritePop)
    await tap('产房1舍')
    expect(phone.run.mock.calls).toEqual([[body, ...call]])
    // One that a colleague has deleted is preset no more.
    expect(read('conditionDatas')!.locationList.dataArray).toMatchObject([{ id: 5 }])
  })
})

describe('a question', () => {
  const data = { popTitle: '确定删除该栏位?', confirmTxt: '删除', cancelTxt: '取消' }
  const asker = { sourceName: 'QX_houseManage', sourceObj: 'houseManageObj', sourceHandler: 'cbDeletColumn' }
  it.each([
    ['删除', 'confirm'],
    ['取消', 'cancel'],
  ])('takes the first answer alone: %s', async (button, answer) => {
    write('remindPop', { data, ...asker, sourcePopName: 'QX_houseManage_content' })
    await openPop(QX_remindPop)
    await tap(button)
    const target = { window: 'QX_houseManage', popover: 'QX_houseManage_content' }
    // The function's name is joined from sourceObj and sourceHandler, and two taps may give one
    // call only.
    expect(phone.run.mock.calls).toEqual([[target, 'houseManageObj.cbDeletColumn', answer]])
  })
})
