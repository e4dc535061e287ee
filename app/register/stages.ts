/** How many days sows usually stay in a stage. */
export const stageBarDays: Record<string, number> = {
  引种后备: 250,
  妊娠: 116,
  哺乳: 35,
  断奶空怀: 9,
  发情: 23,
  流产空怀: 25,
  返情空怀: 25,
  鉴定空怀: 10,
}

/** For a gilt her age counts, not the time since she came. */
export const stageDays = (sow: { milestoneName: string; days: number; bornDay: number | null }) =>
  sow.milestoneName.includes('引种') ? sow.bornDay : sow.days
