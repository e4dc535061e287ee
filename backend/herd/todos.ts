/*
 * Answers three reads about a farm's work: how much is due on each day of a week that starts
 * today, which sows or batches are due on one day, and which weaned litters still have piglets
 * waiting. Rows are derived from the model on each request, and nothing is stored here. The
 * calendar and the day's list both place work with calendarDay against the current day. The
 * requested day first passes through openDay, so the code behind it never meets a past or
 * malformed day.
 */
import { circles, Due, healthName, stageName } from '@contract/codes'
import * as asked from '@contract/home'
import type { CalendarDay, SubfieldRec, TodoBatchRow, TodoPigRow } from '@contract/home'
import type { Context } from '../core/context'
import { addDays, daysBetween, isDay } from '../core/dates'
import { pageOf } from '../core/paging'
import type { Service } from '../core/server'
import { immuneTodoCounts } from '../immune/todos'
import { almanac } from './almanac'
import { endWeight } from './houses'
import {
  calendarDay,
  checkReminder,
  dueDays,
  cycleDays,
  duties,
  dutyOfSow,
  reminded,
  type CycleDays,
  type Duty,
} from '../model/duties'
import { litters, meanBirthWeight, type LitterNow } from '../model/litters'
import { healthOf } from '../model/sows'

async function calendar(ctx: Context, farm: number) {
  const today = ctx.today()
  const week = [0, 1, 2, 3, 4, 5, 6].map(offset => addDays(today, offset))
  // Entry 0 stands for today, as in week, so counts and days are matched by offset.
  const immunisations = await immuneTodoCounts(ctx, farm)
  const days: Record<string, CalendarDay> = {}
  // The zeroes are spread first, so that the immunisation count replaces a zero under the same key
  // and not the reverse.
  for (const [offset, day] of week.entries())
    days[day] = {
      lunar: almanac(day),
      ...Object.fromEntries(circles.map(circle => [circle, 0])),
      [Due.Immunise]: immunisations[offset],
    }
  for (const [circle, start] of dueDays(ctx, farm)) {
    // Work that falls outside the week has no entry here and is left out of the count.
    const day = days[calendarDay(start, today)]
    if (day) day[circle]!++
  }
  // A day whose circles are all zero gets the key '0' and loses its immunisation key. Other days
  // keep their zero circles.
  for (const day of week)
    if (circles.every(circle => !days[day][circle])) {
      days[day]['0'] = 0
      delete days[day][Due.Immunise]
    }
  return { currentDate: { date: today, lunar: almanac(today) }, ...days }
}

/** Work that was due earlier stands on today, so an earlier day is asked for in vain. */
const openDay = (ctx: Context, sent: string) => {
  // Cuts off a time of day: '2026-06-17 08:00' becomes '2026-06-17'. Days in this form can be
  // compared as strings.
  const day = sent.trim().slice(0, 10)
  return isDay(day) && day > ctx.today() ? day : ctx.today()
}

function dutiesOn(ctx: Context, farm: number, circle: number | null, day: string): Duty[] {
  // Overdue work comes first, by its end and then its start: '0' + '2026-06-10' + '2026-06-05'
  // sorts before '1' + '2026-06-01'. Equal keys keep the order of duties.
  const urgency = (duty: Duty) => (duty.overdue ? `0${duty.end}` : '1') + duty.start
  return duties(ctx, farm)
    .filter(duty => duty.circle === circle && calendarDay(duty.start, ctx.today()) === day)
    .map(duty => ({ duty, urgency: urgency(duty) }))
    .sort((a, b) => (a.urgency < b.urgency ? -1 : a.urgency > b.urgency ? 1 : 0))
    .map(({ duty }) => duty)
}

/** No circle leads to pregnancy checks, but they can be asked for and confirmed like the others. */
function checksOn(ctx: Context, farm: number, days: CycleDays, day: string): Duty[] {
  // Without a reminder, or for a day other than today, there is nothing to check.
  const checks = checkReminder(ctx, farm)
  if (!checks || day !== ctx.today()) return []
  return reminded(ctx, farm, checks).map(sow => {
    // The first day counts towards the effect, hence the minus one: a start on the 10th with an
    // effect of 3 ends on the 12th.
    const start = addDays(sow.since, checks.days)
    return { ...dutyOfSow(ctx, days, sow), start, end: addDays(start, checks.effect - 1), overdue: 0 }
  })
}

function todoItems(ctx: Context, farm: number, kind: number | null, day: string) {
  const today = ctx.today()
  const days = cycleDays(ctx, farm)
  // These two kinds concern batches and answer with batchList; other kinds answer with pigList.
  if (kind === Due.EndNursery || kind === Due.Sell)
    return {
      batchList: dutiesOn(ctx, farm, kind, day).map(({ batch, start, todoId }): TodoBatchRow => ({
        batchId: batch!.id,
        batchCode: batch!.code,
        colId: batch!.pen_id,
        createDate: batch!.opened_on,
        createDays: daysBetween(batch!.stage_on, today),
        days: daysBetween(batch!.born_on, today),
        currNumber: batch!.cur,
        startWeight: Number(batch!.weight.toFixed(2)),
        expectFinishDate: start,
        weightMean: endWeight(days, batch!),
        todoitemId: todoId,
      })),
    }

  // Live piglets by sow. A sow without a suckling litter shows an empty string, while a litter of
  // none shows 0.
  const suckling = new Map(litters(ctx, farm, { suckling: true }).map(litter => [litter.sow_id, litter.live]))
  const isCheck = kind === Due.CheckPregnancy
  const due = isCheck ? checksOn(ctx, farm, days, day) : dutiesOn(ctx, farm, kind, day)
  // Duties without a sow yield no row.
  return {
    pigList: due.flatMap(({ sow, start, end, ...duty }): TodoPigRow[] =>
      sow
        ? [
            {
              pigId: sow.id,
              earTag1: sow.tag,
              locationId: sow.house_id,
              locationDesc: sow.house_name,
              cycleName: `${stageName(sow.stage)}期`,
              msDate: daysBetween(sow.since, today),
              since: sow.since,
              bornDay: sow.born_on ? daysBetween(sow.born_on, today) : null,
              lastMilstoneId: sow.stage,
              lastMilstoneName: stageName(sow.stage),
              beginDays: daysBetween(today, start),
              endDays: daysBetween(today, end),
              startDate: start,
              endDate: end,
              todoitemId: duty.todoId,
              fixEventId: isCheck ? Due.CheckPregnancy : duty.kind,
              status: healthName(healthOf(sow)),
              infantCurrentNumber: suckling.get(sow.id) ?? '',
              abnormalFlag: duty.overdue || '',
            },
          ]
        : [],
    ),
  }
}

/**
 * The weaning day is taken as present, so this may only be given litters that are no longer
 * suckling.
 */
const waitingLitter = (litter: LitterNow, today: string): SubfieldRec => ({
  infantId: litter.id,
  pigId: litter.sow_id,
  earTag: litter.tag,
  locationName: litter.house_name,
  days: daysBetween(litter.born_on, today),
  weanningDate: litter.weaned_on!,
  currentNumber: litter.live,
  weaningQty: litter.wean_qty,
  weaningWeight: litter.wean_weight,
  subfieldQty: litter.moved,
  birthday: litter.born_on,
  nestDeathNum: litter.died,
  nestSaleNum: litter.sold,
  nestTransOutNum: litter.out,
  nestTransInNum: litter.in,
  NormalNumber: litter.normal,
  WeakNumber: litter.weak,
  mummyNumber: litter.mummy,
  deathNumber: litter.dead,
  avgBornWeight: meanBirthWeight(litter),
})

export const todos: Service = (on, ctx) => {
  on.read(asked.getTodoCalendar, async (_input, who) => ({ data: await calendar(ctx, who.farm) }))
  on.read(asked.getToDoItemDetail_v2, (input, who) => ({
    data: todoItems(ctx, who.farm, input.fixEventId, openDay(ctx, input.date)),
  }))
  on.read(asked.getSubfieldList, (input, who) => {
    // Waiting litters stand on today, so a later day gets an empty list and a count of 0.
    const isLater = openDay(ctx, input.todoDate) > ctx.today()
    // Longest weaned first, with the id deciding between equal days, so that pages stay in a fixed
    // order.
    const waiting = litters(ctx, who.farm, { suckling: false, live: true })
      .filter(litter => !isLater && (!input.locationId || litter.house_id === input.locationId))
      .sort((a, b) => (a.weaned_on! < b.weaned_on! ? -1 : a.weaned_on! > b.weaned_on! ? 1 : a.id - b.id))
    // The count covers the whole filtered list, not just this page.
    const page = pageOf(waiting, input.pageIndex, input.pageSize)
    return { data: { count: waiting.length, result: page.map(litter => waitingLitter(litter, ctx.today())) } }
  })
}
