import type { PigListItem } from '@contract/herd'

/** Fifty pregnant sows, as the pig list gets them. */
export const sows = Array.from({ length: 50 }, (_, number) => ({
  pigId: number,
  earTag1: `A${1000 + number}`,
  earTag2: null,
  milestoneId: 3,
  milestoneName: '妊娠',
  cycleId: 3,
  cycleName: '妊娠期',
  days: number * 2,
  bornDay: null,
  buildingMsg: '妊娠1舍',
  statusId: 1,
  statusName: '健康',
  isEnable: 1,
  nextEvent: {
    fixEventId: 60,
    beginDays: 114 - number * 2,
    endDays: 116 - number * 2,
    startDate: '2026-07-01',
    endDate: '2026-07-03',
    todoId: number,
  },
  abnormalInfo: null,
  nestInfo: null,
  rmdList: number % 3 ? [] : [{ rmdName: '孕检' }],
})) as unknown as PigListItem[]
