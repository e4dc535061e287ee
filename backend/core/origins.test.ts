/*
 * Sends requests with various `host`, `x-forwarded-proto` and `origin` headers through a test
 * backend, and checks which addresses its answers carry and which origins may read them. A small
 * service stands in for the real ones: one action answers with the environment, the other with
 * picture addresses. Both get their address from the request at hand, or from PUBLIC_URL where
 * that is set.
 */
import { expect, it } from 'vitest'
import { getEnvData } from '@contract/account'
import { gives, post } from '@contract/action'
import { Text } from '@contract/fields'
import { environment } from '../account/environment'
import { shownPicture } from '../community/people'
import { pictureAddress } from '../pictures/store'
import type { Service } from './server'
import { testBackend } from './testing'

const pictures = post('/api/ep/pictures' as '/api/ep/addPigBorn', { head: Text }, gives<{ data: string[] }>())
const service: Service = (on, ctx) => {
  on.open(getEnvData, () => ({ data: environment(ctx) }))
  on.open(pictures, async ({ head }) => {
    // Gives up the turn before the addresses are built, so the test also proves that the request's
    // address outlasts an `await`.
    await new Promise(setImmediate)
    return { data: [pictureAddress(ctx, 'sow.png'), shownPicture(ctx, head)] }
  })
}
function backend(publicUrl = '') {
  const { ctx, app } = testBackend([service])
  // Set after the backend is built, which is enough because `addressFor` reads the setting anew
  // for each request.
  ctx.settings.publicUrl = publicUrl
  return app
}

// Each row holds a label, the headers, then the expected first and second address. The second is
// one port higher: https without a port counts as 443, so it becomes 444. The last three rows fail
// the address check by a sign no host may have, by length and by protocol, and fall back to
// 127.0.0.1.
it.each([
  [
    'an address that came late',
    { host: '192.168.1.5:8300' },
    'http://192.168.1.5:8300',
    'http://192.168.1.5:8301',
  ],
  ['a name', { host: 'farm.lan:8300' }, 'http://farm.lan:8300', 'http://farm.lan:8301'],
  [
    'a proxy on this machine',
    { host: 'farm.example', 'x-forwarded-proto': 'https' },
    'https://farm.example',
    'https://farm.example:444',
  ],
  ['nonsense', { host: 'a<b' }, 'http://127.0.0.1:8300', 'http://127.0.0.1:8301'],
  ['a name without end', { host: 'a'.repeat(14_000) }, 'http://127.0.0.1:8300', 'http://127.0.0.1:8301'],
  [
    'a way that no phone knows',
    { host: 'farm.lan', 'x-forwarded-proto': 'gopher' },
    'http://127.0.0.1:8300',
    'http://127.0.0.1:8301',
  ],
])(
  'whoever reaches the system by %s gets its services, pages and pictures there',
  async (_, headers, first, second) => {
    const app = backend()
    const { data } = (await app.inject({ url: '/api/uic/get-env-data', headers })).json()
    expect(Object.assign({}, ...data)).toMatchObject({
      QX_EP: { api: first },
      QX_POINTS: { moduleurl: second },
    })

    const picturesWith = async (head: string) =>
      (await app.inject({ method: 'POST', url: '/api/ep/pictures', headers, payload: { head } })).json().data
    // A picture of the system's own, stored under an address it had earlier, comes back under the
    // one just reached.
    expect(await picturesWith('http://169.254.7.7:8300/icon-192.png')).toEqual([
      `${first}/pic/sow.png`,
      `${first}/icon-192.png`,
    ])
    // A picture on a foreign host is dropped, so that showing it tells that host nothing.
    expect(await picturesWith('http://foreign.test/who-reads-this.png')).toEqual([`${first}/pic/sow.png`, ''])
  },
)

// Without PUBLIC_URL the host reached counts, on its own port and the next, with the same
// protocol. With PUBLIC_URL only that address counts, even for a request that came by farm.lan.
it.each([
  ['', 'http://farm.lan:8300', true],
  ['', 'http://farm.lan:8301', true],
  ['', 'http://farm.lan:9000', false],
  ['', 'https://farm.lan:8301', false],
  ['', 'http://foreign.test:8300', false],
  ['https://farm.example', 'https://farm.example:444', true],
  ['https://farm.example', 'http://farm.lan:8300', false],
])('with PUBLIC_URL "%s", pages of %s may read answers: %s', async (publicUrl, origin, may) => {
  const headers = { host: 'farm.lan:8300', origin }
  const { headers: answer } = await backend(publicUrl).inject({ url: '/api/uic/get-env-data', headers })
  expect(answer['access-control-allow-origin']).toBe(may ? origin : undefined)
})
