/*
 * Handles daily check-ins and shows an account its points. Both the reward and the sign-in
 * overview rest on runUpTo, which counts consecutive days from the stored check-ins; totals and
 * the paged list come from the movements.
 */
import { checkIn, pointsList, signDays } from '@contract/points'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { movements, pointsOf } from './movements'

const WEEK = 7
/**
 * Days 7, 14 and 21 of a run earn 20, the others 5. Callers pass 1 or more.
 */
const pointsOnDay = (run: number) => (run % WEEK === 0 ? 20 : 5)

/** Days without a gap that end with the given one. */
function runUpTo(ctx: Context, account: number, last: string) {
  const days = ctx.db
    .prepare<[number, string], string>(
      'select day from checkin where account_id = ? and day <= ? order by day desc',
    )
    .pluck()
    .iterate(account, last)
  let run = 0
  // Newest first: with the 30th, 29th and 27th stored and the 30th as last day, the third row
  // isn't the 28th, so the run is 2. Without a row for the last day it is 0.
  for (const day of days) {
    if (day !== addDays(last, -run)) break
    run++
  }
  return run
}

/** One check-in a day; also the way in for sample data. */
export function checkInToday(ctx: Context, account: number) {
  const today = ctx.today()
  if (runUpTo(ctx, account, today)) refuse('今天已经签到')
  const points = pointsOnDay(runUpTo(ctx, account, addDays(today, -1)) + 1)
  ctx.db
    .prepare('insert into checkin (account_id, day, points, at) values (?, ?, ?, ?)')
    .run(account, today, points, ctx.now())
}

export const points: Service = (on, ctx) => {
  on.read(signDays, (_input, { account }) => {
    const today = ctx.today()
    const runToday = runUpTo(ctx, account, today)
    // Until today's check-in the run up to yesterday still stands, so it isn't shown as broken
    // during the day.
    const run = runToday || runUpTo(ctx, account, addDays(today, -1))
    const month = ctx.db.prepare<[number, string], number>(
      'select count(*) from checkin where account_id = ? and day >= ?',
    )
    // lastingDays starts again each week: a run of 7 shows 7, a run of 8 shows 1, and 0 stays 0.
    // chkToday is what today has earned or would earn.
    return {
      data: {
        isChecked: runToday > 0,
        monthHits: month.pluck().get(account, `${today.slice(0, 7)}-01`)!,
        totalPoints: pointsOf(ctx, account),
        lastingDays: run && ((run - 1) % WEEK) + 1,
        chkToday: { points: pointsOnDay(runToday || run + 1) },
      },
    }
  })

  on.ownEdit(checkIn, (_input, { account }) => checkInToday(ctx, account))

  on.read(pointsList, ({ pageIndex, pageSize }, { account }) => {
    const all = movements(ctx, account)
    // A missing or zero size becomes 10 and a negative one 1, so the division below holds.
    const size = Math.max(pageSize || 10, 1)
    return {
      data: { totalPages: Math.ceil(all.length / size), content: pageOf(all, pageIndex, size) },
    }
  })
}
