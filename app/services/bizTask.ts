/*
 * Reads the to-dos and confirms them, adding the current farm to a confirmation and logging it
 * before it is sent.
 */
import type { Input } from '@contract/action'
import type { eventProcess } from '@contract/herd'
import { ExMsg } from '@/framework/messages'
import { farmId, service } from './operations'

/** To-dos of the breeding calendar. */
export class bizTask {
  private ep = service('QX_EP', 'ep')

  getTodoCalendar = this.ep.get('getTodoCalendar')
  getToDoItemDetail_v2 = this.ep.post('getToDoItemDetail_v2')
  confirmToDo = this.ep.post('eventProcess', (confirmed: Input<typeof eventProcess>) => {
    // `unitId` stands last so that the current farm overrides one in `confirmed`.
    const record = { ...confirmed, unitId: farmId() }
    ExMsg.showLog('eventProcess', JSON.stringify(record))
    return record
  })
}
