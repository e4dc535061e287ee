/** Words, drop-down rows and houses for the codes of the pig's cycle, as the pages show them. */
import { Due, HouseType, isEmptyStage, Overdue, Stage } from '@contract/codes'
import { ExStorage, read } from './storage'

const lookUp =
  <T>(entries: [codes: number[], word: T][], none: T) =>
  (code: number) =>
    entries.find(([codes]) => codes.includes(code))?.[1] ?? none

/** What ends a stage. */
export const PUB_getToDoNameBymiles = lookUp(
  [
    [[1, 2, 6, 7, 8, 9], '配种'],
    [[3], '生产'],
    [[4], '断奶'],
  ],
  '',
)

/** What is to be done for an event, or for one that is overdue. */
export const PUB_getToDoMsgByfixEventId = lookUp(
  [
    [[Due.Breed, Due.BreedInHeat, Due.BreedAgain, Overdue.Breed, Overdue.BreedAgain], '配种'],
    [[Due.CheckPregnancy, 38], '孕检'],
    [[Due.Farrow, Overdue.Farrow], '生产'],
    [[Due.Wean, Overdue.Wean], '断奶'],
    [[Due.House, Overdue.House], '分栏'],
    [[Due.EndNursery, Overdue.EndNursery], '结批'],
    [[Due.Sell, Overdue.Sell], '出栏'],
  ],
  '',
)

/** The event that the user confirms when it is overdue. */
export const PUB_getfixeventIdByabnormal = lookUp(
  [
    [[Overdue.Breed], `${Due.Breed}`],
    [[Overdue.BreedAgain, 96], `${Due.BreedAgain}`],
    [[38, 39], `${Due.CheckPregnancy}`],
    [[Overdue.Farrow, 59], `${Due.Farrow}`],
    [[Overdue.Wean, 89], `${Due.Wean}`],
    [[Overdue.EndNursery], `${Due.EndNursery}`],
    [[Overdue.Sell], `${Due.Sell}`],
  ],
  '',
)

/** The events that a reminder's days are counted to (`events`) or from (`mileStones`). */
export const Data_mileStone = {
  events: [
    { eventId: Due.Breed, eventAlignName: '引种后备' },
    { eventId: Due.BreedInHeat, eventAlignName: '引种后备' },
    { eventId: Due.BreedAgain, eventAlignName: '空怀' },
    { eventId: Due.Farrow, eventAlignName: '生产' },
    { eventId: Due.Wean, eventAlignName: '哺乳' },
  ],
  mileStones: [
    { mileStoneId: 1, eventAlignName: '出生' },
    { mileStoneId: 10, eventAlignName: '引种后备' },
    { mileStoneId: 2, eventAlignName: '引种后备' },
    { mileStoneId: 3, eventAlignName: '配种' },
    { mileStoneId: 4, eventAlignName: '生产' },
    { mileStoneId: 6, eventAlignName: '断奶' },
    { mileStoneId: 7, eventAlignName: '断奶' },
    { mileStoneId: 8, eventAlignName: '断奶' },
  ],
}

const PICKER_MODES = [
  '',
  '_check',
  '_wean',
  '_boardlocal',
  '_boardpurpose',
  '_board',
  '_Leave',
  '_breed',
].map(purpose => `onSelectPigItemTag${purpose}`)

export const ExSystem = {
  PUB_getToDoMsgByfixEventId,
  /** What a tap on a pig of the list does: picks it for a form, or shows its details. */
  PUB_getNextStep: () =>
    PICKER_MODES.includes(ExStorage.Get('onSelectFunc'))
      ? { returnValue: 1, Descript: '选中' }
      : { returnValue: 2, Descript: '详情' },
  PUB_remindNameById(eventId: number | string, typeId: number | string) {
    const { events, mileStones } = Data_mileStone
    const id = Number(eventId)
    const named = [events.find(row => row.eventId === id), mileStones.find(row => row.mileStoneId === id)]
    return named[Number(typeId)]?.eventAlignName ?? ''
  },
}

// ---- The farm's filter lists as drop-down rows

export interface FilterRow {
  id: number | string
  title: string
  value: number | string
}
export interface StageRow extends FilterRow {
  name: string
}
export interface HouseRow extends FilterRow {
  locaType: number
}

/** `conditionDatas`, which the home tab stores for all pages. */
export interface ConditionDatas {
  statusList: { contentId: string; dataArray: FilterRow[] }
  milestoneList: { contentId: string; dataArray: StageRow[] }
  locationList: { contentId: string; dataArray: HouseRow[] }
}

/** The stages as the user knows them: gilts, in heat or not, are one, and so are all empty sows. */
export const KnownStage = { Gilts: '1,2', Lactating: '4', Empty: '6,7,8,9' } as const

export const getStoneCondiArray = (stages: { id: number; name: string }[]) =>
  stages.map(({ id, name }): StageRow => {
    if (name.includes('空怀')) return stageRow(KnownStage.Empty, '空怀')
    if (name.includes('后备')) return stageRow(KnownStage.Gilts, '引种后备')
    return stageRow(id, name)
  })
const stageRow = (id: number | string, name: string) => ({ id, name, title: name, value: id })

export const getStatusArray = (states: { id: number; statusName: string }[]) =>
  states.map(({ id, statusName }): FilterRow => ({ id, title: statusName, value: id }))

export const getLocalArray = (houses: { id: number; desc: string; locType: number }[]) =>
  houses.map(({ id, desc, locType }): HouseRow => ({ id, title: desc, value: id, locaType: locType }))

/** Without an answer the pig list goes on without its filters, and the user has been told already. */
export const conditionFail = (_problem?: unknown) => {}

export const searchFromLocation = (type: number, houses: HouseRow[]) =>
  houses.filter(house => Number(house.locaType) === type)
export const getLocationMatch = (types: number[], houses: HouseRow[]) =>
  types.flatMap(type => searchFromLocation(type, houses))

/** The stored houses that suit a stage, given by its name or its code; the first one is the forms' default. */
export function PUB_matchStoneLocation(name: string, code: number | string) {
  const houses = read('conditionDatas')?.locationList.dataArray ?? []
  return getLocationMatch(houseTypesFor(name, Number(code)), houses)
}
function houseTypesFor(name: string, stage: number): number[] {
  if (name === '引种后备' || stage === Stage.Gilt || stage === Stage.Oestrus)
    return [HouseType.Gilts, HouseType.Mating]
  if (name === '妊娠' || stage === Stage.Pregnant) return [HouseType.Pregnant]
  if (name === '哺乳' || stage === Stage.Lactating) return [HouseType.Farrowing]
  if (name === '空怀' || isEmptyStage(stage)) return [HouseType.Mating]
  return []
}

// ---- To-dos and the home tab

/** Style class of a to-do's timeline, which looks the same however many days are left. */
export const PUB_getStylebyDays = (_todo: unknown) => ''

/** Style class of a to-do circle: its ring fills up in tenths until 100 are due. */
export function PUB_calculatorDegree(count: number) {
  const over = count % 10
  // No step holds a fraction between two of them, such as 10.5.
  if (count > 10 && count < 91 && over > 0 && over < 1) return ''
  return `degree${Math.min(Math.max(Math.ceil(count / 10), 0), 10) * 10}`
}

export const PUB_getActiveDegree = (level: number) => ['0%', '50%', '75%', '95%'][Math.max(level, 0)] ?? ''
