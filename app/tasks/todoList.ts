/** The sows or batches of one to-do on one day, of which some are ticked. */
import { Middle, onReturn } from '@phone/page'
import type { TodoBatchRow, TodoPigRow } from '@contract/home'
import { withoutBlanks } from '@/framework/helpers'
import { OpenToastMsg } from '@/framework/messages'
import { usePages } from '@/framework/paging'
import { ask } from '@/framework/requests'
import { read } from '@/framework/storage'
import type { OwnKey } from '@/framework/stored'
import { bizTask } from '@/services/bizTask'
import { useTicked } from './ticked'

/** `event_msg`, which whoever opens such a list has left. */
export interface TodoMessage {
  pigfixeventId: number
  /** Sows, nursery batches or fattening batches. */
  objectType: 'mz' | 'by' | 'yc'
  date: string
}
export const todoMessage = () => read<TodoMessage>('event_msg')

export function useTodoList<Row extends TodoPigRow | TodoBatchRow>(
  ticks: OwnKey,
  idOf: (row: Row) => number,
) {
  const { getToDoItemDetail_v2 } = new bizTask()
  const ticked = useTicked(ticks, idOf)

  const list = usePages<Row>({
    first: 0,
    size: Infinity,
    keyOf: idOf,
    async load() {
      const { date = '', pigfixeventId: fixEventId = 0 } = todoMessage() ?? {}
      const { result, msg, data } = await ask(getToDoItemDetail_v2, { date, fixEventId })
      if (result !== 1) {
        OpenToastMsg(Middle, msg, 5000)
        return null
      }
      const rows = withoutBlanks(data.pigList ?? data.batchList ?? []) as Row[]
      // What is ticked, or another page has left undone, stays so while it is due.
      const left = new Set((read<Row[]>(ticks) ?? []).map(idOf))
      ticked.set(rows.filter(row => left.has(idOf(row))))
      return rows
    },
  })
  onReturn(list.reload)
  void list.reload()
  return { list, ticked }
}
