/*
 * Runs uploads against a test backend, both as complete forms and as handwritten multipart bodies
 * that can be held open or broken off. The cases cover the way of a picture from upload to
 * deletion, the refusals with their messages, the limits for each account, and the escaping of
 * names in drawn tiles. Refusals are answers with result 0, so the tests compare messages and not
 * status codes.
 */
import { PassThrough } from 'node:stream'
import { expect, it } from 'vitest'
import { pictures } from '.'
import { testBackend } from '../core/testing'
import { checkRoom } from './store'

/**
 * Only the beginning matters to the store, so a signature followed by zeros passes as a picture.
 * Each of these samples is far smaller than the 100 KB that the daily limit counts at least.
 */
const png = Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.alloc(40)])
const jpeg = Buffer.concat([Buffer.from('ffd8ffe0', 'hex'), Buffer.alloc(40)])
const webp = Buffer.from('RIFF\x10\0\0\0WEBPVP8 ', 'latin1')
const page = Buffer.from('<html><script>alert(1)</script></html>')

/**
 * Head of a file part for the handwritten bodies; the boundary that send declares is "part".
 */
const NAMED = 'Content-Disposition: form-data; name="file"; filename="sow.png"\r\n\r\n'

function farmWithPhone() {
  const back = testBackend([pictures])
  const user = back.login()
  return {
    ...back,
    ...user,
    // Given a PassThrough, the request stays unfinished until the test ends that stream, which
    // keeps its place among the running uploads taken.
    async send(payload: string | PassThrough) {
      const headers = { token: user.token, 'content-type': 'multipart/form-data; boundary=part' }
      return (
        await back.app.inject({ method: 'POST', url: '/api/qiniu/img-upload', headers, payload })
      ).json()
    },
    /** As the phone sends them: the token has a prefix here, and texts stand beside the files. */
    async upload(...files: Buffer[]) {
      const form = new FormData()
      files.forEach((bytes, i) => form.append(`file${i + 1}`, new Blob([new Uint8Array(bytes)]), 'sow.png'))
      form.append('enableSizeLimit', 'false')
      // Response encodes the form and supplies the content type with the matching boundary.
      const body = new Response(form)
      const answer = await back.app.inject({
        method: 'POST',
        url: '/api/qiniu/img-upload',
        headers: { token: `uic.token.${user.token}`, 'content-type': body.headers.get('content-type')! },
        payload: Buffer.from(await body.arrayBuffer()),
      })
      return answer.json()
    },
    // The query string must not disturb the lookup, as the route takes its name from the path
    // alone.
    fetch: (address: string) =>
      back.app.inject({ url: new URL(address).pathname + '?imageMogr2/thumbnail/100x120' }),
  }
}

it('uploaded pictures come back in their order, as what they are, until their owner deletes them', async () => {
  const phone = farmWithPhone()
  const { result, data } = await phone.upload(png, jpeg, webp)
  expect(result).toBe(1)
  const kept = await Promise.all(data.upFileName.map(phone.fetch))
  expect(kept.map(answer => answer.headers['content-type'])).toEqual([
    'image/png',
    'image/jpeg',
    'image/webp',
  ])
  expect(kept[1].rawPayload).toEqual(jpeg)

  const name = data.upFileName[0].split('/').pop()
  const refused = { result: 0, msg: '该图片不能删除' }
  // Three tries: another login may not delete the picture, a name with a path in front matches no
  // row, and the owner succeeds although the form carries further fields.
  expect(await phone.login().post('/api/qiniu/img-delete', { name })).toEqual(refused)
  expect(await phone.post('/api/qiniu/img-delete', { name: `../${name}` })).toEqual(refused)
  expect(await phone.post('/api/qiniu/img-delete', { auth: 'private', url: 'x', name })).toMatchObject({
    result: 1,
  })
  expect((await phone.fetch(data.upFileName[0])).statusCode).toBe(404)
})

// In the first case the valid picture is inserted before the page is refused, so the count of 0
// proves that the insert was undone. The second file list starts with 10 MB plus 48 bytes, just
// over the limit.
it.each([
  ['a page that calls itself a picture', [png, page], '仅支持图片文件，且不超过10MB'],
  [
    'a picture over 10 MB',
    [Buffer.concat([png, Buffer.alloc(10 * 1024 * 1024)]), png],
    '仅支持图片文件，且不超过10MB',
  ],
  ['five pictures', [png, png, png, png, png], '最多上传4张图片'],
  ['a form without pictures', [], '请选择图片'],
])('%s is refused, and nothing of its form is kept', async (_case, files, msg) => {
  const phone = farmWithPhone()
  expect(await phone.upload(...files)).toEqual({ result: 0, msg })
  expect(phone.ctx.db.prepare('select count(*) from picture').pluck().get()).toBe(0)
})

it('an account sends two forms at a time, and 200 MB or 2,000 pictures a day', async () => {
  const phone = farmWithPhone()
  // Two open streams hold both places, so the third form is refused although it is small and
  // valid.
  const slow = [new PassThrough(), new PassThrough()]
  const answers = slow.map(form => phone.send(form))
  expect(await phone.upload(png)).toEqual({ result: 0, msg: '图片正在上传，请等它们传完' })
  // latin1 turns each character into one byte, which keeps the picture's bytes intact.
  for (const form of slow) form.end(`--part\r\n${NAMED}${png.toString('latin1')}\r\n--part--\r\n`, 'latin1')
  expect((await Promise.all(answers)).map(({ result }) => result)).toEqual([1, 1])

  const who = { account: phone.account, farm: phone.farm, role: 'ORG_PG_ADMIN' } as const
  // The two small uploads count 100 KB each, so this fills the day to exactly 200 MB, which is
  // still allowed; one more picture goes over. A day later the first two no longer count. 2,100
  // small pictures count 210,000 KB against the 204,800 KB allowed.
  const rest = Buffer.alloc(200 * 1024 * 1024 - 2 * 100 * 1024)
  expect(() => checkRoom(phone.ctx, who, [rest])).not.toThrow()
  expect(() => checkRoom(phone.ctx, who, [rest, png])).toThrow('今天上传的图片太多，请明天再上传')
  phone.setDay('2026-06-17')
  expect(() => checkRoom(phone.ctx, who, [rest, png])).not.toThrow()
  expect(() => checkRoom(phone.ctx, who, Array(2100).fill(png))).toThrow('今天上传的图片太多，请明天再上传')
})

// Both bodies fail while the parts are being read, with something other than too many files, and
// so get the general message.
it.each([
  ['an upload that breaks off', `--part\r\n${NAMED}\x89PNG`],
  [
    'a form with more texts than any of the app',
    `${'--part\r\nContent-Disposition: form-data; name="text"\r\n\r\nx\r\n'.repeat(20)}--part--\r\n`,
  ],
])('%s is refused in words', async (_case, form) => {
  expect(await farmWithPhone().send(form)).toEqual({ result: 0, msg: '图片没有传完，请重新上传' })
})

it('a drawn tile shows any name as text', async () => {
  const { app } = testBackend([pictures])
  const tile = await app.inject({ url: `/drawn/${encodeURIComponent('猪瘟<b>&疫苗')}.svg` })
  expect(tile.headers['content-type']).toContain('image/svg+xml')
  expect(tile.body).toContain('猪瘟&lt;b&gt;&amp;疫苗</text>')
})
