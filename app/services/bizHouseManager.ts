import { service } from './operations'

/** Houses and their pens. */
export class bizHouseManager {
  private pigrecord = service('QX_PigRecord', 'pigrecord')

  getHouseList = this.pigrecord.post('listLocColumns')
  /** Houses with nursery (120) or fattening pigs (130). */
  getLocByMilestone = this.pigrecord.post('locByMilestone')
  addPigLocation = this.pigrecord.post('addLocColumns')
  editPigLocation = this.pigrecord.post('editPigLocation')
  deletePigLocation = this.pigrecord.post('deletePigLocation')

  getColumnList = this.pigrecord.post('listColumns')
  /** Pens of a house; `colId` is left out of them. */
  getColumnList_v2 = this.pigrecord.post('listColumns')
  addColumn = this.pigrecord.post('addColumns')
  editColumnsName = this.pigrecord.post('editColumnsName')
  removeColumn = this.pigrecord.post('removeColumns')
  getColumnDetail = this.pigrecord.get('detailColumn', colId => ({ colId }))
}
