/*
 * Keeps the houses and pens of a farm: lists them with their pigs, and adds, renames and removes
 * them. Heads are not stored with a house; `houseRows` adds them up from sows, litters and
 * batches, and the check before a removal uses the same sums as the lists. Removing sets `gone`
 * and leaves the row, and the queries here pass over such rows, so a removed name is free again.
 * An id from a request goes through `mustHouse` or `mustPen` with the asker's farm before anything
 * is changed.
 */
import type { Taken } from '@contract/action'
import { BatchStage, HouseType, batchStageName, typedName } from '@contract/codes'
import * as asked from '@contract/housing'
import type { EmptyPen, HouseRow, PenWithBatch } from '@contract/housing'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { daysBetween } from '../core/dates'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { corrected, mustPen, penName, whole, type Pen } from './checks'
import { batches, type BatchNow } from '../model/batches'
import { cycleDays, dutyOfBatch, type CycleDays } from '../model/duties'
import { litters } from '../model/litters'
import { herd } from '../model/sows'

export interface House {
  id: number
  type: number
  name: string
}

/** Houses in order of creation: the first that suits is what the forms begin with. */
export const houses = (ctx: Context, farm: number) =>
  ctx.db
    .prepare('select id, type, name from house where farm = ? and gone = 0 order by id')
    .all(farm) as House[]

/**
 * Searches only the farm's own houses, so the id of another farm's house is refused just like an
 * unknown one or null.
 */
const mustHouse = (ctx: Context, farm: number, id: number | null) =>
  houses(ctx, farm).find(house => house.id === id) ?? refuse('没有找到该栋舍')

/**
 * Decides whether a new house gets pens at once. Other types can still be given pens later, as
 * `addPen` doesn't look at the type.
 */
const holdsBatches = (type: number) =>
  type === HouseType.Nursery || type === HouseType.Fattening || type === HouseType.Growing

/** Every house with its pigs; with a stage, `batchQty` counts the pens of that stage alone. */
function houseRows(ctx: Context, farm: number, stage?: number): HouseRow[] {
  // A house without pens is missing from this result and gets its 0 when the rows are built.
  const pens = ctx.db
    .prepare(
      `select house_id, count(*) from pen where gone = 0 and house_id in (select id from house where farm = ?)
         group by house_id`,
    )
    .raw()
    .all(farm) as [number, number][]
  const penCounts = new Map(pens)
  const rows = houses(ctx, farm).map(house => ({
    locId: house.id,
    locName: house.name,
    locType: house.type,
    pigQty: 0,
    sowQty: 0,
    fattenQty: 0,
    colsQty: penCounts.get(house.id) ?? 0,
    batchQty: 0,
    infantQty: 0,
    smallPigQty: 0,
  }))
  // The map holds the same objects as `rows`, so the loops below fill the rows in place and their
  // order stays that of `houses`.
  const byId = new Map(rows.map(row => [row.locId, row]))
  // 0 stands for no house: such a sow is in no row.
  for (const { house_id } of herd(ctx, farm)) {
    const house = byId.get(house_id ?? 0)
    if (!house) continue
    house.pigQty++
    house.sowQty++
  }
  // `infantQty` counts litters and `smallPigQty` piglets. One sow with 12 live piglets in the same
  // house gives a `pigQty` of 13, a `sowQty` and an `infantQty` of 1 and a `smallPigQty` of 12.
  for (const { house_id, live } of litters(ctx, farm, { live: true })) {
    const house = byId.get(house_id ?? 0)
    if (!house) continue
    house.infantQty++
    house.smallPigQty += live
    house.pigQty += live
  }
  // Heads are added whatever stage was asked for. Those of batches that aren't fattening show up
  // in `pigQty` alone.
  for (const batch of batches(ctx, farm)) {
    const house = byId.get(batch.house_id)
    if (!house) continue
    house.pigQty += batch.cur
    if (batch.stage === BatchStage.Fattening) house.fattenQty += batch.cur
    if (stage === undefined || batch.stage === stage) house.batchQty++
  }
  return rows
}

/** Mean weight that the pigs should have at the end of their stage: no less than at its start. */
export function endWeight(days: CycleDays, { stage, weight }: BatchNow) {
  // With 60 nursery days the usual weight is 21: a batch with a mean of 18 gets 21, and one that
  // already has 23.5 keeps 23.5. Every stage but the nursery is reckoned by the fattening days.
  const usual = stage === BatchStage.Nursery ? days.nursery_days * 0.35 : days.fatten_days * 0.65
  return Number(Math.max(usual, weight).toFixed(2))
}

const place = (pen: Pen) => ({
  colId: pen.id,
  colName: pen.name,
  locId: pen.house_id,
  locName: pen.house_name,
  locFullName: pen.house_name,
  locTypeId: pen.house_type,
})
const emptyPen = (pen: Pen): EmptyPen => ({ ...place(pen), isNewBatch: true })

function penWithBatch(ctx: Context, days: CycleDays, pen: Pen, batch: BatchNow): PenWithBatch {
  // The duty of a batch starts on the day its stage should end. `endRemainDay` turns negative once
  // that day has passed.
  const end = dutyOfBatch(ctx, days, batch).start
  return {
    ...place(pen),
    isNewBatch: false,
    batchId: batch.id,
    batchCode: batch.code,
    createDate: batch.opened_on,
    avgAge: daysBetween(batch.born_on, ctx.today()),
    avgWeight: Number(batch.weight.toFixed(2)),
    weightMean: endWeight(days, batch),
    milstoneId: batch.stage,
    milstoneName: batchStageName(batch.stage),
    totalQty: batch.total,
    curQty: batch.cur,
    deadQty: batch.dead,
    saleQty: batch.sold,
    transferQty: batch.moved,
    expEndDate: end,
    endRemainDay: daysBetween(ctx.today(), end),
  }
}

function pensOf(ctx: Context, farm: number, input: Taken<typeof asked.listColumns>) {
  const house = mustHouse(ctx, farm, input.locId)
  // `pensIn` gives only id and name, so the fields of the house that `place` reads are filled in
  // here.
  const pens = pensIn(ctx, house.id).map(pen => ({
    ...pen,
    house_id: house.id,
    house_name: house.name,
    house_type: house.type,
  }))
  const days = cycleDays(ctx, farm)
  // Relies on a pen holding one batch at most: of two, only the last would be seen.
  const inPens = new Map(batches(ctx, farm).map(batch => [batch.pen_id, batch]))
  const batchList: PenWithBatch[] = []
  const noBatchList: EmptyPen[] = []
  for (const pen of pens) {
    // The pen that was named is left out of both lists but still counts in the totals below.
    if (pen.id === input.colId) continue
    const batch = inPens.get(pen.id)
    // With a stage, only pens of that stage are listed, and empty pens or those of other stages
    // appear nowhere. Without one, each remaining pen is in exactly one of the two lists.
    if (batch && (!input.milestoneId || batch.stage === input.milestoneId))
      batchList.push(penWithBatch(ctx, days, pen, batch))
    if (!batch && !input.milestoneId) noBatchList.push(emptyPen(pen))
  }
  // These totals are for the whole house, whatever was filtered above. The row must exist, because
  // `mustHouse` found the house in the same list.
  const { pigQty, sowQty } = houseRows(ctx, farm).find(row => row.locId === house.id)!
  return {
    roomId: house.name,
    locType: house.type,
    colTotal: pens.length,
    pigTotal: pigQty,
    sowQty,
    batchTotal: pens.filter(pen => inPens.has(pen.id)).length,
    colData: { batchList, noBatchList },
  }
}

/**
 * A renamed house passes its own id, so that its present name isn't taken for a duplicate. The
 * default of 0 leaves no house out.
 */
function freeHouseName(ctx: Context, farm: number, type: number, name: string, ownId = 0) {
  if (!name) refuse('请填写栋舍名称')
  // The limit is for the name as `typedName` gives it for this type, not for the bare text.
  if (typedName(type, name).length > limits.houseName) refuse(`栋舍名称不能超过${limits.houseName}个字`)
  if (houses(ctx, farm).some(house => house.name === name && house.id !== ownId)) refuse('已有同名栋舍')
  return name
}

/**
 * Spreading counts code points, so a character that takes two units in `length` counts once.
 */
export const isPenName = (name: string) => Boolean(name) && [...name].length <= limits.penName

function freePenName(ctx: Context, house: number, name: string, ownId = 0) {
  if (!isPenName(name)) refuse(`栏名称应为1到${limits.penName}个字`)
  // A name has to be unique within its house only, and the names of removed pens may be used
  // again.
  const taken = ctx.db
    .prepare('select 1 from pen where house_id = ? and name = ? and gone = 0 and id <> ?')
    .get(house, name, ownId)
  return taken ? refuse('已有同名栏') : name
}

export const pensIn = (ctx: Context, house: number) =>
  ctx.db.prepare('select id, name from pen where house_id = ? and gone = 0 order by id').all(house) as Pick<
    Pen,
    'id' | 'name'
  >[]

/** Ten times those of a farm with 2,500 sows. */
const MOST_PENS = 5000
/** A house without pens counts as one. */
export function checkPenRoom(ctx: Context, farm: number, coming: number) {
  // The left join gives a house without pens one row, which `count(*)` counts: houses with 10, 4
  // and 0 pens make 15. The condition on `pen.gone` has to stay in the join, since in the `where`
  // it would drop those houses.
  const there = ctx.db
    .prepare<[number], number>(
      `select count(*) from house left join pen on house_id = house.id and pen.gone = 0
         where farm = ? and house.gone = 0`,
    )
    .pluck()
    .get(farm)!
  // The limit itself may be reached: with 4990 there, 10 more pass and 11 are refused.
  if (there + coming > MOST_PENS) refuse(`一个猪场最多添加${MOST_PENS}个栏`)
}

const insertPen = (ctx: Context, house: number, name: string) =>
  Number(ctx.db.prepare('insert into pen (house_id, name) values (?, ?)').run(house, name).lastInsertRowid)

/** A house with its first pens, numbered from 1, where its type has any. */
export function addHouse(ctx: Context, farm: number, input: Taken<typeof asked.addLocColumns>) {
  const type = whole(input.locType, HouseType.Gilts, HouseType.Growing, '栋舍类型')
  const name = freeHouseName(ctx, farm, type, input.roomId)
  const pens = holdsBatches(type) ? whole(input.colsQty, 0, 100, '默认栏数（最多100栏）') : 0
  // Has to run before the insert, or the new house would be counted both as there and as coming.
  // Without pens it takes up one place, just as in the count.
  checkPenRoom(ctx, farm, pens || 1)
  const { lastInsertRowid } = ctx.db
    .prepare('insert into house (farm, type, name) values (?, ?, ?)')
    .run(farm, type, name)
  const house = Number(lastInsertRowid)
  // These names need no check, since the house is new and the numbers differ.
  for (let number = 1; number <= pens; number++) insertPen(ctx, house, String(number))
  return house
}

function renameHouse(ctx: Context, who: Who, input: Taken<typeof asked.editPigLocation>) {
  const house = mustHouse(ctx, who.farm, input.locId)
  const form = corrected(input, { roomId: house.name }, { roomId: `该舍已改名为${house.name}` })
  const name = freeHouseName(ctx, who.farm, house.type, form.roomId, house.id)
  ctx.db.prepare('update house set name = ? where id = ?').run(name, house.id)
}

function removeHouse(ctx: Context, who: Who, input: Taken<typeof asked.deletePigLocation>) {
  const house = mustHouse(ctx, who.farm, input.locId)
  const { pigQty, sowQty, batchQty } = houseRows(ctx, who.farm).find(row => row.locId === house.id)!
  // The pages of houses show the pens alone.
  if (sowQty && sowQty === pigQty) refuse(`${house.name}还有${sowQty}头母猪，不能删除`)
  // `batchQty` is asked as well, because a batch with no heads left would add nothing to `pigQty`
  // yet still occupy its pen.
  if (pigQty || batchQty) refuse(`${house.name}还有猪，不能删除`)
  // Pens carry a mark of their own, and `pensIn` looks at that one alone, so they are marked along
  // with their house.
  ctx.db.prepare('update pen set gone = 1 where house_id = ?').run(house.id)
  ctx.db.prepare('update house set gone = 1 where id = ?').run(house.id)
}

/**
 * Gives the id of the new pen. The limit on pens isn't checked here, so `checkPenRoom` has to come
 * first, as it does in the route below.
 */
export function addPen(ctx: Context, who: Who, input: Taken<typeof asked.addColumns>) {
  const house = mustHouse(ctx, who.farm, input.locId)
  return insertPen(ctx, house.id, freePenName(ctx, house.id, input.colName))
}

function renamePen(ctx: Context, who: Who, input: Taken<typeof asked.editColumnsName>) {
  const pen = mustPen(ctx, who.farm, input.colId)
  const form = corrected(input, { colName: pen.name }, { colName: `该栏已改名为${pen.name}` })
  const name = freePenName(ctx, pen.house_id, form.colName, pen.id)
  ctx.db.prepare('update pen set name = ? where id = ?').run(name, pen.id)
}

function removePen(ctx: Context, who: Who, input: Taken<typeof asked.removeColumns>) {
  const pen = mustPen(ctx, who.farm, input.colId)
  // Any batch keeps the pen from being removed, whatever its head count.
  if (batches(ctx, who.farm, { pen: pen.id }).length)
    refuse(`${penName(pen.house_name, pen.name)}还有猪，不能删除`)
  ctx.db.prepare('update pen set gone = 1 where id = ?').run(pen.id)
}

export const housing: Service = (on, ctx) => {
  on.read(asked.listLocColumns, (input, who) => {
    // An empty `locType` means all types, and `locId` names a house to leave out. Filtering comes
    // before paging, so that pages are filled.
    const wanted = houseRows(ctx, who.farm).filter(
      house =>
        house.locId !== input.locId && (!input.locType.length || input.locType.includes(house.locType)),
    )
    return { data: { locData: pageOf(wanted, input.pageIndex, input.pageSize) } }
  })
  on.read(asked.locByMilestone, (input, who) => {
    // Null has to become undefined, since `houseRows` takes only undefined for "any stage" and
    // null would match no batch. Houses with no pen to show are dropped.
    const wanted = houseRows(ctx, who.farm, input.mileStoneId ?? undefined).filter(house => house.batchQty)
    return { data: { locData: pageOf(wanted, input.pageIndex, input.pageSize) } }
  })
  on.read(asked.listColumns, (input, who) => ({ data: pensOf(ctx, who.farm, input) }))
  on.read(asked.detailColumn, (input, who) => {
    const pen = mustPen(ctx, who.farm, input.colId)
    const [batch] = batches(ctx, who.farm, { pen: pen.id })
    return { data: batch ? penWithBatch(ctx, cycleDays(ctx, who.farm), pen, batch) : emptyPen(pen) }
  })

  // `void` drops the new id, so the route returns nothing.
  on.farmWrite(asked.addLocColumns, (input, who) => void addHouse(ctx, who.farm, input))
  on.farmEdit(asked.editPigLocation, (input, who) => renameHouse(ctx, who, input))
  on.farmWrite(asked.deletePigLocation, (input, who) => removeHouse(ctx, who, input))
  on.farmWrite(asked.addColumns, (input, who) => {
    checkPenRoom(ctx, who.farm, 1)
    addPen(ctx, who, input)
  })
  on.farmEdit(asked.editColumnsName, (input, who) => renamePen(ctx, who, input))
  on.farmWrite(asked.removeColumns, (input, who) => removePen(ctx, who, input))
  // This form asks for no type and may be left empty.
  on.farmWrite(asked.LocationReg, ({ description }, who) => {
    // This type gets no pens. A second form left empty is refused as a duplicate while a house
    // with the default name exists.
    addHouse(ctx, who.farm, { locType: HouseType.Watch, roomId: description || '默认', colsQty: 0 })
  })
}
