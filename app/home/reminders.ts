import type { Given } from '@contract/action'
import { remindsOfFeed } from '@contract/codes'
import type { getHomeSummary } from '@contract/home'
import { write } from '@/framework/storage'

/** A tile of the reminder strip; the names are those that the list of feed reminders reads. */
export interface Reminder {
  reamnId: string
  reamndName: string
  reamndQty: number
}
export const FEEDING = 'feeding'

/** All reminders to feed more share one tile; its pop-up finds them under `openType`. */
export function sortReminders(alerts: Given<typeof getHomeSummary>['alerts']): Reminder[] {
  const all = Object.entries(alerts).map(([code, { rmdName, qty }]) => ({
    reamnId: code,
    reamndName: rmdName,
    reamndQty: qty,
  }))
  const isFeed = ({ reamndName }: Reminder) => remindsOfFeed(reamndName)
  const feeds = all.filter(isFeed)
  write('openType', feeds)
  const others = all.filter(reminder => !isFeed(reminder))
  const hungry = feeds.reduce((sum, { reamndQty }) => sum + reamndQty, 0)
  return hungry > 0 ? [...others, { reamnId: FEEDING, reamndName: '母猪加料', reamndQty: hungry }] : others
}
