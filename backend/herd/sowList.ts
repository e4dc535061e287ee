/*
 * Answers the questions about the sows of a farm as they are now: searchable lists, one sow's
 * profile, counts by stage and parity, overdue work and this year's events by month. A list first
 * goes through selected, which turns the criteria into tests, and then only the wanted page goes
 * through cards, which adds what is due next, reminders and the litter at her side. Both take
 * duties from the same cycle days and day, so a filter and the card it leads to agree.
 */
import type { Taken } from '@contract/action'
import { Check, Due, Stage, breeds, healthName, inHerd, overdueNames, stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import type { PigDetail, PigListItem } from '@contract/herd'
import type { Context } from '../core/context'
import { daysBetween } from '../core/dates'
import { pageOf, pageSize } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { plainTag } from './checks'
import { cycleDays, reminders, sowDuties, speaksOf } from '../model/duties'
import { litters } from '../model/litters'
import { deriveParts } from '../model/memory'
import { everySow, healthOf, herd, sowCounts, sowNow, type SowNow } from '../model/sows'

type Criteria = Omit<
  Taken<typeof asked.ListPig_v2>,
  'unitId' | 'pageIndex' | 'pageSize' | 'keyWord' | 'cycleId' | 'listType' | 'isEnable'
>

/** The sows that meet all criteria, in the order of every list. */
function selected(ctx: Context, farm: number, asks: Partial<Criteria>): readonly SowNow[] {
  const days = cycleDays(ctx, farm)
  const today = ctx.today()
  const stages = new Set(asks.milestoneIdList)
  // The query is normalised and lower-cased, then matched anywhere in the tag, so "a1" finds both
  // A1 and BA12.
  const tag = plainTag(asks.EarTag1 ?? '').toLowerCase()
  const tests: ((sow: SowNow) => boolean)[] = []

  if (stages.size) tests.push(sow => stages.has(sow.stage))
  if (tag) tests.push(sow => sow.tag.toLowerCase().includes(tag))
  const { statusId, LocationId, parity, subperiod, abnormalEventId } = asks
  if (statusId) tests.push(sow => healthOf(sow) === statusId)
  if (LocationId) tests.push(sow => sow.house_id === LocationId)
  // 7 stands for seven or more, so a sow of parity 9 matches it. Parity 0 is a real criterion,
  // which is why only null and undefined skip this test.
  if (parity != null) tests.push(sow => (parity >= 7 ? sow.parity >= 7 : sow.parity === parity))
  if (asks.hasinfant === '1') {
    const nursing = new Set(litters(ctx, farm, { suckling: true }).map(litter => litter.sow_id))
    tests.push(sow => nursing.has(sow.id))
  }
  if (subperiod) {
    // Gives the third of the pregnancy she is in, from 1 to 3. With pregnant_days at 114, day 37
    // gives floor(111 / 114) + 1 = 1, day 38 gives 2 and day 76 gives 3. The cap of 2 keeps a sow
    // past her term in the last third.
    const third = (sow: SowNow) =>
      Math.min(Math.floor((daysBetween(sow.since, today) * 3) / days.pregnant_days), 2) + 1
    tests.push(sow => sow.stage === Stage.Pregnant && third(sow) === subperiod)
  }
  // One matching reminder is enough. If none of the ids belongs to the farm, speak is empty and no
  // sow is selected.
  if (asks.rmdIds?.length) {
    const named = reminders(ctx, farm).filter(({ id }) => asks.rmdIds!.includes(id))
    const speak = named.map(reminder => speaksOf(ctx, days, reminder))
    tests.push(sow => inHerd(sow.stage) && speak.some(speaks => speaks(sow)))
  }
  if (abnormalEventId) {
    const duty = sowDuties(days, today)
    tests.push(sow => inHerd(sow.stage) && duty(sow).overdue === abnormalEventId)
  }
  // Only who looks for a tag alone may mean a sow that has left: so the figures of the home tab equal their lists.
  const among = tag && !stages.size ? everySow(ctx, farm) : herd(ctx, farm)
  // Without criteria the list is passed on as it came, hence the readonly return type: callers
  // must not sort or change it in place.
  return tests.length ? among.filter(sow => tests.every(test => test(sow))) : among
}

function cards(ctx: Context, farm: number, sows: readonly SowNow[]): PigListItem[] {
  const days = cycleDays(ctx, farm)
  const today = ctx.today()
  const duty = sowDuties(days, today)
  const speaking = reminders(ctx, farm)
    .filter(({ enabled }) => enabled)
    .map(reminder => ({ rmdName: reminder.name, speaks: speaksOf(ctx, days, reminder) }))
  // Sows without a suckling litter are missing from this map, so a litter that has shrunk to 0 can
  // still be told from no litter at all.
  const atSide = new Map(litters(ctx, farm, { suckling: true }).map(litter => [litter.sow_id, litter.live]))

  return sows.map((sow): PigListItem => {
    // A sow that has left has no duty, and with that no next event, overdue notice or reminders,
    // and isEnable is 0.
    const next = inHerd(sow.stage) ? duty(sow) : null
    const live = atSide.get(sow.id)
    return {
      pigId: sow.id,
      earTag1: sow.tag,
      earTag2: sow.tag2,
      milestoneId: sow.stage,
      milestoneName: stageName(sow.stage),
      cycleId: sow.stage,
      cycleName: `${stageName(sow.stage)}期`,
      days: daysBetween(sow.since, today),
      since: sow.since,
      bornDay: sow.born_on ? daysBetween(sow.born_on, today) : null,
      buildingMsg: sow.house_name,
      statusId: healthOf(sow),
      statusName: healthName(healthOf(sow)),
      isEnable: next ? 1 : 0,
      nextEvent: next && {
        fixEventId: next.kind,
        beginDays: daysBetween(today, next.start),
        endDays: daysBetween(today, next.end),
        startDate: next.start,
        endDate: next.end,
        todoId: next.todoId,
      },
      abnormalInfo: next?.overdue
        ? {
            abnormalEventId: next.overdue,
            abnormalDays: daysBetween(next.end, today),
            abnormalEventDate: next.end,
          }
        : null,
      nestInfo: live === undefined ? null : { infantCurrentNumber: live },
      rmdList: next ? speaking.filter(({ speaks }) => speaks(sow)).map(({ rmdName }) => ({ rmdName })) : [],
    }
  })
}

function detail(ctx: Context, farm: number, id: number | null): PigDetail {
  const sow = sowNow(ctx, farm, id) ?? refuse('没有找到该母猪')
  // Counts her own litters since she last began as a gilt, newest first, without those she only
  // nursed. Days are compared as text and the higher id wins a tie. Each litter becomes its number
  // born alive: 11 healthy and 1 weak give 12.
  const births = litters(ctx, farm, { sow: sow.id })
    .filter(litter => litter.farrow_id > sow.fresh_from && !litter.nurse)
    .sort((a, b) => (a.farrowed_on < b.farrowed_on ? 1 : a.farrowed_on > b.farrowed_on ? -1 : b.id - a.id))
    .map(litter => litter.normal + litter.weak)
  const [currentBirths, lastBirths] = births
  // Without births this is 0 / 0, so avgBirths checks the length first and answers -1.
  const mean = births.reduce((sum, born) => sum + born, 0) / births.length
  return {
    id: sow.id,
    eartag1: sow.tag,
    eartag2: sow.tag2,
    fetus: sow.parity,
    estrusReturnTimes: sow.returns,
    statusId: healthOf(sow),
    statusName: healthName(healthOf(sow)),
    varietiesName: breeds.find(breed => breed.id === sow.breed)?.varName ?? '',
    scription: '--',
    milestoneName: stageName(sow.stage),
    currentBirths,
    lastBirths,
    avgBirths: births.length ? Number(mean.toFixed(1)) : -1,
  }
}

function figures(ctx: Context, farm: number) {
  const { all, reserve, pregnant, lactating, empty } = sowCounts(ctx, farm)
  return {
    sowQty: all,
    reserveSowQty: reserve,
    gestationQty: pregnant,
    lactationSowQt: lactating,
    nonpregnantSowQty: empty,
  }
}

function parities(ctx: Context, farm: number) {
  const counts = new Map<number, number>()
  for (const { parity } of herd(ctx, farm)) counts.set(parity, (counts.get(parity) ?? 0) + 1)
  return [...counts].sort(([a], [b]) => a - b).map(([fetus, count]) => ({ fetus, count }))
}

/** This year's events by month. */
const yearEvents = `
  select iif(kind = 'mating', '配种', iif(kind = 'farrow', '母猪生产', iif(kind = 'wean', '断奶',
      iif(result = ${Check.Aborted}, '流产', iif(result = ${Check.Returned}, '返情', 'B超鉴定空怀'))))) event,
    iif(kind = 'mating', ${Due.BreedAgain}, iif(kind = 'farrow', ${Due.Farrow},
      iif(kind = 'wean', ${Due.Wean}, ${Due.CheckPregnancy}))) event_id,
    cast(substr(day, 6, 2) as integer) month, count(*) qty
  from event
  where farm = ? and kind in ('mating', 'farrow', 'wean', 'check') and day >= ? and void = 0
    and (kind <> 'check' or result <> ${Check.Pregnant})
  group by event, month order by event_id, event, month`

function overdueLists(ctx: Context, farm: number) {
  const duty = sowDuties(cycleDays(ctx, farm), ctx.today())
  const counts = new Map<number, number>()
  for (const sow of herd(ctx, farm)) {
    const { overdue } = duty(sow)
    if (overdue) counts.set(overdue, (counts.get(overdue) ?? 0) + 1)
  }
  return [...counts]
    .sort(([a], [b]) => a - b)
    .map(([id, pigCount]) => ({ abnormalEventId: id, abnormalEventName: overdueNames[id], pigCount }))
}

export const sowList: Service = (on, ctx) => {
  on.read(asked.ListPig_v2, async (input, who) => {
    // Must be finished before the search below, which runs synchronously.
    if (input.EarTag1) await deriveParts(ctx, who.farm, true)
    // The length before paging gives totalQty and pageTotal, which is the index of the last page
    // counted from 0: 101 sows at 50 a page give 3 - 1 = 2, and an empty list gives 0.
    const found = selected(ctx, who.farm, input)
    return {
      data: cards(ctx, who.farm, pageOf(found, input.pageIndex, input.pageSize, 0)),
      totalQty: found.length,
      pageTotal: Math.max(Math.ceil(found.length / pageSize(input.pageSize)) - 1, 0),
    }
  })
  on.read(asked.getAbnormalPigListByEvent, (input, who) => {
    // A missing or zero eventId becomes -1, which is truthy, so the overdue test still applies.
    // With 0 that test would be skipped and the whole herd listed.
    const found = selected(ctx, who.farm, { abnormalEventId: input.eventId || -1 })
    const page = cards(ctx, who.farm, pageOf(found, input.pageIndex, input.pageSize))
    const result = page.map(card => ({
      abnormalEventId: input.eventId!,
      pigId: card.pigId,
      ear_tag1: card.earTag1,
      lastMilstoneId: card.milestoneId,
      lastMilstoneName: card.milestoneName,
      locationDec: card.buildingMsg,
      cycleDay: card.days,
      since: card.since,
      msDate: card.days,
      bornDay: card.bornDay,
      infantCurrentNumber: card.nestInfo?.infantCurrentNumber ?? ('' as const),
    }))
    return { data: { result, count: found.length } }
  })
  on.read(asked.getUnitAbnormalList, (_input, who) => ({
    data: { abnormalList: overdueLists(ctx, who.farm) },
  }))

  on.read(asked.ListPigDetail1, ({ pigId }, who) => ({ data: detail(ctx, who.farm, pigId) }))
  on.read(asked.ListPigCount, (_input, who) => ({ data: herd(ctx, who.farm).length }))
  on.read(asked.getSowlivestockData, (_input, who) => ({ data: figures(ctx, who.farm) }))
  on.read(asked.getSowAgeData, (_input, who) => ({ data: parities(ctx, who.farm) }))
  on.read(asked.getProductionSummaryReport, (_input, who) => ({
    data: ctx.db.prepare(yearEvents).all(who.farm, `${ctx.today().slice(0, 4)}-01-01`) as {
      event: string
      event_id: number
      month: number
      qty: number
    }[],
  }))
}
