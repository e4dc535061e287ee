/*
 * Writes down immunisations and reads them back as records. A confirmed to-do or an unplanned
 * immunisation becomes one row in `shot`, with a row in `shot_obj` for each sow, lot of piglets or
 * batch it concerns. The to-dos look up those rows by item, basis and animal to leave out what is
 * settled, so spared and given-up animals get rows too. When pigs move, the copying functions give
 * their new litter or pen such rows with a quantity of 0: nothing falls due again, and no head is
 * counted twice in a record.
 */
import { PigKind } from '@contract/codes'
import type { ImmuneRecord, ImmunisedLitter } from '@contract/immune'
import type { Context } from '../core/context'
import { addDays, isDay } from '../core/dates'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'
import { OTHER_RECORDS, checkDay, refuseChanged, tagsOf, whole } from '../herd/checks'
import { litters, lotsOf, type LitterNow } from '../model/litters'
import { herd } from '../model/sows'
import { checkDose, type PlanRow } from './plan'
import { mustVaccine } from './vaccines'
import { WAITING_LITTER, dueObjects, openObjects, running } from './todos'

interface ShotObject {
  id: number
  basis: number
  heads: number
  /**
   * False for animals that were spared or given up. The row closes their to-do all the same.
   */
  given: boolean
}
interface Shot {
  /**
   * Null for an unplanned immunisation, which therefore closes no to-do.
   */
  plan_id: number | null
  vaccine: string
  kind: number
  day: string
  plan_day: string | null
  dose: number
  operator: string
  vendor: string
  comments: string
  gave_up: boolean
  /** Heads. */
  given: number
  /**
   * Heads that were due but didn't get the vaccine. Together with `given` they make up all the
   * heads that a confirmation closes.
   */
  spared: number
}

/**
 * The shot goes first because its objects need its id. The item's id is repeated on each object,
 * so that open to-dos are found without reading `shot`, and `bringShots` can detach a single
 * object from the plan while its record stays.
 */
function writeShot(ctx: Context, who: Who, shot: Shot, objects: ShotObject[]) {
  const { lastInsertRowid: shotId } = ctx.db
    .prepare(
      `insert into shot (farm, plan_id, vaccine, kind, day, plan_day, dose, operator, vendor, comments, gave_up,
         given, spared) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      who.farm,
      shot.plan_id,
      shot.vaccine,
      shot.kind,
      shot.day,
      shot.plan_day,
      shot.dose,
      shot.operator,
      shot.vendor,
      shot.comments,
      Number(shot.gave_up),
      shot.given,
      shot.spared,
    )
  const insert = ctx.db.prepare(
    'insert into shot_obj (shot_id, plan_id, obj_id, basis, given, qty) values (?, ?, ?, ?, ?, ?)',
  )
  for (const { id, basis, given, heads } of objects)
    insert.run(shotId, shot.plan_id, id, basis, Number(given), heads)
}

const headsOf = (objects: { heads: number }[]) => objects.reduce((sum, object) => sum + object.heads, 0)

/**
 * Named sows and litters come in `objIds` and, if spared, in `otherObjIds`. For pigs that are only
 * counted, and for any to-do given up, `shownCount` and `lastPlanDate` are used instead. An
 * `operType` of 1 gives up.
 */
interface Confirmation {
  operType: number | null
  immuneId: number | null
  immuneDate: string
  immunePlanDate: string
  dose: number | null
  comments: string
  operatorName: string
  objIds: number[]
  objCount: number | null
  otherObjIds: number[]
  shownCount: number | null
  lastPlanDate: string
}

const BY_HAND = '已免疫的请记为计划外免疫'
const CANCELLED = `因阶段或计划变动已取消，${BY_HAND}`

/**
 * Says what has become of the animals that a form has shown as due from that day on. It goes on with the others. Pigs
 * that are counted have no names.
 */
function refuseGone(ctx: Context, who: Who, item: PlanRow, from: string, to: string, ids: number[]): never {
  const idsOf = (some: readonly { id: number }[]) => new Set(some.map(({ id }) => id))
  const open = idsOf(openObjects(ctx, who.farm, item, from, to))
  const due = idsOf(dueObjects(ctx, who.farm, item, from, to))
  const isOver = `已过有效期，${BY_HAND}`
  // Without ids the to-do is judged as a whole. Pigs that are only counted always end here, so
  // below this line there are just sows and litters.
  if (!ids.length) refuse(`该免疫待办${open.size ? isOver : due.size ? '已处理' : CANCELLED}`)

  const there = idsOf(
    item.kind === PigKind.Sow ? herd(ctx, who.farm) : litters(ctx, who.farm, { live: true }),
  )
  // The order matters: whatever is open is also due, so an expired animal would be reported as
  // already dealt with if `due` were asked first.
  const fateOf = (id: number) =>
    open.has(id) ? isOver : due.has(id) ? '已处理' : there.has(id) ? CANCELLED : '因离场已取消'
  const told = [...new Set(ids.map(fateOf))].map(fate => {
    const some = ids.filter(id => fateOf(id) === fate)
    return `${tagsOf(ctx, who.farm, item.kind, some)}的免疫待办${fate}`
  })
  refuse([...told, '请核对后再提交'].join('；'), { present: ids.map(id => ({ id, heads: 0 })) })
}

/** A form that was opened earlier is too old to be sent. */
const MOST_DAYS_OPEN = 30
const latest = (one: string, other: string) => (one > other ? one : other)

/** Done or given up: either way what was due is due no more. */
export function confirmTodo(ctx: Context, who: Who, sent: Confirmation) {
  // An item that was stopped or removed while the form was open isn't found here.
  const item = running(ctx, who.farm).find(({ id }) => id === sent.immuneId)
  if (!item) refuse(`该免疫待办${CANCELLED}`)
  const day = checkDay(ctx, sent.immuneDate)
  const today = ctx.today()
  // Limits how far back a sent day can reach: with 7 valid days, 37 days before today.
  const oldest = addDays(today, -item.valid_days - MOST_DAYS_OPEN)
  const shownDay = sent.immunePlanDate.slice(0, 10)
  const planDay = latest(isDay(shownDay) ? shownDay : today, oldest)
  const gaveUp = sent.operType === 1
  // Giving up closes the to-do as a whole, so even sows and piglets go the way of counted pigs
  // then.
  const areNamed = !gaveUp && (item.kind === PigKind.Sow || item.kind === PigKind.Piglet)
  // A form may be sent on a later day than that of the immunisation, which counts.
  const valid = latest(addDays(day, -item.valid_days), oldest)
  // With 7 valid days and an immunisation 3 days ago, named animals are looked for from 10 days
  // ago on, as their ids say who is meant. Counted pigs start no earlier than the day the form
  // showed, or older ones would be closed with them.
  const first = areNamed ? valid : latest(planDay, valid)
  // Counted pigs end at the last due day that was shown, so that those due later stay open. Named
  // ones reach to today, or to a later plan day if they are treated ahead of time.
  const last = !areNamed && isDay(sent.lastPlanDate) ? sent.lastPlanDate : latest(planDay, today)
  const due = openObjects(ctx, who.farm, item, first, last)

  let objects: ShotObject[]
  let given = 0
  if (areNamed) {
    const got = new Set(sent.objIds)
    const spared = new Set(sent.otherObjIds)
    // What became due while the form was open is in neither list, and stays due.
    objects = due
      .filter(({ id }) => got.has(id) || spared.has(id))
      .map(object => ({ ...object, given: got.has(object.id) }))
    const found = new Set(objects.map(({ id }) => id))
    // Only animals reported as treated must still be due. Spared ones that have gone are passed
    // over, as long as anything is left to record.
    const others = [...got].filter(id => !found.has(id))
    if (others.length || !found.size)
      refuseGone(ctx, who, item, planDay < first ? planDay : first, last, others)
    given = headsOf(objects.filter(object => object.given))
  } else {
    if (!due.length) refuseGone(ctx, who, item, planDay, last, [])
    const heads = headsOf(due)
    // Those who came to them while the form was open would be closed without their vaccine.
    if (heads > (sent.shownCount ?? 0)) refuse(`待免疫头数已增至${heads}头，请返回列表重新打开`)
    given = gaveUp ? 0 : whole(sent.objCount, 0, 999_999)
    if (given > heads) refuse(`免疫头数大于当前头数，现有${heads}头，请返回列表重新打开`)
    // Nobody knows which of the counted pigs were left out, so all groups are marked alike. If 38
    // of 40 heads were treated, each group counts as given and the other 2 appear only in
    // `spared`.
    objects = due.map(object => ({ ...object, given: given > 0 }))
  }

  const shot = {
    plan_id: item.id,
    vaccine: item.vaccine,
    kind: item.kind,
    day,
    plan_day: planDay,
    dose: checkDose(sent.dose ?? item.dose),
    operator: sent.operatorName,
    vendor: '',
    comments: sent.comments,
    gave_up: gaveUp,
    given,
    spared: headsOf(objects) - given,
  }
  writeShot(ctx, who, shot, objects)
}

interface Unplanned {
  vaccineId: number | null
  objType: number | null
  objIds: number[]
  objCount: number | null
  dose: number | null
  immuneDate: string
  operatorName: string
  vendorName: string
}

/** Sows and litters are named, nursery and fattening pigs only counted. */
export function addUnplanned(ctx: Context, who: Who, sent: Unplanned) {
  const vaccine = mustVaccine(ctx, who.farm, sent.vaccineId)
  const kind = sent.objType ?? 0
  if (kind < PigKind.Sow || kind > PigKind.Fattening) refuse('请选择免疫类型')
  let objects: (ShotObject & { born_on: string | null })[] = []
  let given: number
  if (kind === PigKind.Sow || kind === PigKind.Piglet) {
    const named = new Set(sent.objIds)
    const animals =
      kind === PigKind.Sow
        ? herd(ctx, who.farm).map(({ id, born_on }) => ({ id, born_on, born_id: 0, live: 1 }))
        : litters(ctx, who.farm, { live: true })
    // `immunisedLitters` later reads the piglets' age from the birth kept in `basis`. Sows have 0
    // there and count as one head each.
    objects = animals
      .filter(({ id }) => named.has(id))
      .map(({ id, born_on, born_id, live }) => ({ id, born_on, heads: live, basis: born_id, given: true }))
    if (!named.size) refuse('请完善免疫对象')
    const there = new Set(objects.map(({ id }) => id))
    const gone = [...named].filter(id => !there.has(id)).map(id => ({ id, heads: 0 }))
    if (gone.length) refuseChanged(ctx, who.farm, kind, gone, '请完善免疫对象')
    given = headsOf(objects)
  } else given = whole(sent.objCount, 1, 999_999)
  const dose = checkDose(sent.dose)
  const day = checkDay(ctx, sent.immuneDate)
  // An unknown birth passes, and counted pigs have no objects to compare.
  if (objects.some(({ born_on }) => born_on && day < born_on)) refuse(OTHER_RECORDS)
  const shot = {
    plan_id: null,
    vaccine: vaccine.vaccineName,
    kind,
    day,
    plan_day: null,
    dose,
    operator: sent.operatorName,
    vendor: sent.vendorName,
    comments: '',
    gave_up: false,
    given,
    spared: 0,
  }
  writeShot(ctx, who, shot, objects)
}

/** Pigs that go to a pen of their own keep what they were given: nothing is due for them twice. */
export function copyShots(ctx: Context, fromBatch: number, toBatch: number) {
  // Sows, litters and batches may share numbers, so `obj_id` alone doesn't identify a batch. Basis
  // 0 and the item's kind keep the rows of other animals out.
  ctx.db
    .prepare(
      `insert into shot_obj (shot_id, plan_id, obj_id, basis, given, qty)
         select shot_id, plan_id, @toBatch, basis, given, 0 from shot_obj
           where obj_id = @fromBatch and basis = 0 and plan_id in (select p.id from plan_item p
             join batch b on b.farm = p.farm where b.id = @fromBatch and p.kind in (3, 4))`,
    )
    .run({ fromBatch, toBatch })
}

/**
 * Fostered piglets bring along what they were given. Where others of their birth are, only what all of them got counts.
 * `to` is the litter as it was before they came.
 */
export function bringShots(ctx: Context, fostering: number, from: number, to: LitterNow) {
  const ofThem = `basis in (select born_id from fostered where litter_id in (@from, @to) and event_id = @fostering)
    and plan_id in (select id from plan_item where farm = @farm and kind = ${PigKind.Piglet})`
  // Births of which living piglets are already in the receiving litter. If the newcomers were
  // counted here, their shots would be taken for settled and not be brought along.
  const there = JSON.stringify(lotsOf(to).flatMap(({ born_id, live }) => (live ? born_id : [])))
  const values = { fostering, from, to: to.id, farm: to.farm, there }
  // If the litter had items A and B for a birth and the newcomers of that birth only A, the row
  // for B loses its item. B falls due again for all of them, while the record keeps its heads.
  ctx.db
    .prepare(
      `update shot_obj set plan_id = null where obj_id = @to and ${ofThem} and not exists (
         select 1 from shot_obj o where o.plan_id = shot_obj.plan_id and o.basis = shot_obj.basis and o.obj_id = @from)`,
    )
    .run(values)
  ctx.db
    .prepare(
      `insert or ignore into shot_obj (shot_id, plan_id, obj_id, basis, given, qty)
         select shot_id, plan_id, @to, basis, given, 0 from shot_obj
           where obj_id = @from and ${ofThem} and basis not in (select value from json_each(@there))`,
    )
    .run(values)
}

/** Litters that open a pen together bring along what each of them was given while it waited. */
export function copyLitterShots(ctx: Context, litterIds: number[], toBatch: number) {
  // An item given to only 2 of 3 litters fails the count and falls due for the whole pen. The ids
  // must be distinct, since a repeated one would raise the length of the list but not the number
  // of rows.
  ctx.db
    .prepare(
      `insert into shot_obj (shot_id, plan_id, obj_id, basis, given, qty)
         select max(shot_id), plan_id, @toBatch, 0, max(given), 0 from shot_obj
           where basis = ${WAITING_LITTER} and obj_id in (select value from json_each(@litters))
             and plan_id in (select p.id from plan_item p join batch b on b.farm = p.farm where b.id = @toBatch)
           group by plan_id having count(*) = json_array_length(@litters)`,
    )
    .run({ litters: JSON.stringify(litterIds), toBatch })
}

/**
 * Rounded to two decimals, so that 3 heads at 0.1 give 0.3 and not 0.30000000000000004.
 */
export const totalDose = (dose: number, heads: number) => Math.round(dose * heads * 100) / 100

/**
 * Given-up to-dos are left out. Litters are counted by distinct id because each birth has its own
 * row, and rows with a quantity of 0 were only copied.
 */
export const immuneRecords = (ctx: Context, farm: number, kind: number | null) =>
  (
    ctx.db
      .prepare(
        `select id recId, plan_id immuneId, vaccine vaccineName, day immuneDate, given objCount, spared otherCount,
           iif(kind = 2, (select count(distinct obj_id) from shot_obj where shot_id = shot.id and given = 1 and qty > 0), 0) objs,
           iif(kind = 2, (select count(distinct obj_id) from shot_obj where shot_id = shot.id and given = 0 and qty > 0), 0) otherObjs,
           dose from shot where farm = ? and kind = ? and gave_up = 0 order by day desc, id desc`,
      )
      .all(farm, kind) as Omit<ImmuneRecord, 'totalDose'>[]
  ).map(record => ({ ...record, totalDose: totalDose(record.dose, record.objCount) }))

type ShotRow = Omit<Shot, 'plan_id' | 'plan_day' | 'gave_up'>

export function immuneRecord(ctx: Context, farm: number, id: number | null) {
  const shot = ctx.db.prepare('select * from shot where id = ? and farm = ?').get(id, farm) as
    ShotRow | undefined
  if (!shot) refuse('没有找到该免疫记录')
  const part = (given: number) => ({
    objCount: given ? shot.given : shot.spared,
    earTag: shot.kind === PigKind.Sow ? tags(ctx, id, given).join(',') : '',
    immuneChirdObj: shot.kind === PigKind.Piglet ? immunisedLitters(ctx, farm, id, given) : [],
  })
  // The spared part is there only if heads were spared. Counted pigs have just their number in
  // either part.
  return {
    notExcept: { ...part(1), supplierCorpName: shot.vendor, operatorName: shot.operator },
    ...(shot.spared ? { except: { ...part(0), comments: shot.comments } } : {}),
  }
}

/**
 * Sorting by length first puts tag 9 before tag 10.
 */
const tags = (ctx: Context, shot: number | null, given: number) =>
  ctx.db
    .prepare(
      `select tag from sow where id in (select obj_id from shot_obj where shot_id = ? and given = ?)
         order by length(tag), tag`,
    )
    .pluck()
    .all(shot, given) as string[]

/** Also those whose farrowing was taken back since, and which no list shows any more. */
function immunisedLitters(ctx: Context, farm: number, shot: number | null, given: number): ImmunisedLitter[] {
  // Lots of one litter are added up, 6 and 4 heads to 10. The age counts from the earliest of
  // their births and is never below 0.
  const rows = ctx.db
    .prepare(
      `select l.id, max(julianday(shot.day) - julianday(min(f.day)), 0) days, tag earTag, sum(o.qty) objQty
         from shot_obj o join shot on shot.id = shot_id join litter l on l.id = obj_id
         join sow s on s.id = l.sow_id join event f on f.id = o.basis
         where shot_id = ? and o.given = ? and o.qty > 0 group by l.id order by o.id`,
    )
    .all(shot, given) as (Omit<ImmunisedLitter, 'room'> & { id: number })[]
  const known = litters(ctx, farm, { ids: rows.map(({ id }) => id) })
  const rooms = new Map(known.map(litter => [litter.id, litter.house_name]))
  return rows.map(({ id, ...litter }) => ({ ...litter, room: rooms.get(id) ?? '' }))
}
