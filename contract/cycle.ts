import { Due, Stage } from './codes'

/**
 * The days of the breeding cycle that a farm sets, under the names of its form. `point` is their number in the
 * farm's profile: what is due when they have passed. Those of nursery and fattening are ages.
 */
export const cycle = {
  lactationDays: { label: '断奶天数', point: Due.Wean, usual: 21, least: 21, most: 35 },
  daysAfterLactation: { label: '空怀天数', point: Due.BreedAgain, usual: 7, least: 3, most: 9 },
  estrusBreedingDays: { label: '后备天数', point: Due.Breed, usual: 160, least: 160, most: 250 },
  childCareDays: { label: '保育天数', point: Due.EndNursery, usual: 70, least: 42, most: 70 },
  fattenDays: { label: '育肥天数', point: Due.Sell, usual: 160, least: 71, most: 170 },
  pregnantDays: { label: '妊娠天数', point: Due.Farrow, usual: 114, least: 112, most: 116 },
} as const

/**
 * The days after which a sow has been in her stage for too long, on every farm, whatever its form takes; a gilt's are
 * her age.
 */
export const latestDay: Record<number, number> = {
  [Stage.Gilt]: 250,
  [Stage.Oestrus]: 23,
  [Stage.Pregnant]: 116,
  [Stage.Lactating]: 35,
  [Stage.Weaned]: 9,
  [Stage.Aborted]: 25,
  [Stage.Returned]: 25,
  [Stage.Empty]: 10,
}
