/*
 * Serves the history pages of one sow: matings, births, weanings and changes of stage. All four go
 * through one paged query that keeps to her own farm, leaves out void events and those up to her
 * last fresh start, and takes a further SQL condition. Births and weanings then look up the
 * litters that their events point to.
 */
import type { Taken } from '@contract/action'
import { stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { pageSize as sizeOf, rowsBefore } from '../core/paging'
import type { Service } from '../core/server'
import { lastStage } from '../model/events'
import { litters, meanBirthWeight } from '../model/litters'

interface Entry {
  day: string
  /**
   * Null for an event that sets no stage; changesStage filters those out.
   */
  stage: number | null
  /** The stage she was in before. */
  before: number | null
  text: string | null
  /**
   * Births and weanings are expected to carry one, so littersOf reads it without a null check.
   */
  litter_id: number | null
  operator: string
}
type Page = Pick<Taken<typeof asked.getSinglePigBreedRec>, 'pigId' | 'pageIndex' | 'pageSize'>

// Her first entry begins a stage, but changes none.
const changesStage = `e.stage is not null
  and e.id > (select min(id) from event where sow_id = @sow and stage is not null and void = 0)`

/** What happened to a sow since she last began as a gilt, newest first. */
const entries = (ctx: Context, farm: number, { pigId, pageIndex, pageSize }: Page, which: string) =>
  prepared(
    ctx.db,
    `select e.day, e.stage, e.text, e.litter_id, coalesce(nullif(a.name, ''), a.mobile, '') operator,
       ${lastStage('stage', 'e.sow_id', 'e.id')} before
     from (select e.* from event e join sow s on s.id = e.sow_id
       where e.sow_id = @sow and s.farm = @farm and e.id > s.fresh_from and e.void = 0 and ${which}
       order by e.day desc, e.id desc limit @size offset @from) e
     left join account a on a.id = e.account_id order by e.day desc, e.id desc`,
  ).all({
    sow: pigId,
    farm,
    size: sizeOf(pageSize),
    from: rowsBefore(pageIndex, pageSize),
  }) as Entry[]

export const sowHistory: Service = (on, ctx) => {
  // The kind is spliced into the SQL text, so it must stay one of these fixed words and not become
  // user input.
  function littersOf(farm: number, page: Page, kind: 'farrow' | 'wean') {
    const hers = entries(ctx, farm, page, `e.kind = '${kind}'`)
    // One call fetches the litters of the whole page. The result is mapped by id because the order
    // must be that of the entries, newest first, and not that of the litters.
    const found = litters(ctx, farm, { ids: hers.map(entry => entry.litter_id!) })
    const byId = new Map(found.map(litter => [litter.id, litter]))
    return hers.map(({ day, litter_id }) => ({ day, litter: byId.get(litter_id!)! }))
  }

  on.read(asked.getSinglePigBreedRec, (page, who) => ({
    data: entries(ctx, who.farm, page, "e.kind = 'mating'").map(({ text, day, before }) => ({
      malepigid: text ?? '',
      breedDate: day,
      statusBeforeBreed: stageName(before),
    })),
  }))
  on.read(asked.getSinglePigBornRec, (page, who) => ({
    data: littersOf(who.farm, page, 'farrow').map(({ day, litter }) => ({
      bornDate: day,
      normalNumber: litter.normal,
      weakNumber: litter.weak,
      deathNumber: litter.dead,
      mummyNumber: litter.mummy,
      averageWeight: meanBirthWeight(litter),
    })),
  }))
  on.read(asked.getSinglePigWeaningRec, (page, who) => ({
    data: littersOf(who.farm, page, 'wean').map(({ day, litter }) => ({
      weaningDate: day,
      count: litter.wean_qty,
      totalWeight: litter.wean_weight,
    })),
  }))
  // Events are kept by day alone, so the time of each change is given as midnight.
  on.read(asked.getChangeMilestoneRec, (page, who) => ({
    data: {
      result: entries(ctx, who.farm, page, changesStage).map(({ day, before, stage, operator }) => ({
        changeTime: `${day} 00:00:00`,
        from: stageName(before),
        to: stageName(stage),
        opr: operator,
      })),
    },
  }))
}
