import type { LoginReply } from './account'
import { get, gives, post } from './action'
import type { Circle } from './codes'
import { Id, Maybe, Num, Text } from './fields'

/** The home tab, the calendar of to-dos and the reports. */

export interface HomeFigures {
  sowQty: number
  reserveSowQty: number
  wait4deliverySowQty: number
  lactationSowQty: number
  nonpregnantSowQty: number
  /** Suckling piglets, and weaned ones that have no pen yet. */
  lactationChildQty: number
  fullGrownQty: number
  childcareQty: number
  fattenQty: number
  /** 0..3 */
  activeDegree: number
}
export const getHomeSummary = get(
  '/api/ep/getHomeSummary',
  { unitId: Maybe(Id) },
  gives<{
    data: HomeFigures
    /** By the reminder's id. */
    alerts: Record<string, { rmdName: string; qty: number }>
    /** Open disease records: "-10@1" sows, "-10@2" piglets, "-10@3" nursery and fattening pigs. */
    summary: { id: string; counts: number }[]
    diseaseReply: { unreadCount: number; lastMessage: string }
    /** The present role of the account that asks: the owner may have changed it since the log-in. */
    Role: LoginReply['Role']
  }>(),
)

export interface Almanac {
  monthDay: string
  week: string
  weekOfYear: string
  lunarDesc: string
  suitable: string[]
  avoid: string[]
}
/** Counts of open work by kind; "0" stands alone on a day without any. */
export interface CalendarDay extends Partial<Record<Circle, number>> {
  lunar: Almanac
  /** Only in `currentDate`, which holds no counts. */
  date?: string
  '0'?: 0
}
/** `data` holds `currentDate` and seven days by their date, today first. */
export const getTodoCalendar = get(
  '/api/ep/getTodoCalendar',
  {},
  gives<{ data: Record<string, CalendarDay> }>(),
)

export interface TodoPigRow {
  pigId: number
  earTag1: string
  /** Her house. */
  locationId: number | null
  locationDesc: string
  cycleName: string
  /** Days in the stage. */
  msDate: number
  /** The day on which it began. */
  since: string
  bornDay: number | null
  lastMilstoneId: number
  lastMilstoneName: string
  beginDays: number
  endDays: number
  startDate: string
  endDate: string
  todoitemId: string
  /** The row's own kind: the circle 30 also holds 20 and 28. */
  fixEventId: number
  status: string
  /** Empty without a litter on record. */
  infantCurrentNumber: number | ''
  abnormalFlag: number | ''
}
export interface TodoBatchRow {
  batchId: number
  batchCode: string
  colId: number
  /** The day on which the pigs came into the pen, and their days in nursery or fattening. */
  createDate: string
  createDays: number
  days: number
  currNumber: number
  startWeight: number
  expectFinishDate: string
  weightMean: number
  todoitemId: string
}
/** One circle of one day. Only one of the two lists is there. */
export const getToDoItemDetail_v2 = post(
  '/api/ep/getToDoItemDetail_v2',
  { date: Text, fixEventId: Id },
  gives<{ data: { pigList?: TodoPigRow[]; batchList?: TodoBatchRow[] } }>(),
)

/** A weaned litter with piglets that still wait for a pen. */
export interface SubfieldRec {
  infantId: number
  pigId: number
  earTag: string
  locationName: string
  days: number
  weanningDate: string
  currentNumber: number
  weaningQty: number
  weaningWeight: number
  subfieldQty: number
  birthday: string
  nestDeathNum: number
  nestSaleNum: number
  nestTransOutNum: number
  nestTransInNum: number
  NormalNumber: number
  WeakNumber: number
  mummyNumber: number
  deathNumber: number
  avgBornWeight: number
}
export const getSubfieldList = get(
  '/api/ep/getSubfieldList',
  { pageIndex: Num, pageSize: Num, todoDate: Maybe(Text), locationId: Maybe(Id) },
  gives<{ data: { count: number; result: SubfieldRec[] } }>(),
)

export interface UnitRmdRec {
  id: number
  unitId: number
  reminderName: string
  /** 0 counts from the day an event is expected, 1 from the day a stage began. */
  typeId: number
  eventId: number
  intervalDays: number
  effectDays: number
  description: string
  isEnabled: number
  priority: number
  createTime: number
  updateTime: number
}
export const listUnitRmd = get('/api/ep/listUnitRmd', {}, gives<{ data: UnitRmdRec[] }>())

export const userUnread = get('/api/ep/user-unread', {}, gives<{ data: { chatMessage: number } }>())

/** Matings, lost pregnancies and healthy piglets, by the `type` under which they are asked for. */
export interface ReportFigures {
  1: { breed_times: number; breed_succ_times: number; breed_succ_rate: number }
  2: { break_preg_pig_num: number }
  3: { health_piglet_num: number; child_num: number; health_piglet_rate: number }
}
export type ReportMonthRow = { month: number; MonthWithYear: string } & Partial<
  ReportFigures[1] & ReportFigures[2] & ReportFigures[3]
>
export const getReport = get(
  '/api/ep/getReport',
  {
    unitId: Maybe(Id),
    type: Id,
    /** 1 = the six months up to now, 2 = the six before. */
    pageId: Num,
  },
  gives<{
    data: {
      MinMonth: string
      MaxMonth: string
      repOfMonth: ReportMonthRow[]
      /** From which rate on a farm does well enough, and very well. */
      limit?: { low: number; up: number }
    }
  }>(),
)
