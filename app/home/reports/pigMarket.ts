/** What the reports ask the back-end. */
import { farmId, service } from '@/services/operations'

export class pigMarket {
  private records = service('QX_PigRecord', 'pigrecord')

  getPigExistInfo = this.records.get('getSowlivestockData')
  getTaiLingInfo = this.records.get('getSowAgeData')
  getMonthBornInfo = this.records.get('getProductionSummaryReport')
}

export class pigMarketNew {
  private events = service('QX_EP', 'ep')

  /** Page 1 is the latest half year, each further page the one before. */
  getPigReport = this.events.get('getReport', (type: number, pageId: number) => ({
    unitId: farmId(),
    type,
    pageId,
  }))
}
