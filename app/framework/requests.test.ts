// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ask, ExCommunication, type AnswerText } from './requests'
import { write } from './storage'

/**
 * Hoisted, since `vi.mock` runs before the imports and needs it. `confirm` answers 1, while
 * `askForRestart` goes on only with 0.
 */
const phone = vi.hoisted(() => ({
  toast: vi.fn(),
  confirm: vi.fn(async () => 1),
  networkState: vi.fn(async () => '1'),
  closeWindow: vi.fn(),
  openWindow: vi.fn(),
  openPopover: vi.fn(),
  restartApp: vi.fn(),
  exitApp: vi.fn(),
  run: vi.fn(),
  Middle: 5,
}))
vi.mock('@phone/page', () => phone)

const fetched = vi.fn()
const asked = () => fetched.mock.lastCall?.[0]
/** What the back-end answers: a record, a text as it stands, or an HTTP error. */
function backend(answer: object | string | number) {
  // Makes a new Response for each call, because a body can be read only once.
  fetched
    .mockReset()
    .mockImplementation(async () =>
      typeof answer === 'number'
        ? new Response('', { status: answer })
        : new Response(typeof answer === 'string' ? answer : JSON.stringify(answer)),
    )
}

beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
  vi.stubGlobal('fetch', fetched)
  backend({ result: 1 })
  // Has to follow the clearing: `baseOf` looks these entries up, and without a base address
  // `exchange` sends nothing.
  for (const key of ['QX_EP', 'QX_PigRecord2']) write(key, { api: 'http://farm' })
})

describe('addresses', () => {
  const words = { version: 'v1', eventWord: 'list', postfix: '1' }
  // An empty `params` array is still truthy, so the default form ends in '?'; with pairs it keeps
  // the last '&'. Form 3 cuts its last character if there is a '?', turning '?a=1&' into '?a=1'.
  // For `QX_PigRecord2` these two forms put array values in the path, so [31] becomes '/31'. Form
  // 6 puts no slash before an action given as text, hence '/api/diseaseslist'.
  it.each([
    ['QX_EP', 'ep', { action: 'ListBoar' }, '/api/ep/ListBoar.json'],
    ['QX_EP', 'ep', { action: 'ListBoar', params: [] }, '/api/ep/ListBoar.json?'],
    ['QX_EP', 'ep', { action: 'a', params: [{ unitId: '' }, { day: 3 }] }, '/api/ep/a.json?unitId=&day=3&'],
    [
      'QX_EP',
      'ep',
      { action: 'a', params: [{ ids: '1,2', zone: '+08&=#舍' }] },
      '/api/ep/a.json?ids=1,2&zone=%2B08%26%3D%23%E8%88%8D&',
    ],
    ['QX_PigRecord2', 'immune', { action: 'v1/del', params: [31], urlType: 3 }, '/api/immune/v1/del/31'],
    ['QX_PigRecord2', 'immune', { action: 'v1/all', params: [], urlType: 3 }, '/api/immune/v1/all'],
    ['QX_EP', 'ep', { action: 'v1/all', params: [{ a: 1 }], urlType: 3 }, '/api/ep/v1/all?a=1'],
    ['QX_EP', 'EP', { action: words, params: [{ page: 0 }], urlType: 2 }, '/api/ep/v1/list/1?page=0'],
    [
      'QX_EP',
      '',
      {
        action: { ...words, applicationName: 'rest', moduelName: 'price' },
        params: { gb: 11, x: 2 },
        urlType: 4,
      },
      '/rest/price/v1/list?gb=11&x=2',
    ],
    [
      'QX_EP',
      '',
      { action: 'days/flgj', domain: 'chkin', version: 'v1', params: [], urlType: 5 },
      '/api/chkin/v1/days/flgj?',
    ],
    [
      'QX_PigRecord2',
      'diseases',
      { action: words, params: [{ page: 0, size: 10 }], urlType: 6 },
      '/api/diseases/v1/list/1?page=0&size=10',
    ],
    [
      'QX_PigRecord2',
      'diseases',
      { action: { version: 'v1', eventWord: 'add' }, params: [{}], urlType: 6 },
      '/api/diseases/v1/add?',
    ],
    ['QX_PigRecord2', 'diseases', { action: 'list', urlType: 6 }, '/api/diseaseslist'],
  ])('%s %s %o', (key, domain, indata, address) => {
    // `Post` sends the address as `urlFactory` built it, and nothing in `exchange` or `answerTo`
    // waits before `send`, so it can be checked straight away.
    new ExCommunication(key, domain).Post(indata, vi.fn(), vi.fn())
    expect(asked()).toBe(`http://farm${address}`)
  })
})

it('awaits an operation of a service object', async () => {
  backend({ result: 1, data: [4] })
  const service = new ExCommunication('QX_EP', 'ep')
  // Without call data a plain instance hands over the text, which `ask` parses. The arrow function
  // holds on to `service`, as `ask` calls the operation without a `this`.
  const list = (
    month: string,
    success: (text: AnswerText<{ result: number; data: number[] }>) => void,
    failure: () => void,
  ) => service.Get({ action: 'list', params: [{ month }] }, success, failure)
  const answer = await ask(list, '2018-03')
  // The sum also needs `ask` to have taken the record type out of `AnswerText`, or it wouldn't
  // pass the type check.
  expect(answer.data[0] + 1).toBe(5)
})
