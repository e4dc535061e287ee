/** What is asked of each kind of sow and pen, and the pages that ask it. */
import { PigKind, Stage } from '@contract/codes'
import { minusDate, PUB_DateDiff, today } from '@/framework/dates'

export type SowStage = 1 | 3 | 4 | 6
export type PenType = 3 | 4
export type DraftKey = 'sowPigData' | 'childCareData' | 'fattenData'

interface Litter {
  birthCount: string
  livingCount: string
  birthWeight: string
}
/** What sows and pens have in common. */
interface Sent {
  /** Since the entry was sent, until its answer comes: the farm books it once under this number. */
  number?: string
  /** Why the farm refused it, until it is changed. */
  failMsg?: string
}
export interface GuideSow extends Sent {
  earTag: string
  /** Empty until the tag is given to a stage. */
  milestoneId: SowStage | ''
  /** The stage once more. */
  sowType: SowStage | ''
  stateDays: string
  birthTimes: string
  childData: Litter
  /** The day that her days are counted from. */
  stateDate?: string
  /** Position among all tags of the import. */
  fatherIndex?: number
  /** Left out for sows of the present set-up, which all have the breed chosen there. */
  breed?: string
}
/** A number 0 stands for what nobody has typed yet, an empty text for what was passed over. */
export interface GuidePen extends Sent {
  type: PenType
  colName: string
  count: string | 0
  avgdays: string | 0
  avgWeight: string | 0
  /** The mean day of birth. */
  stateDate?: string
}
export type Entry = GuideSow | GuidePen
export type Figure = 'stateDays' | 'birthTimes' | keyof Litter | 'count' | 'avgdays' | 'avgWeight'

export interface Field {
  name: Figure
  label: string
  unit: string
  /** In signs. */
  length: number
  most: number
  decimal?: boolean
  /** Its name in "请填写…后操作". */
  asked: string
  /** Its name in the list of what was typed in, there with another caption or another highest value. */
  listed: string
  caption?: string
  mostListed?: number
}

export interface Kind {
  key: DraftKey
  code: SowStage | PenType
  /** In the preview. */
  title: string
  unit: '头' | '栏'
  /** The page that asks, and the object under which it is known to the date wheel. */
  window: string
  object: string
  heading: string
  fields: Field[]
  /** The day that the days are counted from: while asked, and in the preview. */
  date?: { label: string; listed: string; withYear?: boolean }
  /** What is said while an entry of the kind isn't complete. */
  incomplete: string
  list: { window: string; title: string }
}

const days = (label: string, caption?: string): Field => ({
  name: 'stateDays',
  label,
  unit: '天',
  length: 3,
  most: 365,
  asked: '天数',
  listed: '天数',
  caption,
})
const parity: Field = {
  name: 'birthTimes',
  label: '胎次',
  unit: '胎',
  length: 2,
  most: 15,
  asked: '胎次',
  listed: '胎次',
}
const piglets = { unit: '头', length: 2, most: 30, mostListed: 20 }
const born: Field = { name: 'birthCount', label: '产仔', asked: '产仔数', listed: '产仔', ...piglets }
const living: Field = { name: 'livingCount', label: '活', asked: '活仔数', listed: '活仔', ...piglets }
const weight = { label: '均重', unit: '公斤', length: 5, decimal: true, asked: '均重', listed: '均重' }
const pen = (mostWeight: number): Field[] => [
  { name: 'count', label: '数量', unit: '头', length: 3, most: 100, asked: '数量', listed: '数量' },
  { name: 'avgdays', label: '日龄', unit: '天', length: 3, most: 365, asked: '日龄', listed: '平均日龄' },
  { name: 'avgWeight', most: mostWeight, ...weight },
]

const SOWS = { key: 'sowPigData', unit: '头', incomplete: '还有母猪数据不完整' } as const
const PENS = { unit: '栏', incomplete: '请填写完整后操作' } as const

export const gilts: Kind = {
  ...SOWS,
  code: Stage.Gilt,
  title: '引种后备',
  window: 'sow_reservenew',
  object: 'reverseAdd',
  heading: '引种后备',
  fields: [days('出生天数', '出生天数')],
  date: { label: '出生日期', listed: '出生日期', withYear: true },
  incomplete: '还有母猪没有填写天数',
  list: { window: 'sow_reservedetails', title: '引种后备母猪信息' },
}
export const pregnant: Kind = {
  ...SOWS,
  code: Stage.Pregnant,
  title: '妊娠母猪',
  window: 'sow_bornnew',
  object: 'bornPig',
  heading: '妊娠母猪',
  fields: [days('妊娠天数', '阶段天数'), parity],
  date: { label: '配种日期', listed: '配种日期' },
  list: { window: 'sow_borndetails', title: '妊娠母猪信息' },
}
export const lactating: Kind = {
  ...SOWS,
  code: Stage.Lactating,
  title: '哺乳母猪',
  window: 'sow_feedingnew',
  object: 'feedPig',
  heading: '哺乳母猪',
  fields: [days('哺乳天数'), parity, born, living, { name: 'birthWeight', most: 20, ...weight }],
  date: { label: '日期', listed: '生产日期' },
  list: { window: 'sow_feedingdetails', title: '哺乳母猪信息' },
}
export const weaned: Kind = {
  ...SOWS,
  code: Stage.Weaned,
  title: '空怀母猪',
  window: 'sow_weannew',
  object: 'weanPig',
  heading: '断奶空怀',
  fields: [days('断奶天数', '阶段天数'), parity],
  date: { label: '日期', listed: '断奶日期' },
  list: { window: 'sow_borndetails', title: '空怀母猪信息' },
}
export const nursery: Kind = {
  ...PENS,
  key: 'childCareData',
  code: PigKind.Nursery,
  title: '保育猪',
  window: 'childcaretwoPig',
  object: 'childCareTwo',
  heading: '保育猪',
  fields: pen(100),
  list: { window: 'childcareDetails', title: '保育猪信息' },
}
export const fattening: Kind = {
  ...PENS,
  key: 'fattenData',
  code: PigKind.Fattening,
  title: '育肥猪',
  window: 'fattenPigtwo',
  object: 'fattenTwo',
  heading: '育肥猪',
  fields: pen(200),
  list: { window: 'fattenPigdetails', title: '育肥猪信息' },
}

/** In the order in which they are asked. */
export const sowKinds = [gilts, pregnant, lactating, weaned]
export const penKinds = [nursery, fattening]
export const kinds = [...sowKinds, ...penKinds]

export const isPen = (entry: Entry): entry is GuidePen => 'colName' in entry
export const nameOf = (entry: Entry) => (isPen(entry) ? entry.colName : entry.earTag)
export const isOf = (kind: Kind) => (entry: Entry) =>
  isPen(entry)
    ? entry.type === kind.code && kind.unit === '栏'
    : entry.milestoneId === kind.code && kind.unit === '头'

/** The litter's figures lie in a record of their own. */
const holder = (entry: Entry, name: Figure) =>
  (!isPen(entry) && name in entry.childData ? entry.childData : entry) as Record<
    Figure,
    string | 0 | undefined
  >
export const figureOf = (entry: Entry, name: Figure) => String(holder(entry, name)[name] ?? '')
export const isFilled = (entry: Entry, name: Figure) => Boolean(holder(entry, name)[name])
/** A changed entry is no longer refused. It gets a new number, as the old text may be booked under the old one. */
export function noteChange(entry: Entry) {
  delete entry.failMsg
  const [number, changes = 0] = entry.number?.split('.') ?? []
  if (number) entry.number = `${number}.${Number(changes) + 1}`
}
export function setFigure(entry: Entry, name: Figure, text: string) {
  if (holder(entry, name)[name] === text) return
  noteChange(entry)
  holder(entry, name)[name] = text
  if (name === daysOf(entry)) entry.stateDate = text && minusDate(today(), text)
}

const daysOf = (entry: Entry) => (isPen(entry) ? 'avgdays' : 'stateDays')
/** Days go on while a draft waits; the day that they are counted from stays. */
export function upToDate<E extends Entry>(entry: E): E {
  const name = daysOf(entry)
  const days = figureOf(entry, name)
  if (!isFilled(entry, name)) return { ...entry, stateDate: '' }
  const stateDate = entry.stateDate || minusDate(today(), days)
  const now = Math.max(0, PUB_DateDiff(today(), stateDate, true))
  return { ...entry, stateDate, [name]: now === Number(days) ? days : String(now) }
}

/** More piglets live than were born. */
export function hasTooManyLive(entry: Entry) {
  const [born, living] = [figureOf(entry, 'birthCount'), figureOf(entry, 'livingCount')]
  return born !== '' && living !== '' && Number(living) > Number(born)
}

/** A point alone is typed on the way to ".5". */
const isNumber = (entry: Entry, name: Figure) => isFilled(entry, name) && figureOf(entry, name) !== '.'
export const firstMissing = (kind: Kind, entry: Entry) =>
  kind.fields.find(({ name }) => !isNumber(entry, name))
/** Only complete entries are shown in the preview and sent. */
export const isComplete = (kind: Kind) => (entry: Entry) => isOf(kind)(entry) && !firstMissing(kind, entry)
/** A pen is there before anything is typed in. */
export const isBegun = (kind: Kind) => (entry: Entry) => kind.fields.some(({ name }) => isFilled(entry, name))
/** Lacks a figure. An empty pen that was passed over lacks none. */
export const isUnfinished = (kind: Kind) => (entry: Entry) =>
  isOf(kind)(entry) &&
  Boolean(firstMissing(kind, entry)) &&
  !(isPen(entry) && kind.fields.every(({ name }) => figureOf(entry, name) === ''))
