import { Due, HouseType, Stage } from '@contract/codes'
import type { Context } from '../core/context'
import { daysBetween } from '../core/dates'
import type { Who } from '../core/sessions'
import { addHouse } from '../herd/houses'
import { duties, type Duty } from '../model/duties'
import { checkInToday } from '../points'
import { chances, type Chance } from './chance'
import { dayAgo, type Day } from './day'
import * as health from './health'
import * as pens from './pens'
import * as sows from './sows'

const DAYS = 420
/** A year that leaves work of every kind. When the farm's work changes, the tests tell whether another is needed. */
const SEED = 41

const work: Record<Duty['kind'], (day: Day, duty: Duty) => void> = {
  [Due.Breed]: sows.breed,
  [Due.BreedInHeat]: sows.breed,
  [Due.BreedAgain]: sows.breed,
  [Due.Farrow]: sows.farrow,
  [Due.Wean]: sows.weanLitter,
  [Due.House]: pens.penPiglets,
  [Due.EndNursery]: pens.endNursery,
  [Due.Sell]: pens.sellFattened,
}

/** Beside those that every farm begins with. */
const moreHouses = {
  妊娠2舍: HouseType.Pregnant,
  产房2舍: HouseType.Farrowing,
  保育2舍: HouseType.Nursery,
  育肥2舍: HouseType.Fattening,
  育成1舍: HouseType.Growing,
}

/** Once-only records of the last weeks. */
const special: Record<number, (day: Day) => void> = {
  30: health.illSow,
  26: health.allRecover,
  21: health.planImmunisation,
  20: sows.buyLastGilts,
  9: health.immuniseNewSows,
  6: health.illLitter,
  1: health.coughInNursery,
}

/** Tells what is left undone, so that the present finds work of every kind, and one piece of each kind overdue. */
function leavesWork(chance: Chance) {
  const overdue = new Map<number, string>()
  const recent = new Map<string, boolean>()
  return ({ kind, todoId, end, sow }: Duty, { today, ago }: Day) => {
    const late = ago - daysBetween(today, end)
    if (late > 0 && late < 10) {
      if (!overdue.has(kind)) overdue.set(kind, todoId)
      return overdue.get(kind) === todoId
    }
    if (ago > 6) return false
    // Sows that have just lost their litter are still seen as such.
    const hasLost = sow !== undefined && sow.stage > Stage.Weaned
    if (!recent.has(todoId)) recent.set(todoId, hasLost || chance.of(1 / 3))
    return recent.get(todoId)!
  }
}

/** Walks through more than a year of farm work, up to yesterday. */
export function playFarm(present: Context, who: Who) {
  const chance = chances(SEED)
  const on = (ago: number) => dayAgo(present, who, chance, ago)
  const first = on(DAYS)
  for (const [roomId, locType] of Object.entries(moreHouses))
    addHouse(first.ctx, who.farm, { locType, roomId, colsQty: 10 })
  sows.registerHerd(first)
  pens.registerPens(first)

  const isLeft = leavesWork(chance)
  for (let ago = DAYS; ago > 0; ago--) {
    const day = on(ago)
    for (const duty of duties(day.ctx, who.farm))
      if (duty.start <= day.today && !isLeft(duty, day) && chance.of(0.8)) work[duty.kind](day, duty)
    sows.checkSows(day)
    sows.moveToFarrowing(day)
    sows.fosterPiglets(day)
    sows.losePigs(day)
    sows.buyGilts(day)
    pens.spreadPigs(day)
    pens.losePenPigs(day)
    special[ago]?.(day)
    if (ago < 17 && ago > 5) health.immunise(day)
    if (ago <= 24) checkInToday(day.ctx, who.account)
  }
}
