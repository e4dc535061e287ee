import { get, gives, post } from './action'
import type { Booked, GuideFailure, Present } from './herd'
import { Corrected, CorrectedOrNew, Id, Ids, List, Maybe, Name, Num, Rec, Text } from './fields'

/** Houses, their pens, and the batches of nursery and fattening pigs in them. */

export interface HouseRow {
  locId: number
  /** Full name, such as 保育1舍. */
  locName: string
  locType: number
  /** All pigs in the house, piglets included. */
  pigQty: number
  /** Sows, which stand in no pen, and pigs that are fattening already. */
  sowQty: number
  fattenQty: number
  colsQty: number
  batchQty: number
  infantQty: number
  smallPigQty: number
}

export interface PenPlace {
  colId: number
  colName: string
  locId: number
  locName: string
  locFullName: string
  locTypeId: number
}
export interface EmptyPen extends PenPlace {
  isNewBatch: true
}
export interface PenWithBatch extends PenPlace {
  isNewBatch: false
  batchId: number
  batchCode: string
  /** The day on which the pigs came into the pen, or the first of them. */
  createDate: string
  avgAge: number
  /** Mean weight at the start of the stage. */
  avgWeight: number
  /** Mean weight expected at its end, never less than that. */
  weightMean: number
  milstoneId: number
  milstoneName: string
  totalQty: number
  curQty: number
  deadQty: number
  saleQty: number
  transferQty: number
  expEndDate: string
  endRemainDay: number
}
export type Pen = EmptyPen | PenWithBatch

export interface BatchChange {
  /** `isClear` 1: the batch holds no pigs any more and its pen was freed. */
  data: { isClear: 0 | 1 }
  /** The batch whose to-do is done: it was sold now, or has lost its last pigs before. */
  pigList?: string
}

export const listLocColumns = post(
  '/api/pigrecord/listLocColumns',
  { pageIndex: Num, pageSize: Num, locId: Maybe(Id), locType: Maybe(Ids) },
  gives<{ data: { locData: HouseRow[] } }>(),
)
export const locByMilestone = post(
  '/api/pigrecord/locByMilestone',
  { pageIndex: Num, pageSize: Num, mileStoneId: Id },
  gives<{ data: { locData: HouseRow[] } }>(),
)
export const listColumns = post(
  '/api/pigrecord/listColumns',
  { locId: Id, colId: Maybe(Id), milestoneId: Maybe(Id) },
  gives<{
    data: {
      roomId: string
      locType: number
      colTotal: number
      pigTotal: number
      sowQty: number
      batchTotal: number
      colData: { batchList: PenWithBatch[]; noBatchList: EmptyPen[] }
    }
  }>(),
)
export const detailColumn = get('/api/pigrecord/detailColumn', { colId: Id }, gives<{ data: Pen }>())

export const addLocColumns = post('/api/pigrecord/addLocColumns', {
  locType: Num,
  roomId: Name,
  colsQty: Num,
})
export const LocationReg = post('/api/pigrecord/LocationReg', { unitId: Maybe(Id), description: Name })
export const editPigLocation = post('/api/pigrecord/editPigLocation', {
  locId: Id,
  bldId: Maybe(Text),
  ...Corrected({ roomId: Name }),
  locType: Maybe(Num),
})
export const deletePigLocation = post('/api/pigrecord/deletePigLocation', { locId: Id })
export const addColumns = post('/api/pigrecord/addColumns', { colName: Name, locId: Id })
export const editColumnsName = post('/api/pigrecord/editColumnsName', {
  colId: Id,
  ...Corrected({ colName: Name }),
})
export const removeColumns = post('/api/pigrecord/removeColumns', { colId: Id })

/** The batch that the form has shown in the pen, 0 for an empty pen. If another is there by now, it is left alone. */
export const ShownBatch = Id

export const addBatchByType = post(
  '/api/ep/addBatchByType',
  {
    /** 1 bought pigs, 2 the pen's figures as they were counted. */
    type: Num,
    columnId: Id,
    ...CorrectedOrNew({ qty: Num, avgAge: Num, avgWeight: Num }),
    shownBatch: ShownBatch,
    toLocType: Maybe(Num),
    /** Empty for a count. */
    date: Maybe(Text),
  },
  gives<BatchChange>(),
)
export const addBatchByInfant = post(
  '/api/ep/addBatchByInfant',
  { columnId: Id, shownBatch: ShownBatch, infants: List(Rec({ infantId: Id, trfQty: Num })), date: Text },
  gives<BatchChange & Present>(),
)
export const editColumns = post(
  '/api/ep/editColumns',
  {
    fromBatchId: Id,
    toColumnId: Id,
    shownBatch: ShownBatch,
    qty: Num,
    /** Only for nursery pigs that go to a fattening house. */
    avgWeight: Num,
    typeId: Id,
    sickId: Maybe(Id),
    toLocType: Maybe(Num),
    fromLocType: Maybe(Num),
    date: Text,
  },
  gives<BatchChange>(),
)
export const finishBatch = post(
  '/api/ep/finishBatch',
  {
    batchId: Id,
    finishType: Id,
    transferColId: Id,
    shownBatch: ShownBatch,
    eventOccurDate: Text,
    finishWeight: Num,
    /** The heads that are written off with a cleared pen: no others are. */
    shownQty: Num,
  },
  gives<BatchChange>(),
)
export const addSaleRec = post(
  '/api/ep/addSaleRec',
  {
    unitId: Maybe(Id),
    saleDate: Text,
    count: Num,
    pigtype: Maybe(Num),
    amount: Maybe(Num),
    batchId: Id,
    saleWeight: Num,
  },
  gives<BatchChange>(),
)
export const addUnitDeathPig = post(
  '/api/ep/addUnitDeathPig',
  { pigstate: Maybe(Num), batchId: Id, unitId: Maybe(Id), ttDate: Text, reasonId: Id, count: Num },
  gives<BatchChange>(),
)

/** The pens typed in when the farm is set up. A refused pen is named in `failobj`; the others are made. */
export const addBatchGuide = post(
  '/api/pigrecord/addBatchGuide',
  {
    test1: Maybe(Text),
    test2: Maybe(Text),
    // Texts, so that one unreadable figure refuses its own pen alone.
    batchPigs: List(
      Rec({ number: Maybe(Text), type: Num, colName: Name, count: Text, avgdays: Text, avgWeight: Text }),
      500,
    ),
  },
  /** `msg` tells whose pen had pigs, and where they are now. */
  gives<{ data: { failobj: GuideFailure[]; booked: Booked }; msg: string }>(),
)
