// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { Pen, PenWithBatch } from '@contract/housing'
import { minusDate, today } from '@/framework/dates'
import { read, write } from '@/framework/storage'
import { farm, field, open, phone, press, runHere, said, type } from '@/testPage'
import { meansOf } from './litters'
import addCol from './pages/addCol.vue'
import QX_houseCol_addPigInBatch from './pages/QX_houseCol_addPigInBatch.vue'
import QX_houseCol_colmanage_content from './pages/QX_houseCol_colmanage_content.vue'
import QX_houseCol_finishBatch_content from './pages/QX_houseCol_finishBatch_content.vue'
import QX_houseCol_forDispatchInfants_content from './pages/QX_houseCol_forDispatchInfants_content.vue'
import QX_houseList_content from './pages/QX_houseList_content.vue'
import QX_houseManage_content from './pages/QX_houseManage_content.vue'
import { shownPen } from './pens'

// Vitest lifts this call above the imports, so the pages load the mocked phone module. That is why
// `phone.run` and `phone.confirm` below can be given answers and asked for their calls.
vi.mock('@phone/page')

const houses = { 4: '保育1舍', 5: '育肥1舍', 7: '育成1舍' }
type House = keyof typeof houses
const place = (locTypeId: House) => ({
  colId: 3,
  colName: '3',
  locId: 9,
  locName: houses[locTypeId],
  locFullName: houses[locTypeId],
  locTypeId,
})
/**
 * `more` is spread last, so a case can replace any figure. The day of arrival is counted back from
 * today: cards then say 11 days whenever the tests run, while the end of the stage is a fixed date
 * with its own `endRemainDay`.
 */
const pigs = (locTypeId: House, milstoneId: number, more: Partial<PenWithBatch> = {}): PenWithBatch => ({
  ...place(locTypeId),
  isNewBatch: false,
  batchId: 31,
  batchCode: '261201-保1-3',
  createDate: minusDate(today(), 11),
  avgAge: 60,
  avgWeight: 8.5,
  weightMean: 24.5,
  milstoneId,
  milstoneName: '',
  totalQty: 37,
  curQty: 34,
  deadQty: 3,
  saleQty: 0,
  transferQty: 0,
  expEndDate: '2026-12-29',
  endRemainDay: 6,
  ...more,
})
/**
 * `isNewBatch` tells the two kinds of pen apart, and `shownPen` returns early on it. An empty pen
 * therefore needs none of the batch's fields.
 */
const empty = (locTypeId: House): Pen => ({ ...place(locTypeId), isNewBatch: true })
/**
 * A hand-off as pages leave it in storage. An answer goes back to `sourceObj` and `sourceHandler`
 * joined by a dot, here `opener.heard`.
 */
const from = (sourceName: string, data: object) => ({
  sourceName,
  sourcePopName: '',
  sourceObj: 'opener',
  sourceHandler: 'heard',
  data,
})
/**
 * All white space is dropped, so expected texts are written without gaps, however the template
 * breaks its lines.
 */
const text = (part: string) =>
  [...document.querySelectorAll(part)].map(one => one.textContent!.replace(/\s+/g, ''))
/**
 * Tries again until the check stops throwing, because pages show their data only after an answer
 * has come.
 */
const seen = (check: () => void) => vi.waitFor(check)

// What is offered depends on the house and on the pigs in it. In the nursery house, 转入 and 转育肥 are
// there for pigs of stage 120 and gone for those of 130. The part after the bar is the list behind
// 转出, which is read for pens with pigs only.
it.each<{ pen: Pen; offered: string }>([
  { pen: empty(4), offered: '外购 转入 调整' },
  { pen: empty(5), offered: '外购 调整' },
  { pen: empty(7), offered: '调整' },
  { pen: pigs(4, 120), offered: '外购 转入 调整 | 死亡 出售 调栏 转育肥' },
  { pen: pigs(4, 130), offered: '外购 调整 | 死亡 出售 调栏' },
  { pen: pigs(7, 130), offered: '调整 | 死亡 出售 调栏' },
])('a pen in $pen.locName offers $offered', async ({ pen, offered }) => {
  farm({ data: pen })
  write('houseColMan', from('QX_houseManage', shownPen(pen)))
  open(QX_houseCol_colmanage_content)
  const lists = [text('.works .van-cell__title > span').join(' ')]
  if (!pen.isNewBatch) {
    await press('转出')
    lists.push(text('.works .van-cell__title > span').join(' '))
  }
  expect(lists.join(' | ')).toBe(offered)
})

it('shows the houses behind a figure of the home tab; quick taps from tab to tab ask once', async () => {
  // `farm` returns the list of requests, which goes on growing while the page works; it can be
  // checked at any later point.
  const sent = farm({ data: { locData: [{ locId: 1, locName: '产房1舍', pigQty: 5, smallPigQty: 9 }] } })
  write('houseListOptionObj', { data: { milestone: '', openType: 'childCareQty' } })
  open(QX_houseList_content)
  await seen(() => expect(text('.card')).toHaveLength(1))
  for (const name of ['育肥', '育成', '全部']) await press(name)
  const [sows, piglets] = document.querySelectorAll<HTMLElement>('.van-tab')
  piglets.click()
  // Vue has to act on the first tap before the second comes. Within one tick the two could cancel
  // each other out, and the case of a quick change would not be tested.
  await nextTick()
  sows.click()
  await seen(() => expect(text('.card')).toEqual(['产房1舍母猪总数:0头管理']))
  // Opening asks for the nursery, [4]. The five taps after it lead to a single further request,
  // for the tab on which they end.
  expect(sent.map(({ locType }) => locType)).toEqual([[4], [0, 1, 2, 3]])
})

// `isDue` draws the line below 4 days: 3 days left gives 待转, 4 days don't. Five days past the end,
// the card in the growing house counts them as overdue, while the one in the fattening house still
// shows the date.
it('the cards of a house tell what is due', async () => {
  const due = [
    pigs(4, 120, { endRemainDay: 3 }),
    pigs(4, 120, { endRemainDay: 4 }),
    pigs(5, 130, { endRemainDay: -5 }),
    pigs(7, 130, { endRemainDay: -5 }),
  ]
  // `place` gives every pen the same `colId`; the index makes them differ, as pens of one house
  // do.
  const batchList = due.map((pen, colId) => ({ ...pen, colId }))
  farm({ data: { roomId: '保育1舍', locType: 4, colData: { batchList, noBatchList: [] } } })
  open(QX_houseManage_content)
  await seen(() =>
    expect(text('.pen')).toEqual([
      '待转3保育11天34头转育肥26-12-29',
      '3保育11天34头转育肥26-12-29',
      '3育肥11天34头转出栏26-12-29',
      '3育成11天34头出栏超期5天',
    ]),
  )
})

// Signs other than Chinese characters, digits and letters are dropped, so "A-1 " becomes A1 and
// "--" leaves nothing. Five characters are one too many. The name that the pen already has is
// neither complained of nor sent.
it.each([
  { typed: 'A-1 ', saved: 'A1' },
  { typed: '保育西一栏', told: '只能输入四字内的栏名' },
  { typed: '--', told: '请输入汉字、数字或字母' },
  { typed: '3' },
])('a pen typed as "$typed" is named $saved: $told', async ({ typed, saved, told }) => {
  const sent = farm()
  write('addOrRevampCol', from('QX_houseCol_colmanage', { type: 'revamp', colId: 3, colName: '3' }))
  open(addCol)
  await type({ '栏名:': typed })
  // The message has to appear when the field is left, before anybody presses 保存.
  field('栏名:').dispatchEvent(new Event('blur'))
  expect(said()).toBe(told)
  await press('保存')
  if (saved)
    await seen(() => expect(phone.run.mock.lastCall?.slice(1)).toEqual(['opener.heard', 'confirm', saved]))
  expect(sent.map(({ colName }) => colName)).toEqual(saved ? [saved] : [])
})

/**
 * `data` comes last and can replace the pen or its house type. Its `_type` is one of `Entry`: 1
 * for bought pigs, 2 for a count.
 */
const openEntry = (data: object) => {
  write('houseColManPopObj', from('QX_houseCol_colmanage', { _colId: 3, _locType: 4, ...data }))
  open(QX_houseCol_addPigInBatch)
}
// Both limits include their ends: 70 days still pass for stage 120, and 170 for stage 130. Without
// a stage there is nothing to compare with, so even 300 days pass.
it.each([
  { stage: 120, age: 70 },
  { stage: 120, age: 71, problem: '保育阶段不能购入超过70日龄的猪' },
  { stage: 130, age: 69, problem: '育肥阶段不能购入少于70日龄或大于170日龄的猪' },
  { stage: 130, age: 170 },
  { stage: undefined, age: 300 },
])('pigs of $age days join those of stage $stage, or not: $problem', async ({ stage, age, problem }) => {
  const sent = farm({ data: { isClear: 0 } })
  openEntry({ _type: 1, _milstoneId: stage })
  await type({ 购入数量: '20', 购入日龄: String(age), 购入均重: '12.5' })
  await press('保存')
  if (problem) expect(said()).toBe(problem)
  else
    await seen(() => expect(sent).toMatchObject([{ type: 1, qty: '20', avgWeight: '12.5', date: today() }]))
})

// The opener hands over 34 heads, but the farm now has 31. The form must take the farm's figure,
// or saving a new weight would set the count back to 34. `shown` holds what the form displayed
// before typing: 31 heads and 8.5 kg.
it('corrects a weight without bringing back pigs that died since the pen was opened', async () => {
  const sent = farm(({ action }) => ({ data: action === 'detailColumn' ? pigs(4, 120, { curQty: 31 }) : {} }))
  openEntry({ _type: 2, _batchId: 31, _curQty: 34, _avgAge: 60, _avgWeight: 8.5 })
  await seen(() => expect(field('当前数量').value).toBe('31'))
  await type({ 当前均重: '9' })
  await press('保存')
  await seen(() =>
    expect(sent[1]).toMatchObject({
      type: 2,
      qty: '31',
      avgWeight: '9',
      shown: { qty: '31', avgWeight: '8.5' },
    }),
  )
})

it('a count that was refused stays beside what a colleague has changed, and is sent again', async () => {
  // The farm reads this variable at each request, so giving it a new value is the colleague's
  // change.
  let now = pigs(4, 120)
  const refusal = { result: 0, msg: '该栏现有33头，请核对后再保存' }
  const sent = farm(({ action }) => (action === 'detailColumn' ? { data: now } : refusal))
  openEntry({ _type: 2, _batchId: 31, _curQty: 34, _avgAge: 60, _avgWeight: 8.5 })
  await seen(() => expect(sent).toHaveLength(1))
  await type({ 当前数量: '32' })
  now = pigs(4, 120, { curQty: 33, avgWeight: 9 })
  await press('保存')
  // After the refusal the form loads again. The typed 32 stays, with the present 33 beside it,
  // while the weight, which nobody touched, moves from 8.5 to 9.
  await seen(() => expect(text('.unit')).toEqual(['(现33头)', '(天)', '(公斤)']))
  expect(['当前数量', '当前均重'].map(line => field(line).value)).toEqual(['32', '9'])
  await press('保存')
  // The second save is refused too and followed by another load, so it is the last request but
  // one. Its `shown` has moved on to 33 heads and 9 kg.
  await seen(() => expect(sent.at(-2)).toMatchObject({ qty: '32', shown: { qty: '33', avgWeight: '9' } }))
})

// First the pigs of batch 7 have gone since the pen was opened: their figures must not fill the
// form, and `shownBatch` is 0. Then a pen opened as empty has got batch 31, whose figures appear.
it.each([
  { were: 20, are: undefined, figures: ['', '', ''], shownBatch: 0 },
  { were: undefined, are: 30, figures: ['30', '60', '8.5'], shownBatch: 31 },
])(
  'a pen that held $were pigs is counted as it is now, with $are',
  async ({ were, are, figures, shownBatch }) => {
    const now = are ? pigs(4, 120, { curQty: are }) : empty(4)
    const sent = farm(({ action }) => ({ data: action === 'detailColumn' ? now : {} }))
    openEntry({ _type: 2, ...(were && { _batchId: 7, _curQty: were, _avgAge: 90, _avgWeight: 30 }) })
    const lines = ['当前数量', '当前日龄', '当前均重']
    await seen(() => expect(lines.map(line => field(line).value)).toEqual(figures))
    await type({ 当前数量: '5', 当前日龄: '50', 当前均重: '14' })
    await press('保存')
    await seen(() => expect(sent[1]).toMatchObject({ qty: '5', shownBatch }))
  },
)

/**
 * 65 kg over 10 heads make the 6.50 kg that is handed on for the first litter.
 */
const litter = (infantId: number, days: number) => ({
  infantId,
  earTag: `A${infantId}`,
  days,
  currentNumber: 10,
  weaningQty: 10,
  weaningWeight: 65,
  weanningDate: '2026-12-01',
  birthday: '2026-11-08',
  avgBornWeight: 1.4,
})
// Ages of 20 and 27 days go together without a question. 35 days bring one up, and the answer 1
// keeps A3 out, so A4 becomes the third litter and A5 is one too many.
it('takes up to three litters for a pen, and warns of those that are too far apart in age', async () => {
  farm({ data: { result: [litter(1, 20), litter(2, 27), litter(3, 35), litter(4, 21), litter(5, 22)] } })
  write('houseColManObj', from('QX_index_main', { todoDate: today() }))
  open(QX_houseCol_forDispatchInfants_content)
  const tick = (name: string) =>
    document.querySelector<HTMLElement>(`[role=checkbox][aria-label=${name}]`)!.click()
  // Until the list has loaded, the missing checkbox makes `tick` throw, and `seen` tries again;
  // the tap that succeeds is the only one.
  await seen(() => tick('A1'))
  tick('A2')
  expect(phone.confirm).not.toHaveBeenCalled()
  phone.confirm.mockResolvedValueOnce(1)
  tick('A3')
  await seen(() => expect(document.querySelectorAll('[aria-checked=true]')).toHaveLength(2))
  tick('A4')
  tick('A5')
  expect(said()).toBe('选择失败，目前暂只支持最多3窝合栏')
  await press('确定')
  const { data } = read<{ data: { postData: object[] } }>('houseColDisInfObj')!
  expect(data.postData).toMatchObject([
    { infantId: 1, infantQty: 10, avgWeight: '6.50' },
    { infantId: 2 },
    { infantId: 4 },
  ])
})

// 21 and 22 days average 21.5 and are rounded up to 22. A weight of 0 counts in the mean, so 0 and
// 7 give 3.50, and a missing one is taken as 0.
it.each([
  { ages: [21, 22], weights: [6.5, 7.25], means: { age: 22, weight: '6.88' } },
  { ages: [30, 30], weights: [0, 7], means: { age: 30, weight: '3.50' } },
  { ages: [24], weights: [undefined], means: { age: 24, weight: '0.00' } },
])('litters of $ages days and $weights kg', ({ ages, weights, means }) => {
  const litters = ages.map((avgAge, at) => ({
    infantId: at,
    infantName: '',
    infantQty: 9,
    avgAge,
    avgWeight: weights[at],
  }))
  expect(meansOf(litters)).toEqual(means)
})

it('ends nursery pen by pen, each with its own weight, past one that somebody else has done', async () => {
  const taken = { result: 0, msg: '保1-2 该待办已处理', pigList: '2,' }
  // Only the pen with batch 2 is refused; the farm tells it by the first entry of `obj`.
  const sent = farm(({ obj }) => ((obj as { pigId: number }[])[0].pigId === 2 ? taken : {}))
  const toDo = (batchId: number, currNumber: number, weightMean: number) => ({
    ...{ batchId, currNumber, weightMean, colId: batchId * 10, todoitemId: `t${batchId}` },
    ...{ batchCode: `261201-保1-${batchId}`, days: 70, startWeight: 8, expectFinishDate: today() },
  })
  write('houseColManObj', from('QX_TaskDetail', [toDo(1, 30, 24.5), toDo(2, 20, 23), toDo(3, 9, 22)]))
  open(QX_houseCol_finishBatch_content)
  const choose = (name: string) =>
    document
      .querySelector<HTMLElement>(`[role=radio][aria-label=${name}]`)!
      .closest<HTMLElement>('.van-cell')!
      .click()
  await seen(() => choose('转入育肥舍'))
  await press('确认')
  expect(said()).toBe('请选择舍栏')

  await type({ 转育肥均重: '26' })
  field('选择舍栏').click()
  const choice = { _colId: '77', _colName: '7', _locFullName: '育肥1舍', _batchId: '' }
  // These two calls are the way back from the chooser, in the order in which it answers and
  // closes. The typed 26 has to outlast them, as `finishWeight` shows below.
  runHere('houseColFiniBat.cbChooseCol', JSON.stringify(choice))
  runHere('houseColFiniBat.newendBatWeight', '')
  await press('确认')
  await seen(() => expect(text('.card')).toEqual(['保1-2已处理1/3栏']))
  // The list shows those that are left, for whoever goes back in the middle.
  expect(read('todoPiglsObj')).toMatchObject([{ batchId: 2 }, { batchId: 3 }])
  expect(JSON.parse(String(sent[0].confirmPropResult))).toEqual({
    finishType: '46',
    transferColId: '77',
    shownBatch: 0,
    finishWeight: '26',
    shownQty: 30,
  })

  // The next pen starts from its own mean weight, not from the 26 typed for the one before.
  expect(field('转育肥均重').value).toBe('23')
  await press('确认')
  // A pen that somebody else has finished counts as done: the form says so and moves on to the
  // third.
  await seen(() => expect(text('.card')).toEqual(['保1-3已处理2/3栏']))
  expect(said()).toBe('保1-2 该待办已处理')

  // Pigs that are still there are written off only on purpose.
  choose('清空栏')
  // The answer 1 calls it off, so the requests stay at two: the pen that was ended and the one
  // that was refused.
  phone.confirm.mockResolvedValueOnce(1)
  await press('确认')
  await seen(() => expect(phone.confirm).toHaveBeenCalled())
  expect(sent).toHaveLength(2)
})
