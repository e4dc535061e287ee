/** The lists in which entries are corrected. Two of them share a page, which is told whose sows it shows. */
import { openWindow } from '@phone/page'
import { ExStorage } from '@/framework/storage'
import type { Kind } from './kinds'

export function openList({ list, object }: Kind) {
  if (list.window === 'sow_borndetails') ExStorage.Set('detailType', object)
  openWindow(list.window)
}
