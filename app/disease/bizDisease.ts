/*
 * Names the requests that the disease pages can make about records, symptoms and litters. Each
 * class first gets a service for its part of the back-end, then builds its operations from it as
 * fields.
 */
import { farmId, service, type Value } from '@/services/operations'

/** The farm's disease records, and what vet and farm say about them. */
export class bizDisease {
  /**
   * Has to stay above the operations: class fields are set in the order in which they are written,
   * and those below use it.
   */
  private diseases = service('QX_PigRecord2', 'diseases')

  getRecList = this.diseases.get('v1/list/:disObjType')
  addRec = this.diseases.post('v1/add')
  getDetail = this.diseases.get('v1/detail')
  closeDisease = this.diseases.post('v1/close')
  closeDisObj = this.diseases.post('v1/obj/close')
  getIllShare = this.diseases.get('v1/share/detail', diseaseRecId => ({ diseaseRecId }))
  getCoversations = this.diseases.get('v1/detail/conversation')
  getIllChats = this.diseases.get('v1/detail/replies')
  sendIllChat = this.diseases.post('v1/detail/ask')
}

export class bizSymptom {
  private symptom = service('QX_PigRecord2', 'symptom')

  getType = this.symptom.get('v1/type')
  getList = this.symptom.post('v1/list')
}

interface LitterQuery {
  year_month: string
  pageIndex: number
  pageSize: number
  pigId: Value
  milstoneIds: number[]
}
/** Litters that have piglets left. */
export class bizIllEp {
  private ep = service('QX_EP', 'ep')

  /**
   * Renames `year_month` for the back-end and adds the farm, which is looked up inside the
   * function, not when the class is created.
   */
  getBornDetail_v2 = this.ep.post(
    'getPigBornDetail_v2',
    ({ year_month, pageIndex, pageSize, pigId, milstoneIds }: LitterQuery) => ({
      unitId: farmId(),
      yearMonth: year_month,
      pageIndex,
      pageSize,
      pigId,
      milstoneIds,
      current: true,
    }),
  )
}
