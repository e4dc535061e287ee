/*
 * Drives the daily bound of an account with real rows in a scratch table, up to each of its two
 * limits and past it, then moves the day on to see the counts start afresh.
 */
import { expect, it } from 'vitest'
import { allowance } from './allowance'
import { testBackend } from './testing'

it('an account writes 10,000 entries or 300,000 rows a day, and others go on', () => {
  const back = testBackend([])
  const allowed = allowance(back.ctx)
  const [busy, bulky, other] = [1, 2, 3].map(account => ({ account, farm: 1, role: 'ORG_PIG_OPR' }) as const)
  back.ctx.db.exec('create table note (text)')
  const rows = back.ctx.db.prepare(`insert into note with recursive n(i) as
    (select 1 union all select i + 1 from n where i < ?) select i from n`)
  const write = (who: typeof busy, count: number) => {
    try {
      return allowed(who, () => rows.run(count).changes)
    } catch (error) {
      return (error as Error).message
    }
  }
  for (let times = 0; times < 10_000; times++) write(busy, 1)
  expect(write(busy, 1)).toBe('一个账号一天最多提交10000次，请明天再提交')
  write(bulky, 200_000)
  expect(write(bulky, 200_000)).toBe('一个账号一天最多提交300000条记录，请明天再提交')
  // The refused 200,000 rows would have made 400,000 and weren't booked, so the account still
  // stands at 200,000 and one more row fits.
  expect([write(bulky, 1), write(other, 1)]).toEqual([1, 1])
  back.setDay('2026-06-16')
  expect([write(busy, 1), write(bulky, 200_000)]).toEqual([1, 200_000])
})
