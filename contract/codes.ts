/** The farm's codes and their names, as the pages, the back-end and the stored records use them. */

export const Stage = {
  Gilt: 1,
  Oestrus: 2,
  Pregnant: 3,
  Lactating: 4,
  Weaned: 6,
  Aborted: 7,
  Returned: 8,
  Empty: 9,
  Sold: 11,
  Dead: 12,
  Culled: 13,
} as const

const STAGES: Record<number, string> = {
  1: '引种后备',
  2: '发情',
  3: '妊娠',
  4: '哺乳',
  6: '断奶空怀',
  7: '流产空怀',
  8: '返情空怀',
  9: '鉴定空怀',
  11: '出售',
  12: '死亡',
  13: '淘汰',
}
export const stageName = (stage: number | null) => STAGES[stage ?? 0] ?? ''
/** Weaned, aborted, returned or found empty. */
export const isEmptyStage = (stage: number) => stage >= Stage.Weaned && stage <= Stage.Empty
/** Lists to choose from have one row for all empty sows. */
export const isSameChoice = (stage: number, other: number) =>
  stage === other || (isEmptyStage(stage) && isEmptyStage(other))
/** Sold, dead and culled sows stay on record, but are no part of the herd. */
export const inHerd = (stage: number) => stage <= Stage.Empty

/** The health of a sow in the herd. For one that has left, it is how she left: `Sold`, `Dead` or `Culled`. */
export const Health = { Well: 1, Sick: 2 } as const
const HEALTH: Record<number, string> = { 1: '健康', 2: '患病' }
export const healthName = (health: number) => HEALTH[health] ?? stageName(health)

/** With its sow, or weaned and waiting for a pen. */
export const LitterStage = { Suckling: 110, Waiting: 115 } as const
export const BatchStage = { Nursery: 120, Fattening: 130 } as const
export const batchStageName = (stage: number) => (stage === BatchStage.Nursery ? '保育' : '育肥')

export const HouseType = {
  Gilts: 0,
  Mating: 1,
  Pregnant: 2,
  Farrowing: 3,
  Nursery: 4,
  Fattening: 5,
  Watch: 6,
  Growing: 7,
} as const
export const houseTypeNames: Record<number, string> = {
  [HouseType.Gilts]: '后备',
  [HouseType.Mating]: '待配',
  [HouseType.Pregnant]: '妊娠',
  [HouseType.Farrowing]: '产房',
  [HouseType.Nursery]: '保育',
  [HouseType.Fattening]: '育肥',
  [HouseType.Watch]: '观察',
  [HouseType.Growing]: '育成',
}
/** 保育1舍, and what was typed of it. */
export const houseName = (type: number, typed: string) => `${houseTypeNames[type] ?? ''}${typed}舍`
export const typedName = (type: number, name: string) =>
  name.replace(new RegExp(`^${houseTypeNames[type]}`), '').replace(/舍$/, '')

/** In the order in which they are offered. Records keep the ids: one never gets another meaning. */
export const breeds = [
  { id: 1, varName: '大白猪' },
  { id: 2, varName: '三元猪' },
  { id: 3, varName: '二元猪' },
  { id: 4, varName: '土杂猪' },
  { id: 5, varName: '长白猪' },
  { id: 6, varName: '杜洛克猪' },
  { id: 7, varName: '皮特兰猪' },
  { id: 8, varName: '汉普夏猪' },
  { id: 9, varName: '其它猪种' },
]

export const roles = {
  ORG_PG_ADMIN: '管理员',
  ORG_PIG_OPR: '操作员',
  ORG_PIG_VIEW: '观察员',
} as const
export type RoleCode = keyof typeof roles

/** What a record's `pig_kind` and the leaving lists' `pigtype` tell apart. */
export const PigKind = { Sow: 1, Piglet: 2, Nursery: 3, Fattening: 4 } as const

/** What an item of the immunisation plan counts from. */
export const PlanType = { Age: 1, Yearly: 2, Pregnancy: 3, Farrowing: 4 } as const

/** All reasons by their ids, which records keep: an id never gets another meaning. A form offers each. */
const reasons: Record<Offered, string> = {
  1: '年老',
  2: '久不发情',
  3: '屡配不孕',
  4: '肢蹄病',
  5: '产仔数低',
  6: '泌乳不足',
  7: '疾病',
  8: '其他',
  11: '压死',
  12: '弱仔',
  13: '冻死',
  14: '腹泻',
  15: '难产',
  16: '疾病',
  17: '意外',
  18: '其他',
  21: '机械性流产',
  22: '疾病',
  23: '应激',
  24: '饲料霉变',
  25: '原因不明',
  28: '腹泻',
  29: '呼吸道疾病',
  30: '其他疾病',
  31: '发生疾病',
  32: '咬伤',
  33: '应激',
  34: '意外',
  35: '其他',
  37: '发生疾病',
  38: '腹泻',
  39: '呼吸道疾病',
  40: '大小分群',
  41: '密度过大',
  42: '正常转栏',
  43: '其他疾病',
  44: '其他',
  45: '原栏转育肥',
  46: '转入育肥舍',
  47: '清空栏',
  51: '奶水不足',
  52: '产仔过多',
  53: '母猪生病',
  54: '并窝',
  55: '其他',
}
const texts: Record<number, string> = reasons
export const reasonText = (id: number | null) => texts[id ?? 0] ?? ''

export interface Reason<Id = number> {
  id: Id
  valData: string
  /** The reason under which the form offers it, or its own name. */
  comment: string
}
const under = <Id extends number>(heading: Id, ...ids: Id[]): Reason<Id>[] =>
  [heading, ...ids].map(id => ({ id, valData: texts[id], comment: texts[heading] }))
const plain = <Id extends number>(...ids: Id[]): Reason<Id>[] => ids.flatMap(id => under(id))

/** The dictionaries of reasons, by the `keyId` under which forms ask for them. */
export const ReasonsFor = {
  Culling: 1,
  Death: 2,
  Abortion: 30,
  Fostering: 34,
  DeathInPen: 41,
  PenChange: 42,
  NurseryEnd: 43,
} as const

/** The reasons that each form offers, in its order. */
const forms = {
  [ReasonsFor.Culling]: { reasonName: '淘汰原因', reason: plain(1, 2, 3, 4, 5, 6, 7, 8) },
  [ReasonsFor.Death]: { reasonName: '死亡原因', reason: plain(11, 12, 13, 14, 15, 16, 17, 18) },
  [ReasonsFor.Abortion]: { reasonName: '流产原因', reason: plain(21, 22, 23, 24, 25) },
  [ReasonsFor.Fostering]: { reasonName: '寄养原因', reason: plain(51, 52, 53, 54, 55) },
  [ReasonsFor.DeathInPen]: {
    reasonName: '保育猪育肥猪死亡原因',
    reason: [...under(31, 28, 29, 30), ...plain(32, 33, 34, 35)],
  },
  [ReasonsFor.PenChange]: {
    reasonName: '调栏原因',
    reason: [...plain(40, 41, 42), ...under(37, 38, 39, 43), ...plain(44)],
  },
  [ReasonsFor.NurseryEnd]: { reasonName: '转育肥方式', reason: plain(45, 46, 47) },
}
type Offered = (typeof forms)[keyof typeof forms]['reason'][number]['id']
export const dictionaries: Record<number, { reasonName: string; reason: Reason[] }> = forms

/** How a pregnancy check ends. */
export const Check = { Pregnant: 1, Aborted: 2, Returned: 3, Empty: 4 } as const
export const checkNames: Record<number, string> = {
  [Check.Pregnant]: '怀孕',
  [Check.Aborted]: '流产',
  [Check.Returned]: '返情',
  [Check.Empty]: '鉴定空怀',
}

/** What is said of a sow that should be in heat. */
export const Heat = { Again: 0, Mated: 1, NotYet: 2 } as const

/** How the pigs of a nursery batch become fattening pigs: the reasons for `NurseryEnd`. */
export const Finish = { InPlace: 45, ToOtherPen: 46, PenCleared: 47 } as const

/** What is due. */
export const Due = {
  Immunise: -10,
  Breed: 20,
  BreedInHeat: 28,
  BreedAgain: 30,
  CheckPregnancy: 40,
  Farrow: 60,
  Wean: 90,
  House: 120,
  EndNursery: 130,
  Sell: 140,
} as const
/** What the calendar counts, in its order. `BreedAgain` counts every mating, and pregnancy checks aren't counted. */
export const circles = [
  Due.BreedAgain,
  Due.Farrow,
  Due.Wean,
  Due.House,
  Due.EndNursery,
  Due.Sell,
  Due.Immunise,
] as const
export type Circle = (typeof circles)[number]
export type DueKind = (typeof Due)[keyof typeof Due]
/** What is to be done with a single sow. */
export type SowDue = Exclude<
  DueKind,
  typeof Due.House | typeof Due.EndNursery | typeof Due.Sell | typeof Due.Immunise
>
/** The number under which the lists name it when its last day has passed. */
export const Overdue = {
  Breed: 17,
  BreedAgain: 29,
  Farrow: 58,
  Wean: 88,
  House: 119,
  EndNursery: 129,
  Sell: 139,
} as const
type OverdueCode = (typeof Overdue)[keyof typeof Overdue]
export const overdueNames: Record<OverdueCode, string> & Record<number, string> = {
  [Overdue.Breed]: '发情超期',
  [Overdue.BreedAgain]: '配种超期',
  [Overdue.Farrow]: '产仔超期',
  [Overdue.Wean]: '断奶超期',
  [Overdue.House]: '转栏超期',
  [Overdue.EndNursery]: '转育肥超期',
  [Overdue.Sell]: '出栏超期',
}

/** A reminder has no code: pages and the back-end know it by its name. */
export const Reminds = {
  Return: '返情检查',
  PregnancyCheck: '孕检',
  FarrowingHouse: '上产床',
  MatingFeed: '母猪配种饲料',
  EarlyFeed: '母猪增料40天',
  MiddleFeed: '母猪增料60天',
  LateFeed: '母猪增料90天',
  NursingFeed: '母猪哺乳料',
} as const
/** Reminders with other names, such as those of older farms, are told by a word within them, not at the beginning. */
const speaks =
  (...words: string[]) =>
  (name: string) =>
    words.some(word => name.indexOf(word) > 0)
export const remindsOfFeed = speaks('料')
export const remindsOfPregnantFeed = speaks('增料', '配种饲料')
export const remindsOfNursing = speaks('哺乳')

/** What an order is at, or waits for. */
export const OrderState = {
  Unpaid: 0,
  Paid: 2,
  Shipped: 3,
  Completed: 5,
  Refunding: 9,
  Refunded: 10,
  Received: 13,
  Expired: 200,
} as const
export const orderStateNames: Record<number, string> = {
  [OrderState.Unpaid]: '待付款',
  [OrderState.Paid]: '待发货',
  [OrderState.Shipped]: '待收货',
  [OrderState.Completed]: '已完成',
  [OrderState.Refunding]: '退款中',
  [OrderState.Refunded]: '已退款',
  [OrderState.Received]: '待评论',
  [OrderState.Expired]: '已过期',
}
/** The states that a tab of the orders lists. */
export const OrderTab = {
  All: '',
  Unpaid: `${OrderState.Unpaid}`,
  OnTheWay: `${OrderState.Paid},${OrderState.Shipped}`,
  Received: `${OrderState.Received}`,
  Completed: `${OrderState.Completed}`,
} as const
