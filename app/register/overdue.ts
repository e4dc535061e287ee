/** Overdue sows as the to-dos that the action pop-up and the confirm window work on. */
import { Health } from '@contract/codes'
import type { Reply } from '@contract/action'
import type { ListPig_v2, OverduePig, PigListItem } from '@contract/herd'
import { PUB_getfixeventIdByabnormal } from '@/framework/codes'
import { ask } from '@/framework/requests'
import { ExStorage, read, write } from '@/framework/storage'
import { bizPigManage } from '@/services/bizPigManage'

/**
 * The next event decides what is to be done. Without one, as for the sows from askOverdue, the
 * event is looked up by the overdue category; a lookup that gives 0 or no number leaves it
 * undefined.
 */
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
  since: sow.since,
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
  // The first sow speaks for the whole page, so the page must not be empty.
  const category = sows[0].abnormalInfo?.abnormalEventId
  // Later pages are added to what is stored: after a first page of 50, a second of 20 makes 70.
  // They must therefore come after their own first page, or they would join the sows of another
  // search.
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

/** What this request knows of a sow, as the herd list shows her. */
const cardOf = (pig: OverduePig): PigListItem => ({
  pigId: pig.pigId,
  earTag1: pig.ear_tag1,
  earTag2: null,
  milestoneId: pig.lastMilstoneId,
  milestoneName: pig.lastMilstoneName,
  cycleId: pig.lastMilstoneId,
  cycleName: pig.lastMilstoneName,
  days: pig.cycleDay,
  since: pig.since,
  bornDay: pig.bornDay,
  buildingMsg: pig.locationDec,
  statusId: Health.Well,
  statusName: '',
  isEnable: 1,
  nextEvent: null,
  abnormalInfo: { abnormalEventId: pig.abnormalEventId, abnormalDays: pig.msDate, abnormalEventDate: '' },
  nestInfo: pig.infantCurrentNumber === '' ? null : { infantCurrentNumber: pig.infantCurrentNumber },
  rmdList: [],
})

/** Pages count from 1. */
export async function askOverdue(
  pageIndex: number,
  size: number,
  category: string,
): Promise<Reply<typeof ListPig_v2>> {
  // Gives the same shape as the herd's own request, so the list can treat both alike.
  const answer = await ask(new bizPigManage().getAbnormalPigListByEvent, pageIndex, size, category)
  // The failed answer keeps its result and message for the caller, with an empty page and zero
  // totals beside them.
  if (answer.result !== 1) return { ...answer, data: [], totalQty: 0, pageTotal: 0 }
  const { result, count } = answer.data
  // The back-end sends only the count, so the pages are worked out here, a part page counting as a
  // whole one: 120 sows at 50 a page make 3.
  return { ...answer, data: result.map(cardOf), totalQty: count, pageTotal: Math.ceil(count / size) }
}
