/** How the import ends: its other windows close, and the home tab counts the herd again. */
import { closeWindow, openWindow, publish } from '@phone/page'

const OTHERS = [
  'datacommit',
  'fattenPig',
  'fattenPigtwo',
  'childcarePig',
  'childcaretwoPig',
  'sow_weannew',
  'sow_feedingnew',
  'sow_bornnew',
  'sow_reservenew',
  'sowpig',
  'addpig',
]
export const closeOthers = () => OTHERS.forEach(window => closeWindow(window))

export function goHome() {
  publish('mainDataFresh')
  openWindow('QX_index_main')
  closeWindow()
}
