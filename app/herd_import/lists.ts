/** Where the entries of a kind are asked for, and where they are corrected. */
import { openWindow, run } from '@phone/page'
import { ExStorage } from '@/framework/storage'
import { sowComm } from './draft'
import { sowKinds, type GuideSow, type Kind } from './kinds'

/** Two of the lists share a page, which is told whose sows it shows. */
export function openList({ list, object }: Kind) {
  if (list.window === 'sow_borndetails') ExStorage.Set('detailType', object)
  openWindow(list.window)
}

/** Opens at the first entry that lacks a figure. After the last one the page leads on, or back to where it was opened. */
export function askFor({ window, object }: Kind, returns = false) {
  openWindow(window)
  run({ window }, `${object}.goOn`, returns)
}
/** The first stage with sows after the given one, then the pens. */
export function askNext(sows: GuideSow[], stage = 0) {
  const next = sowKinds.find(({ code }) => code > stage && sowComm.isContainMilstone(code, sows))
  if (next) askFor(next)
  else openWindow('childcarePig')
}
