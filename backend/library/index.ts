import type { Context } from '../core/context'
import { inOneStep } from '../core/database'
import { writeArticles } from './articles'
import { stockShelves } from './goods'

/** Goods and articles, once in every data file: those that are older than the mall get them at their next start. */
export function fillLibrary(ctx: Context) {
  if (ctx.db.prepare("select 1 from setting where key = 'library'").get()) return
  inOneStep(ctx.db, () => {
    stockShelves(ctx)
    writeArticles(ctx)
    ctx.db.prepare("insert into setting (key, value) values ('library', '1')").run()
  })
}
