/*
 * Turns the arguments that callers give in a fixed order into the named fields of each action,
 * while some operations pass a whole record on. An operation takes its own arguments first and the
 * success and failure callbacks last; the answer goes to these callbacks, and nothing of it is
 * kept here. The month lists have a side effect: they store the month while the fields are built,
 * thus before the request leaves and whatever its outcome.
 */
import type { Input } from '@contract/action'
import type { changePigBirthData } from '@contract/herd'
import { IsNull } from '@/framework/helpers'
import type { StoredKey } from '@/framework/stored'
import { farmId, remember, service, type Value } from './operations'

/** Records of the farm, page by page. */
const ofFarm = (pageIndex: Value, pageSize: Value) => ({ unitId: farmId(), pageIndex, pageSize })
/** Records of one month, which also stays under the list's own key. */
const ofMonth = (key: StoredKey) => (pageIndex: Value, pageSize: Value, yearMonth: Value) => ({
  ...ofFarm(pageIndex, pageSize),
  yearMonth: remember(key, yearMonth),
})
/**
 * `ofSow(7, 1, 20)` gives `pigId` 7, `pageIndex` 1 and `pageSize` 20, beside the current farm.
 */
const ofSow = (pigId: Value, pageIndex: Value, pageSize: Value) => ({
  pigId,
  ...ofFarm(pageIndex, pageSize),
})
/** A litter as it was born; what is sent has another order than what callers give. */
const birth = (
  locationId: Value,
  birthTypeId: Value,
  isDeath: Value,
  pigId: Value,
  bornDate: Value,
  normalNumber: Value,
  weakNumber: Value,
  deathNumber: Value,
  mummyNumber: Value,
  totalWeight: Value,
  childrenWeight: Value,
  malformationNumber: Value,
  transferWaitFlag: Value,
) => ({
  unitId: farmId(),
  locationId,
  birthTypeId,
  isDeath,
  pigId,
  bornDate,
  normalNumber,
  weakNumber,
  deathNumber,
  mummyNumber,
  totalWeight,
  malformationNumber,
  transferWaitFlag,
  childrenWeight,
})

interface LitterQuery {
  year_month: Value
  pageIndex: number
  pageSize: number
  pigid?: Value
  locationId?: Value
  infantmileSton?: Value
}

/** What happens to sows, their litters and the batches, and the farm's figures and reminders. */
export class bizPigRec {
  /**
   * Must stay above the operations: class fields are set from top to bottom, and those below use
   * `this.ep` while the object is being built.
   */
  private ep = service('QX_EP', 'ep')

  getBreedList = this.ep.post('getBreedRec', ofFarm)
  getBreedRecDetail = this.ep.post('getBreedRecDetail', ofMonth('CurrengBreedDate'))
  /**
   * `malepigid` is given before `statusBeforeBreed` but sent after it. All arguments have the type
   * `Value`, so the compiler accepts two that are swapped.
   */
  addBreedList = this.ep.post(
    'addBreedRec',
    (locationId, pigId, breedDate, malepigid, statusBeforeBreed, testResult, abortionReasonId) => ({
      unitId: farmId(),
      locationId,
      pigId,
      breedDate,
      statusBeforeBreed,
      malepigid,
      testResult,
      abortionReasonId,
    }),
  )
  /**
   * The caller's record goes out as it is; no farm is added to it.
   */
  modifyBreedRec = this.ep.post('modifyBreedRec')

  getPregnancyTestInfo = this.ep.get('getPregnancyTestInfo', ofFarm)
  getPregnancyTestDetail = this.ep.get('getPregnancyTestDetail', ofMonth('CurrentCheckDate'))
  addPregnancyTest = this.ep.post(
    'addPregnancyTest',
    (locationId, pigId, pregnancyTestDate, testResult, abortionReasonId) => ({
      unitId: farmId(),
      locationId,
      pigId,
      pregnancyTestDate,
      testResult,
      abortionReasonId,
    }),
  )

  getBornList = this.ep.post('getPigBorn', ofFarm)
  /**
   * Takes a record, whose month `ofMonth` wants last: page 2, size 10 and a month become `(2, 10,
   * year_month)`. A stage that `IsNull` accepts is sent as undefined.
   */
  getBornDetail_v2 = this.ep.post(
    'getPigBornDetail_v2',
    ({ year_month, pageIndex, pageSize, pigid, locationId, infantmileSton }: LitterQuery) => ({
      ...ofMonth('CurrentBirthDate')(pageIndex, pageSize, year_month),
      pigId: pigid,
      locationId,
      infanMilstoneId: IsNull(infantmileSton) ? undefined : infantmileSton,
    }),
  )
  addBorn = this.ep.post('addPigBorn', birth)
  /**
   * `nestId` and `shown` come first, then the litter in the order of `birth`. A parameter added or
   * moved there changes this call and `addBorn` alike.
   */
  upBorn = this.ep.post(
    'changePigBirthData',
    (
      nestId: Value,
      shown: Input<typeof changePigBirthData>['shown'],
      ...litter: Parameters<typeof birth>
    ) => ({ nestId, shown, ...birth(...litter) }),
  )

  getWeaningRec = this.ep.post('getWeaningRec', ofFarm)
  getWeanRecDetail_v2 = this.ep.post('getWeaningRec_v2', ofMonth('CurrentWeanDate'))
  addWeaningRec = this.ep.post(
    'addWeaningRec',
    (
      locationId,
      pigId,
      weaningDate,
      count,
      totalWeight,
      deathQty,
      saleQty,
      deathReasonId,
      bornAvgWeight,
    ) => ({
      unitId: farmId(),
      locationId,
      pigId,
      weaningDate,
      count,
      totalWeight,
      deathQty,
      deathReasonId,
      saleQty,
      bornAvgWeight,
    }),
  )
  changeWeaningRecNew = this.ep.post('changePigWeaningData')

  getPigLeavRec = this.ep.post('getDepartureSummary', ofFarm)
  /**
   * Sales, removals and deaths share one key, so the month last asked for in one of these three
   * lists replaces that of the others.
   */
  getSaleRecDetail = this.ep.post('getSaleRecDetail', ofMonth('CurrentLeaveDate'))
  getTaoTrecDetail = this.ep.post('getTTrec', ofMonth('CurrentLeaveDate'))
  getDeathPigDetail = this.ep.post('getDeathPigDetail', ofMonth('CurrentLeaveDate'))
  /**
   * The count precedes the amount, the reverse of `addSowSaleRec`: 3 pigs for 900 are `3, 900`
   * here and `900, 3` there.
   */
  addSaleRec = this.ep.post('addSaleRec', (saleDate, count, amount, pigtype, batchId, saleWeight) => ({
    unitId: farmId(),
    saleDate,
    count,
    pigtype,
    amount,
    batchId,
    saleWeight,
  }))
  /** Piglets leave the litter `infantId`; without it the one at the sow's side. */
  addSowSaleRec = this.ep.post('addSowSaleRec', (pigId, saleDate, amount, count, pigtype, infantId?) => ({
    unitId: farmId(),
    pigtype,
    pigId,
    infantId,
    saleDate,
    count,
    amount,
  }))
  /**
   * `count` leads here but comes last in `addUnitDeathRec`. `infantId` can be left out because the
   * two callbacks are cut from the end before the rest are named.
   */
  addMotherDeathRec = this.ep.post('addDeathPig', (count, pigId, ttDate, reasonId, pigtype, infantId?) => ({
    pigtype,
    pigId,
    infantId,
    ttDate,
    reasonId,
    count,
  }))
  addUnitDeathRec = this.ep.post('addUnitDeathPig', (pigstate, batchId, ttDate, reasonId, count) => ({
    pigstate,
    batchId,
    unitId: farmId(),
    ttDate,
    reasonId,
    count,
  }))
  /** `pigIds`: one sow, or several joined by ",". */
  addTTRec = this.ep.post('addTTrec', (pigIds, ttDate, reasonId) => ({ pigIds, ttDate, reasonId }))

  getboardList = this.ep.get('getBoardRecMonth', (currPage, pageSize) => ({
    unitId: farmId(),
    currPage,
    pageSize,
  }))
  /**
   * The page is called `currPage` in this action, so `ofMonth` doesn't fit; the month is stored in
   * the same way.
   */
  getboardDetail = this.ep.get('getBoardRecDetail', (currPage, pageSize, yearMonth) => ({
    unitId: farmId(),
    currPage,
    pageSize,
    yearMonth: remember('currentboardate', yearMonth),
  }))
  addBoardRec = this.ep.post('addBoardRec', (fromPigId, toPigId, boardQty, reason, boardDate) => ({
    unitId: farmId(),
    fromPigId,
    toPigId,
    boardQty,
    reason,
    boardDate,
  }))
  getWaitboardList = this.ep.get('getTransferWaitList', (currPage, pageSize) => ({
    currPage,
    pageSize,
    unitId: farmId(),
  }))

  getPigBreedRec = this.ep.post('getSinglePigBreedRec', ofSow)
  getPigBornRec = this.ep.post('getSinglePigBornRec', ofSow)
  getPigWeaningRec = this.ep.post('getSinglePigWeaningRec', ofSow)
  /**
   * Unlike `ofSow`, this sends no farm.
   */
  getStageChangeList = this.ep.get('getChangeMilestoneRec', (pigId, pageIndex, pageSize) => ({
    pigId,
    pageSize,
    pageIndex,
  }))

  getTodoSummary = this.ep.get('getTodoCalendar')
  /**
   * The farm is read at each call, not when the object is built, so a change of farm counts from
   * the next request.
   */
  getHomeSummery = this.ep.get('getHomeSummary', () => ({ unitId: farmId() }))
  getMsgNumber = this.ep.get('user-unread')
  searchDiction = this.ep.get('searchDict', keyId => ({ keyId }))
  listUnitRmd = this.ep.get('listUnitRmd')
  updateUnitRmd = this.ep.post('updateUnitRmd')
  getSubfieldList = this.ep.get('getSubfieldList')
}
