// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DiseaseItem, VetMessage } from '@contract/disease'
import { read, write } from '@/framework/storage'
import { field, open, phone, press, runHere, said, type } from '@/testPage'
import type { SickKind } from '../kinds'
import QX_illnessAdd_content from './QX_illnessAdd_content.vue'
import QX_illnessDetails_content from './QX_illnessDetails_content.vue'
import QX_illnessdialogue_content from './QX_illnessdialogue_content.vue'
import QX_illnessRecord_content from './QX_illnessRecord_content.vue'

// Lifted above the imports by Vitest, so the pages find the mocked phone when they load.
vi.mock('@phone/page')

/** The back-end's data by the last words of the address; a text is a refusal, as is what has a `msg`. */
let answers: Record<string, unknown>
let asked: { address: string; body?: unknown }[]
beforeEach(() => {
  write('QX_PigRecord2', { api: 'http://farm' })
  asked = []
  // Answers by the words between `/v1/` and the question mark, and notes the request first, so
  // failed ones stay in `asked`. Only undefined counts as no network; null is a success without
  // data.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const [, action] = /\/v1\/([^?]+)/.exec(address)!
    asked.push({ address: address.split('/v1/')[1], body: body && JSON.parse(String(body)) })
    const data = answers[action]
    if (data === undefined) throw new Error('no network')
    // The other fields of an object with a `msg` go along with the refusal, which is how `present`
    // reaches the form.
    const refusal = typeof data === 'string' ? { msg: data } : data && 'msg' in (data as object) && data
    return new Response(JSON.stringify(refusal ? { result: 0, ...refusal } : { result: 1, data }))
  })
})
afterEach(() => void vi.useRealTimers())

/**
 * Drops all white space, so expected words have to be written without any, even where the page
 * shows a gap.
 */
const text = () => document.body.textContent!.replace(/\s/g, '')
const sees = (words: string) => vi.waitFor(() => expect(text()).toContain(words))

// ---- The list

const record = (diseaseRecId: number, symptomContent: string): DiseaseItem => ({
  diseaseRecId,
  disObjType: 1,
  createDate: '2026-06-15',
  disObjQty: 1,
  disTotalQty: 1,
  disSymptomName: ['发热', '不食', '咳嗽', '腹泻'],
  symptomContent,
  path: [],
  status: 0,
  unReadReplyCount: 3,
})
const page = (...disData: DiseaseItem[]) => ({ disData })

it('a record is read, closed and joined by a new one, and other kinds learn of it when they are chosen', async () => {
  answers = { 'list/0': page(record(7, '母猪七')), 'list/1': page(record(7, '母猪七')) }
  open(QX_illnessRecord_content)
  // The record has four symptoms; three are shown and the rest becomes an ellipsis.
  await sees('发热不食咳嗽…')
  await runHere('illnessRecord.openChooseBox')
  await press('母猪')
  await sees('母猪七')
  // The page has shown this kind before, so the new record appears only if choosing the kind again
  // asks the back-end anew.
  answers['list/0'] = page(record(7, '母猪七'), record(6, '同事记的'))
  await press('全部')
  await sees('同事记的')

  document.querySelector<HTMLElement>('.record')!.click()
  expect(read('Ill_record')).toMatchObject({ data: { index: 0, diseaseRecId: 7, curPigType: 'allType' } })
  // Both records came with unread replies. Opening record 7 takes its mark away, and that of
  // record 6 remains.
  await vi.waitFor(() => expect(text().match(/回复/g)).toHaveLength(1))
  // Record 9 pushes record 7 from place 0 to place 1 after it was opened.
  answers['list/0'] = page(record(9, '刚记的'), record(7, '母猪七'))
  await press('全部')
  await sees('刚记的')
  // Place 0 is the one that record 7 had when it was opened. The stamp has to land on that record,
  // not on record 9, which stands there now.
  runHere('illnessRecord.cbCloseDisObj', 'allType', 0, 1)
  await sees('已关闭')
  expect(document.querySelector('.record:has(.stamp)')!.textContent).toContain('母猪七')

  // Both lists change before the news of a new record, so the list in view and the one chosen
  // afterwards must each show record 8.
  answers['list/1'] = answers['list/0'] = page(record(8, '母猪八'), record(7, '母猪七'))
  runHere('illnessRecord.addDisSuccUiCb')
  await sees('母猪八')
  await press('母猪')
  await sees('母猪八')
})

// ---- The form

const fever = { symptomId: 101, symptomName: '发热', typeId: 1 }
/**
 * Leaves what the list would leave. `mainObj` ends in a dot here, and the form puts `cbHandle`
 * right behind it to call back.
 */
function openForm(curPigType: SickKind = 'sow') {
  write('Ill_disRec', {
    name: 'QX_illnessRecord',
    content: 'content',
    mainObj: 'illnessRecord.',
    cbHandle: 'addDisSuccUiCb',
    data: { curPigType },
  })
  open(QX_illnessAdd_content)
}
/**
 * Plays a picker: the choice is stored first, then the form is told under which key it lies.
 */
async function choose(key: 'Ill_disObj' | 'Ill_symptom', data: object) {
  write(key, { data })
  await runHere(key === 'Ill_disObj' ? 'illnessAdd.cbChooseDisObj' : 'illnessAdd.cbChooseSymptom', key)
}
const chooseSow = () =>
  choose('Ill_disObj', {
    Ill_pickDisObj: [{ disObjId: 4, disObjName: 'A4', disObjQty: 1, disObjType: 1 }],
  })

// Zero is allowed, 150 is held at 100, a leading zero empties the field, and what follows the
// digits is cut off.
it.each([
  ['0', '0'],
  ['7', '7'],
  ['150', '100'],
  ['05', ''],
  ['12天', '12'],
])('days typed as %s become "%s"', async (typed, kept) => {
  openForm()
  await type({ 持续天数: typed })
  expect(field('持续天数').value).toBe(kept)
})

it('says what is missing, and keeps all entries until the record is booked', async () => {
  answers = {}
  openForm()
  await chooseSow()
  await press('仔猪')
  await press('保存')
  // Changing the kind has dropped the chosen sow, so the animals are missing again.
  expect(said()).toBe('请先选择疾病猪只再保存')
  await press('母猪')
  await chooseSow()
  // Pressing the kind that is already chosen keeps the animals, so the next complaint is about the
  // symptoms.
  await press('母猪')
  await press('保存')
  expect(said()).toBe('请选择疾病症状')
  await choose('Ill_symptom', { symptomId: ['101'], symObjCache: { 101: fever } })
  const note = document.querySelector('textarea[placeholder^="请详细描述"]') as HTMLTextAreaElement
  note.value = ' 不吃料 '
  note.dispatchEvent(new Event('input'))
  await press('保存')
  // No answer is set for `add`, so the request fails and the form shows its own words. A refusal,
  // as below, is shown in the back-end's words.
  await vi.waitFor(() => expect(said()).toBe('添加疾病记录失败，请重试'))
  answers = { add: '图片已失效，添加失败' }
  await press('保存')
  await vi.waitFor(() => expect(said()).toBe('图片已失效，添加失败'))
  expect(phone.closeWindow).not.toHaveBeenCalled()

  answers = { add: null }
  await press('保存')
  await vi.waitFor(() => expect(phone.closeWindow).toHaveBeenCalled())
  // Leaves out the two failed attempts. The third request still carries all entries, with the note
  // trimmed and one day, which the test never typed.
  expect(asked.slice(2)).toEqual([
    {
      address: 'add',
      body: {
        disObj: [{ disObjId: 4, disObjName: 'A4', disObjQty: 1, disObjType: 1 }],
        lastDays: 1,
        symptomId: ['101'],
        symptomContent: '不吃料',
        symptomPath: [],
      },
    },
  ])
  expect(phone.run).toHaveBeenCalledWith(
    { window: 'QX_illnessRecord', popover: 'content' },
    'illnessRecord.addDisSuccUiCb',
  )
})

it('keeps the pens that are still right when others have changed since they were chosen', async () => {
  openForm('child')
  const pens = ['保育1舍1', '保育1舍2', '保育1舍3'].map((disObjName, at) => ({
    ...{ disObjId: at + 1, disObjName, disObjQty: 5, disObjType: 3 },
  }))
  await choose('Ill_disObj', { Ill_pickDisObj: pens })
  await choose('Ill_symptom', { symptomId: ['101'], symObjCache: { 101: fever } })
  // Pen 1 is empty and gets dropped, pen 3 has four pigs left and is lowered from 5 to 4, and pen
  // 2 is not named and keeps its 5.
  const present = [
    { id: 1, heads: 0 },
    { id: 3, heads: 4 },
  ]
  answers = { add: { msg: '保育1舍1栏、保育1舍3栏的猪已有变动，请核对后再保存', present } }
  await press('保存')
  await vi.waitFor(() => expect(field('猪对象').value).toBe('保育1舍2/5头\n保育1舍3/4头'))
})

// ---- The details

it('a record is closed in the list when its last sow is well', async () => {
  const sow = (disObjId: number) => ({
    disObjId,
    disObjName: `A${disObjId}`,
    disObjQty: 1,
    disObjType: 1,
    objStatus: 0,
  })
  answers = {
    detail: {
      illDate: '2026-06-14',
      lastDays: 1,
      disSymptomName: '发热',
      disTotalQty: 2,
      disObj: [sow(1), sow(2)],
    },
    'detail/conversation': { conversations: [] },
  }
  write('Ill_record', {
    name: 'QX_illnessRecord',
    content: 'content',
    mainObj: 'illnessRecord.',
    cbHandle: 'cbCloseDisObj',
    data: { index: 3, diseaseRecId: 7, disObjType: 1, curPigType: 'sow' },
  })
  open(QX_illnessDetails_content)
  await sees('母猪耳号:A2')
  // The record has neither a description nor conversations, so their headings must be absent.
  expect(text()).not.toMatch(/用户描述|疾病回复/)

  // Leaves out the window and the function's name, so only the values told to the list are
  // compared.
  const told = () => phone.run.mock.calls.map(([, , ...values]) => values)
  await press('恢复')
  await vi.waitFor(() => expect(said()).toBe('关闭疾病对象失败，请重试'))
  answers['obj/close'] = { disObjId: 1, objStatus: 1 }
  await press('恢复')
  // The list gets back the kind and place that it handed over, and 0 because sow 2 is still ill.
  // The failed attempt before told it nothing. Once sow 2 is well too, the last value is 1.
  await vi.waitFor(() => expect(told()).toEqual([['sow', 3, 0]]))
  answers['obj/close'] = { disObjId: 2, objStatus: 1 }
  await press('恢复')
  await vi.waitFor(() =>
    expect(told()).toEqual([
      ['sow', 3, 0],
      ['sow', 3, 1],
    ]),
  )
})

// ---- The vet

const message = (id: number, time: string, replyStatus = 2): VetMessage => ({
  id,
  replyStatus,
  replyContent: encodeURI(`第${id}句`),
  replyTime: `2026-06-${time}`,
  replierName: '示例猪场',
  replierSource: '',
})
function openTalk(...newestFirst: VetMessage[]) {
  answers = { 'detail/replies': { obj: newestFirst } }
  write('illDialogue', { conversationId: 5, diseaseRecId: 7, authorName: '' })
  open(QX_illnessdialogue_content)
}
/**
 * Cuts off the year and its dash, the first five characters.
 */
const times = () => [...document.querySelectorAll('.time')].map(time => time.textContent!.trim().slice(5))

// The gap is measured to the message just before, not to the last time shown: 10:30 gets none,
// being 15 minutes after 10:15. 10:20:59 counts as 10:20, which is not more than 20 minutes. A new
// day gets a time even after 15 minutes.
it.each([
  [
    'more than 20 minutes lie between',
    ['15 10:00:00', '15 10:15:00', '15 10:40:00'],
    ['06-15 10:00', '06-15 10:40'],
  ],
  ['seconds do not count', ['15 10:00:00', '15 10:20:59'], ['06-15 10:00']],
  ['each is close to the one before', ['15 10:00:00', '15 10:15:00', '15 10:30:00'], ['06-15 10:00']],
  ['a day begins', ['15 23:50:00', '16 00:05:00'], ['06-15 23:50', '06-16 00:05']],
])('messages get a time when %s', async (_, sent, shown) => {
  // Ids rise with time, and the list is turned round because the back-end gives the newest first.
  openTalk(...sent.map((time, position) => message(position + 1, time)).reverse())
  await sees('第1句')
  expect(times()).toEqual(shown)
})

it('a question stays in its field until it is sent, and the details show it', async () => {
  openTalk(message(1, '15 10:00:00'))
  await sees('第1句')
  const question = document.querySelector('textarea')!
  const ask = async (words: string) => {
    question.value = words
    question.dispatchEvent(new Event('input'))
    await press('发送')
  }
  // Blank and overlong questions are stopped with a message. The third passes the checks but finds
  // no network, so its text has to stay.
  await ask('  ')
  expect(said()).toBe('请输入追问内容')
  await ask('问'.repeat(201))
  expect(said()).toBe('字数限制200,请检查长度')
  await ask('100%好了吗？')
  await vi.waitFor(() => expect(said()).toBe('提问没有成功'))
  expect(question.value).toBe('100%好了吗？')

  // The percent sign is encoded as %25, so it comes back whole when the page decodes the answer.
  const obj = { ...message(2, '15 10:05:00', 1), replyContent: encodeURI('100%好了吗？') }
  answers['detail/ask'] = { obj }
  await press('发送')
  await sees('100%好了吗？')
  expect(question.value).toBe('')
  expect(asked.at(-1)!.body).toEqual({ disRecId: 7, askContent: obj.replyContent, conversationId: 5 })
  // The details get the text still encoded, together with the time from the answer.
  expect(phone.run).toHaveBeenLastCalledWith(
    { window: 'QX_illnessDetails', popover: 'content' },
    'illnessDetail.setConversNew',
    obj.replyContent,
    obj.replyTime,
  )
})
