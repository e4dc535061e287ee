import { ExSystem } from '@/framework/codes'
import { ExStorage } from '@/framework/storage'
import type { CardName } from './cardKinds'

/** What the herd list is open for. */
interface ListMode {
  above?: 'filters' | 'search'
  card: CardName
  /** What can be done with the ticked sows, or the button that hands them to the page that asked. */
  footer?: 'actions' | 'confirm'
  /** Sows of the category under `abnormalMsg`, collected as to-dos. */
  overdue?: true
  /** All sows lie ready under `imObjs`. */
  given?: true
}

const herd: ListMode = { above: 'filters', card: 'select', footer: 'actions' }
const picker: ListMode = { above: 'search', card: 'pick' }
const others = new Map<string, ListMode>([
  ['onSelectError', { ...herd, above: 'search', overdue: true }],
  ['immPigSlec', { ...herd, footer: 'confirm' }],
  ['toDoimmPigSlec', { card: 'immuneSelect', footer: 'confirm', given: true }],
])

/** Its name is under `onSelectFunc`; another page may change it while the list is open. */
export function listMode() {
  const isPicker = ExSystem.PUB_getNextStep().returnValue === 1
  return isPicker ? picker : (others.get(ExStorage.Get('onSelectFunc')) ?? herd)
}
