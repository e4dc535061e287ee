/*
 * Plays check-ins and orders over a movable clock and reads the results through the API. One test
 * follows a week's run across the end of a month, the other the return of points from orders.
 */
import { expect, it } from 'vitest'
import { testBackend } from '../core/testing'
import { points } from '.'

it('a check-in a day earns 5 points, 20 on every seventh, and a gap starts a new run', async () => {
  const back = testBackend([points])
  const user = back.login()
  const checkIn = () => user.get('/api/chkin/v1/checkin/flgj?')
  const now = async () => (await user.get('/api/chkin/v1/get-sign-days/flgj?')).data

  // Seven days in a row: six times 5 and once 20 make the 50 points expected below.
  for (let day = 24; day <= 30; day++) {
    back.setDay(`2026-06-${day}`)
    expect(await checkIn()).toMatchObject({ result: 1 })
  }
  expect(await checkIn()).toEqual({ result: 0, msg: '今天已经签到' })
  expect(await now()).toEqual({
    isChecked: true,
    monthHits: 7,
    totalPoints: 50,
    lastingDays: 7,
    chkToday: { points: 20 },
  })
  // A new month resets monthHits, but the run of 7 still stands. Today would be its eighth day,
  // hence 5 points.
  back.setDay('2026-07-01')
  expect(await now()).toMatchObject({
    isChecked: false,
    monthHits: 0,
    lastingDays: 7,
    chkToday: { points: 5 },
  })
  // The 1st passed without a check-in, so nothing is left of the run.
  back.setDay('2026-07-02')
  expect(await now()).toMatchObject({ lastingDays: 0 })
})

it('points spent on an order come back when it expires unpaid or is refunded', async () => {
  const back = testBackend([points])
  const user = back.login()
  const order = (sn: string, paid: number | null, refund: number | null) =>
    back.ctx.db
      .prepare(
        `insert into mall_order (sn, account_id, deal_id, lines, address, memo, qty, total, points, deduction, made_at,
           paid_at, refund_at) values (?, ?, 1, '[]', '{}', '', 1, 10, 100, 1, ?, ?, ?)`,
      )
      .run(sn, user.account, back.ctx.now(), paid, refund)
  // The orders name a deal that this test never creates.
  back.ctx.db.pragma('foreign_keys = off')
  const now = back.ctx.now()
  order('unpaid', null, null)
  order('paid', now, null)
  order('refunded', now, now)
  const list = async (pageIndex: number) =>
    (await user.get(`/api/points/v1/list/flgj?pageIndex=${pageIndex}&pageSize=2`)).data

  // Nothing has come back yet, not even for the refunded order, so three deductions fill two pages
  // of two.
  expect(await list(1)).toMatchObject({ totalPages: 2, content: [{ points: -100 }, { points: -100 }] })
  // Exactly the moment of expiry, which already counts.
  back.wait(30 * 60_000)
  expect((await list(1)).content).toEqual([
    { eventType: 2, eventName: '商城订单退还', points: 100, recTime: now + 30 * 60_000 },
    { eventType: 2, eventName: '商城订单退还', points: 100, recTime: now + 2 * 60_000 },
  ])
  // Three deductions of 100 and two returns.
  expect((await user.get('/api/chkin/v1/get-sign-days/flgj?')).data.totalPoints).toBe(-100)
})
