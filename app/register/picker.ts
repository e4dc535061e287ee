/** How pages ask for sows: the list is told what to offer through the store, and answers on a channel or in the store. */
import { openWindow, subscribe } from '@phone/page'
import { PUB_clearAbnormalData } from '@/framework/helpers'
import { ExStorage, read, write } from '@/framework/storage'
import { anySow, bizSearchParam, type PigCriteria } from '@/services/bizSearchParam'
import type { ShownSow } from './cardKinds'

const LIST = 'QX_pig_search'

/** A form's own picker mode, which is also the channel of its answers. */
export type PickerMode =
  `onSelectPigItemTag${'' | '_breed' | '_check' | '_wean' | '_Leave' | '_boardlocal' | '_boardpurpose' | '_board'}`

export interface PickedSow {
  pigId: number
  pigEarTag: string
  /** The name of her house. */
  pigLocation: string
  /** Piglets with her; empty without a litter. */
  infantnum: number | ''
  /** Days in her stage. */
  stoneDays: number
}

/**
 * Lets the user pick a sow. Call it once while the page starts; `pick` opens the list, and `picked` hears the choice.
 * `offer` alone is for a page that shows the list in its own body.
 */
export function useSowPicker(mode: PickerMode, picked: (sow: PickedSow) => void) {
  subscribe<string>(mode, text => picked(JSON.parse(text) as PickedSow))
  function offer(criteria: PigCriteria) {
    bizSearchParam.SetItem({ ...anySow, ...criteria })
    ExStorage.Set('onSelectFunc', mode)
  }
  function pick(criteria: PigCriteria) {
    offer(criteria)
    openWindow(LIST)
  }
  return { pick, offer }
}

/** Ends what an earlier list was open for. */
function forgetList() {
  PUB_clearAbnormalData()
  ExStorage.Set('RequestCount', 0)
}
type HerdMode = '' | 'onSelectPigItem' | 'onchatSlec'
/** For a window with the herd list as its own body. Its ticked sows are the `chosenSows`. */
export function offerHerd(criteria: PigCriteria = {}, mode: HerdMode = '') {
  forgetList()
  bizSearchParam.SetItem(criteria)
  ExStorage.Set('onSelectFunc', mode)
}
/** Shows the herd, or a part of it. */
export function showHerd(criteria?: PigCriteria, mode?: HerdMode) {
  offerHerd(criteria, mode)
  openWindow(LIST)
}

export function showSow(pigId: number | string) {
  forgetList()
  ExStorage.Set('pig_id', pigId)
  openWindow('QX_pig_info')
}

/** A ticked sow; the list keeps all of them under `SelectPigList`, where they are found after 确定. */
export interface ChosenSow {
  pigId: number
  earTag1: string
  mileStoneName: string
  pigObj: ShownSow
}
export const chosenSows = () => read<ChosenSow[]>('SelectPigList') ?? []

/** Lets the user tick sows of the whole herd. `immPigSlec` of the unplanned immunisation hears that they are chosen. */
export function chooseSows() {
  ExStorage.Remove('searchParam')
  ExStorage.Set('onSelectFunc', 'immPigSlec')
  openWindow(LIST)
}
/** The same among the given sows alone, for `createPigList` of the immunisation's to-do. */
export function chooseAmong(sows: ShownSow[]) {
  write('imObjs', { result: 1, msg: '', data: sows, totalQty: sows.length })
  ExStorage.Set('onSelectFunc', 'toDoimmPigSlec')
  openWindow(LIST)
}
