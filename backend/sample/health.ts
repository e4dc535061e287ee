/*
 * Gives the sample farm its health records: a vaccination plan, shots given with and without it,
 * and a few illnesses with a talk to the vet. Each function takes one simulated day and writes
 * through the ordinary immunisation and disease functions, so the data passes from one to the next
 * only through the farm's stored records. The plan must therefore exist before immunise finds
 * to-dos. play.ts decides on which days they run, and the recovery comes before the last two
 * illnesses, which stay open.
 */
import { BatchStage, PigKind, PlanType } from '@contract/codes'
import { addDays } from '../core/dates'
import { addDisease, recover, stillSick } from '../disease/records'
import { answerDisease, askVet, conversations } from '../disease/vet'
import { batches } from '../model/batches'
import { litters } from '../model/litters'
import { herd } from '../model/sows'
import { addPlanItem } from '../immune/plan'
import { addUnplanned, confirmTodo, immuneRecords } from '../immune/shots'
import { immuneTodos } from '../immune/todos'
import { vaccines } from '../immune/vaccines'
import type { Day } from './day'

const OPERATOR = '李四'

/**
 * The name must match an entry of the farm's vaccine list exactly, as a missing one throws here.
 */
const vaccine = ({ ctx, who }: Day, name: string) =>
  vaccines(ctx, who.farm).find(({ vaccineName }) => vaccineName === name)!.id

export function planImmunisation(day: Day) {
  // Adding back the days ago leads to the present, and 3 more lie ahead of it: planned 21 days
  // ago, the date is 24 days after that day.
  const yearly = addDays(day.today, day.ago + 3)
  const plan = [
    { name: '猪瘟疫苗', kind: PigKind.Piglet, type: PlanType.Age, days: 14 },
    { name: '圆环病毒疫苗', kind: PigKind.Nursery, type: PlanType.Age, days: 35 },
    { name: '口蹄疫疫苗', kind: PigKind.Fattening, type: PlanType.Age, days: 90 },
    { name: '大肠杆菌疫苗', kind: PigKind.Sow, type: PlanType.Pregnancy, days: 90 },
    { name: '细小病毒疫苗', kind: PigKind.Sow, type: PlanType.Farrowing, days: 15 },
    { name: '乙型脑炎疫苗', kind: PigKind.Sow, type: PlanType.Yearly, date: yearly },
  ]
  // The rest holds either days or a date, whichever the plan row has, and is passed on beside the
  // common dose.
  for (const { name, kind, type, ...when } of plan)
    addPlanItem(day.ctx, day.who, vaccine(day, name), kind, type, { dose: 2, validDays: 10, ...when })
}

/** The first to-do of each kind of pigs is done; where several are due, one is left out. */
export function immunise(day: Day) {
  const { ctx, who, today } = day
  for (const { item, day: planned, heads, objects } of immuneTodos(ctx, who.farm, 0)) {
    // Records are read anew in each round, so a shot given a moment ago also rules out further
    // to-dos of its kind.
    if (immuneRecords(ctx, who.farm, item.kind).length) continue
    const ids = objects.map(({ id }) => id)
    // Splice takes the last id out of ids itself: of 5, 4 are immunised and 1 is spared. With one
    // or two, none is.
    const spared = ids.length > 2 ? ids.splice(-1) : []
    confirmTodo(ctx, who, {
      operType: 0,
      immuneId: item.id,
      immuneDate: today,
      immunePlanDate: planned,
      dose: item.dose,
      comments: spared.length ? '体弱，暂不免疫' : '',
      operatorName: OPERATOR,
      objIds: ids,
      objCount: heads,
      otherObjIds: spared,
      shownCount: heads,
      lastPlanDate: today,
    })
  }
}

/** Bought sows are immunised without a plan. */
export function immuniseNewSows(day: Day) {
  const sows = herd(day.ctx, day.who.farm).slice(-3)
  addUnplanned(day.ctx, day.who, {
    vaccineId: vaccine(day, '伪狂犬疫苗'),
    objType: PigKind.Sow,
    objIds: sows.map(({ id }) => id),
    objCount: null,
    dose: 2,
    immuneDate: day.today,
    operatorName: OPERATOR,
    vendorName: '示例动保',
  })
}

/** Numbers of the symptom catalogue. */
const Symptom = { Fever: 101, NoAppetite: 201, Cough: 301, Diarrhoea: 401 }

/** Gives the record's number. */
function fallIll(day: Day, kind: number, id: number, heads: number, symptoms: number[], text: string) {
  // What the id means depends on the kind: a sow, a litter, or for nursery pigs the pen.
  return addDisease(day.ctx, day.who, {
    disObj: [{ disObjId: id, disObjQty: heads, disObjType: kind }],
    lastDays: 1,
    symptomId: symptoms,
    symptomContent: text,
    symptomPath: [],
  })
}

export function illSow(day: Day) {
  const sow = day.chance.one(herd(day.ctx, day.who.farm))
  fallIll(day, PigKind.Sow, sow.id, 1, [Symptom.Fever, Symptom.NoAppetite], '体温偏高，吃料少')
}
/**
 * Run 26 days ago, this closes the sow's illness and cannot touch the later ones.
 */
export function allRecover({ ctx, who }: Day) {
  for (const sick of stillSick(ctx, who.farm).values()) for (const id of sick) recover(ctx, who, id)
}

/** The vet answers at once, and the farm asks on. */
export function illLitter(day: Day) {
  const { ctx, who } = day
  const litter = litters(ctx, who.farm, { suckling: true, live: true }).at(-1)!
  // Never more heads than are alive: a litter of 2 reports 2.
  const heads = Math.min(3, litter.live)
  const record = fallIll(day, PigKind.Piglet, litter.id, heads, [Symptom.Diarrhoea], '仔猪拉黄色稀便')
  answerDisease(ctx, record, '示例回复：请先补液并保持产床干燥，明天再看一次。')
  const [{ conversationId }] = conversations(ctx, who, record)
  askVet(ctx, who, conversationId, encodeURI('补液后好一些了，还需要用药吗？'))
}

export function coughInNursery(day: Day) {
  const batch = day.chance.one(batches(day.ctx, day.who.farm, { stage: BatchStage.Nursery }))
  fallIll(day, PigKind.Nursery, batch.pen_id, Math.min(4, batch.cur), [Symptom.Cough], '夜间咳嗽，精神尚可')
}
