import { service } from './operations'

/** Houses and their pens. */
export class bizHouseManager {
  private pigrecord = service('QX_PigRecord', 'pigrecord')

  /** Houses with nursery (120) or fattening pigs (130). */
  getLocByMilestone = this.pigrecord.post('locByMilestone')
  /** Pens of a house; `colId` is left out of them. */
  getColumnList_v2 = this.pigrecord.post('listColumns')
}
