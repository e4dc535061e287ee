import type { Input } from '@contract/action'
import type { previewOrder, updateReceiver } from '@contract/mall'
import { mall } from '@/services/operations'

type Callback<Answer> = (answer: Answer, sent: string) => void

/**
 * The mall's service. Each operation takes one record and gives it back as text beside the answer, so that a page knows
 * which of its requests was answered; what only the page needs stays out of the request.
 */
export class bizQXMall {
  private readonly service = mall()

  getGoodsShelfBanner = this.service.get('shelf/banner/list')
  getGoodsShelf = this.service.get('shelf/list')
  bannerGetSn = this.service.get('shelf/banner/sku')
  getCategoryShelf = this.service.get('shelf/category/:categoryId')
  getGroupBuyGoodsList = this.service.get('groupon/list')
  getFullPresentGoodsList = this.service.get('full-present/list')
  getGoodsInfo = this.service.get('product/detail/:sn')
  getGroupBuyGoodsInfo = this.service.get('groupon/find-one/:grouponId')
  getFullPresentGoodInfo = this.service.get('full-present/find-one/:fullPresentId')
  getGoodComments = this.service.get('comments/list/:productId')
  saveComments = this.service.post('comments/save')

  private readonly preview = this.service.get('order/generate')
  orderGenerate = (
    record: { storeId: number | string; products: OrderProduct[] },
    success: Callback<Parameters<Parameters<typeof this.preview>[1]>[0]>,
    failure: Parameters<typeof this.preview>[2],
  ) =>
    this.preview(
      { ...record, products: JSON.stringify(record.products) } satisfies Input<typeof previewOrder>,
      answer => success(answer, JSON.stringify(record)),
      problem => failure(problem, JSON.stringify(record)),
    )
  orderCreate = this.service.post('order/generate')
  generatePayInfo = this.service.get('order/pay-info')
  orderList = this.service.get('order/list:stateCode')
  orderDetail = this.service.get('order/detail')
  orderRefund = this.service.post('order/refund')
  orderRecive = this.service.post('order/receive')

  getAddressList = this.service.get('receiver/list')
  saveAddress = this.service.post('receiver/save')
  private readonly update = this.service.post('receiver/update')
  updateAddress = (
    record: { updatedAddress: Input<typeof updateReceiver>; index?: number },
    ...[success, failure]: Callbacks<typeof this.update>
  ) =>
    this.update(
      record.updatedAddress,
      answer => success(answer, JSON.stringify(record)),
      problem => failure(problem, JSON.stringify(record)),
    )
  private readonly remove = this.service.post('receiver/update/:receiverId')
  deleteAddress = (
    record: { receiverId: number; index?: number },
    ...[success, failure]: Callbacks<typeof this.remove>
  ) =>
    this.remove(
      { receiverId: record.receiverId },
      answer => success(answer, JSON.stringify(record)),
      problem => failure(problem, JSON.stringify(record)),
    )
}
type Callbacks<Operation extends (...all: never[]) => void> =
  Parameters<Operation> extends [unknown, ...infer Rest] ? Rest : never

/** One line of an order; `fullPresentId` is left out where the goods has no such offer. */
export interface OrderProduct {
  skuSn: string
  /** Copies. */
  count: number
  grouponId: string | number
  fullPresentId?: number
}
