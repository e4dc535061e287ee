/*
 * Computes the home tab on request: herd figures, alerts, the calendar of the week and the lists
 * behind its circles. Nothing is stored here; all of it follows from the sows, litters, batches,
 * duties and reminders of the farm. The calendar and the to-do lists both place a duty with
 * `calendarDay`, and must go on doing so for a count to match its list. A requested date passes
 * through `openDay` before a list is made for it.
 */
import { BatchStage, Due, stageName } from '@contract/codes'
import * as asked from '@contract/home'
import type { CalendarDay, HomeFigures, SubfieldRec, TodoBatchRow, TodoPigRow } from '@contract/home'
import type { Context } from '../core/context'
import { addDays, daysBetween, isDay } from '../core/dates'
import { pageOf } from '../core/paging'
import type { Service } from '../core/server'
import { unreadMessages } from '../chat'
import { diseaseSummary } from '../disease/records'
import { vetUnread } from '../disease/vet'
import { immuneTodoCounts } from '../immune/todos'
import { almanac } from './almanac'
import { endWeight } from './houses'
import { batches } from './model/batches'
import {
  calendarDay,
  dueDays,
  cycleDays,
  duties,
  dutyOfSow,
  reminded,
  reminders,
  speaksOf,
  type CycleDays,
  type Duty,
} from './model/duties'
import { litters, meanBirthWeight, type LitterNow } from './model/litters'
import { herd, sowCounts } from './model/sows'

/** 0..3 by the days of the last seven on which the farm wrote a record. */
function activeDegree(ctx: Context, farm: number) {
  const wrote = ctx.db.prepare('select 1 from event where farm = ? and at >= ? and at < ? limit 1')
  // Text without an offset is parsed as local time, so a day runs from one local midnight to the
  // next. For today, `ago - 1` is -1 and gives tomorrow's midnight.
  const midnight = (daysAgo: number) => Date.parse(`${addDays(ctx.today(), -daysAgo)}T00:00:00`)
  const days = [0, 1, 2, 3, 4, 5, 6].filter(ago => wrote.get(farm, midnight(ago), midnight(ago - 1))).length
  // One or two days give 1, three or four give 2, and five or more give 3; seven would round up to
  // 4 without the cap.
  return Math.min(Math.ceil(days / 2), 3)
}

const sum = <Row>(rows: readonly Row[], heads: (row: Row) => number) =>
  rows.reduce((total, row) => total + heads(row), 0)

function homeFigures(ctx: Context, farm: number): HomeFigures {
  const sows = sowCounts(ctx, farm)
  // Litters that are no longer suckling are the weaned ones still waiting to be moved, and they
  // make up `fullGrownQty`.
  const piglets = (suckling: boolean) =>
    sum(litters(ctx, farm, { suckling, live: true }), litter => litter.live)
  const heads = (stage: number) => sum(batches(ctx, farm, { stage }), batch => batch.cur)
  return {
    sowQty: sows.all,
    reserveSowQty: sows.reserve,
    wait4deliverySowQty: sows.pregnant,
    lactationSowQty: sows.lactating,
    nonpregnantSowQty: sows.empty,
    lactationChildQty: piglets(true),
    fullGrownQty: piglets(false),
    childcareQty: heads(BatchStage.Nursery),
    fattenQty: heads(BatchStage.Fattening),
    activeDegree: activeDegree(ctx, farm),
  }
}

function alerts(ctx: Context, farm: number) {
  const days = cycleDays(ctx, farm)
  // `speaksOf` prepares one test for each enabled reminder, so the herd is read once and every sow
  // is put to every test. She can count in several tiles, and a tile that fits no sow stays at 0.
  const tiles = reminders(ctx, farm)
    .filter(reminder => reminder.enabled)
    .map(reminder => ({ reminder, names: speaksOf(ctx, days, reminder), qty: 0 }))
  for (const sow of herd(ctx, farm)) for (const tile of tiles) if (tile.names(sow)) tile.qty++
  return Object.fromEntries(tiles.map(({ reminder, qty }) => [reminder.id, { rmdName: reminder.name, qty }]))
}

/**
 * Each circle that `dueDays` yields has to be listed here: the calendar starts these at 0, and
 * counting up a missing one would give NaN.
 */
const circles = ['30', '60', '90', '120', '130', '140'] as const

function calendar(ctx: Context, farm: number) {
  const today = ctx.today()
  const week = [0, 1, 2, 3, 4, 5, 6].map(offset => addDays(today, offset))
  // Matched to the week by position: index 0 is today.
  const immunisations = immuneTodoCounts(ctx, farm)
  const days: Record<string, CalendarDay> = {}
  for (const [offset, day] of week.entries())
    days[day] = {
      lunar: almanac(day),
      ...Object.fromEntries(circles.map(circle => [circle, 0])),
      '-10': immunisations[offset],
    }
  // If today is 10 May, a duty that started on the 8th counts on the 10th, and one starting on the
  // 17th has no entry in the week and is skipped.
  for (const [circle, start] of dueDays(ctx, farm)) {
    const day = days[calendarDay(start, today)]
    if (day) day[`${circle}`]!++
  }
  // A day without any work is marked by a `0` key in place of `-10`; its circles stay, all at 0.
  for (const day of week)
    if (!days[day]['-10'] && circles.every(circle => !days[day][circle])) {
      days[day]['0'] = 0
      delete days[day]['-10']
    }
  return { currentDate: { date: today, lunar: almanac(today) }, ...days }
}

/** Work that was due earlier stands on today, so an earlier day is asked for in vain. */
const openDay = (ctx: Context, sent: string) => {
  // Only the first ten characters count, so a time after the date does no harm. Text that isn't a
  // date means today.
  const day = sent.trim().slice(0, 10)
  return isDay(day) && day > ctx.today() ? day : ctx.today()
}

function dutiesOn(ctx: Context, farm: number, circle: number | null, day: string): Duty[] {
  // The text sorts overdue duties first, by their end and then their start, and the others after
  // them by start. One that ended on 4 May comes before one that ended on the 6th, and both before
  // any that is not overdue. Equal ones keep the order of `duties`.
  const urgency = (duty: Duty) => (duty.overdue ? `0${duty.end}` : '1') + duty.start
  return duties(ctx, farm)
    .filter(duty => duty.circle === circle && calendarDay(duty.start, ctx.today()) === day)
    .map(duty => ({ duty, urgency: urgency(duty) }))
    .sort((a, b) => (a.urgency < b.urgency ? -1 : a.urgency > b.urgency ? 1 : 0))
    .map(({ duty }) => duty)
}

/** No circle leads to pregnancy checks, but they can be asked for and confirmed like the others. */
function checksOn(ctx: Context, farm: number, days: CycleDays, day: string): Duty[] {
  // The reminder is found by its name, so another name would leave this list empty.
  const checks = reminders(ctx, farm).find(reminder => reminder.name === '孕检')
  if (!checks || day !== ctx.today()) return []
  return reminded(ctx, farm, checks).map(sow => {
    const start = addDays(sow.since, checks.days)
    // The first day counts as one of the `effect` days: a start on 22 March with 5 of them ends on
    // the 26th. The other fields are borrowed from the sow's main duty.
    return { ...dutyOfSow(ctx, days, sow), start, end: addDays(start, checks.effect - 1), overdue: 0 }
  })
}

function todoItems(ctx: Context, farm: number, kind: number | null, day: string) {
  const today = ctx.today()
  const days = cycleDays(ctx, farm)
  // The assertions on `batch` below rely on these two kinds belonging to batches alone.
  if (kind === Due.EndNursery || kind === Due.Sell)
    return {
      batchList: dutiesOn(ctx, farm, kind, day).map(({ batch, start, todoId }): TodoBatchRow => ({
        batchId: batch!.id,
        batchCode: batch!.code,
        colId: batch!.pen_id,
        createDays: daysBetween(batch!.stage_on, today),
        days: daysBetween(batch!.born_on, today),
        currNumber: batch!.cur,
        startWeight: Number(batch!.weight.toFixed(2)),
        expectFinishDate: start,
        weightMean: endWeight(days, batch!.stage),
        todoitemId: todoId,
      })),
    }

  // Keyed by sow, so of two suckling litters of the same sow only the last would be shown.
  const suckling = new Map(litters(ctx, farm, { suckling: true }).map(litter => [litter.sow_id, litter.live]))
  // A check carries the `kind` of the sow's main duty, so its own code is put into `fixEventId`
  // instead.
  const isCheck = kind === Due.CheckPregnancy
  const due = isCheck ? checksOn(ctx, farm, days, day) : dutiesOn(ctx, farm, kind, day)
  // Duties without a sow are dropped. `beginDays` and `endDays` count from today, so a duty that
  // started three days ago has -3, while `msDate` is the number of days in her present stage.
  return {
    pigList: due.flatMap(({ sow, start, end, ...duty }): TodoPigRow[] =>
      sow
        ? [
            {
              pigId: sow.id,
              earTag1: sow.tag,
              locationDesc: sow.house_name,
              cycleName: `${stageName(sow.stage)}期`,
              msDate: daysBetween(sow.since, today),
              bornDay: sow.born_on ? daysBetween(sow.born_on, today) : null,
              lastMilstoneId: sow.stage,
              lastMilstoneName: stageName(sow.stage),
              beginDays: daysBetween(today, start),
              endDays: daysBetween(today, end),
              startDate: start,
              endDate: end,
              todoitemId: duty.todoId,
              fixEventId: isCheck ? Due.CheckPregnancy : duty.kind,
              status: sow.sick ? '患病' : '健康',
              infantCurrentNumber: suckling.get(sow.id) ?? '',
              abnormalFlag: duty.overdue || '',
            },
          ]
        : [],
    ),
  }
}

/**
 * Expects a weaned litter, as `weaned_on` is asserted. `days` is the age since birth, not the time
 * since weaning.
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

export const home: Service = (on, ctx) => {
  on.read(asked.getHomeSummary, (_input, who) => ({
    data: homeFigures(ctx, who.farm),
    alerts: alerts(ctx, who.farm),
    summary: diseaseSummary(ctx, who.farm),
    diseaseReply: vetUnread(ctx, who),
  }))
  on.read(asked.getTodoCalendar, (_input, who) => ({ data: calendar(ctx, who.farm) }))
  on.read(asked.getToDoItemDetail_v2, (input, who) => ({
    data: todoItems(ctx, who.farm, input.fixEventId, openDay(ctx, input.date)),
  }))
  on.read(asked.getSubfieldList, (input, who) => {
    // Weaned litters have no due day of their own and all stand on today, so a later day gets an
    // empty list.
    const isLater = openDay(ctx, input.todoDate) > ctx.today()
    // The longest weaned come first, and the id settles equal days so that pages don't shift
    // between requests. A `locationId` of null or 0 takes in every house.
    const waiting = litters(ctx, who.farm, { suckling: false, live: true })
      .filter(litter => !isLater && (!input.locationId || litter.house_id === input.locationId))
      .sort((a, b) => (a.weaned_on! < b.weaned_on! ? -1 : a.weaned_on! > b.weaned_on! ? 1 : a.id - b.id))
    // `count` below is that of all waiting litters, not of the page.
    const page = pageOf(waiting, input.pageIndex, input.pageSize)
    return { data: { count: waiting.length, result: page.map(litter => waitingLitter(litter, ctx.today())) } }
  })
  on.read(asked.userUnread, (_input, who) => ({ data: { chatMessage: unreadMessages(ctx, who) } }))
  on.read(asked.listUnitRmd, (_input, who) => {
    // The creation time of the farm serves as both times of every reminder.
    const createdAt = ctx.db
      .prepare('select created_at from farm where id = ?')
      .pluck()
      .get(who.farm) as number
    return {
      data: reminders(ctx, who.farm).map(reminder => ({
        id: reminder.id,
        unitId: who.farm,
        reminderName: reminder.name,
        typeId: reminder.type,
        eventId: reminder.event,
        intervalDays: reminder.days,
        effectDays: reminder.effect,
        description: reminder.text,
        isEnabled: reminder.enabled,
        priority: 0,
        createTime: createdAt,
        updateTime: createdAt,
      })),
    }
  })
}
