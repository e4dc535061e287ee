// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import * as page from '@phone/page'
import { ExLoader } from './loader'
import { ExApp, ExMsg, ExMsg_mall } from './messages'

// Toasts, dialogs and popovers are recorded by the mock, while the loader works on the real
// document and localStorage.
vi.mock('@phone/page')
const phone = vi.mocked(page)

beforeEach(() => {
  localStorage.clear()
  // The loader also counts this page's own requests in a variable that clearing localStorage
  // doesn't reach. One left over from an earlier test would make the last test end at 0 instead of
  // 1.
  ExLoader.ClearCount()
  document.body.innerHTML = ''
  vi.clearAllMocks()
})

it('keeps texts to itself that help nobody, but not from those who look for faults', () => {
  for (const text of ['获取猪场信息失败', '登陆超时', '', undefined]) ExMsg.OpenToastMsg(5, text, 2000, true)
  expect(phone.toast).not.toHaveBeenCalled()
  // The mall's list lacks 超时, so the text that the farm pages held back is shown here.
  // zqOpenToastMsg doesn't look at the list at all.
  ExMsg_mall.OpenToastMsg(5, '登陆超时', 2000)
  ExMsg.zqOpenToastMsg(5, '检查更新失败', 2000)
  expect(phone.toast.mock.calls).toEqual([
    ['登陆超时', 2000, 5],
    ['检查更新失败', 2000, 5],
  ])
  localStorage.setItem('DebugSwitch', 'true')
  ExMsg.OpenToastMsg(5, '获取猪场信息失败', 2000, true)
  expect(phone.confirm).toHaveBeenCalledWith('提示', '获取猪场信息失败', ['知道了'])
})

it('shows the maintenance notice while there is one', async () => {
  const stop = vi.fn()
  const pass = vi.fn()
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  await ExApp.checkIsMaintenance(stop, pass)
  expect([stop.mock.calls.length, pass.mock.calls.length]).toEqual([0, 1])
  localStorage.setItem('lastUrlInfo', JSON.stringify({ lastUrl: '/flgjmaintain.txt', lasttime: Date.now() }))
  await ExApp.checkIsMaintenance(stop, pass)
  expect(pass, 'asked again at once').toHaveBeenCalledTimes(2)
  // A record at most 800 ms old for the same address would lead straight to `pass`, without a
  // fetch.
  localStorage.removeItem('lastUrlInfo')
  vi.stubGlobal('fetch', async () => new Response('维护中'))
  await ExApp.checkIsMaintenance(stop, pass)
  expect([stop.mock.calls.length, pass.mock.calls.length]).toEqual([1, 2])
  expect(phone.openPopover).toHaveBeenCalledWith('QX_serveShutPOP', 'QX_serveShutPOP')
})

it('covers the page until at most one request of any window is open', () => {
  const covered = () => !document.getElementById('Loader')!.classList.contains('uhide')
  ExLoader.Create()
  for (let request = 0; request < 3; request++) ExLoader.IncCount()
  ExLoader.DecCount()
  // Two are open, so the overlay stays and the wish to go is remembered. The next DecCount brings
  // the count to 1 and calls Hide itself.
  ExLoader.Hide()
  expect(covered()).toBe(true)
  ExLoader.DecCount()
  expect(covered()).toBe(false)
})

it('takes the open requests of a page that closes off the shared count', () => {
  localStorage.setItem('RequestCount', '1')
  ExLoader.IncCount()
  ExLoader.IncCount()
  // Of three counted requests two are this page's own, so 3 - 2 leaves the other window's one.
  dispatchEvent(new Event('pagehide'))
  expect(localStorage.getItem('RequestCount')).toBe('1')
})
