/*
 * Fills a test farm with sows, litters and batches. Calling `animals` creates one nursery house,
 * which the functions it returns share, along with a counter that names the pens. Each animal gets
 * its row first and then an event that carries its id.
 */
import { BatchStage, HouseType, Stage } from '@contract/codes'
import { dayNumber } from '../core/dates'
import type { TestBackend } from '../core/testing'
import { addEvent, type NewEvent } from '../model/events'

/** Animals for tests that aren't about how they came to the farm. */
export function animals({ ctx }: TestBackend, who: { account: number; farm: number }) {
  const insert = (sql: string, ...values: unknown[]) =>
    Number(ctx.db.prepare(sql).run(...values).lastInsertRowid)
  const house = insert(
    "insert into house (farm, type, name) values (?, ?, '保育1舍')",
    who.farm,
    HouseType.Nursery,
  )
  const write = (event: NewEvent) => addEvent(ctx, { ...who, role: 'ORG_PG_ADMIN' }, event)
  let pens = 0

  // By default a gilt that came today. `entered` can differ from `since`, which matters for yearly
  // items: they skip sows that came after the due day.
  const sow = (tag: string, stage: number = Stage.Gilt, since = ctx.today(), entered = since) => {
    const id = insert(
      'insert into sow (farm, tag, breed, entered_on) values (?, ?, 1, ?)',
      who.farm,
      tag,
      entered,
    )
    write({ kind: 'enter', day: since, sow_id: id, stage, house_id: house })
    return id
  }
  return {
    write,
    sow,
    /** A suckling litter, with its sow. */
    litter(tag: string, born: string, piglets: number) {
      const mother = sow(tag, Stage.Pregnant, '2026-01-01')
      const id = insert(
        `insert into litter (farm, sow_id, code, normal, weak, dead, mummy) values (?, ?, ?, ?, 0, 0, 0)`,
        who.farm,
        mother,
        `${tag}-1`,
        piglets,
      )
      const farrow = write({
        kind: 'farrow',
        day: born,
        sow_id: mother,
        litter_id: id,
        stage: Stage.Lactating,
      })
      // Litter and farrowing refer to each other, so this link can only be set once the event
      // exists.
      ctx.db.prepare('update litter set farrow_id = ? where id = ?').run(farrow, id)
      return { id, sow: mother }
    },
    /** Nursery pigs in a pen of their own. */
    batch(born: string, heads: number) {
      const pen = insert('insert into pen (house_id, name) values (?, ?)', house, String(++pens))
      // Stage and opening are of today, whatever the birth. Here `born_on` is a day number, not a
      // text.
      const id = insert(
        'insert into batch (farm, pen_id, code, stage, stage_on, opened_on, born_on) values (?, ?, ?, ?, ?, ?, ?)',
        who.farm,
        pen,
        `保1-${pens}`,
        BatchStage.Nursery,
        ctx.today(),
        ctx.today(),
        dayNumber(born),
      )
      // The row holds no heads; they come with this event.
      write({ kind: 'buy', day: ctx.today(), to_id: id, qty: heads })
      return { id, pen }
    },
  }
}
