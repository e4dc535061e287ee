/** The litter list opens forms for one of its litters. It keeps the litter in mind until the form is through. */
import { run } from '@phone/page'
import type { NestRecord } from '@contract/herd'
import type { SubfieldRec } from '@contract/home'
import { ExStorage, read } from '@/framework/storage'
import type { Sow } from './eventForm'

export interface ChosenLitter {
  id: number
  sow: Sow
  live: number
  weaned: boolean
}

export function sucklingLitter(): ChosenLitter | null {
  const litter = read<NestRecord | NestRecord[]>('selectInfant')
  // The disease pages keep a list of litters under the same key.
  if (!litter || Array.isArray(litter)) return null
  const { nestId, pigId: id, earTag1: earTag, currentNumber: live } = litter
  return { id: nestId, sow: { id, earTag }, live, weaned: false }
}
function weanedLitter(): ChosenLitter | null {
  const litter = read<SubfieldRec>('selectwelfare')
  if (!litter) return null
  const { infantId, pigId: id, earTag, currentNumber: live } = litter
  return { id: infantId, sow: { id, earTag }, live, weaned: true }
}
export const chosenLitter = () => sucklingLitter() ?? weanedLitter()

const list = { window: 'QX_infantList', popover: 'content' }

/** A weaning moves the litter from one part of the list to the other. */
export function litterChanged({ weaned }: ChosenLitter) {
  if (!weaned) run(list, 'refreshinfantData')
  run(list, 'refurbishInfant')
  ExStorage.Remove(weaned ? 'selectwelfare' : 'selectInfant')
}

/** The form is left; it may have saved all the same, without an answer. */
export function forgetLitter() {
  const litter = chosenLitter()
  if (litter) litterChanged(litter)
}
