import { Due } from '@contract/codes'
import type { Feedback } from '@contract/herd'
import { farmId, service, type Value } from './operations'

interface FinishedToDo {
  todoitemId: string
  batchId: Value
  finishType: Value
  transferColId: Value
  shownBatch: Value
  eventOccurDate: string
  finishWeight: Value
  shownQty: number
}

/** What happens to the pigs in pens. Their sales and deaths are with those of all other pigs, in `bizPigRec`. */
export class bizHouseRec {
  private ep = service('QX_EP', 'ep')

  addBatchByType = this.ep.post('addBatchByType')
  addBatchByInfant = this.ep.post('addBatchByInfant')
  editColumns = this.ep.post('editColumns')
  /** Weaned litters that wait for a pen. */
  getSubfieldList = this.ep.get('getSubfieldList')
  /** The end of nursery, as a to-do and without one. */
  overBatchEP = this.ep.post(
    'eventProcess',
    ({ todoitemId, batchId, eventOccurDate, ...finished }: FinishedToDo) => ({
      pigfixeventId: String(Due.EndNursery),
      obj: [{ pigId: batchId, todoId: todoitemId }],
      confirmPropResult: JSON.stringify(finished satisfies Feedback),
      eventOccurDate,
      shownIn: null,
      unitId: farmId(),
    }),
  )
  finishBatch = this.ep.post('finishBatch')
  searchDiction = this.ep.get('searchDict', keyId => ({ keyId }))
}
