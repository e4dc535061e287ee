import { get, gives, post, type Action, type Input } from './action'
import type { Reason } from './codes'
import {
  Anything,
  Corrected,
  Id,
  Ids,
  IdsUpTo,
  List,
  Maybe,
  Num,
  Packed,
  Rec,
  Text,
  TextUpTo,
} from './fields'
import { limits } from './limits'

/** Sows, their litters and what happens to them. */

const farm = { unitId: Maybe(Id) }
const page = { ...farm, pageIndex: Num, pageSize: Num }
/** "2017-3" or "2017-03"; empty = all months. */
const month = { ...page, yearMonth: Text }

/** A pig that an action for several left as it was. The others were changed. */
export interface Skipped {
  objId: number
  eartag: string
  msg: string
  /** 1 suckling piglets, 2 sow */
  skipType: number
}

/** Of the animals that a form has chosen: those that others have changed since, or that an earlier try has moved. */
export interface Present {
  /** By their ids in the form, with the heads that are there now; 0 when they have left. */
  present?: { id: number; heads: number }[]
}

/** The animals, pens or things that an entry is about, and its heads; empty for others. */
export const getSubject = post('/api/ep/getSubject', { entry: Anything }, gives<{ name: string }>())

// The register

export const PigReg = post(
  '/api/pigrecord/PigReg',
  {
    ...farm,
    /** A house's id. */
    buildingMsg: Id,
    /** The stage, and the days since it began; a gilt's age. */
    cycleId: Id,
    days: Num,
    earTag1: Text,
    earTag2: TextUpTo(limits.electronicTag),
    pigVarieties: Id,
    pregnancyNum: Num,
    stateId: Maybe(Id),
    /** Piglets of a lactating sow and their mean weight at birth. */
    childQty: Maybe(Num),
    bornAvgWeight: Maybe(Num),
  },
  gives<{ totalNum: number }>(),
)

/** The address ends in ".json.json". */
export const updatePigprofile = post('/api/pigrecord/updatePigprofile', {
  pigId: Id,
  ...Corrected({
    earTag1: Text,
    earTag2: TextUpTo(limits.electronicTag),
    fetus: Num,
    returnTimes: Num,
    /** Empty: unchanged. */
    varietyId: Id,
  }),
})

export const adjustEarTag = post('/api/pigrecord/adjustEarTag', {
  ...farm,
  pigId: Id,
  ...Corrected({
    newEarTag1: Text,
    /** "nil": as it was shown; empty: none. */
    newEarTag2: TextUpTo(limits.electronicTag),
  }),
})

export const changePigMilestone = post(
  '/api/pigrecord/changePigMilestone',
  {
    ...farm,
    pigId: IdsUpTo(100),
    milestoneId: Id,
    milestoneDate: Text,
    /** The stage in which the form showed her, and since when: who is in another by now stays as she is. */
    shown: List(Rec({ pigId: Id, milestoneId: Id, since: Text })),
  },
  /** `msg` tells what was taken back of the sows' records by it, and what stays. */
  gives<{ data: Skipped[] }>(),
)

export const changeLocation = post(
  '/api/pigrecord/changeLocation',
  { ...farm, locationId: Id, pigs: List(Rec({ id: Id })) },
  gives<Present>(),
)

const GuideSow = Rec({
  /** Under which she is booked once. */
  number: Maybe(Text),
  earTag: Text,
  milestoneId: Text,
  /** The stage once more. */
  sowType: Maybe(Text),
  stateDays: Text,
  birthTimes: Text,
  childData: Maybe(Rec({ birthCount: Text, livingCount: Text, birthWeight: Text })),
  fatherIndex: Maybe(Text),
  stateDate: Maybe(Text),
  /** When it isn't that of the others. */
  breed: Maybe(Text),
})
/** How an entry's texts are read. */
export const guideFigures = Rec({ milestoneId: Id, stateDays: Num, birthTimes: Num, breed: Maybe(Id) })
export const guideLitter = Rec({ birthCount: Num, livingCount: Num, birthWeight: Num })
export interface GuideFailure {
  /** Position in the list that was sent. */
  index: number
  failEarTag: string
  failMsg: string
}
/** The numbers of those that had been booked before, as they were sent then. */
export type Booked = string[]
/** Entries are refused one by one, so their values travel as texts. */
export const addPigGuide = post(
  '/api/pigrecord/addPigGuide',
  { ...farm, sowType: Id, sowCount: Maybe(Num), sowList: List(GuideSow) },
  gives<{ data: { failPig: GuideFailure[]; failInfant: GuideFailure[]; booked: Booked } }>(),
)

// What the pick-lists offer

export const ListPigVariety = get(
  '/api/pigrecord/ListPigVariety',
  {},
  gives<{ data: { id: number; varName: string }[] }>(),
)
export interface StageChoice {
  id: number
  name: string
}
export interface HealthChoice {
  id: number
  statusName: string
}
export interface HouseChoice {
  id: number
  desc: string
  locType: number
}
export const ListPigMilestone = get('/api/pigrecord/ListPigMilestone', {}, gives<{ data: StageChoice[] }>())
export const ListPigState = get('/api/pigrecord/ListPigState', {}, gives<{ data: HealthChoice[] }>())
export const ListBuildingMsg = get('/api/pigrecord/ListBuildingMsg', farm, gives<{ data: HouseChoice[] }>())
export const ListPigBuildStateMilestone = get(
  '/api/pigrecord/ListPigBuildStateMilestone',
  farm,
  gives<{ data: { mileStoneData: StageChoice[]; stateData: HealthChoice[]; locationData: HouseChoice[] } }>(),
)
export const searchDict = get(
  '/api/ep/searchDict',
  { keyId: Id },
  gives<{ data: { reasonName: string; reason: Reason[] } }>(),
)

// The herd

export interface NextEvent {
  fixEventId: number
  /** Days from today until the expected and the latest day. */
  beginDays: number
  endDays: number
  startDate: string
  endDate: string
  todoId: string
}
export interface PigListItem {
  pigId: number
  earTag1: string
  earTag2: string | null
  milestoneId: number
  milestoneName: string
  cycleId: number
  cycleName: string
  /** In her stage. */
  days: number
  /** The day on which it began. */
  since: string
  /** Her age in days. */
  bornDay: number | null
  /** The name of her house. */
  buildingMsg: string
  statusId: number
  statusName: string
  isEnable: 0 | 1
  /** Null for departed sows alone. */
  nextEvent: NextEvent | null
  abnormalInfo: { abnormalEventId: number; abnormalDays: number; abnormalEventDate: string } | null
  /** Her suckling litter. */
  nestInfo: { infantCurrentNumber: number } | null
  rmdList: { rmdName: string }[]
}
/** Pages from 0. An absent criterion and an empty one both mean: any. */
export const ListPig_v2 = post(
  '/api/pigrecord/ListPig_v2',
  {
    ...page,
    milestoneIdList: Maybe(Ids),
    statusId: Maybe(Id),
    LocationId: Maybe(Id),
    EarTag1: Maybe(Text),
    /** 7 = 7 and above. */
    parity: Maybe(Num),
    hasinfant: Maybe(Text),
    /** Thirds of the pregnancy. */
    subperiod: Maybe(Num),
    /** A reminder's id. */
    rmdIds: Maybe(Ids),
    /** The code of an overdue list. */
    abnormalEventId: Maybe(Id),
    keyWord: Maybe(Text),
    cycleId: Maybe(Text),
    listType: Maybe(Text),
    isEnable: Maybe(Text),
  },
  gives<{
    data: PigListItem[]
    totalQty: number
    /** The index of the last page. */
    pageTotal: number
  }>(),
)

export interface PigDetail {
  id: number
  eartag1: string
  eartag2: string | null
  /** Parity. */
  fetus: number
  estrusReturnTimes: number
  statusId: number
  statusName: string
  varietiesName: string
  scription: string
  milestoneName: string
  /** Live-born piglets of her latest farrowing and the one before; left out without one. */
  currentBirths?: number
  lastBirths?: number
  /** -1 without a farrowing. */
  avgBirths: number
}
export const ListPigDetail1 = get(
  '/api/pigrecord/ListPigDetail1',
  { pigId: Id },
  gives<{ data: PigDetail }>(),
)
export const ListPigCount = get('/api/pigrecord/ListPigCount', farm, gives<{ data: number }>())

/** The chart draws the members in this order. */
export interface HerdFigures {
  sowQty: number
  reserveSowQty: number
  gestationQty: number
  lactationSowQt: number
  nonpregnantSowQty: number
}
export const getSowlivestockData = get(
  '/api/pigrecord/getSowlivestockData',
  {},
  gives<{ data: HerdFigures }>(),
)
export const getSowAgeData = get(
  '/api/pigrecord/getSowAgeData',
  {},
  gives<{ data: { fetus: number; count: number }[] }>(),
)
export const getProductionSummaryReport = get(
  '/api/pigrecord/getProductionSummaryReport',
  {},
  gives<{ data: { event: string; event_id: number; month: number; qty: number }[] }>(),
)

export const getUnitAbnormalList = get(
  '/api/pigrecord/getUnitAbnormalList',
  {},
  gives<{
    data: { abnormalList: { abnormalEventId: number; abnormalEventName: string; pigCount: number }[] }
  }>(),
)
export interface OverduePig {
  abnormalEventId: number
  pigId: number
  ear_tag1: string
  lastMilstoneId: number
  lastMilstoneName: string
  locationDec: string
  cycleDay: number
  since: string
  msDate: number
  bornDay: number | null
  infantCurrentNumber: number | ''
}
/** Pages from 1. */
export const getAbnormalPigListByEvent = get(
  '/api/pigrecord/getAbnormalPigListByEvent',
  { eventId: Id, pageIndex: Num, pageSize: Num },
  gives<{ data: { result: OverduePig[]; count: number } }>(),
)

// Breeding events

export const addBreedRec = post('/api/ep/addBreedRec', {
  ...farm,
  locationId: Id,
  pigId: Id,
  breedDate: Text,
  statusBeforeBreed: Maybe(Text),
  /** The boar's ear tag. */
  malepigid: TextUpTo(limits.boarTag),
  /** 3 or 4: how the pregnancy before this mating ended. */
  testResult: Maybe(Id),
  abortionReasonId: Maybe(Id),
})
export const modifyBreedRec = post('/api/ep/modifyBreedRec', {
  ...farm,
  pigId: Id,
  /** She may have another one by now. */
  recordId: Id,
  ...Corrected({ breedDate: Text, malepigid: TextUpTo(limits.boarTag) }),
})
export const addPregnancyTest = post('/api/ep/addPregnancyTest', {
  ...farm,
  locationId: Id,
  pigId: Id,
  pregnancyTestDate: Text,
  /** 1 pregnant, 2 aborted, 3 returned, 4 found empty */
  testResult: Id,
  abortionReasonId: Id,
})

/** What is on record of it: all that a correction may change. */
const litter = {
  /** 1: a difficult birth */
  birthTypeId: Id,
  bornDate: Text,
  normalNumber: Num,
  weakNumber: Num,
  deathNumber: Num,
  mummyNumber: Num,
  /** Of the healthy, then the weak piglets, joined by ",". */
  childrenWeight: TextUpTo(10 * limits.born),
}
const birth = {
  ...farm,
  ...litter,
  locationId: Id,
  isDeath: Maybe(Num),
  pigId: Id,
  totalWeight: Maybe(Num),
  malformationNumber: Maybe(Num),
  /** 1: to be fostered */
  transferWaitFlag: Id,
}
export const addPigBorn = post('/api/ep/addPigBorn', birth)
export const changePigBirthData = post('/api/ep/changePigBirthData', {
  nestId: Id,
  ...birth,
  ...Corrected(litter),
})

export const addBoardRec = post('/api/ep/addBoardRec', {
  ...farm,
  fromPigId: Id,
  toPigId: Id,
  boardQty: Num,
  /** The reason's text. */
  reason: Text,
  boardDate: Text,
})

export const addWeaningRec = post('/api/ep/addWeaningRec', {
  ...farm,
  locationId: Id,
  pigId: Id,
  weaningDate: Text,
  count: Num,
  totalWeight: Num,
  deathQty: Num,
  deathReasonId: Id,
  saleQty: Num,
  bornAvgWeight: Num,
})
export const changePigWeaningData = post('/api/ep/changePigWeaningData', {
  ...farm,
  pigId: Id,
  recordId: Id,
  ...Corrected({ weaningDate: Text, weight: Num }),
})

/** `pigtype` 1: the sow, 2: piglets of hers, of the litter `infantId` when it is given. */
const leaving = { ...farm, pigtype: Id, pigId: Id, infantId: Maybe(Id), count: Num }
export const addSowSaleRec = post('/api/ep/addSowSaleRec', { ...leaving, saleDate: Text, amount: Maybe(Num) })
export const addDeathPig = post('/api/ep/addDeathPig', { ...leaving, ttDate: Text, reasonId: Id })
export const addTTrec = post(
  '/api/ep/addTTrec',
  { ...farm, pigIds: IdsUpTo(2000), ttDate: Text, reasonId: Id },
  gives<{ data: Skipped[] }>(),
)

export const updateUnitRmd = post('/api/ep/updateUnitRmd', {
  ...farm,
  rmdId: Id,
  reminderName: Maybe(Text),
  ...Corrected({
    isEnabled: Num,
    /** Negative where it counts back from an expected day. */
    intervalDays: Num,
  }),
  effectDays: Num,
  description: Maybe(Text),
  priority: Maybe(Num),
})

/** Confirms to-dos of one kind, all or none. */
export const eventProcess = post(
  '/api/ep/eventProcess',
  {
    ...farm,
    pigfixeventId: Id,
    /** For kind 130 `pigId` is the batch. */
    obj: List(Rec({ pigId: Id, todoId: Text }), 500),
    /** `Feedback` as JSON text. */
    confirmPropResult: Packed,
    eventOccurDate: Text,
    locationId: Maybe(Id),
    /**
     * Where the list showed her, 0 for nowhere: a sow that was moved since then stays. Null if somebody has chosen
     * `locationId`.
     */
    shownIn: Id,
  },
  gives<{
    /** The ids done, each followed by ",". A refusal names the one that somebody else has done before. */
    pigList: string
    /** The stage that each sow is in by it, and since when. */
    stages: { pigId: number; milestoneId: number; since: string }[]
  }>(),
)

/** 0 in heat again, 1 mated, 2 not yet in heat */
export const heatFeedback = Rec({ feedBackCode: Id })
export const finishFeedback = Rec({
  finishType: Id,
  transferColId: Id,
  finishWeight: Num,
  /** See `finishBatch`. */
  shownBatch: Id,
  shownQty: Num,
})
/** What the form for a single sow would send, but for the sow, the house and the day, which have fields of their own. */
type Told<A> = Omit<
  Input<A>,
  'pigId' | 'locationId' | 'breedDate' | 'pregnancyTestDate' | 'bornDate' | 'weaningDate'
>
export type Feedback =
  | Input<Action<typeof heatFeedback>>
  | Input<Action<typeof finishFeedback>>
  | Told<typeof addBreedRec>
  | Told<typeof addPregnancyTest>
  | Told<typeof addPigBorn>
  | Told<typeof addWeaningRec>

// Records by month

export interface BreedMonth {
  yearMonth: string
  /** Sows, and the number of matings. */
  count: number
  list: number
}
export const getBreedRec = post('/api/ep/getBreedRec', page, gives<{ data: BreedMonth[] }>())
export interface BreedRecord {
  recordId: number
  pigid: number
  earTag1: string
  breedDate: string
  /** The name of the stage before. */
  statusBeforeBreed: string
  malepigid: string
  /** 1: `modifyBreedRec` may change this one. */
  revisability: 0 | 1
}
export const getBreedRecDetail = post('/api/ep/getBreedRecDetail', month, gives<{ data: BreedRecord[] }>())

export const getPregnancyTestInfo = get(
  '/api/ep/getPregnancyTestInfo',
  page,
  gives<{ data: { result: { year: string; month: string; count: number; summary: string }[] } }>(),
)
export interface CheckRecord {
  ear_tag1: string
  pregnancyTestDate: string
  testResult: number
  abortionReason: string
}
export const getPregnancyTestDetail = get(
  '/api/ep/getPregnancyTestDetail',
  month,
  gives<{ data: { result: CheckRecord[] } }>(),
)

export interface BornMonth {
  yearMonth: string
  /** Farrowings. */
  totalWeaningMumPigsNum: number
  totalNumber: number
  totalNormalNumber: number
  totalWeakNumber: number
  totalDeathNumber: number
  totalMummyNumber: number
}
export const getPigBorn = post('/api/ep/getPigBorn', page, gives<{ data: BornMonth[] }>())
export interface NestRecord {
  nestId: number
  nestCode: string
  pigId: number
  earTag1: string
  bornDate: string
  /** Age. */
  days: number
  bornType: number
  normalNumber: number
  weakNumber: number
  deathNumber: number
  mummyNumber: number
  malformationNumber: number
  totalWeight: number
  averageWeight: number
  childrenWeight: string
  currentNumber: number
  nestDeathNum: number
  nestSaleNum: number
  nestTransOutNum: number
  nestTransInNum: number
  /** 1: `changePigBirthData` would accept a change. */
  updateFlag: 0 | 1
  /** Empty once weaned. */
  expectWeaningDate: string
  location: { locationId: number | null; locationName: string }
}
export const getPigBornDetail_v2 = post(
  '/api/ep/getPigBornDetail_v2',
  {
    ...month,
    pigId: Maybe(Id),
    locationId: Maybe(Id),
    /** One of `LitterStage`, or several as `milstoneIds`. */
    infanMilstoneId: Maybe(Id),
    milstoneIds: Maybe(Ids),
    /** Only litters with piglets left. */
    current: Maybe(Text),
  },
  gives<{ data: { result: NestRecord[]; count: number; totalPage: number } }>(),
)

export interface WeaningMonth {
  yearMonth: string
  weaningMumPigsNum: number
  weaningChildPigsNum: number
  totalWeight: number
  /** Of a litter. */
  averageWeight: number
}
export const getWeaningRec = post('/api/ep/getWeaningRec', page, gives<{ data: WeaningMonth[] }>())
export interface WeaningRecord {
  recordId: number
  pigId: number
  nestCode: string
  weaningDate: string
  weaningQty: number
  weaningWeight: number
  normalNumber: number
  weakNumber: number
  /** At birth. */
  totalWeight: number
  nestDeathNum: number
  nestSaleNum: number
  nestTransOutNum: number
  nestTransInNum: number
  /** 1: `changePigWeaningData` would change this one. */
  revisability: 0 | 1
}
export const getWeaningRec_v2 = post(
  '/api/ep/getWeaningRec_v2',
  month,
  gives<{ data: { result: WeaningRecord[] } }>(),
)

export interface BoardMonth {
  yearMonth: string
  recCount: number
}
const boardPage = { ...farm, currPage: Num, pageSize: Num }
export const getBoardRecMonth = get(
  '/api/ep/getBoardRecMonth',
  boardPage,
  gives<{ data: { result: BoardMonth[] } }>(),
)
export interface BoardRecord {
  boardQty: number
  recTime: string
  /** Giver and taker. */
  srcNestPigEartag: string
  nestPigEartag: string
  reason: string
}
export const getBoardRecDetail = get(
  '/api/ep/getBoardRecDetail',
  { ...boardPage, yearMonth: Text },
  gives<{ data: { result: BoardRecord[]; totalPage: number } }>(),
)
export interface WaitingLitter {
  parentEarTag: string
  pigId: number
  currentNumber: number
  infantCode: string
  birthday: string
}
export const getTransferWaitList = get(
  '/api/ep/getTransferWaitList',
  boardPage,
  gives<{ data: { count: number; result: WaitingLitter[] } }>(),
)

/** In heads. */
export interface DepartureMonth {
  yearMonth: string
  saleCount: number
  ttCount: number
  deathCount: number
}
export const getDepartureSummary = post(
  '/api/ep/getDepartureSummary',
  page,
  gives<{ data: DepartureMonth[] }>(),
)
export interface SaleRecord {
  /** Empty for piglets and batches. */
  earTag: string
  count: number
  pigtype: number
  saleDate: string
}
export const getSaleRecDetail = post(
  '/api/ep/getSaleRecDetail',
  month,
  gives<{ data: SaleRecord[]; totalPages: number }>(),
)
export interface CullRecord {
  eartag1: string
  count: number
  ttDate: string
  reason: string
}
export const getTTrec = post('/api/ep/getTTrec', month, gives<{ data: CullRecord[]; totalPages: number }>())
export interface DeathRecord {
  eartag: string
  deathCount: number
  pigtype: number
  deathDate: string
  reason: string
}
export const getDeathPigDetail = post(
  '/api/ep/getDeathPigDetail',
  month,
  gives<{ data: DeathRecord[]; totalPages: number }>(),
)

// One sow's records

const ofSow = { ...page, pigId: Id }
export const getSinglePigBreedRec = post(
  '/api/ep/getSinglePigBreedRec',
  ofSow,
  gives<{ data: { malepigid: string; breedDate: string; statusBeforeBreed: string }[] }>(),
)
export const getSinglePigBornRec = post(
  '/api/ep/getSinglePigBornRec',
  ofSow,
  gives<{
    data: {
      bornDate: string
      normalNumber: number
      weakNumber: number
      deathNumber: number
      mummyNumber: number
      averageWeight: number
    }[]
  }>(),
)
export const getSinglePigWeaningRec = post(
  '/api/ep/getSinglePigWeaningRec',
  ofSow,
  gives<{ data: { weaningDate: string; count: number; totalWeight: number }[] }>(),
)
export const getChangeMilestoneRec = get(
  '/api/ep/getChangeMilestoneRec',
  ofSow,
  gives<{ data: { result: { changeTime: string; from: string; to: string; opr: string }[] } }>(),
)
