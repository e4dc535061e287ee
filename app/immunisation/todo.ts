/** An immunisation that is due, on its way from the list through the pages that confirm it. */
import { openWindow, publish, run } from '@phone/page'
import { PigKind } from '@contract/codes'
import type { ImmuneTodo } from '@contract/immune'
import { PUB_alterDays, PUB_DateDiff, today } from '@/framework/dates'
import { ExStorage, read, take, write } from '@/framework/storage'

interface Handed {
  /** The to-do as JSON text. */
  immdetailData: string
  /** Its day in the calendar, counted from today. */
  taskDays: number
  objType: string
}
const unpack = (handed: Handed | null) =>
  handed && {
    todo: JSON.parse(handed.immdetailData) as ImmuneTodo,
    day: PUB_alterDays(today(), handed.taskDays),
  }

/** How far off a day of the calendar is. One that went by while its page was open means today. */
export const daysUntil = (day: string) => Math.max(PUB_DateDiff(day, today(), true), 0)

export function openTodo(todo: ImmuneTodo, day: string) {
  const objType = String(todo.objType)
  const taskDays = daysUntil(day)
  write('immDetailData', { immdetailData: JSON.stringify(todo), taskDays, objType } satisfies Handed)
  const named = [PigKind.Sow, PigKind.Piglet].some(kind => kind === todo.objType)
  if (named) openWindow('QX_imTaskDetChild')
  else openWindow('QX_imTaskDetail')
}
export const takeTodo = () => unpack(take<Handed>('immDetailData'))
/** For the title of the window, whose body takes the to-do after it. */
export const titleOfTodo = () => unpack(read<Handed>('immDetailData'))?.todo.vaccineName

/** A to-do for pigs that are counted, with those that are left out. */
export interface CountedTodo extends ImmuneTodo {
  noimmCount: number
  noimmNotice: string
}

/** What each confirmation tells of its to-do. */
export const confirmationOf = ({
  immuneId,
  immuneDate,
  lastPlanDate,
  dose,
  expireDate,
  objType,
  objCount,
}: ImmuneTodo) => ({
  immuneId,
  immunePlanDate: immuneDate,
  lastPlanDate,
  dose,
  expireDate,
  objType,
  shownCount: objCount,
})

/** After a refusal others may have changed what is due. */
export function reloadTodos() {
  run({ window: 'QX_imTasklist', popover: 'content' }, 'freshImmTaskList')
  run({ window: 'QX_imTaskDetail', popover: 'content' }, 'recount')
}

/** The calendar, the home tab and the list of to-dos show what is left. */
export function todoHandled() {
  ExStorage.Remove('todoPiglsObj', 'fixEventConfirmProp', 'event_msg')
  publish('refreshTaskList')
  reloadTodos()
}
