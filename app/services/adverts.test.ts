// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import { QX_adv } from './adverts'

vi.mock('@phone/page')

/**
 * The parameters are named only to give `mock.calls` their types. Each call gets a new response,
 * because a body can be read only once.
 */
const fetched = vi.fn(async (_address: string, _request: RequestInit) => new Response('{"success":true}'))
beforeEach(() => {
  fetched.mockClear()
  vi.stubGlobal('fetch', fetched)
  // Clearing also takes away the service's address, so a test has to write `QX_CMS_ADV` before
  // anything can be sent to the service.
  localStorage.clear()
  localStorage.setItem('mytoken', 'secret')
  write('pigfarm', { curPigfarmId: '7' })
})
/**
 * Turns the pair of callbacks into a promise; a call to `failure` rejects it and fails the test.
 */
const answered = (ask: (success: () => void, failure: () => void) => void) =>
  new Promise<void>((success, failure) => ask(success, failure))

it('tells the session to its own service, and not to the host that an advert leads to', async () => {
  write('QX_CMS_ADV', { api: 'http://farm' })
  await answered((...heard) => QX_adv.getAdvDetail('http://farm/detail/1', ...heard))
  await answered((...heard) => QX_adv.getAdvDetail('http://shop.example/detail/1', ...heard))
  // Both requests go out and differ in their headers: the first address shares the origin of the
  // service, the second doesn't.
  expect(fetched.mock.calls.map(([, { headers }]) => headers)).toEqual([
    expect.objectContaining({ token: 'secret', unitId: '7' }),
    expect.not.objectContaining({ token: 'secret' }),
  ])
})

it('reports a share with the number of its platform, if it has one', async () => {
  const share = {
    modelName: 'pigrecord',
    shareUrl: 'http://farm/prices',
    shareType: 2,
    shareTitle: '猪价信息',
    shareTargetId: '430100',
  }
  const report = (sharePlat: string) =>
    answered((...heard) => QX_adv.shareCallBack({ ...share, sharePlat }, ...heard))
  // Called without `answered`, since neither callback runs here and the wait would never end.
  QX_adv.shareCallBack({ ...share, sharePlat: 'weixin' }, vi.fn(), vi.fn())
  expect(fetched).not.toHaveBeenCalled() // the service's address isn't known

  write('QX_CMS_ADV', { api: 'http://farm' })
  await report('weixin')
  await report('telegraph')
  const [known, unknown] = fetched.mock.calls.map(([, { body }]) => JSON.parse(String(body)))
  expect(known).toMatchObject({ userId: '7', model: 'pigrecord', shareType: 2, shareToTargert: 1 })
  // No number is found for 'telegraph', and `JSON.stringify` leaves out a field that is undefined.
  expect(unknown).not.toHaveProperty('shareToTargert')
})
