// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { read, write } from '@/framework/storage'
import { leave, open, phone } from '@/testPage'
import QX_Default from './pages/QX_Default.vue'
import { zoneText } from './startup'

/**
 * Hoisted like the two objects below, because the mock factories run before the imports of this
 * file.
 */
const files = vi.hoisted(() => ({
  fileExists: vi.fn(async () => true),
  deleteFile: vi.fn(),
  download: vi.fn((..._what: unknown[]) => ({ completed: Promise.resolve(true) })),
  installPackage: vi.fn(async () => true),
  // Builds the address from the path, so the source of the cover tells which file is shown.
  addressOfFile: async (path: string) => `blob:${path}`,
}))
const pictures = vi.hoisted(() => ({
  clearPictureCache: vi.fn(),
  // Reports each picture as arrived at once, under a path made from its name: new.svg becomes
  // /icache/new.svg.
  cachePictures: async (urls: string[], { arrived }: { arrived(path: string, url: string): void }) =>
    urls.forEach(url => arrived(`/icache/${url}`, url)),
}))
const push = vi.hoisted(() => ({
  onPush: vi.fn(),
  stopPush: vi.fn(),
  resumePush: vi.fn(),
  setPushAlias: vi.fn(async () => ({ result: 0 })),
}))
vi.mock('@phone/page')
Object.assign(phone.here, { window: 'root', popover: '' })
vi.mock('@phone/files', () => files)
vi.mock('@phone/pictures', () => pictures)
vi.mock('@phone/push', () => push)

/** What the services answer, by the end of the address; all else is not found. */
let answers: Record<string, object>
/**
 * Looks into `answers` at each request, so a test can change a service between two taps. The first
 * key found in the address wins.
 */
const asked = vi.fn(async (address: string) => {
  const answer = Object.entries(answers).find(([end]) => address.includes(end))
  return answer ? Response.json(answer[1]) : new Response('', { status: 404 })
})
const timesAsked = (end: string) => asked.mock.calls.filter(([address]) => address.includes(end)).length

const farm = { result: 1, token: 'new', mobile: '13800000001', UnitId: 7, Address: '一号路', data: '[]' }
/**
 * The space before the address is deliberate: the download must be asked for without it.
 */
const UPDATE = { version: '2.0.0', must: 1, description: '更快', downloadUrl: ' http://farm/app.apk' }

beforeEach(() => {
  vi.stubGlobal('fetch', asked)
  // Built anew for each test, since the tests replace and delete answers.
  answers = {
    'get-env-data': { data: [{ QX_UIC: { api: 'http://farm' } }, { QX_CMS_ADV: { api: 'http://farm' } }] },
    checkAPPDateTime: { result: 1, data: { diffDateTime: 250 } },
    'check-update': {},
    'get-dynamic-cover': { success: true, result: { data: { version: '1', imgs: [], showUrl: '' } } },
    UserLogin: farm,
  }
})

async function start() {
  open(QX_Default)
  // The clock is set after the addresses have been saved, so once its value is there the addresses
  // are too.
  await vi.waitFor(() => expect(localStorage.getItem('timeCache')).not.toBeNull())
}
/** Twice, as impatient fingers do. */
function tapCover() {
  const button = [...document.querySelectorAll('button')].find(found => found.textContent === '点击进入')!
  button.click()
  button.click()
}

it('starts with the clock and the addresses of the back-end, and without what a killed app has left', async () => {
  // Left behind by an earlier run; the start has to remove it.
  write('remindPop', { data: {} })
  await start()
  expect(localStorage.getItem('timeCache')).toBe('250')
  expect(read('QX_UIC')).toEqual({ api: 'http://farm' })
  expect(read('appInfo')).toEqual({ appVersion: '1.0.0', appId: 'FLGJ' })
  expect(localStorage.getItem('remindPop')).toBeNull()
  // Differs from the first 250, so the wait below ends only when the message has had the clock set
  // again.
  answers.checkAPPDateTime = { result: 1, data: { diffDateTime: 86_400_000 } }
  phone.publish('clockChanged')
  await vi.waitFor(() => expect(localStorage.getItem('timeCache')).toBe('86400000'))
})

// A negative number is a clock ahead of UTC: -345 is 5 hours and 45 minutes, thus +0545, and 570
// is 9 hours and 30 minutes, thus -0930.
it.each([
  [-480, '+0800'],
  [-345, '+0545'],
  [570, '-0930'],
  [0, '-0000'],
])('names a zone whose clock is %i minutes behind UTC %s', (behind, text) => {
  expect(zoneText(behind)).toBe(text)
})

describe('a tap on the cover', () => {
  it.each([
    ['no session', {}, 'QX_login', null],
    ['a farm', farm, 'QX_index_main', null],
    ['a farm without an address', { ...farm, Address: '' }, 'QX_pigfarm_manage', 'true'],
    ['an expired session', { result: 0, msg: '登录已过期' }, 'QX_login', null],
  ])('with %s leads on once', async (_, answer, window, firstRun) => {
    await start()
    // The sample without a session answers an empty object and gets no token; the others start
    // with an old one.
    if ('result' in answer) localStorage.setItem('mytoken', 'kept')
    answers.UserLogin = answer
    tapCover()
    await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalled())
    // The whole list of calls is compared, so the second click of `tapCover` must not open another
    // window.
    expect(phone.openWindow.mock.calls).toEqual([[window]])
    expect(localStorage.getItem('FirstModle')).toBe(firstRun)
    // A successful log-in replaces the kept token by the one of the answer, and an expired session
    // loses it.
    expect(localStorage.getItem('mytoken')).toBe(window === 'QX_login' ? null : 'new')
  })

  it('waits for the end of maintenance', async () => {
    await start()
    localStorage.setItem('mytoken', 'kept')
    // Any answer found at this address means maintenance, even an empty one. Deleting it brings
    // back the 404, and the next tap gets through.
    answers.flgjmaintain = {}
    tapCover()
    await vi.waitFor(() => expect(phone.openPopover).toHaveBeenCalled())
    // The kept token must not be tried while maintenance lasts.
    expect(timesAsked('UserLogin')).toBe(0)
    delete answers.flgjmaintain
    tapCover()
    await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('QX_index_main'))
  })

  it('loads a required version anew when it was broken off, and lets nobody in before it is installed', async () => {
    answers['check-update'] = { result: -9, data: UPDATE }
    await start()
    await vi.waitFor(() => expect(phone.openPopover).toHaveBeenCalled())
    localStorage.setItem('mytoken', 'kept')
    // The mark of a download that was broken off; it turns to 1 when a later one is complete.
    localStorage.setItem('downLoadSucc', '0')
    // The first download fails, the question is answered with a new attempt, and the second one
    // succeeds by the default of the mock.
    files.download.mockReturnValueOnce({ completed: Promise.resolve(false) })
    tapCover()
    await vi.waitFor(() => expect(localStorage.getItem('downLoadSucc')).toBe('1'))
    expect(phone.confirm).toHaveBeenCalledWith('提示', '下载出错,是否重新下载', ['重新下载', '取消'])
    // Both attempts use the trimmed address and the same file, which is named after the new
    // version.
    expect(files.download.mock.calls.map(([address, path]) => [address, path])).toEqual(
      Array(2).fill(['http://farm/app.apk', '/sdcard/丰栏管家2.0.0.apk']),
    )
    // Installing may follow the download with a delay, so the wait is longer than the default.
    await vi.waitFor(() => expect(files.installPackage).toHaveBeenCalledOnce(), 5000)
    expect(timesAsked('UserLogin')).toBe(0)
    tapCover()
    await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('QX_index_main'))

    leave()
    // Forgets the popover of the first start. The service still reports the update, yet the second
    // start must not offer it again.
    phone.openPopover.mockClear()
    await start()
    expect(phone.openPopover).not.toHaveBeenCalled()
  })
})

it('shows at the next start a cover that has arrived, and forgets old ones with a new set', async () => {
  localStorage.setItem('QX_CMS_ADV', '"http://farm"')
  // The service answers with version 2 below, which makes the stored set with version 1 an old
  // one.
  write('defauImgCache', { defauImg: 'old.svg', curVersion: '1' })
  write('cacheList', [{ picUrl: 'old.svg', cacheUrl: '/icache/old.svg' }])
  answers['get-dynamic-cover'] = {
    success: true,
    result: { data: { version: '2', imgs: [{ url: 'new.svg' }] } },
  }
  await start()
  const cover = () => document.querySelector('main img')?.getAttribute('src')
  // This start still shows the stored picture, while the new set is loaded behind it.
  expect(cover()).toBe('blob:/icache/old.svg')
  // The new entry takes the place of the old one instead of joining it.
  await vi.waitFor(() =>
    expect(read('cacheList')).toEqual([{ picUrl: 'new.svg', cacheUrl: '/icache/new.svg' }]),
  )
  expect(pictures.clearPictureCache).toHaveBeenCalledOnce()
  leave()
  await start()
  await vi.waitFor(() => expect(cover()).toBe('blob:/icache/new.svg'))
})
