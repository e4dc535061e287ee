// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { write } from '@/framework/storage'
import { open, phone, said, signInAs } from '@/testPage'
import QX_pigfarm_manage_content from './pages/QX_pigfarm_manage_content.vue'

vi.mock('@phone/page')
// Set before any form opens, so that the page finds itself in this window and popover.
Object.assign(phone.here, { window: 'QX_pigfarm_manage', popover: 'content' })

const farm = {
  unitName: '青山猪场',
  stateName: '湖南省',
  cityName: '长沙市',
  districtName: '长沙县',
  address: '一组',
  contactName: '张三',
  latitude: 28.2,
  longitude: 113,
  unitDays: [
    { point_id: 90, interval_start_days: 21 },
    { point_id: 30, interval_start_days: 7 },
    { point_id: 20, interval_start_days: 160 },
    { point_id: 60, interval_start_days: 114 },
    { point_id: 130, interval_start_days: 70 },
    { point_id: 140, interval_start_days: 160 },
  ],
  isEnableUpdateDays: '1',
}
const region = { province: '湖南省', city: '长沙市', district: '长沙县', street: '' }

/** What the server says to each action; nothing: it can't be reached. */
let answers: Record<string, unknown>
/**
 * Names of the actions asked for, including those that get no answer.
 */
const sent: string[] = []
/**
 * Takes the action from the name before .json. An answer may be a promise, which lets a test hold
 * it back; a missing one throws, as fetch does without a network.
 */
async function server(address: string) {
  const action = address.match(/(\w+)\.json/)![1]
  sent.push(action)
  const answer = await answers[action]
  if (!answer) throw new Error('no network')
  return new Response(JSON.stringify(answer))
}
const accepted = { result: 1, data: 7 }

/**
 * Waits until the loader is hidden, which happens after a failed load too, then forgets the
 * requests of the loading. What sent holds later comes from the test's own steps.
 */
async function openProfile() {
  open(QX_pigfarm_manage_content)
  await vi.waitFor(() => expect(document.querySelector('#Loader:not(.uhide)')).toBeNull())
  sent.length = 0
}
const field = (name: string) => document.getElementById(name) as HTMLInputElement
/**
 * Two ticks: one for the form to take the text, one for a correction of its own to get back into
 * the field.
 */
async function type(name: string, text: string) {
  field(name).value = text
  field(name).dispatchEvent(new Event('input'))
  await nextTick()
  await nextTick()
}
const save = () => document.querySelector<HTMLButtonElement>('.main-button')!.click()
/**
 * For checks that something does not happen, where there is nothing to wait for.
 */
const moment = () => new Promise(resolve => setTimeout(resolve, 50))
/**
 * The second argument of each alert is its text.
 */
const dialogs = () => (phone.alert.mock.calls as unknown[][]).map(([, text]) => text)

beforeEach(() => {
  vi.stubGlobal('fetch', server)
  write('QX_PigRecord', { api: 'http://farm' })
  signInAs('ORG_PG_ADMIN')
  write('pigfarm', { curPigfarmId: '7' })
  // Made anew for each test, so a test may replace single answers. The farm in it is shared and
  // has to be copied, not changed.
  answers = {
    ListUnits: { result: 1, data: [farm] },
    regeo: { result: 1, data: { addressComponent: region } },
    UpdateUnits: accepted,
    updateUnitsBreedingTemp: accepted,
  }
})

// One fault is told at a time. Days are checked in the order of cycleDays, so 30 days of child
// care come before 100 of pregnancy. In the fifth case 35 and 250 are just allowed and leave 111
// as the fault. A blank contact goes before the empty fattening days.
describe('a form that is not complete', () => {
  it.each([
    [{ lactationDays: '20' }, '断奶天数不能少于21天!'],
    [{ lactationDays: '36' }, '断奶天数不能多于35天!'],
    [{ estrusBreedingDays: '251' }, '最小后备天数不能大于250!'],
    [{ pregnantDays: '100', childCareDays: '30' }, '保育生长天数不能少于42天!'],
    [{ pregnantDays: '111', lactationDays: '35', estrusBreedingDays: '250' }, '妊娠天数不能小于112天'],
    [{ fattenDays: '', contact: ' ' }, '请填写联系人!'],
  ])('with %o is told "%s" and sends nothing', async (typed, text) => {
    await openProfile()
    for (const [name, value] of Object.entries(typed)) await type(name, value)
    save()
    expect(said()).toBe(text)
    expect(sent).toEqual([])
  })

  // The exclamation mark is dropped at once, which brings back the loaded name, and the blank
  // after the contact doesn't count. So nothing has changed. The last name has 16 characters, one
  // too many, and empties the field.
  it('takes no signs in the name, no long name, and no blank for a change', async () => {
    await openProfile()
    await type('name', '青山猪场!')
    expect(field('name').value).toBe('青山猪场')
    await type('contact', '张三 ')
    save()
    expect(said()).toBe('你未进行任何修改!')
    await type('name', '一二三四五六七八九十一二三四五六')
    expect([field('name').value, said()]).toEqual(['', '输入的长度必须小于16位'])
  })
})

describe('saving name and days at once', () => {
  // The dialog shows the text of the single field, not the msg of the whole reply.
  const refused = { result: 0, msg: '不行', data: [{ errField: 'fattenDays', errDiscript: '育肥太长' }] }

  it.each([
    ['the days are refused', { updateUnitsBreedingTemp: refused }, ['育肥太长']],
    ['the name gets no answer', { UpdateUnits: undefined }, []],
  ])('is no success when %s', async (_, more, texts) => {
    // The answers are in place before the form opens and asks.
    Object.assign(answers, more)
    await openProfile()
    await type('name', '新名')
    await type('fattenDays', '170')
    save()
    await moment()
    // Sorted, because name and days leave together and their order doesn't matter. Capitals sort
    // before small letters.
    expect(sent.sort()).toEqual(['UpdateUnits', 'regeo', 'updateUnitsBreedingTemp'])
    expect(dialogs()).toEqual(texts)
    expect(phone.closeWindow).not.toHaveBeenCalled()
    // What was typed stays, ready for another try.
    expect(field('fattenDays').value).toBe('170')
  })

  // The first save is refused for its days while its name is still unanswered. That answer arrives
  // during the second save, which must go on waiting for its own days before the window closes.
  it('does not count the late answer of a refused save for the next one', async () => {
    let answerName = (_: unknown) => {}
    // The executor runs at once, so answerName is the real resolver from here on. A second request
    // for the name would wait for this same promise.
    answers.UpdateUnits = new Promise(resolve => (answerName = resolve))
    answers.updateUnitsBreedingTemp = refused
    await openProfile()
    await type('name', '新名')
    await type('fattenDays', '170')
    save()
    await vi.waitFor(() => expect(dialogs()).toEqual(['育肥太长']))

    let answerDays = (_: unknown) => {}
    // Replaced only after the refusal has arrived, so the first save can't get this answer.
    answers.updateUnitsBreedingTemp = new Promise(resolve => (answerDays = resolve))
    await type('name', '青山猪场')
    await type('fattenDays', '150')
    save()
    answerName(accepted)
    await moment()
    expect(phone.closeWindow).not.toHaveBeenCalled()
    answerDays(accepted)
    await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalledOnce())
    expect(dialogs()).toEqual(['育肥太长', '成功保存您的猪场基本资料!'])
  })
})

// After a lost answer nobody knows whether the server took the new name. The old one must
// therefore be sent, though it equals what was loaded.
it('sends a value again that was taken back after a lost answer', async () => {
  await openProfile()
  answers.UpdateUnits = undefined
  await type('name', '新名')
  save()
  await moment()

  answers.UpdateUnits = accepted
  await type('name', '青山猪场')
  // Drops the requests of the first try. The region isn't asked for again in the second.
  sent.length = 0
  save()
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalledOnce())
  expect(sent).toEqual(['UpdateUnits'])
})

// The region is asked for before anything is saved; without an answer the save ends there.
it('without a network speaks of that, and not of the region', async () => {
  await openProfile()
  answers.regeo = undefined
  await type('name', '新名')
  save()
  await moment()
  expect(sent).toEqual(['regeo'])
  expect(document.body.textContent).not.toContain('无法获取省市区信息')
})

it('lets a farm with fixed days change its pregnancy days alone', async () => {
  // A number here, a text in the farm above: the form has to understand both.
  answers.ListUnits = { result: 1, data: [{ ...farm, isEnableUpdateDays: 0 }] }
  await openProfile()
  expect(
    [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
      .filter(input => input.readOnly)
      .map(({ id }) => id),
  ).toEqual([
    'area',
    'lactationDays',
    'daysAfterLactation',
    'estrusBreedingDays',
    'childCareDays',
    'fattenDays',
  ])
  // No basic field has changed, so UpdateUnits stays out and only the region and the days are
  // asked for.
  await type('pregnantDays', '115')
  save()
  await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('QX_index_main'))
  expect(sent).toEqual(['regeo', 'updateUnitsBreedingTemp'])
})

// Days that could not be loaded stay empty, with no usual value in their place that might be saved
// by mistake. The button goes away once the farm is there.
it('can be loaded again after a network fault, so that nobody has to guess its days', async () => {
  answers.ListUnits = undefined
  await openProfile()
  expect(field('lactationDays').value).toBe('')
  answers.ListUnits = { result: 1, data: [farm] }
  document.querySelector<HTMLButtonElement>('button.again')!.click()
  await vi.waitFor(() => expect(field('lactationDays').value).toBe('21'))
  expect(document.querySelector('button.again')).toBeNull()
})
