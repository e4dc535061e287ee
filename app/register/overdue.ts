/** Overdue sows as the to-dos that the action pop-up and the confirm window work on. */
import type { PigListItem } from '@contract/herd'
import { PUB_getfixeventIdByabnormal } from '@/framework/codes'
import { ExStorage, read, write } from '@/framework/storage'

const todoOf = ({ abnormalInfo, nestInfo, nextEvent, ...sow }: PigListItem) => ({
  cycleName: sow.milestoneName,
  earTag1: sow.earTag1,
  earTag2: '',
  lastMilstoneId: sow.milestoneId,
  milestoneName: sow.milestoneName,
  locationDesc: sow.buildingMsg,
  fixEventId:
    nextEvent?.fixEventId ??
    (Number(PUB_getfixeventIdByabnormal(abnormalInfo?.abnormalEventId ?? 0)) || undefined),
  endDays: nextEvent?.endDays,
  abnormalFlag: abnormalInfo?.abnormalEventId ?? '',
  days: abnormalInfo?.abnormalDays ?? '',
  bornDay: sow.bornDay ?? '',
  msDate: sow.days,
  pigId: sow.pigId,
  infantCurrentNumber: nestInfo?.infantCurrentNumber ?? '',
  startDate: abnormalInfo?.abnormalEventDate ?? '',
  endDate: '',
  status: '',
  todoitemId: nextEvent?.todoId ?? '',
  unitId: '',
  unitName: '',
})

/** A first page takes the place of what an earlier search has found. */
export function keepOverdue(sows: PigListItem[], first: boolean) {
  const category = sows[0].abnormalInfo?.abnormalEventId
  const known = first ? [] : (read<unknown[]>('todoPiglsObj') ?? [])
  write('todoPiglsObj', [...known, ...sows.map(todoOf)])
  write('event_msg', {
    pigfixeventId: category ? PUB_getfixeventIdByabnormal(category) : '',
    taskName: '',
    backLogMsg: '',
    objectType: 1,
    isAbnormal: true,
  })
  ExStorage.Set('abnormalStatus', true)
}
