/*
 * Answers the lists of records by month, mostly straight from the `event` table. For an outline,
 * `monthsWith` finds the months that hold records of some kinds and `byMonth` adds figures to one
 * page of them; for a single month, `ofMonth` reads a page of its records. The handlers supply the
 * kinds, the SQL for each field and the joins, then turn codes into texts or fetch litters where
 * SQL alone doesn't give the row. Void events are left out of these queries. The list of waiting
 * litters, and births filtered by present state, come from `litters` instead.
 */
import { LitterStage, checkNames, reasonText, stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import type { NestRecord } from '@contract/herd'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { daysBetween } from '../core/dates'
import { pageOf, pageSize, rowsBefore } from '../core/paging'
import type { Service } from '../core/server'
import { cycleDays, dutyOfSow } from '../model/duties'
import { lastStage, type Kind } from '../model/events'
import { litters, meanBirthWeight, type LitterNow } from '../model/litters'
import { sowNow } from '../model/sows'

/** Records by month: the months that hold any, and the records of one, both newest first. */

/** "2017-3" is 2017-03. Nothing asks for all months. */
function monthOf(sent: string) {
  // Text without a month, such as "2017", gives an empty text. `daysOf` then runs from "" to "~",
  // which takes in all days, and `startsWith` lets every birthday through.
  const [year, month] = sent.trim().split('-')
  return month ? `${year}-${month.padStart(2, '0')}` : ''
}
/** Days are texts, so "2017-03" stands before all of its days and "2017-03~" after them. */
const daysOf = (month: string) => [month, `${month}~`]

/** Steps from month to month by index; a farm has few months and many records. */
function monthsWith(ctx: Context, farm: number, kinds: Kind[]) {
  // Finds the newest day of one kind before a given text. "~" sorts after all digits, so the first
  // round has no upper limit. Later rounds pass a month such as "2017-03", which sorts before its
  // own days, so the search goes on in February or earlier and no month comes twice.
  const latest = prepared(
    ctx.db,
    `select day from event where farm = ? and kind = ? and day < ? and void = 0 order by day desc limit 1`,
  )
  const months: string[] = []
  for (let before = '~'; ; before = months.at(-1)!) {
    // A kind with no older record adds nothing, and the loop ends when that is so for all kinds.
    // With a sale on 2017-03-20 and a death on 2017-02-11, the rounds give 2017-03, then 2017-02,
    // then stop.
    const days = kinds.flatMap(kind => latest.all(farm, kind, before) as { day: string }[])
    if (!days.length) return months
    months.push(days.reduce((newest, { day }) => (day > newest ? day : newest), '').slice(0, 7))
  }
}

/** Each field of a row with its SQL, so that none can be missing. */
type Columns<Row> = Record<keyof Row, string>
/**
 * The field name becomes the alias, so `{ count: 'count(*)' }` turns into "count(*) count". Names
 * and SQL go into the statement as they are, so they must be constants of the code and never come
 * from a request; the same holds for `kinds` and `join`.
 */
const selected = (columns: Record<string, string>) =>
  Object.entries(columns).map(([field, sql]) => `${sql} ${field}`)

/** One page of months with their figures. */
function byMonth<Month extends { yearMonth: string }>(
  ctx: Context,
  farm: number,
  kinds: Kind[],
  page: { index: number | null; size: number | null },
  columns: Columns<Omit<Month, 'yearMonth'>>,
  join = '',
): Month[] {
  // Aggregates without `group by` give exactly one row, so each month needs one `get`. All columns
  // passed here must therefore be aggregates.
  const figures = prepared(
    ctx.db,
    `select ${selected(columns)} from event e ${join} where e.farm = ? and e.kind in (${kinds.map(kind => `'${kind}'`)})
       and e.day >= ? and e.day < ? and e.void = 0`,
  )
  // The page is cut before the figures are read, so months on other pages cost no sums.
  return pageOf(monthsWith(ctx, farm, kinds), page.index, page.size).map(
    yearMonth => ({ yearMonth, ...(figures.get(farm, ...daysOf(yearMonth)) as object) }) as Month,
  )
}

/** One page of a month's records, and the number of its pages. */
function ofMonth<Row>(
  ctx: Context,
  farm: number,
  kind: Kind,
  page: { index: number | null; size: number | null; month: string },
  columns: Columns<Row>,
  join = '',
) {
  // Rows and count share this text, joins included, so the number of pages fits the rows that can
  // be listed. Its placeholders are the farm and the two limits of `daysOf`, in that order; the
  // row query adds size and offset after them.
  const where = `from event e ${join} where e.farm = ? and e.kind = '${kind}' and e.day >= ? and e.day < ? and e.void = 0`
  const size = pageSize(page.size)
  const first = rowsBefore(page.index, page.size)
  const days = daysOf(monthOf(page.month))
  // The id breaks ties within a day, which shows later entries first and keeps the order fixed, so
  // that rows don't move between pages.
  const rows = prepared(
    ctx.db,
    `select ${selected(columns)} ${where} order by e.day desc, e.id desc limit ? offset ?`,
  )
  const { count } = prepared(ctx.db, `select count(*) count ${where}`).get(farm, ...days) as { count: number }
  // A part of a page counts as a page: 41 records at 20 a page make 3, and none make 0.
  return { rows: rows.all(farm, ...days, size, first) as Row[], count, pages: Math.ceil(count / size) }
}

const atMidnight = `e.day || ' 00:00:00'`
/**
 * An inner join, for kinds whose events name a sow; an event without one would drop out of both
 * the rows and the count.
 */
const sowOf = 'join sow s on s.id = e.sow_id'
/** Only the record that her present stage rests on can be changed. */
const isLatest = `e.id = ${lastStage('id', 'e.sow_id')}`

function nestRecord(ctx: Context, litter: LitterNow): NestRecord {
  // Only a suckling litter has a weaning still to come; for others this is `false` and the
  // expected day stays empty. The day is the start of the sow's duty: lactating since 2017-03-01
  // with 21 `weaning_days` gives 2017-03-22, unless a `no_heat_on` puts it later.
  const sow = litter.suckling && sowNow(ctx, litter.farm, litter.sow_id)
  return {
    nestId: litter.id,
    nestCode: litter.code,
    pigId: litter.sow_id,
    earTag1: litter.tag,
    bornDate: litter.born_on,
    days: daysBetween(litter.born_on, ctx.today()),
    bornType: litter.difficult,
    normalNumber: litter.normal,
    weakNumber: litter.weak,
    deathNumber: litter.dead,
    mummyNumber: litter.mummy,
    malformationNumber: 0,
    totalWeight: litter.weight,
    averageWeight: meanBirthWeight(litter),
    childrenWeight: litter.weights,
    currentNumber: litter.live,
    nestDeathNum: litter.died,
    nestSaleNum: litter.sold,
    nestTransOutNum: litter.out,
    nestTransInNum: litter.in,
    updateFlag: litter.suckling ? 1 : 0,
    expectWeaningDate: sow ? dutyOfSow(ctx, cycleDays(ctx, litter.farm), sow).start : '',
    location: { locationId: litter.house_id, locationName: litter.house_name },
  }
}

export const monthLists: Service = (on, ctx) => {
  // `count` is the number of sows and `list` that of matings: a sow mated twice in the month adds
  // 1 to the first and 2 to the second.
  on.read(asked.getBreedRec, ({ pageIndex: index, pageSize: size }, who) => ({
    data: byMonth<asked.BreedMonth>(
      ctx,
      who.farm,
      ['mating'],
      { index, size },
      { count: 'count(distinct e.sow_id)', list: 'count(*)' },
    ),
  }))
  on.read(asked.getBreedRecDetail, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const columns = {
      recordId: 'e.id',
      pigid: 'e.sow_id',
      earTag1: 's.tag',
      breedDate: 'e.day',
      malepigid: `coalesce(e.text, '')`,
      before: lastStage('stage', 'e.sow_id', 'e.id'),
      revisability: isLatest,
    }
    const { rows } = ofMonth<Omit<asked.BreedRecord, 'statusBeforeBreed'> & { before: number | null }>(
      ctx,
      who.farm,
      'mating',
      { index, size, month },
      columns,
      sowOf,
    )
    // `before` is a stage code that serves just to find the name, so it is taken out of the row
    // that is sent.
    return { data: rows.map(({ before, ...row }) => ({ ...row, statusBeforeBreed: stageName(before) })) }
  })

  on.read(asked.getPregnancyTestInfo, ({ pageIndex: index, pageSize: size }, who) => {
    // The distinct result codes arrive as one text in no promised order, for example "3,1".
    // Sorting after the split gives a month with the same results the same summary each time.
    const columns = { count: 'count(*)', results: 'group_concat(distinct e.result)' }
    const months = byMonth<{ yearMonth: string; count: number; results: string }>(
      ctx,
      who.farm,
      ['check'],
      { index, size },
      columns,
    )
    return {
      data: {
        result: months.map(({ yearMonth, count, results }) => ({
          year: yearMonth.slice(0, 4),
          month: yearMonth.slice(5),
          count,
          summary: results
            .split(',')
            .sort()
            .map(result => checkNames[Number(result)])
            .join(','),
        })),
      },
    }
  })
  on.read(asked.getPregnancyTestDetail, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const columns = {
      ear_tag1: 's.tag',
      pregnancyTestDate: 'e.day',
      testResult: 'e.result',
      reason: 'e.reason',
    }
    const { rows } = ofMonth<Omit<asked.CheckRecord, 'abortionReason'> & { reason: number | null }>(
      ctx,
      who.farm,
      'check',
      { index, size, month },
      columns,
      sowOf,
    )
    return {
      data: { result: rows.map(({ reason, ...row }) => ({ ...row, abortionReason: reasonText(reason) })) },
    }
  })

  // The event gives the month, and the litter joined to it gives the numbers.
  // `totalWeaningMumPigsNum` counts farrowings here, despite its name.
  on.read(asked.getPigBorn, ({ pageIndex: index, pageSize: size }, who) => ({
    data: byMonth<asked.BornMonth>(
      ctx,
      who.farm,
      ['farrow'],
      { index, size },
      {
        totalWeaningMumPigsNum: 'count(*)',
        totalNumber: 'sum(l.normal + l.weak + l.dead + l.mummy)',
        totalNormalNumber: 'sum(l.normal)',
        totalWeakNumber: 'sum(l.weak)',
        totalDeathNumber: 'sum(l.dead)',
        totalMummyNumber: 'sum(l.mummy)',
      },
      'join litter l on l.id = e.litter_id',
    ),
  }))
  on.read(asked.getPigBornDetail_v2, (input, who) => {
    const { pageIndex: index, pageSize: size, yearMonth: month, pigId, locationId } = input
    // A missing stage becomes 0 and is dropped, so an empty set means that no stage was asked for.
    const stages = new Set([...input.milstoneIds, input.infanMilstoneId ?? 0].filter(Boolean))
    // A litter that is neither suckling nor has live piglets gets 0. Since 0 is never in `stages`,
    // such a litter drops out as soon as a stage is asked for.
    const stageOf = ({ suckling, live }: LitterNow) =>
      suckling ? LitterStage.Suckling : live && LitterStage.Waiting
    const isLive = input.current === 'true' || input.current === '1'
    const answer = (page: readonly LitterNow[], count: number) => ({
      data: {
        result: page.map(litter => nestRecord(ctx, litter)),
        count,
        totalPage: Math.ceil(count / pageSize(size)),
      },
    })
    // Only litters at hand are in a house.
    if (stages.size || isLive || pigId || locationId) {
      // These filters concern what a litter is now, which its farrowing event doesn't tell, so the
      // litters are filtered and sorted in memory, newest birth first and then by `farrow_id`. An
      // empty `pigId` spreads to nothing and leaves all sows in.
      const found = litters(ctx, who.farm, {
        ...(pigId && { sow: pigId }),
        ...(isLive && { live: true }),
      })
        .filter(
          litter =>
            (!stages.size || stages.has(stageOf(litter))) &&
            litter.born_on.startsWith(monthOf(month)) &&
            (!locationId || litter.house_id === locationId),
        )
        .sort((a, b) => (a.born_on < b.born_on ? 1 : a.born_on > b.born_on ? -1 : b.farrow_id - a.farrow_id))
      // Paging comes after the filter, so the count covers all matches and not just this page.
      return answer(pageOf(found, index, size), found.length)
    }
    const page = { index, size, month }
    const { rows, count } = ofMonth<{ id: number }>(ctx, who.farm, 'farrow', page, { id: 'e.litter_id' })
    // The litters of the page are read in one call and looked up by id, because the order must be
    // that of `rows`.
    const born = new Map(litters(ctx, who.farm, { ids: rows.map(row => row.id) }).map(one => [one.id, one]))
    // `nestRecord` takes both the birthday and the age in days from `born_on`, so the replacement
    // changes both. The filtered answer above keeps `born_on` as it is.
    return answer(
      // As it was born, whatever piglets are in it by now.
      rows.map(({ id }) => ({ ...born.get(id)!, born_on: born.get(id)!.farrowed_on })),
      count,
    )
  })

  // The average is per weaning and not per piglet: two weanings of 60 and 70 give a total of 130
  // and an average of 65.
  on.read(asked.getWeaningRec, ({ pageIndex: index, pageSize: size }, who) => ({
    data: byMonth<asked.WeaningMonth>(
      ctx,
      who.farm,
      ['wean'],
      { index, size },
      {
        weaningMumPigsNum: 'count(*)',
        weaningChildPigsNum: 'sum(e.qty)',
        totalWeight: 'round(sum(e.weight), 2)',
        averageWeight: 'round(avg(e.weight), 2)',
      },
    ),
  }))
  on.read(asked.getWeaningRec_v2, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const { rows } = ofMonth<{ id: number; litter_id: number; weaningDate: string; revisability: 0 | 1 }>(
      ctx,
      who.farm,
      'wean',
      { index, size, month },
      { id: 'e.id', litter_id: 'e.litter_id', weaningDate: atMidnight, revisability: isLatest },
    )
    const weaned = new Map(
      litters(ctx, who.farm, { ids: rows.map(row => row.litter_id) }).map(litter => [litter.id, litter]),
    )
    // Just the id, the day and `revisability` come from the event; the sow and all quantities come
    // from the litter.
    const result = rows.map(({ id, litter_id, weaningDate, revisability }) => {
      const litter = weaned.get(litter_id)!
      return {
        recordId: id,
        pigId: litter.sow_id,
        nestCode: litter.code,
        weaningDate,
        weaningQty: litter.wean_qty,
        weaningWeight: litter.wean_weight,
        normalNumber: litter.normal,
        weakNumber: litter.weak,
        totalWeight: litter.weight,
        nestDeathNum: litter.died,
        nestSaleNum: litter.sold,
        nestTransOutNum: litter.out,
        nestTransInNum: litter.in,
        revisability,
      }
    })
    return { data: { result } }
  })

  on.read(asked.getBoardRecMonth, ({ currPage: index, pageSize: size }, who) => ({
    data: {
      result: byMonth<asked.BoardMonth>(ctx, who.farm, ['foster'], { index, size }, { recCount: 'count(*)' }),
    },
  }))
  // `litter_id` is the litter that gives piglets and `to_id` the one that takes them. Each leads
  // to its own sow, hence `sow` is joined twice under two names.
  on.read(asked.getBoardRecDetail, ({ currPage: index, pageSize: size, yearMonth: month }, who) => {
    const { rows, pages } = ofMonth<asked.BoardRecord>(
      ctx,
      who.farm,
      'foster',
      { index, size, month },
      {
        boardQty: 'e.qty',
        recTime: atMidnight,
        srcNestPigEartag: 'giver.tag',
        nestPigEartag: 'taker.tag',
        reason: `coalesce(e.text, '')`,
      },
      `join litter g on g.id = e.litter_id join sow giver on giver.id = g.sow_id
         join litter t on t.id = e.to_id join sow taker on taker.id = t.sow_id`,
    )
    return { data: { result: rows, totalPage: pages } }
  })
  on.read(asked.getTransferWaitList, ({ currPage, pageSize }, who) => {
    const waiting = litters(ctx, who.farm, { suckling: true, live: true }).filter(litter => litter.wait)
    // The count is that of all waiting litters, not of this page: 12 waiting at 10 a page give 12
    // on both pages. Only an empty page turns it into 0.
    const result = pageOf(waiting, currPage, pageSize).map(litter => ({
      parentEarTag: litter.tag,
      pigId: litter.sow_id,
      currentNumber: litter.live,
      infantCode: litter.code,
      birthday: litter.born_on,
    }))
    // The page ends its list at a count of 0.
    return { data: { count: result.length && waiting.length, result } }
  })

  // Rows of other kinds add 0, and `total` gives 0 where `sum` could give null. A month with 5
  // sold and deaths of 1 and 2 shows 5, 0 and 3.
  const headsOf = (kind: Kind) => `total(iif(e.kind = '${kind}', e.qty, 0))`
  on.read(asked.getDepartureSummary, ({ pageIndex: index, pageSize: size }, who) => ({
    data: byMonth<asked.DepartureMonth>(
      ctx,
      who.farm,
      ['sale', 'cull', 'death'],
      { index, size },
      { saleCount: headsOf('sale'), ttCount: headsOf('cull'), deathCount: headsOf('death') },
    ),
  }))
  // Piglets leave with a `litter_id` and no `sow_id`, so an inner join would lose their sales and
  // deaths. Their tag is null after this join, which the columns turn into an empty text.
  const departed = 'left join sow s on s.id = e.sow_id'
  on.read(asked.getSaleRecDetail, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const columns = {
      earTag: `coalesce(s.tag, '')`,
      count: 'e.qty',
      pigtype: 'e.pig_kind',
      saleDate: 'e.day',
    }
    const page = { index, size, month }
    const { rows, pages } = ofMonth<asked.SaleRecord>(ctx, who.farm, 'sale', page, columns, departed)
    return { data: rows, totalPages: pages }
  })
  type Reasoned<Row> = Omit<Row, 'reason'> & { reason: number }
  // Puts the reason's text in place of its code. It serves culls and deaths; sales are recorded
  // without a reason and don't pass through here.
  const named = <Row extends { reason: number }>(rows: Row[]) =>
    rows.map(row => ({ ...row, reason: reasonText(row.reason) }))
  on.read(asked.getTTrec, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const columns = { eartag1: 's.tag', count: 'e.qty', ttDate: atMidnight, reason: 'e.reason' }
    const page = { index, size, month }
    // A cull always names its sow, so the inner join loses no row here, unlike for sales and
    // deaths.
    const { rows, pages } = ofMonth<Reasoned<asked.CullRecord>>(ctx, who.farm, 'cull', page, columns, sowOf)
    return { data: named(rows), totalPages: pages }
  })
  on.read(asked.getDeathPigDetail, ({ pageIndex: index, pageSize: size, yearMonth: month }, who) => {
    const columns = {
      eartag: `coalesce(s.tag, '')`,
      deathCount: 'e.qty',
      pigtype: 'e.pig_kind',
      deathDate: atMidnight,
      reason: 'e.reason',
    }
    const page = { index, size, month }
    const { rows, pages } = ofMonth<Reasoned<asked.DeathRecord>>(
      ctx,
      who.farm,
      'death',
      page,
      columns,
      departed,
    )
    return { data: named(rows), totalPages: pages }
  })
}
