import { stageName } from '@contract/codes'
import { latestDay } from '@contract/cycle'

/** The days after which a sow has been in a stage for too long, by its name. */
export const stageBarDays = Object.fromEntries(
  Object.entries(latestDay).map(([stage, days]) => [stageName(Number(stage)), days]),
)

/** For a gilt her age counts, not the time since she came. */
export const stageDays = (sow: { milestoneName: string; days: number; bornDay: number | null }) =>
  sow.milestoneName.includes('引种') ? sow.bornDay : sow.days
