import { get, gives, post, postList } from './action'
import { Corrected, Id, Ids, Maybe, Name, NameUpTo, Num, Rec, Text, TextUpTo } from './fields'
import type { Present } from './herd'
import { limits } from './limits'

/** Vaccines, the farm's immunisation plan, what is due by it and what was given. */

// `objectType` and `objType` are the codes of `PigKind`, `type` and `immuneType` those of `PlanType`.

export interface Vaccine {
  id: number
  /** 0 = the farm's own, else the catalogue's vaccine. */
  modeId: number
  vaccineName: string
}
export const vaccinesTemplate = get(
  '/api/immune/v1/vaccinesTemplate',
  {},
  gives<{ data: { obj: { vaccineName: string }[] } }>(),
)
export const getUnitVaccines = get(
  '/api/immune/v1/getUnitVaccines',
  {},
  gives<{ data: { obj: Vaccine[] } }>(),
)
export const addUnitVaccines = post(
  '/api/immune/v1/addUnitVaccines',
  { unitId: Maybe(Id), id: Maybe(Id), modeId: Maybe(Text), vaccineName: Name },
  gives<{ data: { obj: Vaccine } }>(),
)
export const deleteVaccine = get(
  '/api/immune/v1/deleteVaccine/:id',
  { id: Id },
  gives<{ data: { obj: { id: number; vaccineModelId: number } } }>(),
)

export interface PlanItem {
  id: number
  type: number
  /** Null for a yearly item. */
  days: number | null
  /** This year's day of a yearly item, else empty. */
  specialDate: string
  dose: number
  validDays: number
  /** Stopped. */
  unenabled: boolean
}
type OneItem = { data: { obj: PlanItem } }

const planItem = { unitId: Maybe(Id), vaccineId: Id, objectType: Id, dose: Num, validDays: Num }
export const addDaysUnitImmunes = post(
  '/api/immune/v1/addDaysUnitImmunes',
  { ...planItem, days: Num },
  gives<OneItem>(),
)
export const addNormalUnitImmunes = post(
  '/api/immune/v1/addNormalUnitImmunes',
  { ...planItem, date: Text },
  gives<OneItem>(),
)
export const addSowUnitImmunes = post(
  '/api/immune/v1/addSowUnitImmunes',
  /** `isBefore` 0: days into the pregnancy, 1: days after farrowing. */
  { ...planItem, days: Num, isBefore: Id },
  gives<OneItem>(),
)
export const updateUnitImmunes = postList(
  '/api/immune/v1/updateUnitImmunes',
  Rec({
    immuneId: Id,
    objectType: Maybe(Id),
    ...Corrected({ date: Text, days: Num, dose: Num, validDays: Num }),
  }),
)
export const deleteUnitImmune = get(
  '/api/immune/v1/deleteUnitImmune/:immuneId',
  { immuneId: Id },
  gives<OneItem>(),
)
export const blockUnitImmune = get('/api/immune/v1/blockUnitImmune/:immuneId', { immuneId: Id })
export const unblockUnitImmune = get('/api/immune/v1/unblockUnitImmune/:immuneId', { immuneId: Id })

export const getUnitImmunes = get(
  '/api/immune/v1/getUnitImmunes/:objectType',
  { objectType: Id },
  gives<{ data: { obj: { vaccineName: string; modeId: number; immuneList: PlanItem[] }[] } }>(),
)
export const searchUnitImmunes = post(
  '/api/immune/v1/searchUnitImmunes',
  { unitId: Maybe(Id), objectType: Id, vaccineId: Id, validDays: Maybe(Num) },
  gives<{ data: { obj: PlanItem[] } }>(),
)

export interface ImmuneTodo {
  /** The plan item. With `immuneDate` it names the to-do. */
  immuneId: number
  immuneType: number
  vaccineName: string
  immuneDate: string
  /** The latest due day, where `immuneDate` is the earliest. */
  lastPlanDate: string
  expireDate: string
  objType: number
  /** Heads; the piglets of litters. */
  objCount: number
  /** Litters. */
  objs: number
  dose: number
  totalDose: number
}
export const getImmuneTodoList = get(
  '/api/immune/v1/getImmuneTodoList/:days',
  { days: Id },
  gives<{ data: { obj: ImmuneTodo[] } }>(),
)

export interface DueSow {
  id: number
  earTag1: string
  earTag2: string | null
  bornDay: number | null
  days: number
  milestoneId: number
  milestoneName: string
  cycleId: number
  cycleName: string
  statusId: number
  statusName: string
  isEnabled: number
  nextEventId: number
  buildingMsg: string
}
export const getImmuneSows = post(
  '/api/immune/v1/getImmuneObjList',
  { immuneId: Id, immuneType: Maybe(Id), days: Id },
  gives<{ data: { obj: { objs: DueSow[] } } }>(),
)

export interface DueLitter {
  nestId: number
  nestCode: string
  pigId: number
  earTag1: string
  /** Piglets there now, and those of them who are due, with their age. */
  totalBirths: number
  currentNumber: number
  location: { locationId: number | null; locationName: string }
  bornDate: string
  days: number
  expectWeaningDate: string
  nestDeathNum: number
  nestSaleNum: number
  nestTransOutNum: number
  nestTransInNum: number
  normalNumber: number
  weakNumber: number
  mummyNumber: number
  deathNumber: number
  averageWeight: number
}
export const getImmuneLitters = post(
  '/api/immune/v2/getImmuneObjList',
  /** `immuneType` is always 2 here and means litters. */
  { immuneId: Id, immuneType: Maybe(Id), unitId: Maybe(Id), days: Id },
  gives<{ data: { obj: { objs: DueLitter[] } } }>(),
)

const confirmation = {
  /** 0 done, 1 given up. */
  operType: Id,
  immuneId: Id,
  immuneType: Maybe(Id),
  immuneDate: Text,
  immunePlanDate: Text,
  /** As the form showed it: by now the plan may ask for another one. */
  dose: Num,
  expireDate: Maybe(Text),
  comments: TextUpTo(limits.note),
  objType: Maybe(Id),
  operatorName: NameUpTo(limits.operator),
  /** Sows or litters that got it; empty for pigs counted by head. */
  objIds: Ids,
  objCount: Num,
  otherObjIds: Ids,
  otherCount: Maybe(Num),
  /** The heads that the form showed as due. If there are more by now, the confirmation is refused. */
  shownCount: Num,
  /** The latest due day that the form was told of: animals that fall due after it stay due. */
  lastPlanDate: Text,
}
export const confirmImmuneTodo = post('/api/immune/v1/immuneTodoConfirm', confirmation, gives<Present>())
export const confirmLitterTodo = post('/api/immune/v2/immuneTodoConfirm', confirmation, gives<Present>())

export const addUnplannedImmune = post(
  '/api/immune/v1/addUnplannedImmune',
  {
    vaccineId: Id,
    operatorName: NameUpTo(limits.operator),
    vendorName: NameUpTo(limits.vendor),
    dose: Num,
    immuneDate: Text,
    objIds: Ids,
    objType: Id,
    objCount: Num,
  },
  gives<Present>(),
)

export interface ImmuneRecord {
  recId: number
  /** Null when no plan item asked for it. */
  immuneId: number | null
  vaccineName: string
  immuneDate: string
  objCount: number
  otherCount: number
  objs: number
  otherObjs: number
  dose: number
  totalDose: number
}
export const getImmuneRecList = get(
  '/api/immune/v1/getImmuneRecList/:objectType',
  { objectType: Id },
  gives<{ data: { obj: ImmuneRecord[] } }>(),
)

export interface ImmunisedLitter {
  days: number
  earTag: string
  room: string
  objQty: number
}
export const getImmuneRecDetail = get(
  '/api/immune/v1/getImmuneRecDetail/:recId',
  { recId: Id },
  gives<{
    data: {
      obj: {
        notExcept: {
          objCount: number
          earTag: string
          supplierCorpName: string
          operatorName: string
          immuneChirdObj: ImmunisedLitter[]
        }
        /** Only when something was left out. */
        except?: { objCount: number; comments: string; earTag: string; immuneChirdObj: ImmunisedLitter[] }
      }
    }
  }>(),
)
