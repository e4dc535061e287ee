/** What the form tells of a sow and presets for her. */
import { Due, HouseType, Stage, type SowDue } from '@contract/codes'
import type { TodoPigRow } from '@contract/home'
import { getLocationMatch } from '@/framework/codes'
import { PUB_DateDiff } from '@/framework/dates'
import type { House } from '@/framework/form/HouseLine.vue'
import { read } from '@/framework/storage'

/** Where a sow belongs once her to-do is done; the first type is the usual one. */
const houseTypes: Record<SowDue, number[]> & Record<number, number[]> = {
  [Due.Breed]: [HouseType.Pregnant],
  [Due.BreedInHeat]: [HouseType.Pregnant],
  [Due.BreedAgain]: [HouseType.Pregnant],
  [Due.CheckPregnancy]: [HouseType.Farrowing, HouseType.Pregnant],
  [Due.Farrow]: [HouseType.Farrowing],
  [Due.Wean]: [HouseType.Mating],
}

/** Her own house when it suits, else the first one that does; undefined when the farm has none. */
export function houseAfter({ fixEventId, locationId }: TodoPigRow): House | undefined {
  const houses = read('conditionDatas')?.locationList.dataArray ?? []
  const suitable = getLocationMatch(houseTypes[fixEventId] ?? [], houses)
  const house = suitable.find(({ id }) => id === locationId) ?? suitable.at(0)
  return house && { id: house.id, name: house.title }
}

/** Her stage and for how long she has been in it, or how long she is overdue. */
export function stageOf(sow: TodoPigRow) {
  const { fixEventId, lastMilstoneId, cycleName, abnormalFlag, endDays, msDate, bornDay } = sow
  if (fixEventId === Due.BreedInHeat) return `发情:${msDate}天`
  const isLate = abnormalFlag && fixEventId >= Due.BreedAgain
  if (isLate) return `${cycleName}:超期${endDays < 0 ? -endDays : msDate}天`
  return `${cycleName}:${lastMilstoneId === Stage.Gilt ? (bornDay ?? '--') : msDate}天`
}

/** What to ask when a to-do is confirmed for a day far from the expected one. */
export function farFromExpected(day: string, expected: string) {
  const days = expected ? PUB_DateDiff(expected, day, true) : 0
  const early = days > 0
  return Math.abs(days) < 7 ? '' : `您${early ? '提前' : '延期'}${Math.abs(days)}天完成此任务,是否继续提交?`
}

/** The stage into which an overdue sow is moved along with her to-do. */
export interface NewStage {
  on: boolean
  id: number
  name: string
  since: string
}
export const sameStage: NewStage = { on: false, id: 0, name: '', since: '' }
