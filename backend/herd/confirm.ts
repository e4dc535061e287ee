/*
 * Confirms to-dos in bulk: one kind, one day and one set of answers are applied to each sow or
 * batch in `input.obj`. For a sow, `checkDuty` makes sure that the to-do is still open, and
 * `confirm` then passes the answers to the function that books such work. A nursery batch is
 * checked against its duty and goes to `finishBatch`. Sows and batches are read inside the loop,
 * so each is judged by what the ones before it have left behind. Refusals aren't caught here.
 */
import type { Given, Taken } from '@contract/action'
import { Due, Heat, inHerd, Overdue, Stage, stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import { reader } from '../core/actions'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { finishBatch } from './penPigs'
import { checkPregnancy, mate } from './breeding'
import { checkDay, mustBatch, named, penName } from './checks'
import { batches } from '../model/batches'
import { checkReminder, cycleDays, dutyOfBatch, dutyOfSow } from '../model/duties'
import { addEvent } from '../model/events'
import { mustSow, sowNow, type SowNow } from '../model/sows'
import { addFarrowing, wean } from './piglets'

/** Done, or somebody has put her stage right. The answer names her, so that the form can go on with the others. */
function refuseEnded({ id, stage, since }: SowNow): never {
  const fate = inHerd(stage) ? `现为${stageName(stage)}（${since}起），该待办已结束` : '已离场'
  // `pigList` has the form of a successful answer: each id is followed by a comma.
  refuse(fate, { pigList: `${id},` })
}

/**
 * The duties that a sent kind may stand for. Rows of overdue lists send the code of their list, and `BreedAgain` stands
 * for the mating of any empty sow.
 */
const kindsMeant: Record<number, number[]> = {
  [Overdue.Breed]: [Due.Breed],
  [Overdue.BreedAgain]: [Due.BreedAgain, Due.BreedInHeat],
  [Due.BreedAgain]: [Due.BreedAgain, Due.BreedInHeat],
}

/**
 * A to-do follows from the sow's latest event, and is done once there is a newer one. Rows of overdue lists don't send
 * its number.
 */
function checkDuty(ctx: Context, sow: SowNow, kind: number, todoId: string, day: string) {
  const days = cycleDays(ctx, sow.farm)
  if (kind === Due.CheckPregnancy) {
    const checks = checkReminder(ctx, sow.farm)
    // A row without a number passes on her stage alone; a number that was sent must be that of her
    // present to-do.
    if (sow.stage !== Stage.Pregnant || !checks || (todoId && todoId !== String(sow.todo))) refuseEnded(sow)
    // With 21 days and a sow pregnant since 1 March, `first` is 22 March: a check recorded on the
    // 20th leaves the duty open, one on the 22nd closes it, and a new one dated the 21st is
    // refused.
    const first = addDays(sow.since, checks.days)
    if (sow.checked_on && sow.checked_on >= first)
      refuse(`已于${sow.checked_on}孕检`, { pigList: `${sow.id},` })
    // An earlier check would leave this one due.
    return day && day < first ? refuse(`孕检日期不能早于${first}`) : undefined
  }
  const duty = dutyOfSow(ctx, days, sow)
  const meant = kindsMeant[kind] ?? [kind]
  // Without a number only an overdue duty can be meant, so a sow whose next duty isn't overdue
  // counts as done.
  const isSame = todoId ? duty.todoId === todoId : duty.overdue > 0
  if (!meant.includes(duty.kind) || !isSame) refuseEnded(sow)
}

const readHeat = reader(asked.heatFeedback)
const readMating = reader(asked.addBreedRec.input)
const readCheck = reader(asked.addPregnancyTest.input)
const readBirths = reader(asked.addPigBorn.input)
const readWeaning = reader(asked.addWeaningRec.input)
const readFinish = reader(asked.finishFeedback)

/** Does what the form for a single sow would do, with its own checks. */
function confirm(ctx: Context, who: Who, sow: SowNow, kind: number, day: string, sent: object) {
  // `pigId`, and the day below, come after the spread, so they win over fields of the same name
  // among the answers.
  const form = { ...sent, pigId: sow.id }
  if (kind === Due.CheckPregnancy)
    return checkPregnancy(ctx, who, readCheck({ ...form, pregnancyTestDate: day }))
  if (kind === Due.Farrow) return addFarrowing(ctx, who, readBirths({ ...form, bornDate: day }))
  if (kind === Due.Wean) return wean(ctx, who, readWeaning({ ...form, weaningDate: day }))
  // The remaining kinds are decided by the answer about heat: two of the answers only write an
  // event, any other books a mating.
  const heat = readHeat(sent).feedBackCode
  if (heat === Heat.Again || heat === Heat.NotYet) {
    const said = { day: checkDay(ctx, day, sow.since), sow_id: sow.id }
    return heat === Heat.Again
      ? addEvent(ctx, who, { kind: 'stage', ...said, stage: Stage.Oestrus })
      : addEvent(ctx, who, { kind: 'noheat', ...said })
  }
  return mate(ctx, who, readMating({ ...form, breedDate: day, testResult: null }))
}

function feedback(text: string, locationId: number | null): object {
  try {
    return { ...JSON.parse(text || '{}'), locationId }
  } catch {
    return refuse('请求内容不正确')
  }
}

export function confirmTodos(
  ctx: Context,
  who: Who,
  input: Omit<Taken<typeof asked.eventProcess>, 'unitId'>,
) {
  const kind = input.pigfixeventId ?? 0
  // Parsed once before the loop, so unreadable answers are refused before anything is booked.
  const sent = feedback(input.confirmPropResult, input.locationId)
  const day = input.eventOccurDate
  const stages: Given<typeof asked.eventProcess>['stages'] = []
  for (const { pigId, todoId } of input.obj) {
    if (kind === Due.EndNursery) {
      // Here `pigId` is the id of a batch. This first read is for the name of its pen, which
      // `named` needs before the checks run.
      const { house_name, pen_name } = batches(ctx, who.farm, { id: pigId })[0] ?? refuse('请选择栏')
      named(penName(house_name, pen_name), () => {
        const batch = mustBatch(ctx, who.farm, pigId)
        const duty = dutyOfBatch(ctx, cycleDays(ctx, who.farm), batch)
        if (duty.kind !== kind || duty.todoId !== todoId) refuse('该待办已处理', { pigList: `${batch.id},` })
        const { finishType: type, transferColId: penId, finishWeight: weight, ...shown } = readFinish(sent)
        finishBatch(ctx, who, { batchId: batch.id, day, type, penId, weight, ...shown })
      })
    } else {
      const now = sowNow(ctx, who.farm, pigId)
      named(now?.tag ?? '', () => {
        // Comes before `mustSow`, so that a sow who has left is answered with that and her id.
        if (now && !inHerd(now.stage)) refuseEnded(now)
        const sow = mustSow(ctx, who.farm, pigId)
        checkDuty(ctx, sow, kind, todoId.trim(), day)
        // If the list showed her in house 3 and she now stands in 5, the house on the form no
        // longer applies and is dropped. 0 stands for no house, and null skips the comparison.
        const wasMoved = input.shownIn !== null && input.shownIn !== (sow.house_id ?? 0)
        confirm(ctx, who, sow, kind, day, wasMoved ? { ...sent, locationId: null } : sent)
        // Read again, because what was just booked can have changed her stage.
        const { stage, since } = sowNow(ctx, who.farm, sow.id)!
        stages.push({ pigId: sow.id, milestoneId: stage, since })
      })
    }
  }
  return { pigList: input.obj.map(({ pigId }) => `${pigId},`).join(''), stages }
}

export const confirming: Service = (on, ctx) => {
  on.farmWrite(asked.eventProcess, (input, who) => confirmTodos(ctx, who, input))
}
