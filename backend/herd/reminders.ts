/*
 * Answers two questions about a farm's reminders: how many sows each enabled one speaks of, and
 * how the whole list, disabled ones included, is shown to the client. The count goes through the
 * herd once, testing each sow against predicates that are built beforehand with the farm's cycle
 * days.
 */
import * as asked from '@contract/home'
import type { Context } from '../core/context'
import type { Service } from '../core/server'
import { cycleDays, isCheck, reminders, speaksOf } from '../model/duties'
import { herd } from '../model/sows'

/** The home tab's tiles: how many sows each reminder speaks of today. */
export function alerts(ctx: Context, farm: number) {
  const days = cycleDays(ctx, farm)
  const tiles = reminders(ctx, farm)
    .filter(reminder => reminder.enabled)
    .map(reminder => ({ reminder, names: speaksOf(ctx, days, reminder), qty: 0 }))
  // One sow can raise several tiles, and a tile that no sow matches stays in the answer with 0.
  for (const sow of herd(ctx, farm)) for (const tile of tiles) if (tile.names(sow)) tile.qty++
  return Object.fromEntries(tiles.map(({ reminder, qty }) => [reminder.id, { rmdName: reminder.name, qty }]))
}

export const reminding: Service = (on, ctx) => {
  on.read(asked.listUnitRmd, (_input, who) => {
    // Both createTime and updateTime get this value.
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
        description: isCheck(reminder) ? reminder.text : `${reminder.text}，只作提醒，不用登记`,
        isEnabled: reminder.enabled,
        priority: 0,
        createTime: createdAt,
        updateTime: createdAt,
      })),
    }
  })
}
