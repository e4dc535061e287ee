// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import * as page from '@phone/page'
import { read, write } from '@/framework/storage'
import { Action, WeixinComm, WeixinCommShared, type PayRecord, type ShareRecord } from './messenger'

/**
 * Hoisted, because the factory of the mock below runs before the imports of this file. By default
 * the messenger is installed (0), sharing and paying succeed, and a held token is good; a refresh
 * is what fails.
 */
const messenger = vi.hoisted(() => ({
  registerApp: vi.fn(),
  isInstalled: vi.fn(async () => 0),
  installPage: async () => 'https://store/messenger',
  supportsPay: async () => 0,
  shareLink: vi.fn(async () => 0),
  payWithMessenger: vi.fn(async (_order: string) => ({ errCode: 0 })),
  // The state is drawn at random for each log-in and the code is dropped unless the same state
  // comes back, so the mock has to echo it.
  authorise: async (state: string) => ({ errCode: 0, code: 'code', state }),
  exchangeCode: vi.fn(async () => ({ openid: 'me', access_token: 'a', refresh_token: 'r' })),
  checkToken: vi.fn(async () => ({ errcode: 0 })),
  refreshTokens: async () => ({ errcode: 40001 }),
  userInfo: async (_token: string, openid: string) => ({ openid, nickname: '王', headimgurl: 'http://me' }),
}))
vi.mock('@phone/page')
const phone = vi.mocked(page)
vi.mock('@phone/messenger', () => messenger)

const reports = vi.fn()
// Clears the recorded calls and keeps the default answers. The Messenger objects live as long as
// their module, so what they remember of the last share outlasts a test.
beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  // After the clearing, which would take the address of the report away again.
  write('QX_CMS_ADV', { api: 'http://adverts' })
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    // Keeps the parsed body, so that a test can compare the fields of a report instead of its
    // text.
    reports(JSON.parse(body))
    return new Response('{"result":1}')
  })
})

/**
 * The quotes in the title have to survive the JSON of the report.
 */
const prices: ShareRecord = {
  title: '"成都"猪价',
  shareUrl: 'http://farm/share/7',
  modelName: 'pigrecord',
  shareType: 'price',
  targetId: '510100',
}

it('reports what has been shared, and then the choice of the target closes', async () => {
  await WeixinComm.weixinInit(Action.Share, prices, '1')
  expect(messenger.shareLink).toHaveBeenCalledWith(
    expect.objectContaining({ link: prices.shareUrl, title: prices.title, scene: 1 }),
  )
  expect(phone.toast).toHaveBeenCalledWith('分享成功！')
  // The popover closes in the callback of the report, which `weixinInit` doesn't wait for.
  await vi.waitFor(() => expect(phone.closePopover).toHaveBeenCalledWith('QX_sharePop'))
  expect(reports).toHaveBeenCalledWith(
    expect.objectContaining({ shareTitle: prices.title, shareType: 2, shareTargetId: '510100' }),
  )

  // A failed share closes the popover itself and sends no report: two closings by now, but still
  // one report.
  messenger.shareLink.mockResolvedValueOnce(-2)
  await WeixinComm.weixinInit(Action.Share, prices, '0')
  expect(phone.toast).toHaveBeenLastCalledWith('分享失败！')
  expect(phone.closePopover).toHaveBeenCalledTimes(2)
  expect(reports).toHaveBeenCalledTimes(1)

  // Without a record the last one is shared again, this time to the target given here.
  await WeixinComm.weixinInit(Action.Share, undefined, '1')
  expect(messenger.shareLink).toHaveBeenLastCalledWith(
    expect.objectContaining({ link: prices.shareUrl, scene: 1 }),
  )

  // An empty address ends the share before the messenger is called, so the count stays at the
  // three shares above.
  await WeixinComm.weixinInit(Action.Share, { ...prices, shareUrl: '' }, '0')
  expect(phone.alert).toHaveBeenCalledWith('提示', '获取分享数据出错')
  expect(messenger.shareLink).toHaveBeenCalledTimes(3)
})

// Codes -1 and -2 leave the payment open, so `isPaid` is asked and its yes turns a cancelled
// payment into a paid one. With -6 it isn't asked, even though it would say yes: no toast, and the
// shop hears nothing.
it.each<{ errCode: number; isPaid?: boolean; toast?: string; told?: string }>([
  { errCode: 0, toast: '支付成功！', told: 'paid 0' },
  { errCode: -1, toast: '交易失败,请重试！', told: 'failed -1' },
  { errCode: -2, toast: '交易已取消！', told: 'failed -2' },
  { errCode: -2, isPaid: true, toast: '支付成功！', told: 'paid 0' },
  { errCode: -6, isPaid: true },
])('tells the shop how a payment with code $errCode has ended', async ({ errCode, isPaid, toast, told }) => {
  const heard: string[] = []
  const order: PayRecord = {
    param: { amount: 12 },
    // Gives false where the sample names nothing. Null would end the payment without a toast or a
    // call to the shop.
    isPaid: async () => !!isPaid,
    weixinPaySucc: code => heard.push(`paid ${code}`),
    weixinPayFail: code => heard.push(`failed ${code}`),
  }
  messenger.payWithMessenger.mockResolvedValueOnce({ errCode })
  await WeixinCommShared.weixinInit(Action.Pay, order)
  expect(messenger.payWithMessenger).toHaveBeenCalledWith('{"amount":12}')
  expect(heard).toEqual(told ? [told] : [])
  expect(phone.toast.mock.calls).toEqual(toast ? [[toast]] : [])
  expect(phone.closeToast).toHaveBeenCalled()
})

it('lets go of the phone when there is no messenger, no order, or no answer', async () => {
  // Three ways to fail: the payment is rejected, the order is missing, and the messenger isn't
  // installed. Each must close the busy toast once, which makes the three closings counted below.
  messenger.payWithMessenger.mockRejectedValueOnce('kaputt')
  await WeixinComm.weixinInit(Action.Pay, { param: '{}' })
  await WeixinComm.weixinInit(Action.Pay, {})
  messenger.isInstalled.mockResolvedValueOnce(1)
  await WeixinComm.weixinInit(Action.Share, prices, '0')
  expect(phone.alert.mock.calls.map(([, text]) => text)).toEqual([
    '支付发生错误kaputt',
    '支付发生错误：缺少支付令',
    '您还未安装微信客户端',
  ])
  expect(phone.closeToast).toHaveBeenCalledTimes(3)

  // On this platform the shared messenger asks whether to install, where `WeixinComm` merely
  // tells. The question and the address of the store are awaited in the background, hence the wait
  // for the browser.
  localStorage.platform = '0'
  messenger.isInstalled.mockResolvedValueOnce(1)
  await WeixinCommShared.weixinInit(Action.Share, prices, '0')
  await vi.waitFor(() => expect(phone.openInBrowser).toHaveBeenCalledWith('https://store/messenger'))
  expect(messenger.shareLink).not.toHaveBeenCalled()
})

it('logs in with the identity that the phone still holds, and with a new one when that has run out', async () => {
  const logIn = () => WeixinComm.weixinInit(Action.LogIn)
  const loggedIn = [{ window: 'QX_login', popover: 'content' }, 'checkOpenId', 'me', 'WX']
  // Nothing is held yet, so the code is exchanged for tokens. The second log-in finds them valid
  // and does without an exchange.
  await logIn()
  expect(read('wxLoginData')).toMatchObject({ openId: 'me', userInfo: { nickname: '王' } })
  await logIn()
  expect(phone.run.mock.calls).toEqual([loggedIn, loggedIn])
  expect(messenger.exchangeCode).toHaveBeenCalledOnce()

  // The held token has run out and the refresh fails too: the log-in is forgotten and the page
  // isn't called. The next attempt therefore starts with an exchange, the second in this test.
  messenger.checkToken.mockResolvedValueOnce({ errcode: 42001 })
  await logIn()
  expect(phone.alert).toHaveBeenCalledWith('提示', '刷新错误:errcode=40001')
  expect(phone.run).toHaveBeenCalledTimes(2)
  await logIn()
  expect(phone.run).toHaveBeenCalledTimes(3)
  expect(messenger.exchangeCode).toHaveBeenCalledTimes(2)
})

// `missing` is the answer of `isInstalled`, where 0 means installed. The entry is hidden ("0")
// just for platform 0 without the messenger.
it.each([
  { platform: '1', missing: 1, shown: '1' },
  { platform: '0', missing: 1, shown: '0' },
  { platform: '0', missing: 0, shown: '1' },
])('shows the entry of the log-in page ($shown), platform $platform, missing $missing', async sample => {
  localStorage.platform = sample.platform
  messenger.isInstalled.mockResolvedValueOnce(sample.missing)
  await WeixinComm.weixinInit(Action.Check)
  expect(phone.run).toHaveBeenCalledWith(expect.anything(), 'showHideWx', sample.shown)
  // The check looks for the messenger without entering it, so no busy toast may appear.
  expect(phone.busyToast).not.toHaveBeenCalled()
})
