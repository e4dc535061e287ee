import { stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import type { Context } from '../core/context'
import { pageOf } from '../core/paging'
import type { Service } from '../core/server'
import { lastStage } from '../model/events'
import { litters, meanBirthWeight } from '../model/litters'

interface Entry {
  id: number
  kind: string
  day: string
  stage: number | null
  /** The stage she was in before. */
  before: number | null
  text: string | null
  litter_id: number | null
  operator: string
}

/** What happened to a sow since she last began as a gilt, newest first. */
const entries = (ctx: Context, farm: number, sow: number | null) =>
  ctx.db
    .prepare(
      `select e.id, e.kind, e.day, e.stage, e.text, e.litter_id, coalesce(nullif(a.name, ''), a.mobile, '') operator,
         ${lastStage('stage', 'e.sow_id', 'e.id')} before
       from event e join sow s on s.id = e.sow_id left join account a on a.id = e.account_id
       where e.sow_id = ? and s.farm = ? and e.id > s.fresh_from and e.void = 0
       order by e.day desc, e.id desc`,
    )
    .all(sow, farm) as Entry[]

export const sowHistory: Service = (on, ctx) => {
  const littersOf = (farm: number, pigId: number | null, kind: string) => {
    const hers = litters(ctx, farm, { sow: pigId })
    return entries(ctx, farm, pigId)
      .filter(entry => entry.kind === kind)
      .map(entry => ({ day: entry.day, litter: hers.find(({ id }) => id === entry.litter_id)! }))
  }

  on.read(asked.getSinglePigBreedRec, ({ pigId, pageIndex, pageSize }, who) => ({
    data: pageOf(
      entries(ctx, who.farm, pigId).filter(entry => entry.kind === 'mating'),
      pageIndex,
      pageSize,
    ).map(({ text, day, before }) => ({
      malepigid: text ?? '',
      breedDate: day,
      statusBeforeBreed: stageName(before),
    })),
  }))
  on.read(asked.getSinglePigBornRec, ({ pigId, pageIndex, pageSize }, who) => ({
    data: pageOf(littersOf(who.farm, pigId, 'farrow'), pageIndex, pageSize).map(({ day, litter }) => ({
      bornDate: day,
      normalNumber: litter.normal,
      weakNumber: litter.weak,
      deathNumber: litter.dead,
      mummyNumber: litter.mummy,
      averageWeight: meanBirthWeight(litter),
    })),
  }))
  on.read(asked.getSinglePigWeaningRec, ({ pigId, pageIndex, pageSize }, who) => ({
    data: pageOf(littersOf(who.farm, pigId, 'wean'), pageIndex, pageSize).map(({ day, litter }) => ({
      weaningDate: day,
      count: litter.wean_qty,
      totalWeight: litter.wean_weight,
    })),
  }))
  on.read(asked.getChangeMilestoneRec, ({ pigId, pageIndex, pageSize }, who) => ({
    data: {
      result: pageOf(
        // Her first entry begins a stage, but changes none.
        entries(ctx, who.farm, pigId).filter(({ stage, before }) => stage !== null && before !== null),
        pageIndex,
        pageSize,
      ).map(({ day, before, stage, operator }) => ({
        changeTime: `${day} 00:00:00`,
        from: stageName(before),
        to: stageName(stage),
        opr: operator,
      })),
    },
  }))
}
