/*
 * Keeps the disease records of a farm: checks and stores a report, works out who is still sick,
 * and closes records. A report is one row in disease with one row in disease_obj for each sow,
 * litter or batch. Whether a record is open is not read from closed_on alone; lists, details,
 * tiles and closing all ask stillSick, which compares the entries with the diary. That function
 * must therefore stay the one place that decides it.
 */
import { Stage, inHerd } from '@contract/codes'
import { DiseaseKind, closeReasons, type DiseaseDetail, type DiseaseItem } from '@contract/disease'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'
import { refuseChanged, whole } from '../herd/checks'
import { batches } from '../model/batches'
import { lastStage } from '../model/events'
import { litters } from '../model/litters'
import { sowNow } from '../model/sows'
import { ownPictures, pictureAddress } from '../pictures/store'
import { isSymptom, symptomNames } from './symptoms'
import { unreadAnswers } from './vet'

const WHOLE_HERD = 999
/**
 * The reason stored when a record closes by itself because its last animal is well.
 */
const RECOVERED = 1

export interface DiseaseRow {
  id: number
  farm: number
  kind: number
  day: string
  last_days: number
  /** Lists as JSON: numbers of symptoms, names of pictures. */
  symptoms: string
  content: string
  pictures: string
  /**
   * Null does not yet mean open: a record whose animals have all died or been sold keeps null here
   * and still counts as closed.
   */
  closed_on: string | null
  close_reason: number | null
}

/**
 * Builds keys of kind and number, such as "2 17", in the form that stillSick looks up. A batch
 * gets a key for both kinds of pen, because a record keeps the kind under which it was reported.
 */
const animalsAtHand = (ctx: Context, farm: number) => [
  ...litters(ctx, farm, { live: true }).map(litter => `${DiseaseKind.Litter} ${litter.id}`),
  ...batches(ctx, farm).flatMap(({ id, cur }) =>
    cur > 0 ? [`${DiseaseKind.Nursery} ${id}`, `${DiseaseKind.Fattening} ${id}`] : [],
  ),
]

/**
 * The sick of each open record, by the record's id. Nobody has to tick off the dead and the sold: they drop out by
 * the diary. Pigs that went to another litter or pen are as sick as before.
 */
export function stillSick(ctx: Context, farm: number) {
  // The column lastLeft tells whether the latest relevant event was a departure. A litter's moves
  // are among those events, so a move after a death makes it 0 again. For the whole herd no case
  // applies and it is null, so such a record stays until it is closed by hand.
  const patients = ctx.db
    .prepare(
      `select o.id, o.disease_id record, o.obj_id animals, d.kind, case
           when d.kind = ${DiseaseKind.Sow} then
             ${lastStage('stage', 'o.obj_id')} >= ${Stage.Sold}
           when d.kind = ${DiseaseKind.Litter} then
             (select kind in ('sale', 'death') from event where litter_id = o.obj_id and void = 0
                and kind in ('foster', 'sale', 'death', 'litterin') order by id desc limit 1)
           when d.kind in (${DiseaseKind.Nursery}, ${DiseaseKind.Fattening}) then
             (select kind in ('sale', 'death', 'adjust') from (
                select id, kind from event where batch_id = o.obj_id and qty > 0 and void = 0
                union all select id, kind from event where to_id = o.obj_id and kind = 'adjust' and void = 0)
              order by id desc limit 1)
         end lastLeft
       from disease d join disease_obj o on o.disease_id = d.id
       where d.farm = ? and d.closed_on is null and o.well_on is null`,
    )
    .all(farm) as {
    id: number
    record: number
    animals: number | null
    kind: number
    lastLeft: number | null
  }[]

  // Some of a litter or pen may have been sold or have died while the others are still there.
  const present = new Set(patients.some(({ lastLeft }) => lastLeft) ? animalsAtHand(ctx, farm) : [])
  // A record gets an entry with its first sick animal, so it never has an empty set. Callers take
  // a missing entry as closed.
  const sick = new Map<number, Set<number>>()
  for (const { id, record, animals, kind, lastLeft } of patients) {
    // A departure ends the sickness only if nobody is left: with 19 of 20 pigs sold the key is
    // still present, with the 20th it is gone. Sows are never among the keys, so for them lastLeft
    // alone decides.
    if (lastLeft && !present.has(`${kind} ${animals}`)) continue
    const others = sick.get(record)
    if (others) others.add(id)
    else sick.set(record, new Set([id]))
  }
  return sick
}

/** The home tab looks at each of them. */
const MOST_SICK = 20_000

interface NewDisease {
  disObj: {
    disObjId: number | null
    disObjQty: number | null
    disObjType: number | null
    /**
     * The batch that the sender saw in the pen. If it is given, the pen must still hold that
     * batch.
     */
    shownBatch?: number | null
  }[]
  lastDays: number | null
  symptomId: number[]
  symptomContent: string
  symptomPath: string[]
}

interface Patient {
  /**
   * Null for the whole herd. For a pen it is the number of the batch in it.
   */
  animals: number | null
  name: string
  dam: string
  heads: number
}

/** What the farm calls them, and how many there are today; a pen stands for the pigs that are in it. */
function patient(ctx: Context, farm: number, kind: number, id: number | null): Patient | undefined {
  if (kind === DiseaseKind.Sow) {
    const sow = sowNow(ctx, farm, id)
    // A sow that has left is still found, but with 0 heads, so the refusal can name her.
    return sow && { animals: sow.id, name: sow.tag, dam: '', heads: Number(inHerd(sow.stage)) }
  }
  if (kind === DiseaseKind.Litter) {
    const litter = litters(ctx, farm, { id })[0]
    return litter && { animals: litter.id, name: litter.code, dam: litter.tag, heads: litter.live }
  }
  if (kind === DiseaseKind.Nursery || kind === DiseaseKind.Fattening) {
    const batch = id ? batches(ctx, farm, { pen: id })[0] : undefined
    // The batch is stored and not the pen, so the record follows the pigs when they move and does
    // not pass to the next ones in that pen.
    return batch && { animals: batch.id, name: batch.house_name + batch.pen_name, dam: '', heads: batch.cur }
  }
  // With 1 as the number of heads, a report on the whole herd must have a quantity of 1.
  if (kind === DiseaseKind.Herd && id === WHOLE_HERD)
    return { animals: null, name: '全群', dam: '', heads: 1 }
}

const UNKNOWN = '请选择患病对象'

/**
 * Stores a report and returns its number. All checks come before the first insert, so a refusal
 * leaves nothing behind.
 */
export function addDisease(ctx: Context, who: Who, sent: NewDisease) {
  const kind = sent.disObj[0]?.disObjType ?? 0
  // A record has a single kind, that of its first entry. An empty list gives 0 and is refused here
  // as well.
  if (!kind || sent.disObj.some(({ disObjType }) => disObjType !== kind)) refuse(UNKNOWN)
  const sick: (Patient & { qty: number })[] = []
  const changed: { id: number; heads: number }[] = []
  for (const { disObjId, disObjQty, shownBatch } of sent.disObj) {
    const qty = whole(disObjQty, 1, Infinity)
    const there = patient(ctx, who.farm, kind, disObjId)
    // Other pigs in the pen count as nobody there: the entry is then reported with 0 heads,
    // however many the pen holds.
    const found = shownBatch && there?.animals !== shownBatch ? undefined : there
    // With 10 piglets in a litter, 10 may be reported sick but 11 count as a change. The number
    // that is there goes back to the sender.
    if (found && qty <= found.heads) sick.push({ ...found, qty })
    else changed.push({ id: disObjId ?? 0, heads: found?.heads ?? 0 })
  }
  // Waits for the end of the loop so that one refusal covers all changed entries and not just the
  // first.
  if (changed.length) refuseChanged(ctx, who.farm, kind, changed, UNKNOWN)
  // The Set is smaller than the list if the same animals were sent twice.
  if (new Set(sick.map(({ animals }) => animals)).size < sick.length) refuse(UNKNOWN)
  // Counts sick entries over all open records of the farm, since the limit is on animals and not
  // on records.
  const open = [...stillSick(ctx, who.farm).values()].reduce((sum, others) => sum + others.size, 0)
  if (open + sick.length > MOST_SICK) refuse('未关闭的疾病记录太多，请先关闭已处理的记录')
  if (!sent.symptomId.length || !sent.symptomId.every(isSymptom)) refuse('请选择症状')
  const lastDays = whole(sent.lastDays, 0, 100, '天数')
  const pictures = ownPictures(ctx, who, sent.symptomPath, limits.diseasePictures)

  const id = Number(
    ctx.db
      .prepare(
        `insert into disease (farm, kind, day, last_days, symptoms, content, pictures)
           values (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        who.farm,
        kind,
        ctx.today(),
        lastDays,
        JSON.stringify(sent.symptomId),
        sent.symptomContent,
        JSON.stringify(pictures),
      ).lastInsertRowid,
  )
  const insert = ctx.db.prepare(
    'insert into disease_obj (disease_id, obj_id, name, dam_tag, qty) values (?, ?, ?, ?, ?)',
  )
  // Name and dam are copied as they are today, and the detail view later shows these copies.
  for (const { animals, name, dam, qty } of sick) insert.run(id, animals, name, dam, qty)
  return id
}

/**
 * The farm is part of the condition, so a record of another farm is refused just like one that
 * does not exist.
 */
export const mustDisease = (ctx: Context, farm: number, id: number | null) =>
  (ctx.db.prepare('select * from disease where id = ? and farm = ?').get(id, farm) as
    DiseaseRow | undefined) ?? refuse('没有找到该疾病记录')

const close = (ctx: Context, record: number, reason: number) =>
  ctx.db
    .prepare('update disease set closed_on = ?, close_reason = ? where id = ?')
    .run(ctx.today(), reason, record)

/** Notes that a sick animal is well again. The record closes with its last one. */
export function recover(ctx: Context, who: Who, objectId: number | null) {
  const record = ctx.db
    .prepare<[number | null, number], number>(
      'select d.id from disease_obj o join disease d on d.id = o.disease_id where o.id = ? and d.farm = ?',
    )
    .pluck()
    .get(objectId, who.farm)
  if (!record || !objectId) refuse('没有找到该疾病对象')
  const sick = stillSick(ctx, who.farm).get(record)
  // The entry may be well already, its animal gone or the record closed. That is no error, and the
  // first day of recovery is not overwritten.
  if (!sick?.has(objectId)) return objectId
  ctx.db.prepare('update disease_obj set well_on = ? where id = ?').run(ctx.today(), objectId)
  // The set was read before the update and still contains this animal, so a size of 1 means that
  // it was the last. Of two sick sows, the first finds 2 and the second 1.
  if (sick.size === 1) close(ctx, record, RECOVERED)
  return objectId
}

export function closeRecord(ctx: Context, who: Who, id: number | null, reason: number | null) {
  const { id: record } = mustDisease(ctx, who.farm, id)
  // Asks stillSick and not closed_on, so a record that ended through deaths or sales is refused
  // too.
  if (!stillSick(ctx, who.farm).has(record)) refuse('该疾病记录已关闭')
  if (reason === null || !closeReasons[reason]) refuse('请选择关闭原因')
  close(ctx, record, reason)
}

const pictureList = (ctx: Context, record: DiseaseRow) =>
  (JSON.parse(record.pictures) as string[]).map(name => pictureAddress(ctx, name))
export const symptomsOf = (record: DiseaseRow) => symptomNames(JSON.parse(record.symptoms))

export function diseasePage(
  ctx: Context,
  who: Who,
  kind: number,
  before: number,
  size: number,
): DiseaseItem[] {
  // The limit stands in the inner query, where a row is a record. After the join it would count
  // animals, and a page of 10 could end in the middle of a record. Kind 0 matches all kinds.
  const rows = ctx.db
    .prepare(
      `select d.*, count(*) objects, sum(o.qty) pigs from (select * from disease
           where farm = ? and (? = 0 or kind = ?) order by id desc limit ? offset ?) d
         join disease_obj o on o.disease_id = d.id group by d.id order by d.id desc`,
    )
    .all(who.farm, kind, kind, size, before) as (DiseaseRow & { objects: number; pigs: number })[]
  const sick = stillSick(ctx, who.farm)
  const unread = unreadAnswers(ctx, who)
  return rows.map(row => ({
    diseaseRecId: row.id,
    disObjType: row.kind,
    createDate: row.day,
    disObjQty: row.objects,
    disTotalQty: row.pigs,
    disSymptomName: symptomsOf(row),
    symptomContent: row.content,
    path: pictureList(ctx, row),
    status: sick.has(row.id) ? 0 : 1,
    unReadReplyCount: unread.get(row.id) ?? 0,
  }))
}

export function diseaseDetail(ctx: Context, farm: number, id: number | null): DiseaseDetail {
  const record = mustDisease(ctx, farm, id)
  // Undefined once nobody is sick. The record and all its entries then show 1, also for animals
  // that died or were sold.
  const sick = stillSick(ctx, farm).get(record.id)
  const objects = ctx.db
    .prepare('select * from disease_obj where disease_id = ? order by id')
    .all(record.id) as { id: number; name: string; dam_tag: string; qty: number }[]
  // The answer has four fixed places for pictures; those without one hold an empty string.
  const [one = '', two = '', three = '', four = ''] = pictureList(ctx, record)
  // The day of falling ill is counted back from the report: 2026-06-15 with 3 days gives
  // 2026-06-12.
  return {
    illDate: addDays(record.day, -record.last_days),
    lastDays: record.last_days,
    disSymptomName: symptomsOf(record).join(','),
    symptomContent: record.content,
    symptomPathOne: one,
    symptomPathTwo: two,
    symptomPathThree: three,
    symptomPathFour: four,
    disObjQty: objects.length,
    disTotalQty: objects.reduce((sum, object) => sum + object.qty, 0),
    status: sick ? 0 : 1,
    disObj: objects.map(object => ({
      disObjId: object.id,
      disObjName: object.name,
      disObjQty: object.qty,
      disObjType: record.kind,
      objStatus: sick?.has(object.id) ? 0 : 1,
      parentEartag1: object.dam_tag,
    })),
  }
}

/** Open records for the home tab's tiles: sows, piglets, nursery and fattening pigs. */
export function diseaseSummary(ctx: Context, farm: number) {
  // From the kind of a record to the tiles it counts on. Fattening pigs share tile 3 with the
  // nursery, and the whole herd counts on all three.
  const tiles: Record<number, number[]> = { 1: [1], 2: [2], 3: [3], 4: [3], 6: [1, 2, 3] }
  // The numbers go in as one JSON parameter, so the statement stays the same however many records
  // are open.
  const open = ctx.db
    .prepare('select kind from disease where id in (select value from json_each(?))')
    .pluck()
    .all(JSON.stringify([...stillSick(ctx, farm).keys()])) as number[]
  // One sow record and one herd record give 2 on tile 1 and 1 on each of the others. Tiles with 0
  // are left out.
  return [1, 2, 3]
    .map(tile => ({ id: `-10@${tile}`, counts: open.filter(kind => tiles[kind].includes(tile)).length }))
    .filter(({ counts }) => counts)
}
