import { expect, it } from 'vitest'
import { testBackend } from '../core/testing'
import { addEvent } from './events'
import { herd, sowNow } from './sows'

it('the herd in memory follows every write, and forgets one that was undone', () => {
  const { ctx, login } = testBackend([])
  const { farm, account } = login()
  const who = { farm, account, role: 'ORG_PG_ADMIN' } as const
  const add = (tag: string) => {
    const { lastInsertRowid } = ctx.db
      .prepare("insert into sow (farm, tag, breed, entered_on) values (?, ?, 1, '2026-06-01')")
      .run(farm, tag)
    addEvent(ctx, who, { kind: 'enter', day: '2026-06-01', sow_id: Number(lastInsertRowid), stage: 1 })
    return Number(lastInsertRowid)
  }
  const tags = () => herd(ctx, farm).map(sow => `${sow.tag} ${sow.stage}`)
  const sow = add('A9')
  expect(tags()).toEqual(['A9 1'])

  const undone = ctx.db.transaction(() => {
    add('A1')
    addEvent(ctx, who, { kind: 'mating', day: '2026-06-10', sow_id: sow, stage: 3 })
    expect(tags()).toEqual(['A1 1', 'A9 3'])
    throw new Error('refused')
  })
  expect(undone).toThrow('refused')
  expect(tags()).toEqual(['A9 1'])

  add('A10')
  ctx.db.prepare("update sow set tag = 'A2' where id = ?").run(sow)
  expect(tags()).toEqual(['A2 1', 'A10 1'])
  expect(herd(ctx, farm)[0]).toEqual(sowNow(ctx, farm, sow))
})
