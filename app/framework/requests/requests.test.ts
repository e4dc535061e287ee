// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { connectFail, ExApp } from '../messages'
import { ask, type AnswerText } from './index'
import { ExCommunication } from './ExCommunication'
import { ExCommunication_mall } from './ExCommunication_mall'
import { ExCommunication_points } from './ExCommunication_points'
import { ExCommunication_v2 } from './ExCommunication_v2'
import { write } from '../storage'

const phone = vi.hoisted(() => ({
  toast: vi.fn(),
  alert: vi.fn(async () => 0),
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
  for (const key of ['QX_EP', 'QX_PigRecord2'] as const) write(key, { api: 'http://farm' })
})

describe('addresses', () => {
  const words = { version: 'v1', eventWord: 'list', postfix: '1' }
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
    new ExCommunication(key, domain).Post(indata, vi.fn(), vi.fn())
    expect(asked()).toBe(`http://farm${address}`)
  })
})

type Asker = Pick<ExCommunication<'true'>, 'Get' | 'Post'>
/** Which callback a request ended in, with what. A second callback would come within the same moment. */
async function outcome(service: Asker, method: 'Get' | 'Post' = 'Post', callBackData?: string) {
  const heard: unknown[][] = []
  service[method](
    { action: 'list' },
    (...given) => heard.push(['success', ...given]),
    (...given) => heard.push(['failure', ...given]),
    callBackData,
  )
  await vi.waitFor(() => expect(heard).not.toEqual([]))
  await new Promise(resolve => setTimeout(resolve, 5))
  expect(heard).toHaveLength(1)
  expect(localStorage.getItem('RequestCount')).not.toBe('1')
  return heard[0].filter(given => given !== undefined)
}
const plain = () => new ExCommunication('QX_EP', 'ep') as unknown as Asker
const compatible = () => new ExCommunication('QX_EP', 'ep', 'true')
const versioned = () => new ExCommunication_v2('QX_EP', 'bulletin')

describe('answers', () => {
  const done = { result: 1, data: [7] }
  const refused = { result: 0, msg: '耳标已存在' }
  it.each([
    ['plain', plain, done, 'success', JSON.stringify(done)],
    ['plain', plain, refused, 'success', JSON.stringify(refused)],
    ['compatible', compatible, done, 'success', done],
    ['compatible', compatible, refused, 'failure', refused],
    ['versioned', versioned, refused, 'failure', refused],
  ])('%s caller, %s: %o', async (_, caller, answer, callback, given) => {
    backend(answer)
    expect(await outcome(caller())).toEqual([callback, given])
  })

  it('gives call data back and then records to a plain caller too', async () => {
    backend(done)
    expect(await outcome(plain(), 'Get', 'page 2')).toEqual(['success', done, 'page 2'])
  })

  it('asks once for a new log-in, and again in the next session', async () => {
    backend({ result: -1 })
    for (const caller of [plain(), compatible(), versioned()])
      expect(await outcome(caller)).toEqual(['failure', ''])
    expect(phone.confirm.mock.calls).toEqual([['提示', '身份信息已过期,请重新登录!', ['好的']]])
    await connectFail('发送失败')
    expect(phone.toast).not.toHaveBeenCalled()

    ExApp.clearCatcheData()
    phone.confirm.mockResolvedValueOnce(0)
    localStorage.setItem('mytoken', 'old')
    await outcome(plain())
    expect(phone.openWindow).toHaveBeenCalledWith('QX_login')
    expect(localStorage.getItem('mytoken')).toBeNull()
  })
})

describe('without an answer', () => {
  const empty = { result: 0, msg: '' }
  it.each([
    ['an error of the back-end', () => backend(500)],
    ['the page of another server', () => backend('<!doctype html>')],
    ['no record', () => backend('null')],
    ['no network', () => fetched.mockRejectedValue(new TypeError('Failed to fetch'))],
    ['no base address', () => localStorage.removeItem('QX_EP')],
  ])('%s: one callback, and the user knows', async (_, fail) => {
    fail()
    expect(await outcome(plain())).toEqual(['failure', ''])
    expect(phone.toast.mock.calls).toEqual([['亲,有点卡呢~', 2000, 5]])
    expect(await outcome(compatible(), 'Get')).toEqual(['failure', empty])
    expect(await outcome(versioned(), 'Get')).toEqual(['failure', empty])
    expect(phone.toast).toHaveBeenCalledTimes(3)
  })

  it('says when the phone is offline', async () => {
    backend(500)
    phone.networkState.mockResolvedValueOnce('-1')
    await outcome(versioned())
    expect(phone.toast).toHaveBeenCalledWith('当前网络不可用,请检查网络设置', 2000, 5)
  })

  it('offers a restart when the address of a module is missing in its entry', async () => {
    phone.confirm.mockResolvedValueOnce(0)
    write('QX_EP', { domain: 'ep' })
    expect(await outcome(plain())).toEqual(['failure', ''])
    expect(phone.restartApp).toHaveBeenCalled()
    expect(fetched).not.toHaveBeenCalled()
  })
})

it('refuses the same address within 800 ms, once it is on record', async () => {
  const address = 'http://farm/api/ep/list.json'
  write('lastUrlInfo', { lastUrl: address, lasttime: Date.now() - 700 })
  expect(await outcome(plain())).toEqual(['failure', '重复请求!'])
  write('lastUrlInfo', { lastUrl: address, lasttime: Date.now() - 900 })
  expect((await outcome(plain()))[0]).toBe('success')
  expect(await outcome(plain())).toEqual(['failure', '重复请求!'])
  // The phone's clock was set back.
  write('lastUrlInfo', { lastUrl: address, lasttime: Date.now() + 3_600_000 })
  expect((await outcome(plain()))[0]).toBe('success')
})

it('sends also when the store is full', async () => {
  const store = localStorage
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.getItem(key),
    removeItem: (key: string) => store.removeItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  expect(await outcome(plain())).toEqual(['success', '{"result":1}'])
  vi.stubGlobal('localStorage', store)
})

it('sends the points pages back to the log-in when their session has expired', async () => {
  const heard = vi.fn()
  const days = { action: 'days/flgj', domain: 'chkin', version: 'v1', params: [] }
  const ask = () => new ExCommunication_points('QX_EP').Get(days, heard, heard)
  backend({ result: -9 })
  ask()
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('{"result":-9}', undefined))
  ask()
  expect(heard).toHaveBeenLastCalledWith('')

  localStorage.removeItem('lastUrlInfo')
  backend({ result: -1 })
  ask()
  await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('QX_login'))
  expect(heard).toHaveBeenCalledTimes(2)
})

it.each([
  [-1, phone.toast, phone.openWindow],
  [-9, phone.alert, phone.exitApp],
])('the mall ends the session at %i, and its page has nothing to add', async (result, told, left) => {
  write('QX_MARK', { api: 'http://farm' })
  localStorage.mytoken = 'old'
  backend({ result, msg: '身份信息已过期' })
  const problem = await new Promise(failure =>
    new ExCommunication_mall().Get('order/list', {}, vi.fn(), failure),
  )
  expect(problem).toEqual({ result: 0, msg: '' })
  await vi.waitFor(() => expect(left).toHaveBeenCalledOnce())
  expect(told).toHaveBeenCalledOnce()
  expect(localStorage.mytoken).toBeUndefined()
})

it('a correction names the earlier ones from its form that had no answer', async () => {
  const correct = async (rmdId: number, days: number) => {
    localStorage.removeItem('lastUrlInfo')
    const correction = { rmdId, days, shown: { days: 21 } }
    const { Post } = new ExCommunication('QX_EP', 'ep')
    await new Promise<unknown>(heard => Post({ action: 'correct', reqData: correction }, heard, heard))
    return JSON.parse(fetched.mock.lastCall![1].body).tried?.map((one: typeof correction) => one.days)
  }
  backend(500)
  expect(await correct(1, 22)).toBeUndefined()
  expect(await correct(1, 23)).toEqual([22])
  expect(await correct(2, 24)).toBeUndefined()
  backend({ result: 1 })
  expect(await correct(1, 22)).toBeUndefined()
  expect(await correct(1, 21)).toBeUndefined()
})

it('awaits an operation of a service object', async () => {
  backend({ result: 1, data: [4] })
  const service = new ExCommunication('QX_EP', 'ep')
  const list = (
    month: string,
    success: (text: AnswerText<{ result: number; data: number[] }>) => void,
    failure: () => void,
  ) => service.Get({ action: 'list', params: [{ month }] }, success, failure)
  const answer = await ask(list, '2018-03')
  expect(answer.data[0] + 1).toBe(5)
})
