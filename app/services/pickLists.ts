/** The rows from which the shared lists let the user choose. */
import { run } from '@phone/page'
import { HouseType, houseTypeNames, ReasonsFor } from '@contract/codes'
import { getLocalArray, type ConditionDatas } from '@/framework/codes'
import { say } from '@/framework/messages'
import { ask, isAnswer, type AnyReply } from '@/framework/requests'
import { read, write } from '@/framework/storage'
import { bizPigManage } from './bizPigManage'
import { bizPigRec } from './bizPigRec'

export interface Row {
  id: string | number
  label: string
}

/** What an opener leaves under `PopName` for the next list. */
export interface Question {
  popName: string
  /** The opener's window and popover ("" for the window itself), and its function that gets the choice. */
  callName?: string
  callPopover?: string
  callFunc?: string
  /** "empty2" culling reasons, "empty3" death reasons, else the answer of a dictionary request. */
  reasonData?: string
  /** The answer of the vaccine list. */
  immuneData?: string
  /** A house field that takes the choice itself. */
  locatInputId?: string
}

/** These lists number the pigs in a way of their own, unlike the records. */
export const Kind = { None: 0, Sow: 1, Fattening: 2, Nursery: 3, Piglets: 4 } as const
export type Kind = (typeof Kind)[keyof typeof Kind]
export const pigKindNames: Record<number, string> = {
  [Kind.Sow]: '母猪',
  [Kind.Fattening]: '育肥猪',
  [Kind.Nursery]: '保育猪',
  [Kind.Piglets]: '哺乳猪仔',
}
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

interface List {
  title: string
  rows(question: Question): Row[] | Promise<Row[]>
  /** A row of its own above the list, and the window that it opens. */
  extra?: { label: string; window: string }
}

const pigs = () => new bizPigManage()
const dictionary = (keyId: number) => ask(new bizPigRec().searchDiction, keyId)

export const lists = {
  status: {
    title: '健康状态',
    rows: async () =>
      stored('statusList') ??
      rowsIn(await ask(pigs().ListPigState), data =>
        data.map(({ id, statusName }) => ({ id, label: statusName })),
      ),
  },
  milestone: {
    title: '生产状态',
    rows: async () =>
      // A merged stage such as "6,7,8,9" stands for its first.
      stored('milestoneList')?.map(({ id, label }) => ({ id: String(id).split(',')[0], label })) ??
      rowsIn(await ask(pigs().ListPigMilestone), data => data.map(({ id, name }) => ({ id, label: name }))),
  },
  location: {
    title: '栋舍信息',
    // Others may have renamed or deleted some since the home tab loaded.
    async rows() {
      const answer = await ask(pigs().ListBuildingMsg)
      const lists = read('conditionDatas')
      // Forms preset one of these.
      if (answer.result === 1 && lists) {
        const locationList = { ...lists.locationList, dataArray: getLocalArray(answer.data) }
        write('conditionDatas', { ...lists, locationList })
      }
      const known = isAnswer(answer) ? undefined : stored('locationList')
      return known ?? rowsIn(answer, data => data.map(({ id, desc }) => ({ id, label: desc })))
    },
  },
  variety: {
    title: '品种信息',
    rows: async () =>
      rowsIn(await ask(pigs().ListPigVariety), data =>
        data.map(({ id, varName }) => ({ id, label: varName })),
      ),
  },
  typeselec: { title: '猪种类', rows: () => rowsOf(pigKindNames) },
  houseType: { title: '舍栏类型', rows: () => houseTypes },
  leaveReason: {
    title: '离场原因',
    async rows({ reasonData = '' }) {
      if (reasonData === 'empty3') return reasons(await dictionary(ReasonsFor.Death))
      if (reasonData === 'empty2') return reasons(await dictionary(ReasonsFor.Culling))
      return reasons(JSON.parse(reasonData))
    },
  },
  boardReason: { title: '寄养原因', rows: async () => reasons(await dictionary(ReasonsFor.Fostering)) },
  immuneList: {
    title: '疫苗列表',
    rows: ({ immuneData = '' }) =>
      rowsIn(JSON.parse(immuneData) as Answer<{ obj: { id: number; vaccineName: string }[] }>, data =>
        data.obj.map(({ id, vaccineName }) => ({ id, label: vaccineName })),
      ),
    extra: { label: '自定义疫苗', window: 'QX_imVaccine' },
  },
} satisfies Record<string, List>
export type ListName = keyof typeof lists

export const listOf = (question: Question): List =>
  (lists as Record<string, List>)[question.popName] ?? { title: '', rows: () => [] }

/** A list that can't be made stays empty under its title: what the opener left is none, for one. */
export async function rowsFor(question: Question) {
  try {
    return await listOf(question).rows(question)
  } catch {
    return []
  }
}

/** Gives the choice to the page that asked. */
export function handBack(
  { popName, callName = '', callPopover, callFunc = '' }: Question,
  { id, label }: Row,
) {
  const choice = { type: popName, content: label.trim(), id }
  if (callFunc === 'changem') return run({ window: 'QX_Pigmileage' }, 'selectMileStone', choice)
  const popover = callPopover ?? (callName === 'QX_houseAdd' ? 'QX_houseAdd_content' : 'content')
  run({ window: callName, popover }, callFunc, JSON.stringify(choice))
}
