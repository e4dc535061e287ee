import { write } from '@/framework/storage'

type Value = string | number | null
/** What the pig list and the pig picker look for. An absent field and an empty one both mean: any. */
export interface PigCriteria {
  keyWord?: Value
  cycleId?: Value
  statusId?: Value
  LocationId?: Value
  EarTag1?: Value
  /** Stages, joined by ",". */
  milestoneIdList?: Value
  isEnable?: Value
  parity?: Value
  /** 0: the list's own search box asks. */
  listType?: Value
  /** "1": only sows with a litter. */
  hasinfant?: Value
}

export const anySow = {
  keyWord: '',
  cycleId: '',
  statusId: '',
  LocationId: '',
  EarTag1: '',
  milestoneIdList: '',
  isEnable: '',
  parity: '',
  listType: '',
  hasinfant: '',
} satisfies PigCriteria

/** The one writer of the pig list's criteria. Each call replaces all that were stored; null leaves a field out. */
export const bizSearchParam = {
  Set(
    keyWord?: Value,
    cycleId?: Value,
    statusId?: Value,
    LocationId?: Value,
    _isDothing?: Value,
    EarTag1?: Value,
    milestoneIdList?: Value,
    isEnable?: Value,
    parity?: Value,
    listType?: Value,
    hasinfant?: Value,
  ) {
    bizSearchParam.SetItem({
      keyWord,
      cycleId,
      statusId,
      LocationId,
      EarTag1,
      milestoneIdList,
      isEnable,
      parity,
      listType,
      hasinfant,
    })
  },
  SetItem(criteria: PigCriteria) {
    write('searchParam', Object.fromEntries(Object.entries(criteria).filter(([, value]) => value != null)))
  },
}
