/*
 * Drives the remembered herd with real writes to a test database and checks what readers then get.
 * Each test starts from its own farm, whose triggers are set before the first write, then reads
 * the herd as "tag stage" pairs before, within or after a step. Steps that throw are rolled back,
 * and the next read must show the rows as they were.
 */
import { expect, it } from 'vitest'
import { Stage } from '@contract/codes'
import { inOneRead, inOneStep } from '../core/database'
import { testBackend } from '../core/testing'
import { addEvent } from './events'
import { herdReader, watchHerds } from './memory'
import { everySow, herd, sowNow } from './sows'

function farmInMemory() {
  const { ctx, login } = testBackend([])
  const { farm, account } = login()
  const who = { farm, account, role: 'ORG_PG_ADMIN' } as const
  // Must come before any step is open: within one no triggers are set, and readers would bypass
  // the memory.
  watchHerds(ctx.db)
  return {
    ctx,
    farm,
    who,
    add(tag: string, house: number | null = null) {
      const { lastInsertRowid } = ctx.db
        .prepare("insert into sow (farm, tag, breed, entered_on) values (?, ?, 1, '2026-06-01')")
        .run(farm, tag)
      const sow_id = Number(lastInsertRowid)
      // Without an event that gives a stage, the herd's query would not find the sow.
      addEvent(ctx, who, { kind: 'enter', day: '2026-06-01', sow_id, stage: 1, house_id: house })
      return sow_id
    },
    tags: () => herd(ctx, farm).map(sow => `${sow.tag} ${sow.stage}`),
    undone(work: () => void) {
      const step = ctx.db.transaction(() => {
        work()
        throw new Error('refused')
      })
      // A failed expectation inside `work` throws another message, so it fails here too.
      expect(step).toThrow('refused')
    },
  }
}

it('the herd in memory follows every write, and forgets one that was undone', () => {
  const { ctx, farm, who, add, tags, undone } = farmInMemory()
  const sow = add('A9')
  expect(tags()).toEqual(['A9 1'])

  undone(() => {
    add('A1')
    addEvent(ctx, who, { kind: 'mating', day: '2026-06-10', sow_id: sow, stage: 3 })
    // This read stores rows that are then undone; only the marks it leaves make the next read
    // derive them anew.
    expect(tags()).toEqual(['A1 1', 'A9 3'])
  })
  expect(tags()).toEqual(['A9 1'])

  add('A10')
  ctx.db.prepare("update sow set tag = 'A2' where id = ?").run(sow)
  expect(tags()).toEqual(['A2 1', 'A10 1'])
  expect(herd(ctx, farm)[0]).toEqual(sowNow(ctx, farm, sow))
})

it('what is read in a row is remembered, but for a step in it that was undone', () => {
  const { ctx, farm, add, tags } = farmInMemory()
  add('A9')
  const rows = inOneRead(ctx.db, () => herd(ctx, farm))
  // `toBe` asks for the very same array, which proves that nothing was derived again.
  expect(herd(ctx, farm)).toBe(rows)

  const refused = () => {
    add('A1')
    expect(tags()).toEqual(['A1 1', 'A9 1'])
    throw new Error('refused')
  }
  inOneRead(ctx.db, () => expect(() => inOneStep(ctx.db, refused)).toThrow('refused'))
  expect(tags()).toEqual(['A9 1'])
})

it('a farm that is first asked for within an undone step keeps nothing of it', () => {
  const { ctx, farm, add, tags, undone } = farmInMemory()
  const house = Number(
    ctx.db.prepare("insert into house (farm, type, name) values (?, 1, '后备1舍')").run(farm).lastInsertRowid,
  )
  add('A9', house)
  undone(() => {
    add('A1')
    ctx.db.prepare("update house set name = '后备2舍'").run()
    expect(tags()).toEqual(['A1 1', 'A9 1'])
    // A1 sorts first, so index 1 is A9.
    expect(herd(ctx, farm)[1].house_name).toBe('后备2舍')
  })
  expect(tags()).toEqual(['A9 1'])
  expect(herd(ctx, farm)[0].house_name).toBe('后备1舍')
})

it('a sow that has left is found by her card alone', () => {
  const { ctx, farm, who, add, tags } = farmInMemory()
  const sow = add('A1')
  add('A2')
  expect(tags()).toEqual(['A1 1', 'A2 1'])
  addEvent(ctx, who, { kind: 'sale', day: '2026-06-10', sow_id: sow, stage: Stage.Sold })
  expect(tags()).toEqual(['A2 1'])
  // The departed follow the herd, so A1 comes last despite its tag.
  expect(everySow(ctx, farm).map(({ tag }) => tag)).toEqual(['A2', 'A1'])
})

it('a large herd is derived in parts, and what is entered meanwhile counts', async () => {
  const { ctx, farm, add, tags } = farmInMemory()
  const first = add('A1')
  // With 1000 sows a part, 2500 take two parts; the last 500 are left to the reader.
  for (let number = 2; number <= 2500; number++) add(`A${number}`)
  const whole = herdReader(ctx)(farm)
  let isWhole = false
  void whole.then(() => (isWhole = true))
  await new Promise(setImmediate)
  expect(isWhole).toBe(false)
  ctx.db.prepare("update sow set tag = 'B' where id = ?").run(first)
  add('C')
  await whole
  expect(tags()).toHaveLength(2501)
  // Shorter tags come first: B and C, then A2.
  expect(tags().slice(0, 3)).toEqual(['B 1', 'C 1', 'A2 1'])
})
