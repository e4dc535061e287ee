/*
 * Records matings and pregnancy checks, corrects the mating a sow is pregnant from, and changes
 * reminders. The handlers load the sow or reminder within the account's farm and refuse unfit
 * input before they write. Matings and checks are stored as events that carry the sow's next
 * stage, while corrections alter what is stored. The sow handlers run through `ofSow`, which puts
 * her ear tag before a refusal.
 */
import type { Taken } from '@contract/action'
import { Check, ReasonsFor, Stage } from '@contract/codes'
import * as asked from '@contract/herd'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import {
  NEWER_RECORD,
  NOT_PREGNANT,
  checkDay,
  checkHouse,
  corrected,
  ofSow,
  plainTag,
  reason,
  whole,
} from './checks'
import type { Reminder } from '../model/duties'
import { moveStage } from '../model/corrections'
import { addEvent } from '../model/events'
import { mustSow } from '../model/sows'

/** The stage she comes into after a pregnancy check; a good one changes nothing. */
const stageAfter: Record<number, number | null> = {
  [Check.Pregnant]: null,
  [Check.Aborted]: Stage.Aborted,
  [Check.Returned]: Stage.Returned,
  [Check.Empty]: Stage.Empty,
}

/**
 * Covers two cases. Without a test result the sow must be neither pregnant nor lactating. With
 * one, she is mated again after a failed pregnancy: she must still be recorded as pregnant, and
 * the result has to be Returned or Empty.
 */
export function mate(
  ctx: Context,
  who: Who,
  input: Omit<Taken<typeof asked.addBreedRec>, 'unitId' | 'statusBeforeBreed' | 'abortionReasonId'>,
) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const failed = input.testResult
  if (!failed && (sow.stage === Stage.Pregnant || sow.stage === Stage.Lactating))
    refuse('该母猪正在妊娠或哺乳')
  if (failed && sow.stage !== Stage.Pregnant) refuse(NOT_PREGNANT)
  if (failed && failed !== Check.Returned && failed !== Check.Empty) refuse('请选择返情或鉴定空怀')
  // The day may equal the one on which her present stage began, but not precede it.
  const day = checkDay(ctx, input.breedDate, sow.since)
  const house_id = checkHouse(ctx, who.farm, input.locationId)
  // Shared by both events, so they carry the same day and moment. The check goes in before the
  // mating, which leaves her pregnant again.
  const written = { day, sow_id: sow.id, at: ctx.now() }
  // The failed pregnancy stays on record, and a return is counted.
  if (failed) addEvent(ctx, who, { kind: 'check', ...written, result: failed, stage: stageAfter[failed] })
  const text = plainTag(input.malepigid)
  addEvent(ctx, who, { kind: 'mating', ...written, stage: Stage.Pregnant, house_id, text })
}

/** The request names only the sow: it means the mating from which she is pregnant now. */
function changeMating(ctx: Context, who: Who, input: Taken<typeof asked.modifyBreedRec>) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const mating = ctx.db
    .prepare<[number], { kind: string; boar: string }>(
      "select kind, coalesce(text, '') boar from event where id = ?",
    )
    .get(sow.basis)!
  // `sow.basis` is the event that her present stage rests on. A form opened on an earlier record,
  // or a sow whose stage comes from something other than a mating, is refused.
  if (input.recordId !== sow.basis || mating.kind !== 'mating') refuse(NEWER_RECORD)
  const form = corrected(
    input,
    { breedDate: sow.since, malepigid: mating.boar },
    { breedDate: `配种日期已改为${sow.since}`, malepigid: `公猪耳标已改为${mating.boar || '空'}` },
  )
  // No earliest day is passed, because `sow.since` is the very date being corrected and may move
  // back.
  moveStage(ctx, sow, checkDay(ctx, form.breedDate))
  ctx.db.prepare('update event set text = ? where id = ?').run(plainTag(form.malepigid), sow.basis)
}

export function checkPregnancy(
  ctx: Context,
  who: Who,
  input: Omit<Taken<typeof asked.addPregnancyTest>, 'unitId'>,
) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  if (sow.stage !== Stage.Pregnant) refuse(NOT_PREGNANT)
  const result = input.testResult!
  // A null result is refused here too: `in` looks for the key 'null', which the table lacks.
  if (!(result in stageAfter)) refuse('请选择孕检结果')
  // A reason is demanded only for an abortion; with other results whatever was sent is dropped and
  // null is stored.
  const cause =
    result === Check.Aborted ? reason(input.abortionReasonId, ReasonsFor.Abortion, '请选择流产原因') : null
  const day = checkDay(ctx, input.pregnancyTestDate, sow.since)
  const house_id = checkHouse(ctx, who.farm, input.locationId)
  const stage = stageAfter[result]
  addEvent(ctx, who, { kind: 'check', day, sow_id: sow.id, stage, house_id, result, reason: cause })
}

function changeReminder(ctx: Context, who: Who, input: Taken<typeof asked.updateUnitRmd>) {
  const reminder = ctx.db
    .prepare<[number | null, number], Pick<Reminder, 'id' | 'type' | 'days' | 'enabled'>>(
      'select id, type, days, enabled from reminder where id = ? and farm = ?',
    )
    .get(input.rmdId, who.farm)
  if (!reminder) return refuse('没有找到该提醒')
  const form = corrected(
    input,
    { isEnabled: reminder.enabled, intervalDays: reminder.days },
    {
      isEnabled: `该提醒已${reminder.enabled ? '开启' : '关闭'}`,
      intervalDays: `该提醒已改为${Math.abs(reminder.days)}天`,
    },
  )
  // The sign that was sent doesn't matter, as the type decides it on saving: for type 0 both 3 and
  // -3 are stored as -3, for other types as 3.
  const days = Math.abs(whole(form.intervalDays, -250, 250, '天数'))
  // Null passes through to `coalesce` in the update, which then keeps the stored value; the same
  // goes for `enabled`.
  const effect = input.effectDays === null ? null : whole(input.effectDays, 1, 250, '天数')
  const enabled = form.isEnabled === null ? null : Number(form.isEnabled !== 0)
  // A reminder of type 0 comes before the expected day, so its days are negative.
  ctx.db
    .prepare(
      'update reminder set days = ?, effect = coalesce(?, effect), enabled = coalesce(?, enabled) where id = ?',
    )
    .run(reminder.type === 0 ? -days : days, effect, enabled, reminder.id)
}

export const breeding: Service = (on, ctx) => {
  on.farmWrite(asked.addBreedRec, ofSow(ctx, mate))
  on.farmEdit(asked.modifyBreedRec, ofSow(ctx, changeMating))
  on.farmWrite(asked.addPregnancyTest, ofSow(ctx, checkPregnancy))
  // No sow is involved whose tag could head a refusal, so this one goes without `ofSow`.
  on.farmEdit(asked.updateUnitRmd, (input, who) => changeReminder(ctx, who, input))
}
