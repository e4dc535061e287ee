/** The app's way into the messenger: to share a link, to pay, and to log in. */
import {
  installPage,
  isInstalled,
  payWithMessenger,
  registerApp,
  shareLink,
  supportsPay,
} from '@phone/messenger'
import { alert, busyToast, closePopover, closeToast, confirm, openInBrowser, run, toast } from '@phone/page'
import { connectFail } from '@/framework/messages'
import { settings } from '@/framework/settings'
import { ExStorage } from '@/framework/storage'
import { QX_adv } from '@/services/adverts'
import { logInWithMessenger, loginPage } from './messengerLogin'

/** `Check` has the log-in page show its entry, or hide it on phones without the messenger. */
export const Action = { Share: 1, Pay: 2, LogIn: 3, Check: 4 } as const

/** By the number that the advert service knows them by. */
const shareTypes = { ill: 1, price: 2, article: 3, surround: 4, pay: 5 }

export interface ShareRecord {
  title: string
  shareUrl: string
  /** Part of the app that the shared thing belongs to, for the share report alone. */
  modelName: string
  shareType: keyof typeof shareTypes
  targetId: string | number
}
export interface PayRecord {
  /** The order as the server has signed it. */
  param?: object | string
  /**
   * Asked after a failure, whose cause may be a lost answer, and after a second payment that was cancelled. Null: nobody
   * knows, and the user has been told.
   */
  isPaid?(): Promise<boolean | null>
  weixinPaySucc?(code: 0): void
  weixinPayFail?(code: -1 | -2): void
}
/** "0": a chat, "1": the user's moments. */
type Destination = '0' | '1'
type Start =
  | [action: typeof Action.Share, record?: ShareRecord, to?: Destination]
  | [action: typeof Action.Pay, record: PayRecord]
  | [action: typeof Action.LogIn | typeof Action.Check]

const tell = (text: string) => void alert('提示', text)
const closeChoice = () => closePopover('QX_sharePop')

export class Messenger {
  /** Screens that the dealers' app has as well offer to install the messenger, and keep a lost report to themselves. */
  constructor(
    private readonly appId: string,
    private readonly dealersToo = true,
  ) {}

  private shared?: ShareRecord
  private to?: Destination

  /** What is left out of a share is that of the last one. */
  async weixinInit(...[action, record, to]: Start) {
    if (action === Action.Check) return this.offerLogin()
    if (action === Action.LogIn) return logInWithMessenger(() => this.enter())
    if (!(await this.enter())) return
    if (action === Action.Pay) return pay(record)
    closeToast()
    this.shared = record ?? this.shared
    this.to = to ?? this.to
    if (this.to === '0' || this.to === '1') await this.share(this.shared, this.to)
  }

  /** False: there is no messenger, and the user knows. Otherwise the toast stays until its caller closes it. */
  private async enter() {
    busyToast('正在进入微信,请稍候')
    const found = await this.find()
    if (found === false) {
      closeToast()
      void this.reportMissing()
    }
    return found === true
  }

  /** Null when there is no way to know; the user has been told. */
  private async find() {
    try {
      registerApp(this.appId)
      return (await isInstalled()) === 0
    } catch (error) {
      closeToast()
      closeChoice()
      tell(`微信err:${error}`)
      return null
    }
  }

  /** Only iPhones hide the entry; elsewhere a missing messenger is named at the tap. */
  private async offerLogin() {
    const found = await this.find()
    if (found !== null) run(loginPage, 'showHideWx', found || ExStorage.Get('platform') !== '0' ? '1' : '0')
  }

  private async reportMissing() {
    if (!this.dealersToo || ExStorage.Get('platform') !== '0') return tell('您还未安装微信客户端')
    if ((await confirm('提示', '您还未安装微信客户端，是否安装微信客户端！')) === 0)
      openInBrowser(await installPage())
  }

  private async share(record: ShareRecord | undefined, to: Destination) {
    if (!record?.title || !record.shareUrl) return tell('获取分享数据出错')
    const result = await shareLink({
      thumbnail: 'res://logo.jpg',
      link: record.shareUrl,
      scene: to === '0' ? 0 : 1,
      title: record.title,
      description: `丰栏管家 帮你管好猪 帮你多赚钱${this.dealersToo ? '' : '！'}`,
    })
    toast(result === 0 ? '分享成功！' : '分享失败！')
    if (result === 0) this.report(record)
    else closeChoice()
  }

  private report({ title, shareUrl, modelName, shareType, targetId }: ShareRecord) {
    const report = {
      modelName,
      shareUrl,
      shareType: shareTypes[shareType],
      shareTitle: title,
      shareTargetId: targetId,
      sharePlat: 'weixin',
    }
    try {
      QX_adv.shareCallBack(report, closeChoice, () => {
        if (!this.dealersToo) void connectFail('分享回调失败')
        closeChoice()
      })
    } catch (error) {
      if (this.dealersToo) tell(`分享回调错误：${error} ,参数：${JSON.stringify(report)}`)
    }
  }
}

async function pay({ param, isPaid, weixinPaySucc, weixinPayFail }: PayRecord) {
  const errCode = await payOrder(param).catch(error => tell(`支付发生错误${error}`))
  closeToast()
  const isOpen = errCode === -1 || errCode === -2
  const paid = errCode === 0 || (isOpen && isPaid ? await isPaid() : false)
  if (paid === null) return
  if (paid) {
    toast('支付成功！')
    weixinPaySucc?.(0)
  } else if (isOpen) {
    toast(errCode === -1 ? '交易失败,请重试！' : '交易已取消！')
    weixinPayFail?.(errCode)
  }
}
async function payOrder(order: PayRecord['param']) {
  if ((await supportsPay()) !== 0) return tell('您的微信版本不支持支付')
  if (!order) return tell('支付发生错误：缺少支付令')
  const { errCode } = await payWithMessenger(typeof order === 'string' ? order : JSON.stringify(order))
  return errCode
}

/** Of the farm's own screens. */
export const WeixinComm = new Messenger(settings.messengerApp, false)
/** Of articles, posts and the mall, which the dealers' app shows too. */
export const WeixinCommShared = new Messenger(settings.messengerApp)
export const WeixinCommForDealer = new Messenger(settings.dealerMessengerApp)
