/*
 * Tests disease records from report to closing, mostly through the requests that the app sends. A
 * helper makes a farm with one logged-in user and adds short ways to report, list and read
 * records. The animals themselves are changed through the diary, since a record must follow what
 * happens there without being told. The later tests cover refusals, animals that changed in the
 * meantime, the shared page and the symptom lists.
 */
import { PigKind, Stage } from '@contract/codes'
import { expect, it } from 'vitest'
import { disease } from '.'
import { testBackend } from '../core/testing'
import { sowNow } from '../model/sows'
import { animals } from '../immune/testing'
import { diseaseSummary } from './records'
import { answerDisease, vetUnread } from './vet'

const SOWS = 1
const LITTERS = 2
const NURSERY = 3
const HERD = 6

/**
 * Each call makes its own database, so record and animal numbers start afresh in each test.
 */
function farm() {
  const back = testBackend([disease], '2026-06-15')
  const user = back.login()
  const ask = async (action: string, body?: object) => {
    // A body makes it a POST, none a GET. A refusal comes back as its bare message, so that a test
    // can compare results and refusals in the same way.
    const answer = await (body
      ? user.post(`/api/diseases/${action}`, body)
      : user.get(`/api/diseases/${action}`))
    return answer.result === 1 ? (answer.data ?? 'done') : answer.msg
  }
  // The name is sent as a question mark on purpose: the names expected later must come from the
  // server's own data.
  const record = (disObjType: number, ...sick: [id: number, heads: number][]) => ({
    disObj: sick.map(([disObjId, disObjQty]) => ({ disObjId, disObjName: '?', disObjQty, disObjType })),
    lastDays: '3',
    symptomId: ['101', '401'],
    symptomContent: '不吃料',
    symptomPath: [],
  })
  return {
    ...back,
    ...animals(back, user),
    user,
    ask,
    record,
    report: (kind: number, ...sick: [id: number, heads: number][]) => ask('v1/add', record(kind, ...sick)),
    // Kind 0 asks for all kinds, and the list starts with the newest record.
    newest: async () => (await ask('v1/list/0?page=0&size=10')).disData[0],
    detail: (id: number) => ask(`v1/detail?diseaseRecId=${id}&disObjType=1`),
    summary: () => diseaseSummary(back.ctx, user.farm),
  }
}

it('a record opens, is answered and asked about, and closes when its last sow is well', async () => {
  const { ctx, user, sow, report, ask, newest, detail, summary } = farm()
  const sows = [sow('A1', Stage.Pregnant), sow('A2', Stage.Pregnant)]
  // Read from the sow's own state and not from the record, to see that both agree.
  const isSick = () => sows.map(id => sowNow(ctx, user.farm, id)!.sick)
  await report(SOWS, [sows[0], 1], [sows[1], 1])
  const record = await newest()
  expect(record).toMatchObject({
    createDate: '2026-06-15',
    disObjQty: 2,
    disTotalQty: 2,
    disSymptomName: ['发热', '腹泻'],
    status: 0,
    unReadReplyCount: 0,
  })
  // Two sick sows in one record count as 1, because the tile counts records and not animals.
  expect([isSick(), summary()]).toEqual([[true, true], [{ id: '-10@1', counts: 1 }]])

  const talk = () => ask(`v1/detail/conversation?page=0&size=10&diseaseRecId=${record.diseaseRecId}`)
  // A conversation exists only once a vet has answered; until then the farm has nowhere to ask.
  expect(await talk()).toEqual({ conversations: [] })
  // The percent sign is there because texts are stored URI-encoded and a bare one would not
  // decode.
  answerDisease(ctx, record.diseaseRecId, '量体温，100% 隔离')
  answerDisease(ctx, record.diseaseRecId, '明天再看')
  expect(vetUnread(ctx, { ...user, role: 'ORG_PG_ADMIN' })).toEqual({
    unreadCount: 2,
    lastMessage: '明天再看',
  })
  expect((await newest()).unReadReplyCount).toBe(2)
  const [{ conversationId }] = (await talk()).conversations
  const question = { disRecId: record.diseaseRecId, askContent: encodeURI('39度#1?'), conversationId }
  expect((await ask('v1/detail/ask', question)).obj).toMatchObject({
    replyStatus: 1,
    replyContent: question.askContent,
    replyTime: '2026-06-15 10:00:00',
  })
  // The newest message comes first, so the farm's question stands before both answers.
  const { obj } = await ask(`v1/detail/replies?page=0&size=10&conversationId=${conversationId}`)
  expect(obj.map((message: { replyContent: string }) => decodeURI(message.replyContent))).toEqual([
    '39度#1?',
    '明天再看',
    '量体温，100% 隔离',
  ])
  // The replies have been fetched by now, and nothing counts as unread any more.
  expect((await newest()).unReadReplyCount).toBe(0)

  // This disObjId is the number of the entry within the record, not the number of the sow that was
  // sent in the report.
  const [first, second] = (await detail(record.diseaseRecId)).disObj
  expect(await ask('v1/obj/close', { disObjId: first.disObjId, objStatus: 1 })).toEqual({
    disObjId: first.disObjId,
    objStatus: 1,
  })
  // One of two is well: the record stays open with status 0 until the second follows.
  expect([isSick(), (await newest()).status]).toEqual([[false, true], 0])
  await ask('v1/obj/close', { disObjId: second.disObjId, objStatus: 1 })
  expect([isSick(), (await newest()).status, summary()]).toEqual([[false, false], 1, []])
  // A second phone may say the same.
  const again = { disObjId: second.disObjId, objStatus: 1 }
  // Saying it twice gives the same answer as the first time, while an unknown entry is refused.
  expect(await ask('v1/obj/close', again)).toEqual(again)
  expect(await ask('v1/obj/close', { ...again, disObjId: 999 })).toBe('没有找到该疾病对象')
})

it('pigs that die or are sold drop out of their record, those that only move stay sick', async () => {
  const { sow, litter, batch, write, report, newest, detail } = farm()
  const ended = async () => (await newest()).status === 1
  const day = '2026-06-15'

  const id = sow('A1')
  await report(SOWS, [id, 1])
  write({ kind: 'cull', day, sow_id: id, stage: Stage.Culled })
  // Nobody closed the record; the culling alone has ended it.
  expect(await ended()).toBe(true)

  const dying = litter('B1', '2026-06-01', 2)
  // These piglets are weaned and then put into another place, so their own litter is empty in the
  // end although none of them died or was sold.
  const moving = litter('B2', '2026-05-20', 2)
  // It waits for a pen.
  write({ kind: 'wean', day, sow_id: moving.sow, litter_id: moving.id, stage: Stage.Weaned, qty: 2 })
  await report(LITTERS, [dying.id, 2], [moving.id, 1])
  write({ kind: 'death', day, litter_id: dying.id, pig_kind: PigKind.Piglet, qty: 2 })
  write({ kind: 'litterin', day, litter_id: moving.id, qty: 2 })
  // Both litters are empty now. The last event decides: a death ends the sickness of B1, a move
  // leaves B2 sick.
  expect((await detail((await newest()).diseaseRecId)).disObj).toMatchObject([
    { disObjName: 'B1-1', parentEartag1: 'B1', objStatus: 1 },
    { disObjName: 'B2-1', objStatus: 0 },
  ])

  // Five of 20 pigs are sick. After 19 are sold, one is left that may be a sick one, so the record
  // stays open; the sale of the last ends it.
  const pigs = batch('2026-05-01', 20)
  await report(NURSERY, [pigs.pen, 5])
  expect(await newest()).toMatchObject({ disObjQty: 1, disTotalQty: 5 })
  write({ kind: 'sale', day, batch_id: pigs.id, qty: 19 })
  expect(await ended()).toBe(false)
  write({ kind: 'sale', day, batch_id: pigs.id, qty: 1 })
  expect(await ended()).toBe(true)
})

it('a sick herd counts on every tile until the record is closed by hand', async () => {
  const { report, ask, newest, summary } = farm()
  // 999 stands for the whole herd, which is reported with a quantity of 1.
  await report(HERD, [999, 1])
  const { diseaseRecId } = await newest()
  expect(summary()).toEqual([1, 2, 3].map(tile => ({ id: `-10@${tile}`, counts: 1 })))
  // Reason 7 is not on the list of reasons, and the record must still be open afterwards for the
  // next line to work.
  expect(await ask('v1/close', { diseaseRecId, closeReason: 7 })).toBe('请选择关闭原因')
  expect(await ask('v1/close', { diseaseRecId, closeReason: 4 })).toBe('done')
  expect(summary()).toEqual([])
  // Unlike marking an animal as well, closing a record a second time is refused.
  expect(await ask('v1/close', { diseaseRecId, closeReason: 4 })).toBe('该疾病记录已关闭')
})

it('refuses what cannot be', async () => {
  const { ask, record, litter, sow, login, ctx } = farm()
  const { id } = litter('B1', '2026-06-01', 10)
  // This litter exists but belongs to the farm of a second login, so the first farm must not be
  // able to report it.
  const others = animals({ ctx } as never, login()).litter('Z1', '2026-06-01', 10)
  // A report that would be accepted. Most cases below spoil one thing in it, so that the message
  // can be traced to that one thing.
  const good = record(LITTERS, [id, 3])
  const cases: [object, string][] = [
    [record(LITTERS), '请选择患病对象'],
    [record(LITTERS, [others.id, 1]), '请选择患病对象'],
    [{ ...good, disObj: [...good.disObj, ...good.disObj] }, '请选择患病对象'],
    [{ ...good, disObj: [...good.disObj, ...record(SOWS, [sow('A1'), 1]).disObj] }, '请选择患病对象'],
    [record(LITTERS, [id, 0]), '请填写正确的数量'],
    [{ ...good, symptomId: [] }, '请选择症状'],
    [{ ...good, symptomId: ['101', '199'] }, '请选择症状'],
    [{ ...good, lastDays: '101' }, '请填写正确的天数'],
    [{ ...good, symptomPath: ['http://127.0.0.1:8300/pic/not-mine.png'] }, '图片不存在，请重新上传'],
  ]
  for (const [body, msg] of cases) expect(await ask('v1/add', body)).toBe(msg)
  // None of the refused reports may have left a record behind.
  expect((await ask('v1/list/0?page=0&size=10')).disData).toEqual([])
})

it('names the animals that others have changed since they were chosen, and tells how many are there', async () => {
  const { sow, litter, batch, write, user, record } = farm()
  const day = '2026-06-15'
  const sold = sow('A1')
  write({ kind: 'sale', day, sow_id: sold, stage: Stage.Sold })
  const { id } = litter('B1', '2026-06-01', 10)
  // Five pens with 4 to 50 pigs. The sale below empties the second, which should then be reported
  // with 0 heads.
  const pens = [4, 20, 30, 40, 50].map(heads => batch('2026-05-01', heads))
  write({ kind: 'sale', day, batch_id: pens[1].id, qty: 20 })
  // Keeps the message up to its first comma, and the number of heads that are really there.
  const refused = async (kind: number, ...sick: [id: number, heads: number][]) => {
    const { msg, present } = await user.post('/api/diseases/v1/add', record(kind, ...sick))
    return [msg.split('，')[0], present.map((one: { heads: number }) => one.heads)]
  }
  // A2 is still there and is not named; only the sow that has left is.
  expect(await refused(SOWS, [sold, 1], [sow('A2'), 1])).toEqual(['A1已离场', [0]])
  expect(await refused(LITTERS, [id, 11])).toEqual(['B1的仔猪已有变动', [10]])
  // Five pigs are asked for in pens of 4, 0 and 30. The third has enough, so two are named.
  expect(await refused(NURSERY, ...pens.slice(0, 3).map(({ pen }): [number, number] => [pen, 5]))).toEqual([
    '保育1舍1栏、保育1舍2栏的猪已有变动',
    [4, 0],
  ])
  // With 50 asked for, the pen of 50 passes and four fail. The message names three of them and
  // gives the count.
  expect(await refused(NURSERY, ...pens.map(({ pen }): [number, number] => [pen, 50]))).toEqual([
    '保育1舍1栏、保育1舍2栏、保育1舍3栏等4栏的猪已有变动',
    [4, 0, 30, 40],
  ])
  const { disObj, ...illness } = record(NURSERY, [pens[2].pen, 5])
  // The pen holds 30 pigs, but the sender saw another batch in it. These are not the pigs that
  // were meant, so 0 are reported as present.
  const ofOthers = { ...illness, disObj: disObj.map(pen => ({ ...pen, shownBatch: pens[1].id })) }
  expect(await user.post('/api/diseases/v1/add', ofOthers)).toMatchObject({ present: [{ heads: 0 }] })
})

it('a shared record opens without log-in, tells no names, and leads to no other record', async () => {
  const { app, sow, report, ask, newest, login } = farm()
  await report(SOWS, [sow('秘密7号'), 1])
  const { diseaseRecId } = await newest()
  const { htmlUrl } = await ask(`v1/share/detail?diseaseRecId=${diseaseRecId}`)
  // The request is made inside the process, so just the path of the address matters.
  const open = (address: string) => app.inject({ url: new URL(address).pathname })
  const page = await open(htmlUrl)
  expect(page.body).toContain('不吃料')
  expect(page.body).not.toMatch(/秘密7号|测试猪场/)
  await report(SOWS, [sow('A2'), 1])
  // The second record exists, so the 404 comes from the proof, which was made for the first
  // number.
  expect((await open(htmlUrl.replace(/\/\d+-/, `/${diseaseRecId + 1}-`))).statusCode).toBe(404)
  // A fresh login has a farm of its own and gets no link to a record of this one.
  expect(await login().get(`/api/diseases/v1/share/detail?diseaseRecId=${diseaseRecId}`)).toMatchObject({
    msg: '没有找到该疾病记录',
  })
})

it('names the symptoms of every type asked for', async () => {
  const { user } = farm()
  const { data } = await user.get('/api/symptom/v1/type')
  const types = data.symptomTypeList.map((type: { symptomTypeId: number }) => type.symptomTypeId)
  const answer = await user.post('/api/symptom/v1/list', { symptomTypeId: types })
  // Each type that was asked for must have its key in the answer.
  expect(Object.keys(answer.data)).toHaveLength(7)
  expect(answer.data[6]).toContainEqual({ symptomId: 601, symptomName: '跛行', typeId: 6 })
})
