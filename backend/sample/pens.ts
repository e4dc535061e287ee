/*
 * Plays what happens to pigs in pens on a simulated day: weaned litters are penned, batches go on
 * to fattening and are sold, and some pigs move or die. The first three handlers answer to-dos
 * that are due, while spreading and losses are left to chance each day. The batches are read from
 * the farm's records on each call, so a pen filled by one step is taken for the next.
 */
import { BatchStage, Finish, HouseType, ReasonsFor } from '@contract/codes'
import { daysBetween } from '../core/dates'
import { addBatchByInfant, addBatchByType, movePigs, recordDeaths, sellPigs } from '../herd/penPigs'
import { houses, pensIn } from '../herd/houses'
import { batches } from '../model/batches'
import type { Duty } from '../model/duties'
import { confirm, someReason, type Day } from './day'

/**
 * Compared before a litter joins, so a pen of 29 still takes 12 more and ends with 41.
 */
const FULL = 30

/**
 * The first pen without a batch in the houses of that type, or undefined when all are in use.
 */
function freePen({ ctx, who }: Day, houseType: number) {
  const inUse = new Set(batches(ctx, who.farm).map(batch => batch.pen_id))
  return houses(ctx, who.farm)
    .filter(house => house.type === houseType)
    .flatMap(house => pensIn(ctx, house.id))
    .find(pen => !inUse.has(pen.id))?.id
}

/** Weaned piglets join those of the same week, else they open a pen. */
export function penPiglets(day: Day, { litter }: Duty) {
  const { ctx, who, today } = day
  const sameWeek = batches(ctx, who.farm, { stage: BatchStage.Nursery }).find(
    batch =>
      batch.house_type === HouseType.Nursery && batch.cur < FULL && daysBetween(batch.opened_on, today) < 7,
  )
  // Here a free nursery pen is taken for granted when no batch of the last seven days has room.
  const columnId = sameWeek?.pen_id ?? freePen(day, HouseType.Nursery)!
  const infants = [{ infantId: litter!.id, trfQty: litter!.live }]
  addBatchByInfant(ctx, who, { columnId, shownBatch: null, infants, date: today })
}

/**
 * One batch in ten stays where it is, and so does one that finds no free pen. The undefined pen
 * then drops out of the form when confirm turns it into JSON.
 */
export function endNursery(day: Day, duty: Duty) {
  const pen = day.chance.of(0.1) ? undefined : freePen(day, HouseType.Fattening)
  confirm(day, duty, {
    finishType: pen ? Finish.ToOtherPen : Finish.InPlace,
    transferColId: pen,
    finishWeight: day.chance.weight(22, 27),
  })
}

/** The heaviest go first. */
export function sellFattened(day: Day, { batch }: Duty) {
  const { ctx, who, chance, today } = day
  // A pen of 21 sells either all or 11, and the 10 that stay are few enough to go together next
  // time.
  const count = batch!.cur > 15 && chance.of(0.5) ? Math.ceil(batch!.cur / 2) : batch!.cur
  sellPigs(ctx, who, {
    unitId: who.farm,
    batchId: batch!.id,
    count,
    saleDate: today,
    saleWeight: chance.weight(100, 118),
    pigtype: null,
    amount: null,
  })
}

const CROWDED = 41

/** Now and then half of a pen moves next door, or into the growing house. */
export function spreadPigs(day: Day) {
  const { ctx, who, chance, today } = day
  // With more than 20 pigs in the pen, at least 10 move and more than that stay: 21 splits into 10
  // and 11.
  const batch = chance.one(batches(ctx, who.farm).filter(({ cur }) => cur > 20))
  if (!batch || !chance.of(0.06)) return
  // Only fattening pigs change to another type of house; the others look for a pen in their own
  // type.
  const houseType = batch.house_type === HouseType.Fattening ? HouseType.Growing : batch.house_type
  const toColumnId = freePen(day, houseType)
  if (!toColumnId) return
  movePigs(ctx, who, {
    fromBatchId: batch.id,
    toColumnId,
    shownBatch: null,
    qty: Math.floor(batch.cur / 2),
    avgWeight: null,
    typeId: CROWDED,
    sickId: null,
    toLocType: null,
    fromLocType: null,
    date: today,
  })
}

export function losePenPigs(day: Day) {
  const { ctx, who, chance, today } = day
  const batch = chance.one(batches(ctx, who.farm))
  if (batch && chance.of(0.12))
    recordDeaths(ctx, who, {
      unitId: who.farm,
      pigstate: null,
      batchId: batch.id,
      count: 1,
      ttDate: today,
      reasonId: someReason(day, ReasonsFor.DeathInPen).id,
    })
}

/** The pigs that are there when the farm begins to keep records. */
export function registerPens(day: Day) {
  const { ctx, who, chance, today } = day
  // Each age becomes one batch in a pen of its own, as freePen sees the batches added before it.
  // The weight is half the age, rounded: 45 gives 23.
  const there = { [HouseType.Nursery]: [32, 45, 60], [HouseType.Fattening]: [75, 90, 110, 125, 140] }
  for (const [houseType, ages] of Object.entries(there))
    for (const avgAge of ages)
      addBatchByType(ctx, who, {
        type: 1,
        columnId: freePen(day, Number(houseType))!,
        qty: chance.between(18, 28),
        avgAge,
        avgWeight: Math.round(avgAge * 0.5),
        shown: null,
        tried: [],
        shownBatch: null,
        date: today,
      })
}
