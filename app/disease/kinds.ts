/** Whom a disease record can be about, by the keys that the pages hand to one another. */
import { DiseaseKind } from '@contract/disease'

export const kinds = {
  sow: { code: DiseaseKind.Sow, name: '母猪', title: '母猪' },
  piglet: { code: DiseaseKind.Litter, name: '仔猪', title: '哺乳仔猪' },
  child: { code: DiseaseKind.Nursery, name: '保育猪', title: '保育猪' },
  faten: { code: DiseaseKind.Fattening, name: '育肥猪', title: '育肥猪' },
  all: { code: DiseaseKind.Herd, name: '全群', title: '全群' },
  /** No kind of its own: the list shows them all together. */
  allType: { code: DiseaseKind.All, name: '全部', title: '全部' },
} as const
export type KindKey = keyof typeof kinds
export type SickKind = Exclude<KindKey, 'allType'>

export const kindKeys = Object.keys(kinds) as KindKey[]
export const sickKinds = kindKeys.filter(key => key !== 'allType')
export const choicesOf = <Key extends KindKey>(keys: Key[]) =>
  keys.map(key => [key, kinds[key].name] as const)

/** A sow, litter or pen of a new record. */
export interface DisObj {
  disObjId: number | string
  disObjName: string
  /** Sick pigs. */
  disObjQty: number
  disObjType: number
  /** The pigs that were in the pen. */
  shownBatch?: number
}
export const wholeHerd: DisObj = {
  disObjId: '999',
  disObjName: '全群',
  disObjQty: 1,
  disObjType: DiseaseKind.Herd,
}
