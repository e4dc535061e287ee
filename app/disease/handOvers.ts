/** What the disease pages leave for one another. */
import { here } from '@phone/page'
import type { Symptom } from '@contract/disease'
import type { PageHandOff } from '@/framework/handOff'
import { take, write } from '@/framework/storage'
import type { OwnKey } from '@/framework/stored'
import type { DisObj, KindKey, SickKind } from './kinds'

/** `Ill_disRec`, from the list to the form. */
export interface NewRecord {
  curPigType: SickKind
}
/** `Ill_record`, from the list to the details. */
export interface OpenedRecord {
  /** Its place in the list of `curPigType`. */
  index: number
  diseaseRecId: number
  disObjType: number
  curPigType: KindKey
}

/** Chosen symptoms by their ids, which a record keeps in rising order. */
export type SymptomCache = Record<string, Symptom>
/** `Ill_recordAdd`, from the form to the picker of animals or that of symptoms. */
export interface WantedAnimals {
  curPigType: SickKind
}
export interface WantedSymptoms {
  symObjCache: SymptomCache
}
/** `Ill_disObj` and `Ill_symptom`, from the pickers back to the form. */
export interface ChosenAnimals {
  Ill_pickDisObj: DisObj[]
}
export interface ChosenSymptoms extends WantedSymptoms {
  symptomId: string[]
}

/** The form hears under which key the choice lies. */
export const chosenUnder = <Data>(key: OwnKey) => take<PageHandOff<Data>>(key)?.data
export const keepChosen = <Data>(key: OwnKey, mainObj: string, data: Data) =>
  write<OwnKey>(key, {
    name: here.window,
    content: 'content',
    mainObj,
    cbHandle: '',
    data,
  } satisfies PageHandOff<Data>)
