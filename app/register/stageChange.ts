/** Whose stage is put right, and the list that asked for it. */
import { closePopover, publish, run, toast } from '@phone/page'
import type { TodoPigRow } from '@contract/home'
import { opener } from '@/events/eventForm'
import { ExStorage, read } from '@/framework/storage'
import { chosenSows } from './picker'

export interface Listed {
  pigId: string | number
  earTag1: string
  /** Her stage as the list showed it, and since when. */
  milestoneId: number
  since: string
  /** Her age in days, where it is known. */
  bornDay?: number | string | null
}
interface Asked {
  sows: Listed[]
  /** The list loads again. */
  reload(): void
  /** All sows were changed. */
  done?(): void
  /** However the page is left. */
  leave?(): void
}

const fromHerd = (sows: Listed[]): Asked => ({
  sows,
  reload() {
    closePopover('QX_ExtendFuncPop', 'QX_pig_search')
    run({ window: 'QX_pig_search', popover: 'content' }, 'ReLoadPage')
  },
})

const fromToDo = (sows: Listed[]): Asked => ({
  sows,
  // The calendar below counts her no longer.
  reload: () => publish('refreshTaskList'),
  leave() {
    ExStorage.Remove('SelectPigList', 'todoPiglsObj')
    run({ window: 'QX_TaskDetail', popover: 'content' }, 'init')
  },
})

function fromGestation(): Asked {
  const list = opener()
  return {
    sows: list?.data.postData.slice(0, 1) ?? [],
    reload: () => list && run({ window: list.sourceName, popover: 'content' }, list.reFreshFunc),
    done: () => toast('调整繁育期成功', 3000),
  }
}

/** Ticked sows go before those of a to-do: the herd list keeps its overdue ones as to-dos as well. */
export function askedFor(): Asked {
  const ticked = chosenSows().map(({ pigObj: { milestoneId, since = '', bornDay }, ...sow }) => ({
    ...sow,
    milestoneId,
    since,
    bornDay,
  }))
  if (ticked.length) return fromHerd(ticked)
  const toDo = (read<TodoPigRow[]>('todoPiglsObj') ?? []).map(sow => ({
    ...sow,
    milestoneId: sow.lastMilstoneId,
  }))
  return toDo.length ? fromToDo(toDo) : fromGestation()
}
