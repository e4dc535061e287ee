/** The list of pregnant or lactating sows: what it was opened for, and the forms that it opens for one of them. */
import { openWindow } from '@phone/page'
import { Reminds, remindsOfNursing, Stage } from '@contract/codes'
import type { UnitRmdRec } from '@contract/home'
import { opener } from '@/events/eventForm'
import type { ExpectedSow } from '@/events/farrowing'
import { ExStorage, read, write } from '@/framework/storage'

/** Under `geStationname`; the list keeps its own state there too. */
export interface GestationState {
  /** The chosen tab; empty for all sows of the stage. */
  titleName: string
  Qty: number | ''
  /** The reminder to begin with. */
  type: string | number
  mileStone: number | string
  Id?: string
  mainText?: string
}
export const gestationState = () => read<GestationState>('geStationname')
export const listsPregnant = () => Number(gestationState()?.mileStone) !== Stage.Lactating

export interface SowTab {
  /** A reminder's id; the thirds of the pregnancy have none. */
  reminder?: string
  third?: number
  name: string
  remark: string
}
const thirds: SowTab[] = ['妊娠前期', '妊娠中期', '妊娠后期'].map((name, position) => ({
  third: position + 1,
  name,
  remark: '',
}))

export function tabsFor(reminders: UnitRmdRec[], pregnant: boolean): SowTab[] {
  // A name that begins with 哺乳 is in neither list.
  const mine = reminders.filter(({ reminderName }) =>
    pregnant ? !reminderName.includes('哺乳') : remindsOfNursing(reminderName),
  )
  const tabs = mine.map(({ id, reminderName, description }) => ({
    reminder: String(id),
    name: reminderName,
    remark: description,
  }))
  return pregnant ? [...thirds, ...tabs] : tabs
}

/** What is mostly done with the sows of a tab. */
export const usualAction: Record<string, keyof typeof forms | undefined> = {
  妊娠前期: '孕检',
  妊娠中期: '流产',
  妊娠后期: '产仔',
  [Reminds.FarrowingHouse]: '产仔',
  [Reminds.Return]: '孕检',
  [Reminds.PregnancyCheck]: '孕检',
  [Reminds.NursingFeed]: '断奶',
  [Reminds.LateFeed]: '产仔',
  [Reminds.MiddleFeed]: '流产',
  [Reminds.EarlyFeed]: '流产',
  [Reminds.MatingFeed]: '孕检',
}

/** Each form takes the marked sow from the store. */
export const forms = {
  孕检() {
    ExStorage.Set('TempWindow', 'pig_MatingCheck')
    openWindow('QX_MatingCheckAdd')
  },
  流产() {
    ExStorage.Remove('TempWindow')
    openWindow('QX_MatingCheckAdd')
  },
  产仔() {
    const [sow] = opener()!.data.postData
    write('needBornData', {
      bornEarTag: sow.earTag1,
      bornPigId: sow.pigId,
      stoneDays: '0',
      pageFrom: 'QX_gestation',
    } satisfies ExpectedSow)
    openWindow('QX_pig_BornAdd')
  },
  断奶: () => openWindow('QX_pig_WeaningAdd'),
}
