// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { minusDate, today } from '@/framework/dates'
import { ExStorage, forget, keepFarm, read, write } from '@/framework/storage'
import { field, open, phone, press, said, type } from '@/testPage'
import { bizDataHandle } from './bizDataHandle'
import { commit, pens, sows } from './commit'
import { readDraft, takeOutDrafts, unsent } from './draft'
import Keyboard from './Keyboard.vue'
import { gilts, kinds, setFigure, upToDate, type GuidePen, type GuideSow } from './kinds'
import addpig from './pages/AddPigs/addpig.vue'
import sow_bornnew from './pages/AddPigs/sow_bornnew.vue'
import sow_feedingnew from './pages/AddPigs/sow_feedingnew.vue'
import sow_feedingdetails from './pages/AddPigs/sow_feedingdetails.vue'
import childcarePig from './pages/AddPigs/childcarePig.vue'
import childcaretwoPig from './pages/AddPigs/childcaretwoPig.vue'
import datacommit from './pages/AddPigs/datacommit.vue'
import sowpig from './pages/AddPigs/sowpig.vue'
import { makeTags } from './tags'

// Vitest hoists this call above the imports, so the modules imported above get the mocked page
// too.
vi.mock('@phone/page')
// One test below fakes the clock. Resetting it here, not at that test's end, also works when an
// expectation in it fails.
afterEach(() => void vi.useRealTimers())

const litter = { birthCount: '12', livingCount: '10', birthWeight: '1.5' }
/**
 * Starts from what makeTags gives a new tag, so a sow has the same fields as one set up on the
 * phone. The stage goes into both milestoneId and sowType, and '' means a tag without a stage. The
 * figures come last and win.
 */
const sow = (earTag: string, stage: GuideSow['sowType'], figures: Partial<GuideSow> = {}): GuideSow => ({
  ...makeTags('', '0', 1)[0],
  earTag,
  milestoneId: stage,
  sowType: stage,
  ...figures,
})
/**
 * With '' for stateDays the gilt is incomplete, and commit leaves it unsent.
 */
const gilt = (earTag: string, stateDays = '90') => sow(earTag, 1, { stateDays, birthTimes: '0' })
const pen = (colName: string, count = '10'): GuidePen => ({
  type: 3,
  colName,
  count,
  avgdays: '40',
  avgWeight: '12',
})
/**
 * Reads the stored list itself, without the upToDate that readDraft applies. keepDraft removes the
 * key of an empty list, hence the fallback.
 */
const tags = () => (read<GuideSow[]>('sowPigData') ?? []).map(({ earTag }) => earTag)

// The width of the first number is a minimum: 08 is followed by 09 and then 10, while 98 grows to
// 100 after 99.
it.each([
  ['A', '08', 3, ['A08', 'A09', 'A10']],
  ['', '9', 3, ['9', '10', '11']],
  ['', '98', 3, ['98', '99', '100']],
])('tags that begin with %s%s count up', (prefix, first, heads, expected) => {
  expect(makeTags(prefix, first, heads).map(({ earTag }) => earTag)).toEqual(expected)
})

// "value" is what the field holds before the key, "gives" what the keyboard emits, "says" the
// message. An allowed key is emitted by itself: 36 and 5 make 365, which is just within the limit,
// so '5' comes out. On an empty field a digit above the limit is replaced by the limit. A second
// point, or a point in a whole number, is dropped silently.
it.each([
  { value: '36', key: '5', most: 365, gives: '5' },
  { value: '36', key: '6', most: 365, says: '输入不能大于365' },
  { value: '', key: '9', most: 5, gives: '5', says: '当前输入不能大于5' },
  { value: '', key: '7', most: 0, gives: '0', says: '当前输入不能大于0' },
  { value: '12.35', key: '1', most: 100, decimal: true, says: '输入长度不能超过5位' },
  { value: '12.3', key: '.', most: 100, decimal: true },
  { value: '', key: '.', most: 100, decimal: true, gives: '.' },
  { value: '12', key: '.', most: 100 },
])('on "$value" the key $key gives $gives', async ({ value, key, most, decimal, gives, says }) => {
  const fulldata = vi.fn()
  const keybordset = { length: 5, maxVal: most, isInteger: !decimal }
  open(Keyboard, { editval: value, keybordset, nextext: '下一项', onFulldata: fulldata })
  await press(key)
  // The whole list of calls is compared, so a second emission would fail as well. "gives" is a
  // text, so '0' counts as given, and only rows without it expect no call.
  expect(fulldata.mock.calls).toEqual(gives ? [[gives]] : [])
  expect(said()).toBe(says)
})

it('tags are offered again while they are given to stages, and then those that have one', () => {
  write('sowPigData', [sow('A1', '')])
  // isSettingUp asks only whether something is stored under both keys, so an empty object is
  // enough.
  write('sowSetUp', {})
  expect(unsent()).toHaveLength(1)
  ExStorage.Remove('sowSetUp')
  expect(unsent()).toEqual([])
  write('sowPigData', [sow('A1', ''), sow('A2', 3)])
  expect(unsent()).toMatchObject([{ earTag: 'A2' }])
})

it('each person on a phone finds his own drafts, also when he has joined another farm', () => {
  // The account and the farm have to be stored first, because takeOutDrafts reads both to decide
  // whose drafts are in place.
  const logIn = (account: string, curPigfarmId: string) => {
    ExStorage.Set('lastUser', account)
    keepFarm({ curPigfarmId })
    takeOutDrafts()
  }
  logIn('7', '1')
  write('sowPigData', [gilt('A1')])
  logIn('8', '2')
  expect(tags()).toEqual([])
  write('sowPigData', [gilt('B1')])
  // Account 7 is now at farm 2, not 1. The drafts put aside are looked up by person before farm,
  // so A1 comes back, and B1 is put aside for account 8.
  logIn('7', '2')
  expect(tags()).toEqual(['A1'])
  logIn('8', '2')
  expect(tags()).toEqual(['B1'])
})

it('drafts of an earlier version, which belonged to a farm, are found by who works there', () => {
  // The inner value is JSON text because takeOutDrafts moves the stored texts as they are, without
  // parsing them. The key is a farm's id, not "account" and a name.
  const others = { 1: { sowPigData: JSON.stringify([gilt('A1')]) } }
  write('draftFarms', { owner: '2', others })
  write('sowPigData', [gilt('B1')])
  // At the first log-in B1 goes aside under farm 2 and A1 is taken from farm 1. From then on A1
  // belongs to account 7, so the third log-in finds it under the person.
  for (const [account, farm, tag] of [
    ['7', '1', 'A1'],
    ['8', '2', 'B1'],
    ['7', '1', 'A1'],
  ]) {
    ExStorage.Set('lastUser', account)
    keepFarm({ curPigfarmId: farm })
    takeOutDrafts()
    expect(tags()).toEqual([tag])
  }
})

it('a draft that was left is shown again, or thrown away after a question', async () => {
  write('sowPigData', [gilt('A1'), sow('A2', 3), sow('A3', '')])
  write('childCareData', [pen('保育1栏')])
  ExStorage.Set('sowKindType', '1')
  phone.confirm.mockResolvedValueOnce(0)
  open(addpig)
  await press('基本数据录入')
  await vi.waitFor(() => expect(phone.openWindowAfresh).toHaveBeenCalledWith('datacommit'))
  // A3 has no stage, so two of the three sows are previewed.
  expect(read('toCommitData')).toMatchObject({ sowData: { sowType: '1', sowCount: 2 } })

  // The first 1 chooses to throw the draft away, the second is "取消" in the question of mayRemove,
  // which agrees to nothing but 0.
  phone.confirm.mockResolvedValueOnce(1).mockResolvedValueOnce(1)
  await press('基本数据录入')
  await vi.waitFor(() =>
    expect(phone.confirm.mock.lastCall![1]).toBe('还没有提交的2头母猪和1栏猪将被删除，确定吗？'),
  )
  expect(tags()).toEqual(['A1', 'A2', 'A3'])
  phone.confirm.mockResolvedValueOnce(1).mockResolvedValueOnce(0)
  await press('基本数据录入')
  await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('sowpig'))
  // A3 goes as well, although the question counted only the two sows with a stage.
  expect(tags()).toEqual([])
})

it('a sow that was left waits aside while others are set up, whatever becomes of them', async () => {
  write('sowPigData', [sow('A1', 3)])
  ExStorage.Set('sowKindType', '1')
  open(addpig)
  // Answers are queued before the press because the mock hands them out in order. Clearing
  // openWindow afterwards lets the next round expect exactly one call again.
  const begin = async (...pressed: number[]) => {
    for (const button of pressed) phone.confirm.mockResolvedValueOnce(button)
    await press('基本数据录入')
    await vi.waitFor(() => expect(phone.openWindow.mock.calls.length).toBe(1))
    phone.openWindow.mockClear()
  }
  await begin(2)
  expect(tags()).toEqual([])
  // Only a breed was chosen.
  write('sowSetUp', { kindId: '2' })
  await begin(2)
  write('sowSetUp', { kindId: '2' })
  write('sowPigData', [sow('B1', '')])
  await begin(1, 0)
  // One sow, not two: A1 lies under leftHerd meanwhile and is not among those thrown away.
  expect(phone.confirm.mock.lastCall![1]).toContain('的1头母猪')
  ExStorage.Set('sowKindType', '2')
  phone.confirm.mockResolvedValueOnce(0)
  await press('基本数据录入')
  await vi.waitFor(() => expect(phone.openWindowAfresh).toHaveBeenCalledWith('datacommit'))
  // leaveForLater wrote the breed of that time, '1', on A1, so choosing '2' since then doesn't
  // change it.
  expect(readDraft('sowPigData')).toMatchObject([{ earTag: 'A1', breed: '1' }])
})

async function keys(...names: string[]) {
  for (const name of names) await press(name)
}

it('a lactating sow is typed in on the number keys', async () => {
  ExStorage.Set('sowKindType', '1')
  // A2 and A4 are the sows this page asks for. The others stay in the stored list, which is why A2
  // is found at index 1 below and A4 follows it on the page.
  write('sowPigData', [gilt('A1'), sow('A2', 4), sow('A3', 6), sow('A4', 4)])
  open(sow_feedingnew)
  // Ten live piglets, then twelve born: the 1 on the way to 12 takes none away.
  await keys('2', '0', '下一项', '3', '下一项', '9', '下一项', '1', '0')
  await press('提交')
  expect(said()).toBe('还有母猪数据不完整')
  // The figures are stored although the sow is still incomplete and the submission was refused.
  expect(read<GuideSow[]>('sowPigData')![1].childData).toMatchObject({ birthCount: '10', livingCount: '10' })
  await keys('下一项', '0')
  await press('下一条')
  expect(said()).toBe('有活仔,则均重不能为0')
  await keys('清除', '1', '.', '5', '下一条')
  expect(document.body.textContent).toContain('耳标:A4')
  // No window for choosing a date opens in the test, so it calls the callback that the page
  // exposed, as that window would.
  const { feedPig } = phone.expose.mock.lastCall![0] as { feedPig: { timeCallBack: (day: string) => void } }
  feedPig.timeCallBack(minusDate(today(), 400))
  await nextTick()
  expect(document.querySelector('.cell')!.textContent).toContain('400')
})

it('pens are asked for one after the other, and a first 0 says nothing', async () => {
  ExStorage.Set('childCareCount', 2)
  open(childcaretwoPig)
  await keys('0', '下一项', '4', '0', '下一项', '.', '5', '下一项')
  expect(said()).toBe('请填写数量后再操作')
  await keys('9', '下一条', '提交')
  expect(said()).toBe('请填写完整后操作')
  // The '.5' is stored as typed. The second pen, where nothing was typed, holds the number 0 and
  // not a text, and still counts as not filled in.
  expect(read('childCareData')).toMatchObject([
    { colName: '保育1栏', count: '9', avgdays: '40', avgWeight: '.5' },
    { colName: '保育2栏', count: 0, avgdays: 0, avgWeight: 0 },
  ])
})

it('a figure is kept before the page is left, whichever way, or it is said that there is no room', async () => {
  write('sowPigData', [sow('A2', 3), sow('A3', 3)])
  open(sow_bornnew)
  await keys('4', '0')
  expect(read('sowPigData')).toMatchObject([{ stateDays: '40', stateDate: minusDate(today(), 40) }, {}])
  // A setItem that throws stands for a full phone: ifRoom then yields nothing, and keepDraft tells
  // the user and returns false.
  const store = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  await keys('下一项', '3')
  expect(said()).toContain('没有保存')
  await keys('下一条')
  // The page stays on A2, because moving on would lose the figure that could not be stored.
  expect(document.body.textContent).toContain('耳标:A2')
  store.mockRestore()
  await keys('下一条')
  expect(document.body.textContent).toContain('耳标:A3')
  // The 3 typed while there was no room was still on the page, and the next press stored it.
  expect(read('sowPigData')).toMatchObject([{ birthTimes: '3' }, {}])
})

it('tags that stay after another count keep their stage and figures, and others go after a question', async () => {
  write('sowPigData', [gilt('1'), gilt('2'), sow('3', '')])
  open(sowpig)
  const count = async (heads: string) => {
    // The button's label contains the present number of sows, so it is read from the page. The
    // pattern takes one digit, which limits this helper to fewer than ten sows.
    await press('请输入本次要录入母猪总头数？' + document.body.textContent!.match(/\d头母猪/)![0])
    await type({ '总头数:': heads, '耳标开始序号:': '1' })
    await press('确定')
    await nextTick()
  }
  await count('4')
  expect(phone.confirm).not.toHaveBeenCalled()
  // Tags 1 to 3 exist already and are kept as they are, and only 4 is new. Nothing is lost, so
  // nothing was asked.
  expect(readDraft('sowPigData')).toMatchObject([{ stateDays: '90' }, { sowType: 1 }, {}, { earTag: '4' }])
  phone.confirm.mockResolvedValueOnce(1)
  await count('1')
  // Tags 2, 3 and 4 would go. Here those without a stage count too.
  expect(phone.confirm.mock.lastCall![1]).toContain('3头母猪')
  expect(tags()).toEqual(['1', '2', '3', '4'])
})

it('fewer pens than were typed in are taken after a question alone', async () => {
  write('childCareData', [pen('保育1栏'), pen('保育2栏'), pen('保育3栏')])
  open(childcarePig)
  await type({ 栏数: '1' })
  phone.confirm.mockResolvedValueOnce(1).mockResolvedValueOnce(0)
  await press('下一步')
  expect(phone.confirm.mock.lastCall![1]).toContain('2栏猪')
  expect(readDraft('childCareData')).toHaveLength(3)
  await press('下一步')
  await vi.waitFor(() => expect(phone.openWindowAfresh).toHaveBeenCalledWith('childcaretwoPig'))
  expect(readDraft('childCareData')).toHaveLength(1)
})

it('pens that were typed in stay when their number is asked for once more', async () => {
  write('childCareData', [pen('东1栏'), pen('东2栏')])
  ExStorage.Set('childCareCount', 3)
  open(childcaretwoPig)
  await nextTick()
  expect(document.body.textContent).toContain('东1栏')
})

it('a corrected litter has no more live piglets than were born', async () => {
  write('sowPigData', [sow('A4', 4, { stateDays: '9', birthTimes: '2', childData: litter })])
  open(sow_feedingdetails)
  await press('编辑')
  // The 1 stands for a figure on its way to a longer one. Were the live piglets cut at each input,
  // they would end at 1, not at the 9 expected below.
  await type({ 产仔: '1' })
  await type({ 产仔: '9' })
  field('产仔').dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  expect(said()).toBe('活仔数不能大于产仔数')
  await type({ 天数: '400' })
  expect(said()).toBe('大小不能超过365')
  await press('保存')
  expect(said()).toBe('没有天数信息')
  // The refused 400 leaves the days empty, which is why saving fails, yet the corrected litter is
  // already stored.
  expect(read<GuideSow[]>('sowPigData')![0]).toMatchObject({ stateDays: '', childData: { livingCount: '9' } })
})

it('a sow may get the tag that was given to no stage', async () => {
  const refused = { stateDays: '9', birthTimes: '1', childData: litter, failMsg: '耳标号已存在' }
  write('sowPigData', [sow('A1', 4, refused), sow('A2', '')])
  open(sow_feedingdetails)
  await press('编辑')
  await type({ 耳标: 'A2' })
  await press('保存')
  expect(said()).toBeUndefined()
})

/** A farm that books each number once, as the back-end does. */
function farm({ taken = [] as string[], tell = (refused: object[]): unknown => refused } = {}) {
  // From the part of a number before the dot, which identifies the entry, to the full number it
  // was booked under.
  const numbers = new Map<string, string>()
  const booked: string[] = []
  // With isCut the farm books and its answer is lost. With hangs the request reaches the farm only
  // when the next one is sent.
  const line = { isCut: false, hangs: false }
  let late: (() => void) | undefined
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    const { sowList, batchPigs } = JSON.parse(body)
    const arrive = () => {
      const refused: object[] = []
      const before: string[] = []
      for (const [index, { earTag, colName, number }] of (sowList ?? batchPigs).entries()) {
        const [entry] = number.split('.')
        const name = earTag ?? colName
        if (numbers.has(entry)) before.push(numbers.get(entry)!)
        else if (taken.includes(name)) refused.push({ index, failEarTag: name, failMsg: '耳标号已存在' })
        else {
          // Kept in full, so that a repeated entry is answered with the version that was booked.
          // commit compares it with the draft's number to notice later changes.
          numbers.set(entry, number)
          booked.push(name)
        }
      }
      const data = sowList ? { failPig: tell(refused), failInfant: [] } : { failobj: tell(refused) }
      // The result is 1 even when entries were refused: the request as a whole was accepted, and
      // each refusal is listed in the data.
      return new Response(JSON.stringify({ result: 1, data: { ...data, booked: before } }))
    }
    // The one that hung arrives just before the next.
    late?.()
    late = line.hangs ? arrive : undefined
    if (line.hangs) throw new Error('no answer')
    // Booking comes before the cut, so a repeated request meets entries that are already booked.
    const answer = arrive()
    if (line.isCut) throw new Error('cut')
    return answer
  })
  return { booked, line }
}
/** A request that follows its like within a second is dropped. */
const aMoment = () => ExStorage.Remove('lastUrlInfo')

// The three forms exercise both ways commit reads a refusal: listOf parses a text, and without an
// index the entry is found by its ear tag. JSON drops an undefined index altogether.
it.each([
  ['as a list', (refused: object[]) => refused],
  ['as the text of a list', (refused: object[]) => JSON.stringify(refused)],
  ['by their tags alone', (refused: object[]) => refused.map(one => ({ ...one, index: undefined }))],
])('what the farm refuses, told %s, stays in the draft, as does what was not sent', async (_, tell) => {
  const { booked } = farm({ taken: ['A2'], tell })
  write('sowPigData', [
    gilt('A1'),
    gilt('A2'),
    gilt('A3', ''),
    sow('A4', 3, { stateDays: '9', birthTimes: '1' }),
  ])
  // Two were sent, A1 and A2. A3 is incomplete and A4 is of another stage. The count includes the
  // refused one.
  expect(await commit(sows, [gilts])).toMatchObject({ count: 2 })
  expect(booked).toEqual(['A1'])
  expect(tags()).toEqual(['A2', 'A3', 'A4'])
  expect(read<GuideSow[]>('sowPigData')![0]).toMatchObject({ failMsg: '耳标号已存在' })
  // commit numbers entries before sending and takes the number off a refused one. Otherwise
  // mayRemove would treat A2 as possibly booked and never let it go.
  expect(unsent().every(({ number }) => !number)).toBe(true)
})

it('once a part of the herd was sent, the rest is offered again, without the pens that were passed over', async () => {
  farm()
  write('sowPigData', [gilt('A1')])
  const empty = { ...pen('保育1栏'), count: '', avgdays: '', avgWeight: '' }
  write('childCareData', [empty])
  await commit(sows, kinds)
  expect(unsent()).toEqual([])

  // Of these three only the second was begun. A count of 0 is as good as none, while a lone point
  // as weight doesn't undo the other figures.
  write('childCareData', [empty, { ...pen('保育2栏'), avgWeight: '.' }, { ...empty, count: 0 }])
  expect(unsent()).toHaveLength(1)
  write('toCommitData', { sowData: null, otherData: readDraft('childCareData') })
  open(datacommit)
  await press('还有2栏保育猪没有填写完整 继续录入')
  expect(phone.openWindow).toHaveBeenCalledWith('childcaretwoPig')
  open(childcaretwoPig)
  await nextTick()
  expect(document.body.textContent).toContain('总3栏')
})

it.each(['', null, undefined])('%j for what was refused means nothing', async nothing => {
  farm({ tell: () => nothing })
  write('sowPigData', [gilt('A1')])
  // No pens were typed in, so their commit gives null. That is neither a refusal nor a failure as
  // long as the sows were accepted.
  expect(await bizDataHandle.commit(kinds)).toBe(true)
  expect(phone.openWindow).toHaveBeenCalledWith('addSucc')
  expect(tags()).toEqual([])
})

it('a draft outlives a log-out and a lost answer, and three days later it still means the same day', async () => {
  // Only Date is faked, so timeouts and waiting go on in real time. Months count from 0: 10 is
  // November.
  vi.useFakeTimers({ now: new Date(2026, 10, 23, 12), toFake: ['Date'] })
  const { booked, line } = farm()
  write('sowPigData', [upToDate(sow('A1', 3, { stateDays: '30', birthTimes: '2' }))])
  write('childCareData', [upToDate(pen('保育1栏'))])
  line.isCut = true
  expect(await bizDataHandle.commit(kinds)).toBe(false)
  forget('session', 'handOver')
  vi.setSystemTime(new Date(2026, 10, 26, 12))
  // Thirty days before 23 November is 24 October. The date is what stays fixed, and three days
  // later the days are counted as 33.
  expect(readDraft('sowPigData')).toMatchObject([{ stateDays: '33', stateDate: '2026-10-24' }])
  expect(readDraft('childCareData')).toMatchObject([{ avgdays: '43' }])
  line.isCut = false
  expect(await bizDataHandle.commit(kinds)).toBe(true)
  // Both were booked at the first attempt. The second carried the same numbers, so neither was
  // booked again.
  expect(booked).toEqual(['A1', '保育1栏'])
  expect(unsent()).toEqual([])
  // Days that grew with the calendar are no change by the user: the numbers still equal the booked
  // ones, and no notice appears.
  expect(phone.alert).not.toHaveBeenCalled()
})

it('what was sent without an answer is sent again with what was added or changed, and never thrown away', async () => {
  const { booked, line } = farm()
  write('childCareData', [pen('保育1栏'), pen('保育2栏')])
  line.hangs = true
  expect(await commit(pens, kinds)).toEqual({ came: 'unanswered' })
  open(addpig)
  // The answer asks to throw the draft away, but mayRemove finds numbers on the entries and shows
  // a notice instead of its question.
  phone.confirm.mockResolvedValueOnce(1)
  await press('基本数据录入')
  await vi.waitFor(() => expect(phone.alert).toHaveBeenCalled())
  expect(unsent()).toHaveLength(2)

  line.hangs = false
  const [first, second] = readDraft('childCareData')
  setFigure(second, 'count', '12')
  write('childCareData', [first, second, pen('保育3栏')])
  // Without this the second request, to the same address within a second, would be dropped and
  // commit would report it as unanswered.
  aMoment()
  expect(await commit(pens, kinds)).toMatchObject({ count: 3 })
  // The request that hung arrives first and books pens 1 and 2 as first typed. The next adds only
  // the third.
  expect(booked).toEqual(['保育1栏', '保育2栏', '保育3栏'])
  // The 12 typed later for the second pen was not booked, and the pen leaves the draft all the
  // same, so the user has to be told.
  expect(phone.alert).toHaveBeenLastCalledWith('提示', expect.stringMatching(/^保育2栏已按上次/), '知道了')
  expect(unsent()).toEqual([])
})
