/*
 * Answers every request about immunisation: the farm's vaccines, the plan items, the to-dos that
 * follow from them and the records of shots. The handlers take the farm from the session, leave
 * the rules to the modules beside this one and mostly reshape results into the fields of the
 * contract. To-dos aren't stored: each request works them out anew from the running plan items,
 * the animals and the shots already written. The animals behind a card are therefore found again
 * from the item's id and the same number of days.
 */
import { PigKind, PlanType, healthName, stageName } from '@contract/codes'
import * as asked from '@contract/immune'
import type { DueLitter, DueSow } from '@contract/immune'
import { firstVaccines } from '../account/newfarm'
import type { Context } from '../core/context'
import { daysBetween } from '../core/dates'
import type { Service } from '../core/server'
import { inParts } from '../core/turns'
import { cycleDays, sowDuties } from '../model/duties'
import { litters, lotsOf, meanBirthWeight } from '../model/litters'
import { healthOf, herd } from '../model/sows'
import { addPlanItem, changePlan, plan, planItem, removePlanItem, stopPlanItem } from './plan'
import { addUnplanned, confirmTodo, immuneRecord, immuneRecords, totalDose } from './shots'
import { byDay, immuneTodos, running, type DueObject } from './todos'
import { addVaccine, removeVaccine, vaccines } from './vaccines'

/** Days from today; nothing is planned further ahead than ten years. */
const offsetOf = (days: number | null) => Math.min(Math.max(days ?? 0, 0), 3650)

export const immune: Service = (on, ctx) => {
  on.read(asked.vaccinesTemplate, () => ({
    data: { obj: firstVaccines.map(vaccineName => ({ vaccineName })) },
  }))
  on.read(asked.getUnitVaccines, (_, who) => ({ data: { obj: vaccines(ctx, who.farm) } }))
  on.farmWrite(asked.addUnitVaccines, ({ vaccineName }, who) => ({
    data: { obj: addVaccine(ctx, who, vaccineName) },
  }))
  on.farmWrite(asked.deleteVaccine, ({ id }, who) => {
    const vaccine = removeVaccine(ctx, who, id)
    return { data: { obj: { id: vaccine.id, vaccineModelId: vaccine.modeId } } }
  })

  on.farmWrite(asked.addDaysUnitImmunes, (sent, who) => ({
    data: {
      obj: planItem(ctx, addPlanItem(ctx, who, sent.vaccineId, sent.objectType, PlanType.Age, sent)),
    },
  }))
  on.farmWrite(asked.addNormalUnitImmunes, (sent, who) => ({
    data: {
      obj: planItem(ctx, addPlanItem(ctx, who, sent.vaccineId, sent.objectType, PlanType.Yearly, sent)),
    },
  }))
  on.farmWrite(asked.addSowUnitImmunes, (sent, who) => {
    // An `isBefore` of 1 makes an item that counts from the farrowing, any other value one that
    // counts from the day the sow became pregnant. With 20 days it falls due 20 days after that
    // event.
    const type = sent.isBefore === 1 ? PlanType.Farrowing : PlanType.Pregnancy
    return {
      data: { obj: planItem(ctx, addPlanItem(ctx, who, sent.vaccineId, sent.objectType, type, sent)) },
    }
  })
  on.farmEdit(asked.updateUnitImmunes, (changes, who) => changePlan(ctx, who, changes))
  // The answer shows the item as it was read before it was marked as gone, because `plan` no
  // longer returns it afterwards.
  on.farmWrite(asked.deleteUnitImmune, ({ immuneId }, who) => ({
    data: { obj: planItem(ctx, removePlanItem(ctx, who, immuneId)) },
  }))
  // A stopped item stays in the plan and is still listed there. It only drops out of `running`, so
  // its to-dos disappear and can't be confirmed until it is unblocked.
  on.farmEdit(asked.blockUnitImmune, ({ immuneId }, who) => stopPlanItem(ctx, who, immuneId, true))
  on.farmEdit(asked.unblockUnitImmune, ({ immuneId }, who) => stopPlanItem(ctx, who, immuneId, false))
  on.read(asked.getUnitImmunes, ({ objectType }, who) => {
    const items = plan(ctx, who.farm).filter(item => item.kind === objectType)
    const cards = vaccines(ctx, who.farm).map(({ id, vaccineName, modeId }) => ({
      vaccineName,
      modeId,
      immuneList: items.filter(item => item.vaccine_id === id).map(item => planItem(ctx, item)),
    }))
    // Vaccines without an item for this kind of pig would give empty cards.
    return { data: { obj: cards.filter(card => card.immuneList.length) } }
  })
  on.read(asked.searchUnitImmunes, ({ objectType, vaccineId }, who) => ({
    data: {
      obj: plan(ctx, who.farm)
        .filter(item => item.kind === objectType && item.vaccine_id === vaccineId)
        .map(item => planItem(ctx, item)),
    },
  }))

  // Each call gets a list of one item and so gives back one to-do or none. `last` starts at the
  // earliest due day and moves to the latest. Litters are counted by distinct id, since one litter
  // may be due with piglets of several births.
  on.read(asked.getImmuneTodoList, async ({ days }, who) => {
    // Each lists its animals, which may be the whole herd: they aren't kept.
    const todos = await inParts(running(ctx, who.farm), item =>
      immuneTodos(ctx, who.farm, offsetOf(days), [item]).map(({ objects, ...todo }) => ({
        ...todo,
        last: objects.reduce((latest, { day }) => (day > latest ? day : latest), todo.day),
        litters: item.kind === PigKind.Piglet ? new Set(objects.map(({ id }) => id)).size : 0,
      })),
    )
    // The parts are sorted only within themselves, so all cards are sorted again, by day and then
    // by item. `objs` counts litters and is 0 for other pigs, while the total dose goes by heads:
    // 12 heads at 1.5 make 18.
    const cards = todos
      .flat()
      .sort(byDay)
      .map(({ item, day, last, until, heads, litters }) => ({
        immuneId: item.id,
        immuneType: item.type,
        vaccineName: item.vaccine,
        immuneDate: day,
        lastPlanDate: last,
        expireDate: until,
        objType: item.kind,
        objCount: heads,
        objs: litters,
        dose: item.dose,
        totalDose: totalDose(item.dose, heads),
      }))
    return { data: { obj: cards } }
  })
  // Must be asked with the same days as the list of cards: offset 0 also holds what is still open
  // from earlier days, any other offset only that one day.
  const dueNow = (farm: number, id: number | null, offset: number | null) => {
    // An unknown or stopped item must give an empty list here. With undefined, `immuneTodos` would
    // fall back to all running items and the animals of another item would be shown.
    const item = running(ctx, farm).filter(one => one.id === id)
    const [todo] = immuneTodos(ctx, farm, offsetOf(offset), item)
    return todo?.objects ?? []
  }
  on.read(asked.getImmuneSows, ({ immuneId, days }, who) => {
    const due = dueNow(who.farm, immuneId, days)
    return { data: { obj: { objs: dueSows(ctx, who.farm, due) } } }
  })
  on.read(asked.getImmuneLitters, ({ immuneId, days }, who) => {
    const due = dueNow(who.farm, immuneId, days)
    return { data: { obj: { objs: dueLitters(ctx, who.farm, due) } } }
  })
  // One handler serves both, as `confirmTodo` goes by the kind of the plan item and not by the
  // action that was called.
  for (const action of [asked.confirmImmuneTodo, asked.confirmLitterTodo])
    on.farmWrite(action, (sent, who) => confirmTodo(ctx, who, sent))

  on.farmWrite(asked.addUnplannedImmune, (sent, who) => addUnplanned(ctx, who, sent))
  on.read(asked.getImmuneRecList, ({ objectType }, who) => ({
    data: { obj: immuneRecords(ctx, who.farm, objectType) },
  }))
  on.read(asked.getImmuneRecDetail, ({ recId }, who) => ({
    data: { obj: immuneRecord(ctx, who.farm, recId) },
  }))
}

function dueSows(ctx: Context, farm: number, objects: DueObject[]): DueSow[] {
  const due = new Set(objects.map(({ id }) => id))
  const today = ctx.today()
  const nextDuty = sowDuties(cycleDays(ctx, farm), today)
  // The rows follow the order of the herd, not the due days. `bornDay` is an age in days, null
  // where the birth is unknown, and `days` counts from `since`.
  return herd(ctx, farm)
    .filter(sow => due.has(sow.id))
    .map(sow => ({
      id: sow.id,
      earTag1: sow.tag,
      earTag2: sow.tag2,
      bornDay: sow.born_on ? daysBetween(sow.born_on, today) : null,
      days: daysBetween(sow.since, today),
      milestoneId: sow.stage,
      milestoneName: stageName(sow.stage),
      cycleId: sow.stage,
      cycleName: `${stageName(sow.stage)}期`,
      statusId: healthOf(sow),
      statusName: healthName(healthOf(sow)),
      isEnabled: 1,
      nextEventId: nextDuty(sow).kind,
      buildingMsg: sow.house_name,
    }))
}

function dueLitters(ctx: Context, farm: number, objects: DueObject[]): DueLitter[] {
  // A litter may hold piglets of several births, each due on its own, so the key needs both
  // numbers. If litter 7 has births 40 and 52 and only "7 40" is due, `currentNumber` counts the
  // piglets of birth 40 alone, while `totalBirths` still takes the whole litter.
  const due = new Set(objects.map(({ id, basis }) => `${id} ${basis}`))
  const today = ctx.today()
  const nextDuty = sowDuties(cycleDays(ctx, farm), today)
  // Every litter listed below needs its sow in this map, since the weaning date comes from her
  // next duty.
  const sows = new Map(herd(ctx, farm).map(sow => [sow.id, sow]))
  // Lots are sorted by birth so that the first gives the birth date and age. Litters without a due
  // lot have to be dropped before that first lot is read.
  return litters(ctx, farm, { suckling: true, live: true })
    .map(litter => ({
      litter,
      lots: lotsOf(litter)
        .filter(({ born_id }) => due.has(`${litter.id} ${born_id}`))
        .sort((a, b) => (a.born_on < b.born_on ? -1 : 1)),
    }))
    .filter(({ lots }) => lots.length)
    .map(({ litter, lots }) => ({
      nestId: litter.id,
      nestCode: litter.code,
      pigId: litter.sow_id,
      earTag1: litter.tag,
      totalBirths: litter.live,
      currentNumber: lots.reduce((sum, { live }) => sum + live, 0),
      location: { locationId: litter.house_id, locationName: litter.house_name },
      bornDate: lots[0].born_on,
      days: daysBetween(lots[0].born_on, today),
      expectWeaningDate: nextDuty(sows.get(litter.sow_id)!).start,
      nestDeathNum: litter.died,
      nestSaleNum: litter.sold,
      nestTransOutNum: litter.out,
      nestTransInNum: litter.in,
      normalNumber: litter.normal,
      weakNumber: litter.weak,
      mummyNumber: litter.mummy,
      deathNumber: litter.dead,
      averageWeight: meanBirthWeight(litter),
    }))
}
