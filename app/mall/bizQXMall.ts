import type { Input } from '@contract/action'
import type { updateReceiver } from '@contract/mall'
import { mall } from '@/services/operations'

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

  orderGenerate = this.service.get('order/generate', ({ storeId, products }: GoodsOrder) => ({
    storeId,
    products: JSON.stringify(products),
  }))
  orderCreate = this.service.post('order/generate')
  generatePayInfo = this.service.get('order/pay-info')
  orderList = this.service.get('order/list:stateCode')
  orderDetail = this.service.get('order/detail')
  orderRefund = this.service.post('order/refund')
  orderRecive = this.service.post('order/receive')

  getAddressList = this.service.get('receiver/list')
  saveAddress = this.service.post('receiver/save')
  updateAddress = this.service.post(
    'receiver/update',
    ({ updatedAddress }: { updatedAddress: Input<typeof updateReceiver>; index?: number }) => updatedAddress,
  )
  deleteAddress = this.service.post(
    'receiver/update/:receiverId',
    ({ receiverId }: { receiverId: number; index?: number }) => ({ receiverId }),
  )
}

/** One line of an order; `fullPresentId` is left out where the goods has no such offer. */
export interface OrderProduct {
  skuSn: string
  /** Copies. */
  count: number
  grouponId: string | number
  fullPresentId?: number
}
/** What an order is made from. */
export interface GoodsOrder {
  storeId: number
  products: OrderProduct[]
}
