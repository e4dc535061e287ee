/** What the home tab and the reports leave behind for the window that they open. */
import { openWindow } from '@phone/page'
import { PUB_clearTaiCi } from '@/framework/inputs'
import { mayChange } from '@/framework/roles'
import { write } from '@/framework/storage'
import { showHerd } from '@/register/picker'
import { anySow, type PigCriteria } from '@/services/bizSearchParam'

/** The sows behind a figure. */
export const openSows = (criteria: PigCriteria) => showHerd({ ...anySow, ...criteria }, 'onchatSlec')

/** Pregnant sows, or those of stage 4; of one reminder (`type`) or all of them. */
export function openGestation({ titleName = '', Qty = '' as number | '', type = '', mileStone = 3 } = {}) {
  // That list would go on asking for the parity that the pig list was last opened with.
  PUB_clearTaiCi()
  write('geStationname', { rmdId: '', titleName, Qty, type, mileStone })
  openWindow('QX_gestation')
}

export function openHouses(openType: 'childCareQty' | 'adultQty') {
  write('houseListOptionObj', { data: { milestone: '', openType } })
  openWindow('QX_houseList')
}

export function openHerdImport() {
  if (mayChange()) openWindow('addpig', 'AddPigs/addpig')
}
