/** What an opened post or article reports to the list that it was opened from, by the position of its card. */
import type { Paged } from '@/framework/paging'

const counters = {
  updateViews: 'viewCount',
  updateLikes: 'likeCount',
  updateComments: 'commentCount',
} as const
export type Notice = keyof typeof counters | 'refreshData'

type Counted = Partial<Record<(typeof counters)[keyof typeof counters], number>>

export const hearNotices =
  <Row extends Counted>({ rows, replace }: Paged<Row>, refresh: () => void) =>
  (notice: Notice, text: string) => {
    if (notice === 'refreshData') return refresh()
    const card = text && rows.value[(JSON.parse(text) as { index: number }).index]
    const counter = counters[notice]
    if (card && counter) replace(card, { ...card, [counter]: (card[counter] ?? 0) + 1 })
  }
