import type { Taken } from '@contract/action'
import { HouseType, PigKind, Stage, breeds, isEmptyStage, isSameChoice, stageName } from '@contract/codes'
import * as asked from '@contract/herd'
import { limits } from '@contract/limits'
import { reader } from '../core/actions'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { addDays } from '../core/dates'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { bringShots } from '../immune/shots'
import {
  checkDay,
  checkHouse,
  checkTag,
  corrected,
  eachSow,
  hasPiglets,
  kilos,
  mayLeave,
  ofSow,
  plainTag,
  refuseChanged,
  whole,
} from './checks'
import { takeEach } from './firstPigs'
import { houses } from './houses'
import { describe, forgetPast, mistakenBy, moveStage, pastSince, undo, whatStays } from '../model/corrections'
import { addEvent } from '../model/events'
import { litters, type Births } from '../model/litters'
import { herd, mustSow, sowNow, type SowNow } from '../model/sows'
import { addLitter, inAll, noPiglets } from './piglets'

const MOST_PARITIES = 30
/** The largest farm has as many. */
const MOST_SOWS = 20_000
const stageChoices: number[] = [1, 2, 3, 4, 6, 7, 8, 9]

interface NewSow {
  tag: string
  tag2: string
  breed: number | null
  stage: number | null
  /** Since the stage began; a gilt's age. */
  days: number | null
  house: number | null
  parity: number | null
}

function checkNewSow(ctx: Context, who: Who, sow: NewSow) {
  const tag = checkTag(ctx, who.farm, sow.tag)
  if (!breeds.some(({ id }) => id === sow.breed)) refuse('请选择母猪品种')
  const stage = stageChoices.includes(sow.stage!) ? sow.stage! : refuse('请选择阶段')
  const since = addDays(ctx.today(), -whole(sow.days, 0, 3000, '天数'))
  const house = checkHouse(ctx, who.farm, sow.house)
  return { ...sow, tag, stage, since, house, parity: whole(sow.parity, 0, MOST_PARITIES, '胎次') }
}

/** Her first event is the one that her stage stands for. */
function enter(ctx: Context, who: Who, sow: ReturnType<typeof checkNewSow>, born: Births | null) {
  const { lastInsertRowid } = prepared(
    ctx.db,
    `insert into sow (farm, tag, tag2, breed, born_on, parity0, entered_on) values (?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    who.farm,
    sow.tag,
    plainTag(sow.tag2) || null,
    sow.breed,
    sow.stage === Stage.Gilt ? sow.since : null,
    sow.parity,
    ctx.today(),
  )
  const id = Number(lastInsertRowid)
  const first = { day: sow.since, stage: sow.stage, house_id: sow.house }
  if (born) addLitter(ctx, who, { id, tag: sow.tag }, born, first)
  else addEvent(ctx, who, { kind: sow.stage === Stage.Pregnant ? 'mating' : 'enter', sow_id: id, ...first })
}

/** So many in the herd, and so many a day: those that have left stay on record. */
function checkRoom(ctx: Context, who: Who, coming: number) {
  const today = ctx.db
    .prepare<[number, string], number>('select count(*) from sow where farm = ? and entered_on = ?')
    .pluck()
    .get(who.farm, ctx.today())!
  if (Math.max(herd(ctx, who.farm).length, today) + coming > MOST_SOWS)
    refuse(`一个猪场最多登记${MOST_SOWS}头母猪`)
}

export function addSow(ctx: Context, who: Who, input: Taken<typeof asked.PigReg>) {
  checkRoom(ctx, who, 1)
  const sow = checkNewSow(ctx, who, {
    tag: input.earTag1,
    tag2: input.earTag2,
    breed: input.pigVarieties,
    stage: input.cycleId,
    days: input.days,
    house: input.buildingMsg,
    parity: input.pregnancyNum,
  })
  const piglets = sow.stage === Stage.Lactating ? whole(input.childQty ?? 0, 0, limits.born) : 0
  const weight = piglets ? inAll(kilos(input.bornAvgWeight ?? 0), piglets) : 0
  enter(ctx, who, sow, piglets ? { ...noPiglets, normal: piglets, weight } : null)
}

const readFigures = reader(asked.guideFigures)
const readLitter = reader(asked.guideLitter)

/** A farm's first sows. One that is refused doesn't stop the others. */
function addFirstSows(ctx: Context, who: Who, input: Taken<typeof asked.addPigGuide>) {
  if (!input.sowList.length) refuse('没有要添加的母猪')
  checkRoom(ctx, who, input.sowList.length)
  const all = houses(ctx, who.farm)
  const firstHouse = (...types: number[]) =>
    types.map(type => all.find(house => house.type === type)).find(Boolean)?.id ?? null
  const houseFor = (stage: number | null) => {
    if (stage === Stage.Gilt) return firstHouse(HouseType.Gilts, HouseType.Mating)
    if (stage === Stage.Pregnant) return firstHouse(HouseType.Pregnant)
    if (stage === Stage.Lactating) return firstHouse(HouseType.Farrowing)
    return stage && isEmptyStage(stage) ? firstHouse(HouseType.Mating) : null
  }

  const withLitter = new Set<unknown>()
  // All checks come before the first write, which spares thousands of inner steps.
  const { failures, booked } = takeEach(ctx, who, input.sowList, entry => {
    const { milestoneId, stateDays, birthTimes, breed } = readFigures(entry)
    const sow = checkNewSow(ctx, who, {
      tag: entry.earTag,
      tag2: '',
      breed: breed ?? input.sowType,
      stage: milestoneId,
      days: stateDays,
      house: houseFor(milestoneId),
      parity: birthTimes,
    })
    withLitter.add(entry)
    const litter = readLitter(entry.childData ?? {})
    const all = whole(litter.birthCount ?? 0, 0, limits.born)
    const living = whole(litter.livingCount ?? 0, 0, all)
    const weight = inAll(kilos(litter.birthWeight ?? 0), living)
    const isLitter = sow.stage === Stage.Lactating && all > 0
    enter(ctx, who, sow, isLitter ? { ...noPiglets, normal: living, dead: all - living, weight } : null)
  })
  const isOfLitter = ({ index }: { index: number }) => withLitter.has(input.sowList[index])
  return {
    failPig: failures.filter(failure => !isOfLitter(failure)),
    failInfant: failures.filter(isOfLitter),
    booked,
  }
}

/** Parity and returns are counted from events, so an edited figure shifts what she brought along. */
function changeProfile(ctx: Context, who: Who, input: Taken<typeof asked.updatePigprofile>) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const form = corrected(
    input,
    {
      earTag1: sow.tag,
      earTag2: sow.tag2 ?? '',
      fetus: sow.parity,
      returnTimes: sow.returns,
      varietyId: sow.breed,
    },
    {
      earTag1: `耳标号已改为${sow.tag}`,
      earTag2: `电子耳标号已改为${sow.tag2 ?? '空'}`,
      fetus: `胎次已是${sow.parity}`,
      returnTimes: `返情次数已是${sow.returns}`,
      varietyId: `品种已改为${breeds.find(({ id }) => id === sow.breed)?.varName}`,
    },
  )
  const tag = checkTag(ctx, who.farm, form.earTag1, sow.id)
  const tag2 = plainTag(form.earTag2) || null
  const parity = whole(form.fetus, 0, MOST_PARITIES, '胎次')
  const returns = whole(form.returnTimes, 0, MOST_PARITIES)
  const breed = form.varietyId || sow.breed
  if (!breeds.some(({ id }) => id === breed)) refuse('请选择母猪品种')
  ctx.db
    .prepare(
      `update sow set tag = ?, tag2 = ?, breed = ?, parity0 = parity0 + ?, returns0 = returns0 + ? where id = ?`,
    )
    .run(tag, tag2, breed, parity - sow.parity, returns - sow.returns, sow.id)
}

function changeTags(ctx: Context, who: Who, input: Taken<typeof asked.adjustEarTag>) {
  const sow = mustSow(ctx, who.farm, input.pigId)
  const newEarTag2 = input.newEarTag2 === 'nil' ? input.shown.newEarTag2 : input.newEarTag2
  const form = corrected(
    { ...input, newEarTag2 },
    { newEarTag1: sow.tag, newEarTag2: sow.tag2 ?? '' },
    { newEarTag1: `耳标号已改为${sow.tag}`, newEarTag2: `电子耳标号已改为${sow.tag2 ?? '空'}` },
  )
  const tag = checkTag(ctx, who.farm, form.newEarTag1, sow.id)
  ctx.db
    .prepare('update sow set tag = ?, tag2 = ? where id = ?')
    .run(tag, plainTag(form.newEarTag2) || null, sow.id)
}

/** "She is in this stage since that day": the answer says what became of her records by it. */
function adjustStage(ctx: Context, who: Who, input: Taken<typeof asked.changePigMilestone>) {
  const stage = stageChoices.includes(input.milestoneId!) ? input.milestoneId! : refuse('请选择阶段')
  const day = checkDay(ctx, input.milestoneDate)
  const shown = new Map(
    input.shown.map(({ pigId, milestoneId, since }) => [pigId, `${milestoneId} ${since}`]),
  )
  const told: string[] = []
  const data = eachSow(ctx, who, input.pigId, sow => {
    if (isSameChoice(sow.stage, stage) && sow.since === day && !mistakenBy(ctx, sow, stage, day)) return
    if (shown.get(sow.id) !== `${sow.stage} ${sow.since}`)
      refuse(`该母猪现为${stageName(sow.stage)}（${sow.since}起），请重新选择`)
    // A gilt that was mated by mistake keeps her birthday, which others of the form don't share.
    if (stage === Stage.Gilt && !(sow.born_on && mistakenBy(ctx, sow, stage, day) === sow.basis))
      return startAgain(ctx, who, sow, day)
    const words = putRight(ctx, who, sow, stage, day)
    if (words.length) told.push(`${sow.tag} ${words.join('。')}`)
  })
  return { data, msg: told.join('\n') }
}

/**
 * The day decides. Was she in that stage then, she never left it, and what says so is undone. Is she in it now, its day
 * is put right. Otherwise it begins on that day, and all records stay. Gives what her person has to know.
 */
function putRight(ctx: Context, who: Who, sow: SowNow, stage: number, day: string) {
  const mistake = mistakenBy(ctx, sow, stage, day)
  if (mistake) return takeBack(ctx, who, sow, mistake, stage, day)
  if (isSameChoice(sow.stage, stage)) {
    moveStage(ctx, sow, day)
    return [`${stageName(sow.stage)}日期${sow.since}已改为${day}`]
  }
  if (stage !== Stage.Lactating) mayLeave(ctx, sow)
  return [...whatStays(ctx, sow, stage, day), ...beginStage(ctx, who, sow, stage, day)]
}

function takeBack(ctx: Context, who: Who, sow: SowNow, mistake: number, stage: number, day: string) {
  const { staying, entries } = pastSince(ctx, sow, mistake)
  if (staying && stage !== Stage.Lactating && hasPiglets(ctx, sow))
    refuse(`仔猪已有变动，不能取消${describe(ctx, mistake)}，剩下的请先寄养或断奶`)
  // Piglets that go back bring along what they got meanwhile, the latest first.
  for (const { id, kind, litter_id, to_id } of entries.toReversed())
    if (kind === 'foster') bringShots(ctx, id, to_id!, litters(ctx, sow.farm, { id: litter_id })[0])
  const words = entries.length ? [`已取消${undo(ctx, entries)}`] : []
  if (staying) words.push(`${describe(ctx, mistake)}仍保留，因为仔猪已在别处`)
  const now = sowNow(ctx, sow.farm, sow.id)
  if (now && isSameChoice(now.stage, stage)) {
    if (words.length && now.since !== day) words[0] += `，现为${stageName(now.stage)}（${now.since}起）`
    return words
  }
  // Her house may have come from an event that counts no more.
  return [...words, ...beginStage(ctx, who, { ...sow, stage: now?.stage ?? 0 }, stage, day)]
}

function beginStage(ctx: Context, who: Who, sow: SowNow, stage: number, day: string) {
  const began = { day, stage, house_id: sow.house_id }
  // Without a litter of her own a weaned sow can only nurse others'; any other may have one that isn't on record yet.
  if (stage === Stage.Lactating && sow.stage === Stage.Weaned) {
    addLitter(ctx, who, sow, noPiglets, { kind: 'nurse', ...began })
    return ['现在带的仔猪请用寄养添加。原母猪已断奶的，请先将其调整为哺乳，日期选断奶前一天，寄养后再断奶0头']
  }
  addEvent(ctx, who, { kind: 'stage', sow_id: sow.id, ...began })
  return []
}

function startAgain(ctx: Context, who: Who, sow: SowNow, day: string) {
  if (sow.stage === Stage.Gilt) {
    moveStage(ctx, sow, day)
    ctx.db.prepare('update sow set born_on = ? where id = ?').run(day, sow.id)
    return
  }
  mayLeave(ctx, sow)
  forgetPast(ctx, sow)
  const began = { day, stage: Stage.Gilt, house_id: sow.house_id }
  const event = addEvent(ctx, who, { kind: 'stage', sow_id: sow.id, ...began })
  ctx.db
    .prepare('update sow set born_on = ?, fresh_from = ?, parity0 = 0, returns0 = 0 where id = ?')
    .run(day, event, sow.id)
}

export function moveSows(ctx: Context, who: Who, input: Taken<typeof asked.changeLocation>) {
  const house_id = checkHouse(ctx, who.farm, input.locationId) ?? refuse('没有找到该栋舍')
  const there = new Set(herd(ctx, who.farm).map(({ id }) => id))
  const ids = input.pigs.map(({ id }) => id ?? 0)
  const gone = ids.filter(id => !there.has(id)).map(id => ({ id, heads: 0 }))
  if (gone.length) refuseChanged(ctx, who.farm, PigKind.Sow, gone, '没有找到该母猪')
  for (const sow_id of ids) addEvent(ctx, who, { kind: 'house', day: ctx.today(), sow_id, house_id })
}

export const register: Service = (on, ctx) => {
  on.farmWrite(asked.PigReg, (input, who) => {
    addSow(ctx, who, input)
    return { totalNum: herd(ctx, who.farm).length }
  })
  on.farmWrite(asked.addPigGuide, (input, who) => ({ data: addFirstSows(ctx, who, input) }))
  on.farmEdit(asked.updatePigprofile, ofSow(ctx, changeProfile))
  on.farmEdit(asked.adjustEarTag, ofSow(ctx, changeTags))
  // Not a mere setting: a second time it would find her with the litter that the first gave back.
  on.farmWrite(asked.changePigMilestone, (input, who) => adjustStage(ctx, who, input))
  // Sent again by a phone that had no answer, it would take her back from where somebody has moved her since.
  on.farmWrite(asked.changeLocation, (input, who) => moveSows(ctx, who, input))
}
