import { ExCommunication_v2 } from '@/framework/requests/ExCommunication_v2'
import { service } from './operations'

/** Goods that an article names. */
export class bizForQxmall {
  private product = service('QX_MARK', 'product', ExCommunication_v2)

  /** `sn`: their numbers, joined by ",". */
  getGoodInfo = this.product.get('v1/find-activity/:sns?', ({ sn }: { sn: string }) => ({ sns: sn }))
}

/** What others have bought of late. */
export class bizForQxmallOrder {
  private order = service('QX_MARK', 'order', ExCommunication_v2)

  findRollingBarrages = this.order.get('v1/find-rolling-barrages')
}
