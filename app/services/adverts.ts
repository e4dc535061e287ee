/** The client of the advert service, which also hears what users share. Its answers are handed on as they arrive. */
import type { Input, Reply } from '@contract/action'
import type { AdvertDetail, advertises, callbackShare } from '@contract/adverts'
import type { HttpRequest } from '@phone/http'
import type { AnswerText, Problem } from '@/framework/requests'
import { plainRequest } from '@/framework/requests/plain'
import { APP_ID } from '@/framework/settings'
import { currentFarm, environmentOf, ExStorage } from '@/framework/storage'

/** By the number that the service knows them by. */
const platforms: Record<string, number> = { weixin: 1, qq: 2, weibo: 3, other: 4 }

interface ShareReport {
  modelName: string
  shareUrl: string
  /** Left out for what the service has no number for. */
  shareType?: number
  shareTitle: string
  shareTargetId: string | number
  sharePlat: string
}

type Success<A> = (answer: AnswerText<A>) => void
type Failure = (problem: Problem) => void

const base = () => environmentOf('QX_CMS_ADV')?.api
const farmId = () => currentFarm()?.curPigfarmId ?? ''

function send<A>(request: HttpRequest, success: Success<A>, failure: Failure) {
  // An advert may lead to any host, and the session is none of its business.
  const service = base()
  const isOurs = service && new URL(request.address, location.href).origin === new URL(service).origin
  const session = isOurs ? { token: ExStorage.Get('mytoken'), unitId: farmId() } : undefined
  plainRequest({ ...request, headers: { ...session, appId: APP_ID }, timeout: 10_000 }, success, failure)
}

/** Without an address of the service nothing is sent, and neither callback runs. */
export const QX_adv = {
  getAdv(type: string, channelId: string, success: Success<Reply<typeof advertises>>, failure: Failure) {
    const service = base()
    if (service) send({ address: `${service}/api/adv/getAdvertises/${type}/${channelId}` }, success, failure)
  },
  getAdvDetail(address: string, success: Success<AdvertDetail>, failure: Failure) {
    send({ address }, success, failure)
  },
  shareCallBack(share: ShareReport, success: Success<Reply<typeof callbackShare>>, failure: Failure) {
    const service = base()
    if (!service) return
    const body: Input<typeof callbackShare> = {
      userId: farmId(),
      model: share.modelName,
      shareUrl: share.shareUrl,
      shareTime: Date.now(),
      shareType: share.shareType,
      shareTitle: share.shareTitle,
      shareTargetId: share.shareTargetId,
      shareToTargert: platforms[share.sharePlat],
    }
    send({ method: 'POST', address: `${service}/api/bulletin/v1/callback-share`, body }, success, failure)
  },
}
