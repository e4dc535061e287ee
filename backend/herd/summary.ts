/*
 * Serves the home tab: its head counts, reminders, disease tiles and unread messages. The figures
 * are computed afresh from the models on request, for the farm of whoever asks, and the read of
 * unread chat messages stands apart so that it can be asked for alone.
 */
import { BatchStage, roles } from '@contract/codes'
import * as asked from '@contract/home'
import type { HomeFigures } from '@contract/home'
import { unreadMessages } from '../chat'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import type { Service } from '../core/server'
import { diseaseSummary } from '../disease/records'
import { vetUnread } from '../disease/vet'
import { batches } from '../model/batches'
import { litters } from '../model/litters'
import { sowCounts } from '../model/sows'
import { alerts } from './reminders'

/** 0..3 by the days of the last seven on which the farm wrote a record. */
function activeDegree(ctx: Context, farm: number) {
  const wrote = ctx.db.prepare('select 1 from event where farm = ? and at >= ? and at < ? limit 1')
  // Without a zone suffix the text is parsed as local time, so days begin at the server's
  // midnight.
  const midnight = (daysAgo: number) => Date.parse(`${addDays(ctx.today(), -daysAgo)}T00:00:00`)
  // A day runs from its own midnight up to, but not including, the next; for today (0) the end is
  // midnight(-1), tomorrow's.
  const days = [0, 1, 2, 3, 4, 5, 6].filter(ago => wrote.get(farm, midnight(ago), midnight(ago - 1))).length
  // One or two days give 1, three or four give 2, and five to seven give 3; seven would round up
  // to 4 without the cap.
  return Math.min(Math.ceil(days / 2), 3)
}

const sum = <Row>(rows: readonly Row[], heads: (row: Row) => number) =>
  rows.reduce((total, row) => total + heads(row), 0)

function homeFigures(ctx: Context, farm: number): HomeFigures {
  const sows = sowCounts(ctx, farm)
  const piglets = (suckling: boolean) =>
    sum(litters(ctx, farm, { suckling, live: true }), litter => litter.live)
  const heads = (stage: number) => sum(batches(ctx, farm, { stage }), batch => batch.cur)
  return {
    sowQty: sows.all,
    reserveSowQty: sows.reserve,
    wait4deliverySowQty: sows.pregnant,
    lactationSowQty: sows.lactating,
    nonpregnantSowQty: sows.empty,
    lactationChildQty: piglets(true),
    fullGrownQty: piglets(false),
    childcareQty: heads(BatchStage.Nursery),
    fattenQty: heads(BatchStage.Fattening),
    activeDegree: activeDegree(ctx, farm),
  }
}

export const summary: Service = (on, ctx) => {
  on.read(asked.getHomeSummary, (_input, who) => ({
    data: homeFigures(ctx, who.farm),
    alerts: alerts(ctx, who.farm),
    summary: diseaseSummary(ctx, who.farm),
    diseaseReply: vetUnread(ctx, who),
    Role: [{ role_code: who.role, role_name: roles[who.role] }],
  }))
  on.read(asked.userUnread, (_input, who) => ({ data: { chatMessage: unreadMessages(ctx, who) } }))
}
