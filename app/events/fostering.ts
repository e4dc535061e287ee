/** `boardata`: the sow whose piglets are to be fostered. */
import { openWindow } from '@phone/page'
import { write } from '@/framework/storage'

export interface Giver {
  localPigTag: string
  localPigId: string | number
  /** The litter's code, when it had been waiting for this. */
  infantNo: string
  /** Her living piglets; empty without a litter. */
  currentNum: number | ''
}
export function fosterFrom(giver: Giver) {
  write('boardata', giver)
  openWindow('QX_pig_BoarAdd')
}
