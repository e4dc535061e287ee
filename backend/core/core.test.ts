/*
 * Sends requests through a whole test backend, with small services made up for the purpose, and
 * checks what the core does around a handler: reading and bounding the input, log-in and rights,
 * rollback, repeated entries, taking turns and full disks. The shared service has two reads that
 * echo their input and one write that fails on demand. Time is moved with the backend's own clock,
 * so sessions and kept answers grow old without any waiting.
 */
import { expect, it } from 'vitest'
import { get, gives, post } from '@contract/action'
import { Id, Ids, List, Maybe, Num, Rec, Text } from '@contract/fields'
import { html, sendPage } from './html'
import { refuse } from './replies'
import type { Service } from './server'
import { openSession } from './sessions'
import { testBackend } from './testing'
import { inParts } from './turns'

const echo = post(
  '/api/ep/echo',
  {
    count: Num,
    pigId: Id,
    note: Maybe(Text),
    pigs: Ids,
    rows: List(Rec({ qty: Num })),
  },
  gives<{ data: unknown }>(),
)
/** Changes have to be requests that the phone knows. */
type Known = '/api/ep/addPigBorn'
/**
 * The cast only satisfies the type check on writes; at run time the address stays /api/ep/write.
 * An empty body leaves fail at null, and the entry succeeds.
 */
const write = post('/api/ep/write' as Known, { fail: Num })
const plain = get('/api/ep/plain/:kind', { kind: Text, q: Text }, gives<{ data: unknown }>())

const service: Service = (on, ctx) => {
  on.read(echo, input => ({ data: input }))
  on.read(plain, input => ({ data: input }))
  // The row goes in before any of the failures, so that a test can see whether the transaction
  // takes it back. Failure 4 adds a blob of 1 MB, for which a file at its page limit has no room.
  on.farmWrite(write, ({ fail }) => {
    ctx.db.prepare("insert into setting values ('half', '1')").run()
    if (fail === 1) refuse('日期不能晚于今天')
    if (fail === 2) throw new Error('disk on fire')
    if (fail === 3) refuse('超时1栏已删除')
    if (fail === 4) ctx.db.prepare("insert into setting values ('long', zeroblob(1000000))").run()
    return {}
  })
}

it.each([
  [
    { count: '12', pigId: 7, pigs: '1,2,', rows: [{ qty: '' }] },
    { count: 12, pigId: 7, note: '', pigs: [1, 2], rows: [{ qty: null }] },
  ],
  [{}, { count: null, pigId: null, note: '', pigs: [], rows: [] }],
  [{ count: '1.2.3' }, '请填写正确的数字'],
  [{ pigId: '1.5' }, '请填写正确的数字'],
  [{ rows: 'many' }, '请求内容不正确'],
  [{ count: { $gt: 1 } }, '请求内容不正确'],
])('a body %j is read as %j', async (body, expected) => {
  // An object in place of a number fails the check against the schema. 1.2.3 passes that check as
  // a text and is refused on decoding, in the words of its field.
  const answer = await testBackend([service]).login().post('/api/ep/echo.json?', body)
  if (typeof expected === 'string') expect(answer).toMatchObject({ result: 0, msg: expected })
  else expect(answer).toMatchObject({ result: 1, data: expected })
})

// The list without end is about 900,000 bytes and the other payloads are shorter. They stay below
// the body limit of 1024 * 1024, so it isn't their size in bytes that gets them refused.
it.each([
  ['a text', `{"note":"${'猪'.repeat(101)}"}`, '内容过长，最多100个字'],
  ['a list of ids', `{"pigs":"${'1,'.repeat(20_001)}"}`, '一次最多提交20000条，请分几次提交'],
  ['a list', `{"rows":[${'{},'.repeat(2000)}{}]}`, '一次最多提交2000条，请分几次提交'],
  ['a list without end', `{"rows":[${'{},'.repeat(300_000)}{}]}`, '请求内容不正确'],
  [
    'a record within records',
    `{"rows":${'[{"rows":'.repeat(50_000)}1${'}]'.repeat(50_000)}}`,
    '请求内容不正确',
  ],
  ['a form', 'note=1&'.repeat(1001), '请求内容不正确'],
  ['a list within lists', `${'['.repeat(200_000)}${']'.repeat(200_000)}`, '请求内容不正确'],
])('refuses %s far longer than any form sends', async (_, payload, msg) => {
  const back = testBackend([service])
  const type = payload.endsWith('&') ? 'x-www-form-urlencoded' : 'json'
  const headers = { token: back.login().token, 'content-type': `application/${type}` }
  const answer = await back.app.inject({ method: 'POST', url: '/api/ep/echo', headers, payload })
  expect(answer.json()).toEqual({ result: 0, msg })
})

it('addresses may hold double slashes, ".json", lone marks, plus signs and texts that do not decode', async () => {
  const user = testBackend([service]).login()
  // x isn't in the schema and still comes through, with its broken escape as it was sent. The plus
  // stays a plus and isn't read as a space.
  expect((await user.get('/api//ep/plain/a%20b.json?q=1+1&&x=%E4&')).data).toMatchObject({
    kind: 'a b',
    q: '1+1',
    x: '%E4',
  })
})

it('a refused or broken write leaves no trace, and a broken one tells no detail', async () => {
  const back = testBackend([service])
  const user = back.login()
  expect(await user.post('/api/ep/write', { fail: 1 })).toEqual({ result: 0, msg: '日期不能晚于今天' })
  // Sent without the helper, to see the status and the raw body, in which the text of the error
  // must not appear.
  const broken = await back.app.inject({
    method: 'POST',
    url: '/api/ep/write',
    headers: { token: user.token },
    payload: { fail: 2 },
  })
  expect([broken.statusCode, broken.body]).toEqual([500, expect.not.stringContaining('fire')])
  expect(back.ctx.db.prepare('select count(*) from setting').pluck().get()).toBe(0)
  // The pages never show a text with this word, so it has a sign within that nobody sees.
  expect(await user.post('/api/ep/write', { fail: 3 })).toEqual({ result: 0, msg: '超\u200b时1栏已删除' })
})

it('an account that sends many requests at once lets the others in between, and sends 100 at the most', async () => {
  const order: number[] = []
  const asked = post('/api/ep/asked', {})
  const back = testBackend([on => on.read(asked, (_input, who) => void order.push(who.account))])
  const [busy, other] = [back.login(), back.login()]
  await back.app.ready()
  const answers = await Promise.all([...Array(101).fill(busy), other].map(user => user.post('/api/ep/asked')))
  // These are the 100 requests that were let in and the one of the other account. The 101st of the
  // busy account is turned away before its handler, and its places are free again once the answers
  // are closed.
  expect(order).toHaveLength(101)
  expect(order.indexOf(other.account)).toBeLessThan(3)
  expect(answers[100]).toEqual({ result: 0, msg: '同时提交的请求太多，请分几次提交' })
  expect(await busy.post('/api/ep/asked')).toMatchObject({ result: 1 })
})

it('long work lets the others in after each part, also when much of it is under way', async () => {
  let order = ''
  const work = (name: string) =>
    inParts([1, 2, 3, 4], () => {
      // Blocks the thread for 6 ms, as a long calculation would. A dash in the order then marks a
      // moment when the event loop got its turn between two parts.
      for (const from = performance.now(); performance.now() < from + 6;);
      order += name
    })
  let isOver = false
  void Promise.all(['a', 'b', 'c'].map(work)).then(() => (isOver = true))
  while (!isOver) {
    await new Promise(setImmediate)
    order += '-'
  }
  expect(order.replaceAll('-', '')).toHaveLength(12)
  // The first parts are done at once.
  expect(order.slice(3)).not.toMatch(/[abc]{2}/)
})

it('books an entry once that is sent again after its answer got lost, and anew after a refusal', async () => {
  let refusal = '没有找到该舍'
  const entries: string[] = []
  const set: string[] = []
  const entered = post('/api/ep/entered' as Known, { name: Text }, gives<{ count: number }>())
  const later = post('/api/ep/later' as Known, { name: Text }, gives<{ count: number }>())
  const named = post('/api/ep/named' as Known, { name: Text })
  const book = (name: string) => {
    if (refusal) refuse(refusal)
    const count = entries.push(name)
    back.ctx.db.prepare('insert into setting values (?, ?)').run(`entry ${count}`, name)
    return { count }
  }
  const back = testBackend([
    on => {
      on.farmWrite(entered, ({ name }) => book(name))
      on.preparedWrite(later, async ({ name }) => {
        // The wait gives a second request with the same number the chance to get past the first
        // lookup. The number is therefore looked up once more in the step that writes, and both
        // requests get count 2.
        await Promise.resolve()
        return () => book(name)
      })
      on.farmEdit(named, ({ name }) => void set.push(name))
    },
  ])
  const [user, other] = [back.login(), back.login()]
  const send = (path: string, number: string, sender = user, text = '.0') =>
    sender.post(`/api/ep/${path}`, { name: path }, { requestNumber: number.repeat(32) + text })

  expect(await send('entered', 'a')).toMatchObject({ result: 0 })
  refusal = ''
  const first = { result: 1, msg: '', count: 1 }
  // A repeated entry gets the stored answer. The added field names the number with the ending
  // under which it was booked, so a corrected try that ends in .1 still gets .0 back.
  const again = { ...first, repeated: `${'a'.repeat(32)}.0` }
  expect([await send('entered', 'a'), await send('entered', 'a')]).toEqual([first, again])
  // Somebody has corrected it meanwhile.
  expect(await send('entered', 'a', user, '.1')).toEqual(again)
  expect(await Promise.all([send('later', 'b'), send('later', 'b')])).toMatchObject([
    { count: 2 },
    { count: 2 },
  ])
  expect(await send('entered', 'c')).toMatchObject({ count: 3 })
  // Numbers are kept by farm and not by account: the same one is new on another farm, but known
  // when a colleague on this farm sends it.
  expect(await send('entered', 'a', other)).toMatchObject({ count: 4 })
  expect(await send('entered', 'a', back.login('ORG_PIG_OPR', user.farm))).toEqual(again)
  expect(await user.post('/api/ep/entered' as Known, { name: 'without a number' })).toMatchObject({
    count: 5,
  })

  // A name may have been changed by others since.
  await send('named', 'd')
  await send('named', 'd')
  expect(set).toHaveLength(2)

  const day = 86_400_000
  // After 29 days the answer is still kept. Two more days are past its time: the number books
  // anew, and the older answers are gone from the table, which leaves the new one alone.
  back.wait(29 * day)
  expect(await send('entered', 'a')).toEqual(again)
  back.wait(2 * day)
  expect(await send('entered', 'a')).toMatchObject({ count: 6 })
  expect(back.ctx.db.prepare('select count(*) from answered').pluck().get()).toBe(1)
})

it('an account stays logged in on its 100 latest phones', async () => {
  const back = testBackend([service])
  const user = back.login()
  const isIn = async (token: string) => (await user.get('/api/ep/plain/a', { token })).result === 1
  // Each session opens a millisecond after the last, so that their order in time is clear. With
  // the one from the log-in they make 101, and the oldest has to go.
  const phones = Array.from({ length: 100 }, () => {
    back.wait(1)
    return openSession(back.ctx, user.account)
  })
  expect([await isIn(user.token), await isIn(phones[0]), await isIn(phones[99])]).toEqual([false, true, true])
})

it('refuses strangers, observers, other farms and accounts without a farm', async () => {
  const back = testBackend([service])
  const observer = back.login('ORG_PIG_VIEW')
  const other = back.login()
  expect(await observer.post('/api/ep/write')).toMatchObject({ result: 0, msg: '抱歉 观察员无此权限' })
  expect(await other.post('/api/ep/write', {}, { unitId: String(observer.farm) })).toMatchObject({
    result: 0,
    msg: '没有该猪场的权限',
  })
  // A farm may be named in the header or in the body, and a foreign one is refused in either
  // place.
  expect(await other.post('/api/ep/write', { unitId: observer.farm })).toMatchObject({
    result: 0,
    msg: '没有该猪场的权限',
  })
  expect(await back.login('ORG_PG_ADMIN', 0).post('/api/ep/write')).toMatchObject({
    result: 0,
    msg: '请先填写猪场信息',
  })
  expect(
    (
      await back.app.inject({
        method: 'POST',
        url: '/api/ep/echo',
        payload: '{broken',
        headers: { token: other.token, 'content-type': 'application/json' },
      })
    ).json(),
  ).toMatchObject({ result: 0 })
  // Without a token the result is -1 and not 0, which sets a missing or expired log-in apart from
  // an ordinary refusal.
  expect((await back.app.inject({ method: 'POST', url: '/api/ep/write' })).json()).toEqual({
    result: -1,
    msg: '身份信息已过期',
  })
  back.wait(61 * 86_400_000)
  expect(await other.post('/api/ep/write')).toMatchObject({ result: -1 })
})

it('whatever gets into a page runs no script and is shown in no foreign frame', async () => {
  const { app } = testBackend([
    (_on, _ctx, inner) => inner.get('/page', (_request, reply) => sendPage(reply, '猪价', html``)),
  ])
  const { headers } = await app.inject('/page')
  expect(headers['content-security-policy']).toMatch(
    /script-src 'self';.*frame-ancestors 'self' http:\/\/127\.0\.0\.1:8300;/,
  )
})

it('on a full disk an entry is refused with its cause, and on one that may only be read people go on reading', async () => {
  const back = testBackend([service])
  const user = back.login()
  // The file may not grow beyond its present pages. Failure 4 finds no room for its blob, while
  // the small row that fail 0 writes still fits into a page that is there.
  back.ctx.db.pragma(`max_page_count = ${back.ctx.db.pragma('page_count', { simple: true })}`)
  expect(await user.post('/api/ep/write', { fail: 4 })).toMatchObject({
    result: 0,
    msg: expect.stringContaining('磁盘已满'),
  })
  expect(await user.post('/api/ep/write', { fail: 0 })).toMatchObject({ result: 1 })
  // From here on a write over this connection fails, so the read two hours later has to be
  // answered without one.
  back.ctx.db.pragma('query_only = on')
  back.wait(2 * 3_600_000)
  expect(await user.post('/api/ep/echo')).toMatchObject({ result: 1 })
})
