import type { allBanners, banners, ordersCount } from '@contract/mall'
import { ExCommunication } from '@/framework/requests/ExCommunication'
import type { Failure, Success } from './operations'

/** What the app's own tabs ask of the mall. */
export class bizMark {
  private exComm = new ExCommunication('QX_MARK', 'qxmark')

  ordersCount = (success: Success<typeof ordersCount>, failure: Failure) =>
    this.exComm.Get({ action: 'orders-count', domain: 'order', version: 'v1', urlType: 5 }, success, failure)

  /** Pictures for the home tab that lead into the mall. */
  getShoppingURL = (success: Success<typeof banners>, failure: Failure) =>
    this.exComm.Get(
      { action: 'item-list-without-code', domain: 'banner', version: 'v1', urlType: 5 },
      success,
      failure,
    )
  getShoppingURL2 = (success: Success<typeof allBanners>, failure: Failure) =>
    this.exComm.Get({ action: 'item-list', domain: 'banner', version: 'v1', urlType: 5 }, success, failure)
}
