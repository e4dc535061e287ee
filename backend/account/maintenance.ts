/*
 * Keeps maintenance mode as the mere presence of a `setting` row: its value isn't read, and
 * switching on replaces it.
 */
import type { Context } from '../core/context'

export const isUnderMaintenance = (ctx: Context) =>
  ctx.db.prepare("select 1 from setting where key = 'maintenance'").get() !== undefined

export function setMaintenance(ctx: Context, on: boolean) {
  ctx.db.prepare("delete from setting where key = 'maintenance'").run()
  if (on) ctx.db.prepare("insert into setting (key, value) values ('maintenance', '1')").run()
}
