/*
 * Describes the calls to the farm's immunisation service, each as a field that callers use like a
 * function. `service` makes them from an address and, for most, a mapper that turns arguments
 * given by position into named values, so their order matters. Where the farm has to be named, the
 * mapper passes its result through `ofFarm`. The class keeps no answers.
 */
import { farmId, service, type Value } from '@/services/operations'

/** Adds the farm to what callers give. */
const ofFarm = <Sent extends object>(sent: Sent) => ({ unitId: farmId(), ...sent })

/** Vaccines, the immunisation plan, what is due by it and what was given. */
export class bizImm_VaccMgr {
  /**
   * Has to stay the first field: the initialisers below read it, and fields are set in the order
   * in which they are written.
   */
  private immune = service('QX_PigRecord2', 'immune')

  getVaccTemple = this.immune.get('v1/vaccinesTemplate')
  getVaccList = this.immune.get('v1/getUnitVaccines')
  addToUnitVacces = this.immune.post('v1/addUnitVaccines', (id, modeId, vaccineName) =>
    ofFarm({ id, modeId, vaccineName }),
  )
  deleteVacc = this.immune.get('v1/deleteVaccine/:id', id => ({ id }))

  addImmunes_DayType = this.immune.post(
    'v1/addDaysUnitImmunes',
    (vaccineId, objectType, days, dose, validDays) =>
      ofFarm({ vaccineId, objectType, days, dose, validDays }),
  )
  addImmunes_Normal = this.immune.post(
    'v1/addNormalUnitImmunes',
    (vaccineId, objectType, date, dose, validDays) =>
      ofFarm({ vaccineId, objectType, date, dose, validDays }),
  )
  /** Counts from the mating when both its values are given, else from the farrowing. */
  addImmunes_mother = this.immune.post(
    'v1/addSowUnitImmunes',
    (
      vaccineId: Value,
      objectType: Value,
      pregnantDays: Value,
      pregnantDose: Value,
      farrowedDays: Value,
      farrowedDose: Value,
      validDays: Value,
    ) => {
      // Only an empty string counts as not given. With 80 days and dose 1 the mating is used and
      // `isBefore` is 0; with 80 days and an empty dose both farrowing values are sent instead,
      // with `isBefore` 1.
      const timing =
        pregnantDays !== '' && pregnantDose !== ''
          ? { days: pregnantDays, dose: pregnantDose, isBefore: 0 }
          : { days: farrowedDays, dose: farrowedDose, isBefore: 1 }
      return ofFarm({ vaccineId, objectType, ...timing, validDays })
    },
  )
  getUnitImmumes = this.immune.get('v1/getUnitImmunes/:objectType', objectType => ({ objectType }))
  deleteUnitImmunes = this.immune.get('v1/deleteUnitImmune/:immuneId', immuneId => ({ immuneId }))
  searchImmunes = this.immune.post('v1/searchUnitImmunes', (objectType, vaccineId, validDays) =>
    ofFarm({ objectType, vaccineId, validDays }),
  )
  /**
   * The named value fills its place in the address: item 3 is stopped by `v1/blockUnitImmune/3`.
   */
  blockImmunes = this.immune.get('v1/blockUnitImmune/:immuneId', immuneId => ({ immuneId }))
  unblockImmunes = this.immune.get('v1/unblockUnitImmune/:immuneId', immuneId => ({ immuneId }))
  changeImmSet = this.immune.post('v1/updateUnitImmunes')

  getImtaskPigs = this.immune.get('v1/getImmuneTodoList/:days', days => ({ days }))
  getImmObjList = this.immune.post('v1/getImmuneObjList', (immuneId, immuneType, days) => ({
    immuneId,
    immuneType,
    days,
  }))
  /**
   * Goes with `imTaskConfirm_v2`, as the form for litters uses both.
   */
  getImInfantLs = this.immune.post('v2/getImmuneObjList')
  confirImmTask = this.immune.post('v1/immuneTodoConfirm')
  imTaskConfirm_v2 = this.immune.post('v2/immuneTodoConfirm')

  addUnplannedImm = this.immune.post('v1/addUnplannedImmune')
  getImmRecordList = this.immune.get('v1/getImmuneRecList/:objectType', objectType => ({ objectType }))
  getImmDetail = this.immune.get('v1/getImmuneRecDetail/:recId', recId => ({ recId }))
}
