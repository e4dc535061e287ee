import type { Input } from '@contract/action'
import type { adjustEarTag, ListPig_v2, updatePigprofile } from '@contract/herd'
import type { sharePricingList } from '@contract/prices'
import { ExStorage, read } from '@/framework/storage'
import type { PigCriteria } from './bizSearchParam'
import { farmId, service, type Failure, type Success, type Value } from './operations'

interface PigListQuery extends PigCriteria {
  pageIndex: number
  pageSize: number
  subperiod?: string | number
  rmdIds?: string
}
/** What the add-sow form hands over; some of its names differ from those that are sent. */
export interface NewSow {
  buildingMsg: string
  cycleId: string
  Days: number
  EarTag1: string
  EarTag2: string
  PigVarietiesId: string
  PregnancyNum: number
  StateId: string
  UnitId: string
  childQty: string
  bornAvgWeight: string
}

/** The herd's register: sows, their stages, and the lists from which forms choose. */
export class bizPigManage {
  private register = service('QX_PigRecord', 'pigrecord')

  ListPigVariety = this.register.get('ListPigVariety')
  ListPigMilestone = this.register.get('ListPigMilestone')
  ListPigState = this.register.get('ListPigState')
  ListBuildingMsg = this.register.get('ListBuildingMsg', () => ({ unitId: farmId() }))
  getChooseList = this.register.get('ListPigBuildStateMilestone', () => ({ unitId: farmId() }))

  /** Stored criteria take the place of the caller's. A parity, once asked for, holds until `taici` is removed. */
  private searchPigs = this.register.post('ListPig_v2', (query: PigListQuery) => {
    const criteria = read('searchParam') ?? {}
    const lastParity = ExStorage.Get('taici')
    if (criteria.parity != null && criteria.parity !== '') ExStorage.Set('taici', criteria.parity)
    else if (lastParity) criteria.parity = lastParity
    const { pageIndex, pageSize } = query
    return { ...query, ...criteria, unitId: farmId(), pageIndex, pageSize }
  })
  /** While sows are left out of an immunisation, the list shows those of the immunisation, all on one page. */
  SearchPigData = (
    query: PigListQuery,
    success: (...answer: [...Parameters<Success<typeof ListPig_v2>>, pages?: 'nofreshType']) => void,
    failure: Failure,
  ) => {
    if (ExStorage.Get('onSelectFunc') === 'toDoimmPigSlec') success(ExStorage.Get('imObjs'), 'nofreshType')
    else this.searchPigs(query, success, failure)
  }

  ListPiginfo = this.register.get('ListPigDetail1', pigId => ({ pigId }))
  AddPigMsg = this.register.post('PigReg', (sow: NewSow) => ({
    buildingMsg: sow.buildingMsg,
    cycleId: sow.cycleId,
    days: sow.Days,
    earTag1: sow.EarTag1,
    earTag2: sow.EarTag2,
    pigVarieties: sow.PigVarietiesId,
    pregnancyNum: sow.PregnancyNum,
    stateId: sow.StateId,
    unitId: sow.UnitId,
    childQty: sow.childQty,
    bornAvgWeight: sow.bornAvgWeight,
  }))
  /** The address of this one ends in ".json" twice. */
  updatePigprofile = (
    reqData: Input<typeof updatePigprofile>,
    success: Success<typeof updatePigprofile>,
    failure: Failure,
  ) => this.register.exComm.Post({ action: 'updatePigprofile.json', reqData }, success, failure)
  /** `sows`: each with the stage in which the form has shown her, and since when. */
  changeMileStone = this.register.post(
    'changePigMilestone',
    (
      sows: { pigId: Value; milestoneId: number; since: string }[],
      milestoneId: Value,
      milestoneDate: string,
    ) => ({
      pigId: sows.map(({ pigId }) => pigId).join(),
      milestoneId,
      milestoneDate,
      shown: sows.map(({ pigId, milestoneId, since }) => ({ pigId, milestoneId, since })),
    }),
  )

  adjustEarTag = this.register.post('adjustEarTag', (tags: Omit<Input<typeof adjustEarTag>, 'unitId'>) => ({
    unitId: farmId(),
    ...tags,
  }))

  AddPigBuild = this.register.post('LocationReg', description => ({ unitId: farmId(), description }))
  /** `chosen`: the ticked sows as JSON text. */
  UpdateBuildId = this.register.post('changeLocation', (chosen: string, locationId: Value) => ({
    unitId: farmId(),
    locationId,
    pigs: (JSON.parse(chosen) as { id: string | number }[]).map(({ id }) => ({ id })),
  }))

  getUnitAbnormalList = this.register.get('getUnitAbnormalList')
  /** Pages count from 1. */
  getAbnormalPigListByEvent = this.register.get(
    'getAbnormalPigListByEvent',
    (pageIndex, pageSize, eventId) => ({ eventId, pageIndex, pageSize }),
  )

  getAearPrc = this.register.get('getPigPricing')
  getPriceShare = (gbcode: string, success: Success<typeof sharePricingList>, failure: Failure) => {
    const action = {
      applicationName: 'rest',
      moduelName: 'pigTemperature',
      version: 'v1',
      eventWord: 'share-pricing-list',
    }
    this.register.exComm.Get({ action, params: { gbcode }, urlType: 4 }, success, failure)
  }
}
