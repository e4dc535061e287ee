/*
 * Keeps the batches of pigs in nursery, fattening and growing pens: how they come in, move, change
 * stage and leave. A batch row holds its pen, stage, mean birth day and mean weight, while heads
 * come and go through events. Incoming pigs therefore pass through receive, which finds or opens
 * the batch and sets its means, and then through the event that books them. Whatever takes pigs
 * away books its event first and then calls settle, which closes a batch without heads. Handlers
 * check the whole input before their first write, and a refusal ends them on the spot.
 */
import type { Taken } from '@contract/action'
import {
  BatchStage,
  Finish,
  HouseType,
  PigKind,
  ReasonsFor,
  houseTypeNames,
  typedName,
} from '@contract/codes'
import type { Present } from '@contract/herd'
import * as asked from '@contract/housing'
import type { BatchChange } from '@contract/housing'
import type { Context } from '../core/context'
import { dayNumber, dayOf, daysBetween } from '../core/dates'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { copyLitterShots, copyShots } from '../immune/shots'
import {
  OTHER_RECORDS,
  checkBatchDay,
  checkDay,
  corrected,
  kilos,
  mustBatch,
  mustPen,
  named,
  penName,
  reason,
  refuseChanged,
  whole,
  type Pen,
} from './checks'
import { takeEach } from './firstPigs'
import { addHouse, addPen, checkPenRoom, houses, isPenName, pensIn } from './houses'
import { batches, type BatchNow } from '../model/batches'
import { cycleDays } from '../model/duties'
import { addEvent } from '../model/events'
import { litters } from '../model/litters'

/**
 * The most heads that one entry may name; it bounds purchases, counts, moves, sales and deaths
 * alike.
 */
const MOST = 9999

/**
 * Takes the first batch found, as a pen has one at a time: newcomers join the batch that is there,
 * and an emptied one is closed.
 */
const batchIn = (ctx: Context, farm: number, pen: Pen): BatchNow | undefined =>
  batches(ctx, farm, { pen: pen.id })[0]

/**
 * A pen that was chosen for pigs, or to count them. It holds the batch that its form has shown, 0 for none; null when the
 * form didn't say. Nobody joins or counts pigs that have come since then without knowing of them.
 */
function penAsShown(
  ctx: Context,
  who: Who,
  id: number | null,
  shownBatch: number | null,
  advice = '请重新选择',
): Pen {
  const pen = mustPen(ctx, who.farm, id)
  const there = batchIn(ctx, who.farm, pen)
  // Compares batches, not heads: a form that showed 0 is refused once pigs are there, and one that
  // showed a batch is refused when that is closed or replaced. A changed number within the same
  // batch passes and is left to the callers.
  if (shownBatch !== null && shownBatch !== (there?.id ?? 0))
    refuse(`${penName(pen.house_name, pen.name)}${there ? `现有${there.cur}头猪` : '已没有猪'}，${advice}`)
  return pen
}

/**
 * Growing houses count as fattening too; nursery is the one exception.
 */
const stageIn = (houseType: number) =>
  houseType === HouseType.Nursery ? BatchStage.Nursery : BatchStage.Fattening

/** 161201-保1-1: the day, the house without the words that all of its kind share, the pen. */
function batchCode(day: string, pen: Pen) {
  // 成 keeps growing houses apart from fattening ones, whose codes carry 育, as in 260706-育1-1.
  const initial = pen.house_type === HouseType.Growing ? '成' : houseTypeNames[pen.house_type][0]
  const house = typedName(pen.house_type, pen.house_name)
  return `${day.slice(2).replaceAll('-', '')}-${initial}${house}-${pen.name}`
}

interface Pigs {
  /** Left out, the stage is that of the house, and began at its usual age. */
  stage?: number
  stageOn?: string
  /**
   * Must be above 0, as the means are divided by heads.
   */
  qty: number
  /** Mean birth day as a number with its fraction. */
  born: number
  /**
   * Mean weight of one pig in kilos, not of the group.
   */
  weight: number
}

/**
 * The day on which pigs of this age would have entered the stage, but no later than the day they
 * came. With nursery_days at 70, pigs bought at 90 days began fattening 20 days earlier; pigs
 * bought at 60 days begin on the day itself.
 */
function usualStart(ctx: Context, who: Who, stage: number, day: string, born: number) {
  const { weaning_days, nursery_days } = cycleDays(ctx, who.farm)
  const age = stage === BatchStage.Nursery ? weaning_days : nursery_days
  return dayOf(Math.min(born + age, dayNumber(day)))
}

/**
 * The batch that newcomers find or open in a pen. Its mean age and weight count them in before their heads are
 * booked, so the event that books them must follow.
 */
function receive(ctx: Context, who: Who, pen: Pen, day: string, pigs: Pigs) {
  const there = batchIn(ctx, who.farm, pen)
  if (!there) {
    // The defaults apply to an empty pen alone. Pigs that join a batch take over its stage, so
    // callers must have compared the stages before.
    const { stage = stageIn(pen.house_type), stageOn = usualStart(ctx, who, stage, day, pigs.born) } = pigs
    const { lastInsertRowid } = ctx.db
      .prepare(
        `insert into batch (farm, pen_id, code, stage, stage_on, opened_on, born_on, weight)
           values (?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(who.farm, pen.id, batchCode(day, pen), stage, stageOn, day, pigs.born, pigs.weight)
    return { id: Number(lastInsertRowid), isNew: true }
  }
  // Weighted by heads: 20 pigs of 8 kg and 10 of 7 kg give 230 / 30 = 7.67 kg. It needs the heads
  // from before the newcomers, so booking their event first would count them twice.
  const mean = (before: number, added: number) =>
    (before * there.cur + added * pigs.qty) / (there.cur + pigs.qty)
  ctx.db
    .prepare('update batch set born_on = ?, weight = ? where id = ?')
    .run(mean(there.born, pigs.born), mean(there.weight, pigs.weight), there.id)
  return { id: there.id, isNew: false }
}

/** A batch without pigs is closed, which frees its pen. */
function settle(ctx: Context, who: Who, id: number, day: string): BatchChange {
  // Reads the heads afresh, so the event that took pigs away must be booked before this call.
  // isClear tells the form whether the pen is empty now.
  if (batches(ctx, who.farm, { id })[0].cur > 0) return { data: { isClear: 0 } }
  ctx.db.prepare('update batch set closed_on = ? where id = ?').run(day, id)
  return { data: { isClear: 1 } }
}

type PenEntry = Omit<Taken<typeof asked.addBatchByType>, 'toLocType'>
type Bought = Pick<PenEntry, 'qty' | 'avgAge' | 'avgWeight' | 'date'>

const CHECK_AGAIN = '请核对后再保存'

/** Pigs bought in, or the pen's figures set to what was counted. */
export function addBatchByType(ctx: Context, who: Who, input: PenEntry): BatchChange {
  // Type 2 is a count; any other value is treated as a purchase.
  const counts = input.type === 2
  const advice = counts ? '请重新填写' : CHECK_AGAIN
  const pen = penAsShown(ctx, who, input.columnId, input.shownBatch, advice)
  // From here on refusals get the name of the pen put in front. The check above stays outside,
  // because its message already contains the name.
  return named(penName(pen.house_name, pen.name), () =>
    counts ? countPen(ctx, who, pen, input) : buyIn(ctx, who, pen, input),
  )
}

function buyIn(ctx: Context, who: Who, pen: Pen, input: Bought): BatchChange {
  const qty = whole(input.qty, 1, MOST)
  const age = whole(input.avgAge, 1, 400, '日龄')
  const weight = kilos(input.avgWeight)
  const day = checkDay(ctx, input.date)
  const there = batchIn(ctx, who.farm, pen)
  if (there) {
    const { nursery_days, fatten_days } = cycleDays(ctx, who.farm)
    // At nursery_days itself both stages fit: with 70, pigs of 70 days may join either, pigs of 71
    // no nursery batch and pigs of 69 no fattening batch.
    const fits = (age: number) =>
      there.stage === BatchStage.Nursery ? age <= nursery_days : age >= nursery_days && age <= fatten_days
    if (!fits(age)) refuse('日龄不符合该栏的阶段')
    // A wrong turn of the date wheel would make the whole pen older.
    if (!fits(age + daysBetween(day, ctx.today()))) refuse(OTHER_RECORDS)
  }
  // Age is stored as a birth day, so it grows by itself and need not be updated.
  const born = dayNumber(day) - age
  const batch = receive(ctx, who, pen, day, { qty, born, weight })
  // Booked after receive has set the means. The age at purchase is kept in `result`, since the
  // batch itself holds just the mean.
  addEvent(ctx, who, { kind: 'buy', day, to_id: batch.id, qty, weight, result: age })
  return { data: { isClear: 0 } }
}

/** As the form of a count shows them, and in words. */
function figures(ctx: Context, { cur, born_on, weight }: BatchNow) {
  // The weight is rounded to the two decimals that the form shows. Compared with the exact mean,
  // an untouched field would look changed.
  const now = {
    qty: cur,
    avgAge: daysBetween(born_on, ctx.today()),
    avgWeight: Number(weight.toFixed(2)),
  }
  const says = {
    qty: `该栏现有${cur}头`,
    avgAge: `该栏现为${now.avgAge}日龄`,
    avgWeight: `该栏均重已改为${now.avgWeight}公斤`,
  }
  return [now, says] as const
}

function countPen(ctx: Context, who: Who, pen: Pen, input: PenEntry): BatchChange {
  const day = ctx.today()
  const there = batchIn(ctx, who.farm, pen)
  // Fields that the form left as shown take the pen's present value; those that were edited are
  // refused if the pen has changed in them meanwhile. Shown 9, sent 9 and now 7 gives 7, but shown
  // 9, sent 0 and now 7 is refused.
  const form = there ? corrected(input, ...figures(ctx, there), CHECK_AGAIN) : input
  const qty = whole(form.qty, 0, MOST)
  if (!qty) {
    if (!there) refuse('空栏的数量不能为0')
    // Takes out all heads as a correction, not as deaths or sales, so that settle finds none and
    // closes the batch.
    addEvent(ctx, who, { kind: 'adjust', day, to_id: there.id, qty: -there.cur })
    return settle(ctx, who, there.id, day)
  }
  const born = dayNumber(day) - whole(form.avgAge, 0, 400, '日龄')
  const weight = kilos(form.avgWeight)
  // A count replaces the means instead of mixing them, which is why an existing batch does not go
  // through receive.
  if (there)
    ctx.db.prepare('update batch set born_on = ?, weight = ? where id = ?').run(born, weight, there.id)
  const { id } = there ?? receive(ctx, who, pen, day, { qty, born, weight })
  // Books the difference: 9 counted where 12 were gives −3, and 12 counted in an empty pen gives
  // 12.
  addEvent(ctx, who, { kind: 'adjust', day, to_id: id, qty: qty - (there?.cur ?? 0), weight })
  return { data: { isClear: 0 } }
}

/** Weaned piglets get their pen. */
export function addBatchByInfant(
  ctx: Context,
  who: Who,
  input: Taken<typeof asked.addBatchByInfant>,
): BatchChange & Present {
  const pen = penAsShown(ctx, who, input.columnId, input.shownBatch)
  if (pen.house_type !== HouseType.Nursery && pen.house_type !== HouseType.Fattening)
    refuse('请选择保育舍或育肥舍的栏')
  const stage = stageIn(pen.house_type)
  // An empty pen has no stage yet and passes. A nursery pen whose pigs have finished nursery in
  // place does not take weaned piglets.
  if ((batchIn(ctx, who.farm, pen)?.stage ?? stage) !== stage) refuse('目标栏的猪只阶段不同')
  if (!input.infants.length) refuse('请选择仔猪')
  const day = checkDay(ctx, input.date)
  // Adds up the entries of a litter before comparing: 6 and 6 of a litter of 10 are 12 and must
  // fail, though each alone would pass.
  const wanted = new Map<number, number>()
  for (const { infantId, trfQty } of input.infants) {
    const id = infantId ?? 0
    wanted.set(id, (wanted.get(id) ?? 0) + whole(trfQty, 1, MOST))
  }
  const found = litters(ctx, who.farm, { ids: [...wanted.keys()] })
  // Litters that are not weaned are left out, so below they count as having 0 heads and are
  // refused like ones that are gone.
  const waiting = new Map(found.filter(litter => litter.weaned_on).map(litter => [litter.id, litter]))
  const changed = [...wanted.keys()]
    .map(id => ({ id, heads: waiting.get(id)?.live ?? 0 }))
    .filter(({ id, heads }) => heads < wanted.get(id)!)
  // Ends the call, so past this line each wanted id is in `waiting` with enough heads; the
  // assertions below rely on it.
  if (changed.length) refuseChanged(ctx, who.farm, PigKind.Piglet, changed, '请选择仔猪')
  const coming = [...wanted].map(([id, qty]) => {
    const litter = waiting.get(id)!
    // Dates are texts of the form 2026-06-01, which sort in the order of the days.
    if (day < litter.weaned_on!) refuse('转入日期不能早于断奶日期')
    // The weaning weight is that of the whole litter: 70 kg for 10 piglets is 7 kg each. A litter
    // with no number at weaning gets 0 instead of a division by zero.
    const weight = litter.wean_qty ? litter.wean_weight / litter.wean_qty : 0
    return { litter: id, qty, weight, born: dayNumber(litter.born_on) }
  })
  // All at once: the pen's figures are added up from its whole past.
  const qty = coming.reduce((sum, pigs) => sum + pigs.qty, 0)
  const mean = (figure: 'born' | 'weight') =>
    coming.reduce((sum, pigs) => sum + pigs[figure] * pigs.qty, 0) / qty
  const pigs = { stage, stageOn: day, qty, born: mean('born'), weight: mean('weight') }
  // One batch takes the means of all litters together, then each litter gets its own event, so
  // that its heads go down by its own share.
  const batch = receive(ctx, who, pen, day, pigs)
  for (const { litter, qty, weight } of coming)
    addEvent(ctx, who, { kind: 'litterin', day, litter_id: litter, to_id: batch.id, qty, weight })
  // A new batch takes over the shots of its litters. A batch that was there keeps its own record.
  if (batch.isNew) copyLitterShots(ctx, [...wanted.keys()], batch.id)
  // What is left to house, for the lists on the phone: 10 live piglets less 4 gives 6. The heads
  // were read before the events, hence the subtraction.
  const present = coming.map(({ litter: id, qty }) => ({ id, heads: waiting.get(id)!.live - qty }))
  return { data: { isClear: 0 }, present }
}

/**
 * The house types that pigs of each type may go to. There is no way back from fattening to
 * nursery, and a type without an entry here is refused.
 */
const movesTo: Record<number, number[]> = {
  [HouseType.Nursery]: [HouseType.Nursery, HouseType.Fattening],
  [HouseType.Fattening]: [HouseType.Fattening, HouseType.Growing],
  [HouseType.Growing]: [HouseType.Growing],
}

/** A refusal names the pen that the pigs are in first. */
const targetPen = (ctx: Context, who: Who, id: number | null, shownBatch: number | null) =>
  named('目标栏', () => penAsShown(ctx, who, id, shownBatch))

/** Pigs move to another pen. On the way from a nursery to a fattening house they become fattening pigs. */
export function movePigs(ctx: Context, who: Who, input: Taken<typeof asked.editColumns>): BatchChange {
  const from = mustBatch(ctx, who.farm, input.fromBatchId)
  const pen = targetPen(ctx, who, input.toColumnId, input.shownBatch)
  if (pen.id === from.pen_id) refuse('请选择其他栏')
  if (!movesTo[from.house_type]?.includes(pen.house_type)) refuse('不能转入该类型的栋舍')
  // The two differ for pigs that finished nursery but stayed in a nursery pen: they go to a
  // fattening house without changing stage, so they need no new weight and keep the start of their
  // stage.
  const toFattening = from.house_type === HouseType.Nursery && pen.house_type === HouseType.Fattening
  const growsUp = toFattening && from.stage === BatchStage.Nursery
  const there = batchIn(ctx, who.farm, pen)
  // Going to a fattening house the stages may differ, because nursery pigs become fattening pigs
  // on the way.
  if (there && there.stage !== from.stage && !toFattening) refuse('目标栏的猪只阶段不同')
  const qty = whole(input.qty, 1, MOST)
  if (qty > from.cur) refuse(`调栏数量大于当前头数，该栏现有${from.cur}头`)
  // A weight of 0 or none is refused as well when the pigs change stage. In other moves the
  // batch's own weight is used and the one sent is ignored.
  const weight = growsUp ? kilos(input.avgWeight) || refuse('请填写正确的重量') : from.weight
  const why = reason(input.typeId, ReasonsFor.PenChange)
  const day = checkBatchDay(ctx, from, input.date)

  const to = receive(ctx, who, pen, day, {
    stage: growsUp ? BatchStage.Fattening : from.stage,
    stageOn: growsUp ? day : from.stage_on,
    qty,
    born: from.born,
    weight,
  })
  // Pigs that open a new batch bring their record of shots along; when they join others, the
  // record of those stands.
  if (to.isNew) copyShots(ctx, from.id, to.id)
  // One event takes the heads from the old batch and adds them to the new one, so the two cannot
  // drift apart. settle after it sees what is left.
  addEvent(ctx, who, { kind: 'move', day, batch_id: from.id, to_id: to.id, qty, weight, reason: why })
  return settle(ctx, who, from.id, day)
}

/**
 * Which fields matter depends on `type`: penId and shownBatch for a move to another pen, shownQty
 * for clearing. The others may then be null.
 */
interface FinishedNursery {
  batchId: number | null
  day: string
  type: number | null
  penId: number | null
  shownBatch: number | null
  weight: number | null
  shownQty: number | null
}

/** The end of nursery: the pigs stay, go to a fattening pen, or the pen is cleared. */
export function finishBatch(ctx: Context, who: Who, end: FinishedNursery): BatchChange {
  const batch = mustBatch(ctx, who.farm, end.batchId)
  // Also stops a form that is sent twice, since the first sending has ended the nursery stage.
  if (batch.stage !== BatchStage.Nursery) refuse('该批次不是保育阶段')
  const type = reason(end.type, ReasonsFor.NurseryEnd, '请选择转育肥方式')
  const pen = type === Finish.ToOtherPen ? targetPen(ctx, who, end.penId, end.shownBatch) : null
  if (pen && pen.house_type !== HouseType.Fattening) refuse('请选择育肥舍的栏')
  // Clearing removes all pigs, so the form must have shown exactly as many as are there. A missing
  // number is refused too.
  if (type === Finish.PenCleared && end.shownQty !== batch.cur)
    refuse(`该栏现有${batch.cur}头猪，请返回重新打开后再清空`)
  const weight = kilos(end.weight) || refuse('请填写正确的重量')
  const day = checkBatchDay(ctx, batch, end.day)

  const finished = { kind: 'finish', day, batch_id: batch.id, weight, result: type } as const
  // The target has pigs: these join them and their own batch is closed. receive runs while the
  // event is being put together, thus before it is booked, as the means require.
  if (pen && batchIn(ctx, who.farm, pen)) {
    const pigs = { stage: BatchStage.Fattening, stageOn: day, qty: batch.cur, born: batch.born, weight }
    addEvent(ctx, who, { ...finished, to_id: receive(ctx, who, pen, day, pigs).id, qty: batch.cur })
    return settle(ctx, who, batch.id, day)
  }
  addEvent(ctx, who, finished)
  if (type === Finish.PenCleared) {
    // The finish event carries no heads, so a correction takes them out before the batch is
    // closed.
    addEvent(ctx, who, { kind: 'adjust', day, to_id: batch.id, qty: -batch.cur })
    return settle(ctx, who, batch.id, day)
  }
  // The pigs stay together, so the batch lives on under its id with a new stage, and its past
  // stays with it.
  ctx.db
    .prepare('update batch set stage = ?, stage_on = ?, weight = ? where id = ?')
    .run(BatchStage.Fattening, day, weight, batch.id)
  // An empty target takes the batch as a whole, with no heads booked. Its code is made anew from
  // day and pen, so 260601-保1-1 may become 260706-育1-1.
  if (pen)
    ctx.db
      .prepare('update batch set pen_id = ?, code = ?, opened_on = ? where id = ?')
      .run(pen.id, batchCode(day, pen), day, batch.id)
  return { data: { isClear: 0 } }
}

const pigKind = (batch: BatchNow) =>
  batch.stage === BatchStage.Nursery ? PigKind.Nursery : PigKind.Fattening

/**
 * Checks the heads that a sale or a death takes away: at least 1 and no more than are there, so a
 * batch cannot fall below 0.
 */
function leaving(batch: BatchNow, count: number | null) {
  const qty = whole(count, 1, MOST)
  return qty > batch.cur ? refuse(`数量大于当前头数，该栏现有${batch.cur}头`) : qty
}

export function sellPigs(ctx: Context, who: Who, input: Taken<typeof asked.addSaleRec>): BatchChange {
  const batch = mustBatch(ctx, who.farm, input.batchId)
  const qty = leaving(batch, input.count)
  const day = checkBatchDay(ctx, batch, input.saleDate)
  const weight = kilos(input.saleWeight)
  // The kind is stored with the event, as the stage of the batch may change later.
  addEvent(ctx, who, { kind: 'sale', day, batch_id: batch.id, pig_kind: pigKind(batch), qty, weight })
  return { ...settle(ctx, who, batch.id, day), pigList: `${batch.id},` }
}

export function recordDeaths(
  ctx: Context,
  who: Who,
  input: Taken<typeof asked.addUnitDeathPig>,
): BatchChange {
  const batch = mustBatch(ctx, who.farm, input.batchId)
  const qty = leaving(batch, input.count)
  const day = checkBatchDay(ctx, batch, input.ttDate)
  const why = reason(input.reasonId, ReasonsFor.DeathInPen)
  addEvent(ctx, who, { kind: 'death', day, batch_id: batch.id, pig_kind: pigKind(batch), qty, reason: why })
  return settle(ctx, who, batch.id, day)
}

/** The pens of a house by name, those without pigs, and the highest number among them. */
interface Row {
  house: number
  ids: Map<string, number>
  free: Set<number>
  last: number
}
/**
 * The leading number of a pen name, 12 for 12 and 0 for 西二, so names without one do not affect the
 * next number.
 */
const numberOf = (name: string) => parseInt(name) || 0

function rowIn(ctx: Context, who: Who, house: number): Row {
  const pens = pensIn(ctx, house)
  const used = new Set(batches(ctx, who.farm).map(batch => batch.pen_id))
  return {
    house,
    ids: new Map(pens.map(pen => [pen.name, pen.id])),
    free: new Set(pens.map(pen => pen.id).filter(id => !used.has(id))),
    last: Math.max(0, ...pens.map(pen => numberOf(pen.name))),
  }
}

/** The pen that was meant, made if it is missing. When it is in use, any free one or a new one: pigs never mix. */
function freePen(ctx: Context, who: Who, { house, ids, free, last }: Row, wanted: string): Pen {
  const meant = ids.get(wanted)
  // A name that is not allowed for a pen does not count as missing; such an entry gets any free
  // pen or a new numbered one.
  const isMissing = isPenName(wanted) && !meant
  const [first] = free
  // If pen 1 is wanted but in use and pen 2 is free, the pigs go to 2. With none free, the id
  // stays undefined and a pen is made under the number after the highest.
  const id = isMissing ? undefined : meant && free.has(meant) ? meant : first
  const colName = isMissing ? wanted : String(last + 1)
  return mustPen(ctx, who.farm, id ?? addPen(ctx, who, { locId: house, colName }))
}

/**
 * Blank text would become 0 through Number, so it is turned into null like x, and the checks
 * refuse it as not filled in.
 */
const figure = (text: string) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : null)

/** The pens of a farm that begins to keep records. Each is made or refused for itself. */
export function addBatchGuide(ctx: Context, who: Who, input: Taken<typeof asked.addBatchGuide>) {
  if (!input.batchPigs.length) refuse('没有要添加的栏')
  checkPenRoom(ctx, who.farm, input.batchPigs.length)
  // Read once for all entries.
  const rows = new Map<number, Row>()
  const take = ({ type, colName, count, avgdays, avgWeight }: (typeof input.batchPigs)[number]) => {
    // House, pen and purchase of an entry succeed or fail together. Without that, a refused count
    // would leave an empty pen behind.
    const { row, pen, wanted } = ctx.db.transaction(() => {
      // The list gives a kind of pig, which has other numbers than the house types, so it is
      // translated below.
      const nursery = whole(type, PigKind.Nursery, PigKind.Fattening, '类型') === PigKind.Nursery
      const pigs = { qty: figure(count), avgAge: figure(avgdays), avgWeight: figure(avgWeight) }
      const locType = nursery ? HouseType.Nursery : HouseType.Fattening
      const typeName = houseTypeNames[locType]
      const house =
        houses(ctx, who.farm).find(one => one.type === locType)?.id ??
        addHouse(ctx, who.farm, { locType, roomId: `${typeName}1舍`, colsQty: 0 })
      const row = rows.get(house) ?? rowIn(ctx, who, house)
      // 保育2栏 becomes 2, the bare name under which the pen is stored.
      const wanted = colName.replace(typeName, '').replace(/栏$/, '')
      const pen = freePen(ctx, who, row, wanted)
      buyIn(ctx, who, pen, { ...pigs, date: ctx.today() })
      return { row, pen, wanted }
    })()
    // A refused entry takes its new pen and house with it.
    rows.set(row.house, row)
    row.ids.set(pen.name, pen.id)
    // The pen is no longer free, so a later entry of the same list that wants it goes elsewhere
    // instead of mixing in.
    row.free.delete(pen.id)
    row.last = Math.max(row.last, numberOf(pen.name))
    if (pen.name !== wanted) return { news: `${colName}已有猪，录入到${pen.name}栏` }
  }
  // Runs the entries one by one and gathers failures, numbers already booked and the news about
  // other pens into one reply.
  const { failures, booked, msg } = takeEach(ctx, who, input.batchPigs, take)
  return { data: { failobj: failures, booked }, msg }
}

export const penPigs: Service = (on, ctx) => {
  // Puts the name of the batch's pen in front of refusals. If the farm has no such batch, the work
  // runs without a name and refuses by its own check.
  const ofBatch = <Answer>(who: Who, id: number | null, work: () => Answer) => {
    const [batch] = batches(ctx, who.farm, { id })
    return batch ? named(penName(batch.house_name, batch.pen_name), work) : work()
  }

  on.farmWrite(asked.addBatchByType, (input, who) => addBatchByType(ctx, who, input))
  on.farmWrite(asked.addBatchByInfant, (input, who) => addBatchByInfant(ctx, who, input))
  on.farmWrite(asked.editColumns, (input, who) =>
    ofBatch(who, input.fromBatchId, () => movePigs(ctx, who, input)),
  )
  on.farmWrite(asked.finishBatch, (input, who) =>
    ofBatch(who, input.batchId, () =>
      finishBatch(ctx, who, {
        batchId: input.batchId,
        day: input.eventOccurDate,
        type: input.finishType,
        penId: input.transferColId,
        shownBatch: input.shownBatch,
        weight: input.finishWeight,
        shownQty: input.shownQty,
      }),
    ),
  )
  on.farmWrite(asked.addSaleRec, (input, who) => ofBatch(who, input.batchId, () => sellPigs(ctx, who, input)))
  on.farmWrite(asked.addUnitDeathPig, (input, who) =>
    ofBatch(who, input.batchId, () => recordDeaths(ctx, who, input)),
  )
  on.farmWrite(asked.addBatchGuide, (input, who) => addBatchGuide(ctx, who, input))
}
