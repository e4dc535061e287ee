import type { Context } from './core/context'
import { makeSampleFarm } from './sample'

/** What a new data file holds before the first log-in: all of it, or nothing when the start was cut off. */
export function prepareData(ctx: Context) {
  ctx.db.transaction(() => {
    if (ctx.db.prepare("select 1 from setting where key = 'prepared'").get()) return
    if (ctx.settings.sampleFarm) makeSampleFarm(ctx)
    ctx.db.prepare("insert into setting (key, value) values ('prepared', '1')").run()
  })()
}
