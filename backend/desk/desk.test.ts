/*
 * Tests the desk through real requests: first the way from a farm's question to its answer, then
 * who is let in. The first test opens the desk with the signed key, keeps the cookie and follows
 * one question until it leaves the page. The second sends the same maintenance form with one
 * circumstance changed per case and looks at the status.
 */
import { expect, it } from 'vitest'
import { createFarm } from '../account/farm'
import { unreadMessages } from '../chat'
import { signatureOf } from '../core/signing'
import { testBackend } from '../core/testing'
import { desk } from '.'

const farm = {
  name: '<b>青山</b>猪场',
  contact: '李四',
  province: '湖南省',
  city: '长沙市',
  district: '浏阳市',
  address: '大瑶镇1号',
  lat: 28.1,
  lng: 113.6,
}

it('answers a question of the farm, and shows what the farm has typed as text', async () => {
  const { app, ctx, login } = testBackend([desk])
  // With farm 0 the account starts without one, so createFarm can make it.
  const { account } = login('ORG_PG_ADMIN', 0)
  const who = { account, farm: createFarm(ctx, account, farm), role: 'ORG_PG_ADMIN' } as const
  const host = 'localhost:8300'
  // The address that is printed at the start opens the desk; the browser keeps its key.
  const opened = await app.inject({ url: `/desk?key=${signatureOf(ctx, 'desk')}`, headers: { host } })
  // A browser sends back name and value without the attributes, so what follows the first
  // semicolon is cut off.
  const cookie = String(opened.headers['set-cookie']).split(';')[0]
  const page = async () => (await app.inject({ url: '/desk', headers: { host, cookie } })).body
  const reply = (text: string) =>
    app.inject({
      method: 'POST',
      url: '/desk/reply',
      headers: {
        host,
        cookie,
        origin: `http://${host}`,
        'content-type': 'application/x-www-form-urlencoded',
      },
      payload: new URLSearchParams({ channel: '1', text }).toString(),
    })

  expect(await page()).not.toContain('青山')
  // The text is stored as encodeURI leaves it, with % as %25, and the page has to decode it.
  ctx.db
    .prepare("insert into message (channel_id, account_id, author, text, at) values (1, ?, '青山', ?, 1)")
    .run(account, encodeURI('100%怎么填?'))
  expect(await page()).toMatch(/&lt;b&gt;青山.*100%怎么填/s)
  expect(unreadMessages(ctx, who)).toBe(1)
  // The blank reply must write nothing: unread answers stay at 1 and reach 2 with the next,
  // accepted reply.
  expect((await reply(' ')).body).toContain('请填写回复内容')
  expect((await reply('填 100 + 1')).statusCode).toBe(303)
  expect(unreadMessages(ctx, who)).toBe(2)
  // The desk has had the last word now, so the question is gone from the page.
  expect(await page()).not.toContain('青山')
})

const local = { host: 'localhost:8300', origin: 'http://localhost:8300', remoteAddress: '127.0.0.1' }
it.each([
  ['the person at the machine', {}, 303],
  ['somebody who was not given its address', { key: 'guessed' }, 403],
  [
    'a name that was pointed at this machine',
    { host: 'evil.test:8300', origin: 'http://evil.test:8300' },
    403,
  ],
  ['another computer', { remoteAddress: '192.168.1.9' }, 403],
  ['a form on another site', { origin: 'https://evil.test' }, 403],
  ['a request that does not say where it comes from', { origin: '' }, 403],
])('the desk lets in only its own page: %s', async (_whose, sender, status) => {
  const { app, ctx } = testBackend([desk])
  // What the case gives comes last and replaces the good values. An empty origin is left out of
  // the headers below.
  const { key, host, origin, remoteAddress } = { key: signatureOf(ctx, 'desk'), ...local, ...sender }
  const answer = await app.inject({
    method: 'POST',
    url: '/desk/maintenance',
    remoteAddress,
    headers: { host, cookie: `desk=${key}`, ...(origin && { origin }) },
    payload: { state: 'on' },
  })
  expect(answer.statusCode).toBe(status)
})
