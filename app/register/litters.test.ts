// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { read, write } from '@/framework/storage'
import { open, phone, press, said, signInAs } from '@/testPage'
import QX_infantList_content from './pages/QX_infantList_content.vue'
import QX_infantsAdapter from './pages/QX_infantsAdapter.vue'

vi.mock('@phone/page')

/**
 * Its checkbox is named after the ear tag, so litter 3 is ticked as A3. All litters share sow 7;
 * only nestId tells them apart.
 */
const suckling = (nestId: number, currentNumber: number) => ({
  nestId,
  pigId: 7,
  earTag1: `A${nestId}`,
  location: { locationName: '产房1舍' },
  days: 12,
  currentNumber,
  bornDate: '2026-12-01',
  expectWeaningDate: '',
  averageWeight: 1.4,
  childrenWeight: '1.4,1.4',
})
/**
 * 10 were weaned at 75 kg together but 12 are there now, so the mean weight shows which count it
 * was divided by: 7.5 and not 6.25.
 */
const weaned = {
  infantId: 31,
  pigId: 7,
  earTag: 'A31',
  days: 30,
  currentNumber: 12,
  weanningDate: '2026-12-01',
  birthday: '2026-11-01',
  weaningQty: 10,
  weaningWeight: 75,
  avgBornWeight: 1.4,
}
let asked: string[]
let born: ReturnType<typeof suckling>[]
let isOffline = false
beforeEach(() => {
  write('QX_EP', { api: 'http://farm' })
  asked = []
  born = [suckling(1, 9), suckling(2, 11), suckling(3, 0)]
  // isOffline and born are read at each request, so a test can change them while the page is open.
  // Address and body are noted together, because a parameter may travel in either.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    asked.push(`${address}${String(body)}`)
    if (isOffline) throw new Error('no network')
    const result = address.includes('getSubfieldList') ? [weaned] : born
    return new Response(JSON.stringify({ result: 1, msg: '', data: { count: result.length, result } }))
  })
})
const boxes = () => [...document.querySelectorAll<HTMLElement>('[role=checkbox]')]
/**
 * Waits for the litter to be loaded, then toggles its box: a second call for the same name unticks
 * it.
 */
async function tick(name: string) {
  await vi.waitFor(() => expect(boxes().map(box => box.getAttribute('aria-label'))).toContain(name))
  boxes()
    .find(box => box.getAttribute('aria-label') === name)!
    .click()
  await nextTick()
}
const showWeaned = async () => {
  document.querySelectorAll<HTMLElement>('[role=tab]')[1].click()
  await nextTick()
}

it('a litter of one house goes to the form that was asked for, and an empty one is only weaned', async () => {
  localStorage.setItem('houseInfo', '5')
  // Left over from an earlier choice; the litter ticked now must take its place.
  write('selectInfant', [{ nestId: 99 }])
  open(QX_infantList_content)
  await press('断奶')
  expect(said()).toBe('请选择需要断奶的窝')
  await tick('A3')
  // A3 has no piglets, so nothing can leave and no form opens, but its sow can still be weaned.
  await press('离场')
  expect(phone.openWindow).not.toHaveBeenCalled()
  await press('断奶')
  expect(read('selectInfant')).toMatchObject({ nestId: 3, pigId: 7, earTag1: 'A3', currentNumber: 0 })
  expect(phone.openWindow).toHaveBeenCalledWith('QX_pig_WeaningAdd')
  // One request for each tab, both for house 5, be it as locationId=5 in the address or as
  // "locationId":"5" in the body.
  expect(asked).toHaveLength(2)
  expect(asked.every(one => /locationId(=|":")5/.test(one))).toBe(true)
})

it('of a weaned litter as many go into a pen as are counted', async () => {
  open(QX_infantList_content)
  await tick('A1')
  await showWeaned()
  await press('转保育')
  expect(said()).toBe('请选择需要转保育的栏')
  await tick('A31')
  const field = () => document.querySelector<HTMLInputElement>('[role=spinbutton]')!
  // The field starts at the full 12, so one more is refused.
  document.querySelector<HTMLElement>('.van-stepper__plus')!.click()
  expect(said()).toBe('转入栏数不能大于当前头数！')
  // Types key by key, as the field corrects itself on each input. The ticks let a correction be
  // drawn before the next key is added to it, and leaving the field settles the rest.
  const type = async (...keys: string[]) => {
    field().value = ''
    for (const key of keys) {
      field().value += key
      field().dispatchEvent(new Event('input'))
      for (let turn = 0; turn < 4; turn++) await nextTick()
    }
    field().dispatchEvent(new Event('blur'))
    for (let turn = 0; turn < 4; turn++) await nextTick()
    return field().value
  }
  // The 5 passes, then 50 is over the 12 that are there and is cut down to them.
  expect(await type('50')).toBe('12')
  expect(said()).toBe('转入头数不能大于当前头数')
  // A leading 0 must be allowed while typing, or the 5 could not follow; it is raised to 1 only
  // when it stands alone.
  expect(await type('0', '5')).toBe('5')
  expect(await type('1', '.', '0')).toBe('1')
  expect(said()).toBe('转入头数不能大于当前头数')
  expect(await type('0')).toBe('1')
  expect(said()).toBe('转入头数不能小于1头')
  // An emptied field goes back to the whole litter, not to the least number.
  expect(await type('')).toBe('12')
  expect(await type('9')).toBe('9')
  await press('转保育')
  // The count goes over as the text that was typed, '9', while the mean weight is a number.
  expect(read<{ data: object }>('houseColDisInfObj')!.data).toMatchObject({
    _sourcePageObj: 'QX_infantList',
    postData: [{ infantId: 31, avgAge: 30, avgWeight: 7.5, infantName: 'A31', infantQty: '9' }],
  })
})

it('a list that loads again leaves what is being typed, and both tabs say how many litters there are', async () => {
  open(QX_infantList_content)
  await tick('A1')
  await showWeaned()
  await tick('A31')
  const field = document.querySelector<HTMLInputElement>('[role=spinbutton]')!
  field.value = ''
  field.dispatchEvent(new Event('input'))
  born.push(suckling(4, 12))
  // Each tab has its own callback, and all are run, so the litter being typed into is loaded again
  // too.
  for (const [outdated] of phone.onOutdated.mock.calls) outdated()
  await vi.waitFor(() => expect(document.querySelector('[role=tablist]')!.textContent).toMatch(/4.*1/))
  // It must be the same element, still empty: a field drawn anew would lose what is being typed.
  expect(field.isConnected).toBe(true)
  expect(field.value).toBe('')
})

it('trying again brings both tabs', async () => {
  isOffline = true
  open(QX_infantList_content)
  await vi.waitFor(() => expect(document.body.textContent).toContain('没有加载成功'))
  isOffline = false
  // One press must load both lists, three suckling litters and one weaned, though only one tab is
  // in view.
  await press('没有加载成功，点此重试')
  await vi.waitFor(() => expect(document.querySelector('[role=tablist]')!.textContent).toMatch(/3.*1/))
})

it('an observer looks only', async () => {
  signInAs('ORG_PIG_VIEW')
  open(QX_infantList_content)
  // Ticking is still allowed; it is the actions that are refused, each with the message.
  await tick('A1')
  for (const action of ['断奶', '离场']) {
    await press(action)
    expect(said()).toBe('抱歉 观察员无此权限')
  }
  expect(phone.openWindow).not.toHaveBeenCalled()
})

it('several litters go back to the page that asked for them, in the order of choosing', async () => {
  write('infantChoseData', { pageName: 'QX_imUnplanned', pageType: '1', scriptName: 'infantsSlec' })
  open(QX_infantsAdapter)
  await press('确定')
  expect(said()).toBe('没有需要处理的窝')
  // A1 is ticked, unticked and ticked again, so it now comes after A2. A3 is empty: it is refused
  // with a message and missing from the list handed back.
  for (const name of ['A1', 'A2', 'A1', 'A1']) await tick(name)
  await tick('A3')
  expect(said()).toBe('当前窝没有仔猪数据')
  await press('确定')
  const [target, name, list] = phone.run.mock.lastCall!
  expect([target, name]).toEqual([{ window: 'QX_imUnplanned', popover: 'content' }, 'infantsSlec'])
  expect(JSON.parse(list as string)).toEqual([
    { nestId: 2, curCount: 11 },
    { nestId: 1, curCount: 9 },
  ])
  expect(phone.closeWindow).toHaveBeenCalled()
})
