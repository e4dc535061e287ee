import { ExCommunication, type AnswerText, type AnyReply } from '@/framework/requests'
import type { Failure } from './operations'

export interface OrderCounts {
  pendingPayment: number
  shipped: number
  pendingComment: number
  completed: number
}

/** What the app's own tabs ask of the mall. */
export class bizMark {
  private exComm = new ExCommunication('QX_MARK', 'qxmark')

  ordersCount = (success: (answer: AnswerText<AnyReply & { data: OrderCounts }>) => void, failure: Failure) =>
    this.exComm.Get({ action: 'orders-count', domain: 'order', version: 'v1', urlType: 5 }, success, failure)
}
