/** The rows from which the shared lists let the user choose. */
import { HouseType, houseTypeNames } from '@contract/codes'
import type { ConditionDatas } from '@/framework/codes'
import { say } from '@/framework/messages'
import { ask, type AnyReply } from '@/framework/requests'
import { read } from '@/framework/storage'
import { bizPigManage } from './bizPigManage'
import { bizPigRec } from './bizPigRec'

export interface Row {
  id: string | number
  label: string
}

/** What an opener leaves under `PopName` for the next list. */
export interface Question {
  popName: string
  /** The opener's window, and its function that gets the choice. */
  callName?: string
  callFunc?: string
  /** "empty2" culling reasons, "empty3" death reasons, else the answer of a dictionary request. */
  reasonData?: string
  /** The answer of the vaccine list. */
  immuneData?: string
  /** A house field that takes the choice itself. */
  locatInputId?: string
}

export const titles: Record<string, string> = {
  status: '健康状态',
  milestone: '生产状态',
  location: '栋舍信息',
  variety: '品种信息',
  typeselec: '猪种类',
  leaveReason: '离场原因',
  boardReason: '寄养原因',
  immuneList: '疫苗列表',
  houseType: '舍栏类型',
}

/** Dictionaries of reasons, by their `keyId`. */
const Culling = 1
const Death = 2
const Fostering = 34

/** These lists number the pigs in a way of their own. */
const pigKinds = rowsOf({ 1: '母猪', 2: '育肥猪', 3: '保育猪', 4: '哺乳猪仔' })
/** Without 观察, the type of houses that are made where no form asks for one. */
const houseTypes = rowsOf(houseTypeNames).filter(({ id }) => id !== HouseType.Watch)
function rowsOf(labels: Record<number, string>): Row[] {
  return Object.entries(labels).map(([id, label]) => ({ id: Number(id), label }))
}

/** From the lists that the home tab keeps; null when it has none. */
const stored = (list: keyof ConditionDatas) =>
  read('conditionDatas')?.[list].dataArray.map(({ id, title }) => ({ id, label: title }))

type Answer<Data> = AnyReply & { data: Data }
/** A refusal is shown and leaves the list empty. */
function rowsIn<Data>(answer: Answer<Data>, rows: (data: Data) => Row[]) {
  if (answer.result === 1) return rows(answer.data)
  say(answer.msg)
  return []
}
type Reasons = Answer<{ reason: { id: number; valData: string }[] }>
const reasons = (answer: Reasons) =>
  rowsIn(answer, data => data.reason.map(({ id, valData }) => ({ id, label: valData })))

export async function rowsFor({ popName, reasonData = '', immuneData = '' }: Question): Promise<Row[]> {
  const pigs = new bizPigManage()
  const { searchDiction } = new bizPigRec()
  switch (popName) {
    case 'status':
      return (
        stored('statusList') ??
        rowsIn(await ask(pigs.ListPigState), data =>
          data.map(({ id, statusName }) => ({ id, label: statusName })),
        )
      )
    case 'milestone':
      return (
        // A merged stage such as "6,7,8,9" stands for its first.
        stored('milestoneList')?.map(({ id, label }) => ({ id: String(id).split(',')[0], label })) ??
        rowsIn(await ask(pigs.ListPigMilestone), data => data.map(({ id, name }) => ({ id, label: name })))
      )
    case 'location':
      return (
        stored('locationList') ??
        rowsIn(await ask(pigs.ListBuildingMsg), data => data.map(({ id, desc }) => ({ id, label: desc })))
      )
    case 'variety':
      return rowsIn(await ask(pigs.ListPigVariety), data =>
        data.map(({ id, varName }) => ({ id, label: varName })),
      )
    case 'typeselec':
      return pigKinds
    case 'houseType':
      return houseTypes
    case 'leaveReason':
      if (reasonData === 'empty3') return reasons(await ask(searchDiction, Death))
      if (reasonData === 'empty2') return reasons(await ask(searchDiction, Culling))
      return reasons(JSON.parse(reasonData))
    case 'boardReason':
      return reasons(await ask(searchDiction, Fostering))
    case 'immuneList':
      return rowsIn(JSON.parse(immuneData) as Answer<{ obj: { id: number; vaccineName: string }[] }>, data =>
        data.obj.map(({ id, vaccineName }) => ({ id, label: vaccineName })),
      )
    default:
      return []
  }
}
