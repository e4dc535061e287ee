/*
 * Runs the herd service on a test backend, from the forms a user sends to the lists, cards and
 * profiles that follow from them. Each test calls sowFarm for a farm of its own, registers sows in
 * a given stage, enters events and then compares answers, and in places the event table itself.
 * Days matter throughout: a sow is registered by how many days she has been in her stage, so
 * expected dates follow from the current day of the backend. Corrections also send what the form
 * had shown, which lets the tests play out forms that have gone stale.
 */
import { expect, it } from 'vitest'
import type { BreedRecord, NestRecord, PigListItem, WeaningRecord } from '@contract/herd'
import type { TodoPigRow } from '@contract/home'
import { addDays } from '../core/dates'
import { testBackend } from '../core/testing'
import { herd } from '.'
import { homeAndLists } from './testing'

/**
 * The expected dates below are worked out from this day. A sow registered with 22 days in her
 * stage entered it on 2026-05-24, and one with 115 days on 2026-02-20.
 */
const TODAY = '2026-06-15'
const Stage = { gilt: 1, inHeat: 2, pregnant: 3, lactating: 4, weaned: 6, aborted: 7, returned: 8 }
/**
 * The result of a pregnancy check. It can also be sent with a mating, which then records that she
 * returned from the mating before.
 */
const RETURNED = 3
/**
 * Used as a stage in a search, while CRUSHED is sent as a reason of death. The two equal numbers
 * belong to different lists of codes.
 */
const SOLD = 11
const CRUSHED = 11
const OLD = 1
/**
 * One weight for each piglet born alive, since a birth whose weights don't match that number is
 * refused. Ten piglets make a litter weight of 14.
 */
const weights = (piglets: number) => Array(piglets).fill('1.40').join(',')

/**
 * Builds a new backend with one logged-in user and one house, and returns helpers that act for
 * that user. Nothing is shared between two calls, so tests can reuse tags such as S1 and A1.
 */
function sowFarm(today = TODAY) {
  const back = testBackend([herd], today)
  const user = back.login()
  const house = Number(
    back.ctx.db.prepare("insert into house (farm, type, name) values (?, 3, '产房1舍')").run(user.farm)
      .lastInsertRowid,
  )
  // Both helpers return the answer as it is, refusals included, so whoever calls them has to look
  // at result. The does helper below makes that check itself.
  const ep = (action: string, body: object) => user.post(`/api/ep/${action}`, body)
  const register = (action: string, body: object) => user.post(`/api/pigrecord/${action}`, body)
  // This list counts its pages from 0, while the record lists that use month below count from 1.
  // One page of 50 holds every sow a test registers.
  const search = async (criteria: object = {}) =>
    (await register('ListPig_v2', { pageIndex: 0, pageSize: 50, ...criteria })).data as PigListItem[]
  const month = { pageIndex: 1, pageSize: 10, yearMonth: '' }
  const records = async (action: string, more: object = {}) => (await ep(action, { ...month, ...more })).data
  // Looks through the list without a tag, which covers the herd only. A sow that has left
  // therefore gives undefined.
  const card = async (pigId: number) => (await search()).find(card => card.pigId === pigId)
  return {
    ...back,
    user,
    house,
    ep,
    register,
    search,
    /** The user opens the app now and then, and stays logged in. */
    setDay(day: string) {
      // The day has to move first, because ctx.now() must give the session a time on the new day.
      back.setDay(day)
      back.ctx.db.prepare('update session set used_at = ?').run(back.ctx.now())
    },
    // For a gilt, days is her age; for the other stages it is the time since the stage began.
    // Whatever is in more replaces the defaults, as it is spread last.
    async sow(earTag1: string, cycleId: number, days: number, more: object = {}) {
      const sow = { earTag1, earTag2: '', cycleId, days, pigVarieties: 1, pregnancyNum: 0, ...more }
      expect(await register('PigReg', { buildingMsg: house, ...sow })).toMatchObject({ result: 1 })
      // Registration is followed by a search for the id. That search matches parts of tags and
      // also finds sows that have left, so the id can be relied on only when no other sow's tag
      // contains this one.
      return (await search({ EarTag1: earTag1 }))[0].pigId
    },
    card,
    profile: async (pigId: number) => (await user.get(`/api/pigrecord/ListPigDetail1?pigId=${pigId}`)).data,
    records,
    litters: async (more: object = {}) =>
      (await ep('getPigBornDetail_v2', { ...month, ...more })).data.result as NestRecord[],
    // For steps that have to succeed: a refusal fails the test right here and not at some later
    // comparison. Where a refusal is expected, the tests call ep and look at the message.
    async does(action: string, body: object) {
      back.wait(1000)
      expect(await ep(action, body)).toMatchObject({ result: 1 })
    },
    // Each call adds a nursery house with one pen directly to the database, then moves trfQty
    // piglets there through the form. The id of a litter is called nestId in the lists and
    // infantId here.
    async toPen(infantId: number, trfQty: number, date: string) {
      const nursery = back.ctx.db.prepare("insert into house (farm, type, name) values (?, 4, '保育1舍')")
      const pen = back.ctx.db.prepare("insert into pen (house_id, name) values (?, '1')")
      const columnId = Number(pen.run(nursery.run(user.farm).lastInsertRowid).lastInsertRowid)
      const answer = await ep('addBatchByInfant', { columnId, infants: [{ infantId, trfQty }], date })
      expect(answer).toMatchObject({ result: 1 })
    },
    // Corrections, on forms that show what there is.
    async setStage(pigId: number, milestoneId: number, milestoneDate: string, headers = {}) {
      // Reads the card just before sending, so shown matches her present stage and its first day.
      // A test that needs an outdated form has to build shown itself. She must still be in the
      // herd, or there is no card to read.
      const { milestoneId: before, since } = (await card(pigId))!
      const shown = [{ pigId, milestoneId: before, since }]
      const change = { pigId, milestoneId, milestoneDate, shown }
      return user.post('/api/pigrecord/changePigMilestone', change, headers)
    },
    async changeMating(pigId: number, edited: object) {
      // The list has the newest mating first, so find picks her latest one. The form is sent as a
      // whole: the shown values, the edits on top of them, and the shown values once more for
      // comparison.
      const matings: BreedRecord[] = await records('getBreedRecDetail')
      const shown = matings.find(mating => mating.pigid === pigId)!
      return ep('modifyBreedRec', { pigId, ...shown, ...edited, shown })
    },
    async changeWeaning(pigId: number, edited: object) {
      const weanings: WeaningRecord[] = (await records('getWeaningRec_v2')).result
      // The list gives the day with more text behind it, so it is cut to ten characters, and the
      // weight has another name on this form. The same two values serve as the form's content and
      // as what was shown.
      const { recordId, weaningDate, weaningWeight: weight } = weanings.find(one => one.pigId === pigId)!
      const shown = { weaningDate: weaningDate.slice(0, 10), weight }
      return ep('changePigWeaningData', { pigId, recordId, ...shown, ...edited, shown })
    },
    // A birth form with its numbers as text, as a form sends them. One piglet is dead in each of
    // them, so farrowing(sow, day, 0) is still a birth, only without live piglets. Weights are
    // made for healthy and weak together. A test that overrides childrenWeight through more can
    // make them disagree.
    farrowing: (pigId: number, bornDate: string, healthy: number, weak = 0, more: object = {}) => ({
      pigId,
      bornDate,
      locationId: '',
      birthTypeId: 0,
      normalNumber: String(healthy),
      weakNumber: String(weak),
      deathNumber: '1',
      mummyNumber: '0',
      totalWeight: '',
      transferWaitFlag: '0',
      childrenWeight: weights(healthy + weak),
      ...more,
    }),
  }
}

it('a gilt is mated, farrows, is weaned and mated again, and every list follows her', async () => {
  const farm = sowFarm('2026-01-10')
  // At 170 days of age on 2026-01-10 she is ten days past the start of event 20, which began when
  // she was 160 days old. That gives 2025-12-31 and beginDays -10.
  const sow = await farm.sow('A 001', Stage.gilt, 170)
  expect(await farm.card(sow)).toMatchObject({
    earTag1: 'A001',
    milestoneName: '引种后备',
    bornDay: 170,
    nextEvent: { fixEventId: 20, startDate: '2025-12-31', beginDays: -10 },
  })

  const mating = {
    pigId: sow,
    breedDate: '2026-01-10',
    malepigid: 'B7',
    locationId: farm.house,
    testResult: '',
  }
  await farm.does('addBreedRec', mating)
  farm.setDay('2026-01-31')
  // Result 3 on a mating form means that she came back into heat. One form thus records the return
  // and the new mating, which is why the history later shows this mating as made from the returned
  // stage. The new term counts from here: 114 days after 2026-01-31 is 2026-05-25.
  const remating = { ...mating, breedDate: '2026-01-31', testResult: 3 }
  await farm.does('addBreedRec', remating)
  expect(await farm.profile(sow)).toMatchObject({ fetus: 0, estrusReturnTimes: 1, avgBirths: -1 })
  expect(await farm.card(sow)).toMatchObject({ nextEvent: { fixEventId: 60, startDate: '2026-05-25' } })

  farm.setDay('2026-05-24')
  // She farrows a day before the due date. 11 healthy and 1 weak make 12 live piglets, and the
  // weaning is due 21 days after the birth, on 2026-06-14.
  await farm.does('addPigBorn', farm.farrowing(sow, '2026-05-24', 11, 1))
  expect(await farm.card(sow)).toMatchObject({
    milestoneName: '哺乳',
    nestInfo: { infantCurrentNumber: 12 },
    nextEvent: { fixEventId: 90, startDate: '2026-06-14', todoId: expect.stringMatching(/\d/) },
  })

  farm.setDay('2026-06-15')
  const weaning = {
    pigId: sow,
    weaningDate: '2026-06-15',
    count: '11',
    totalWeight: '77',
    locationId: farm.house,
  }
  // Weaned and dead together must account for the whole litter: 11 + 1 = 12.
  await farm.does('addWeaningRec', { ...weaning, deathQty: 1, deathReasonId: CRUSHED, saleQty: 0 })
  farm.setDay('2026-06-22')
  await farm.does('addBreedRec', { ...mating, breedDate: '2026-06-22' })

  // Her parity has risen by the one farrowing and stays at 1 through the mating that follows.
  // Births count piglets born alive, so the later death doesn't lower the 12.
  expect(await farm.profile(sow)).toMatchObject({ fetus: 1, currentBirths: 12, avgBirths: 12 })
  expect(await farm.records('getSinglePigBreedRec', { pigId: sow })).toMatchObject([
    { breedDate: '2026-06-22', statusBeforeBreed: '断奶空怀', malepigid: 'B7' },
    { breedDate: '2026-01-31', statusBeforeBreed: '返情空怀' },
    { breedDate: '2026-01-10', statusBeforeBreed: '引种后备' },
  ])
  expect(await farm.records('getBreedRec')).toEqual([
    { yearMonth: '2026-06', count: 1, list: 1 },
    { yearMonth: '2026-01', count: 1, list: 2 },
  ])
  // Only the mating that she is pregnant from can be changed.
  const matings = await farm.records('getBreedRecDetail')
  expect(matings.map((record: { revisability: number }) => record.revisability)).toEqual([1, 0, 0])
  // The month is given without its leading zero here and has to be understood all the same.
  expect(await farm.records('getWeaningRec_v2', { yearMonth: '2026-6' })).toMatchObject({
    result: [{ nestCode: 'A001-1', weaningQty: 11, weaningWeight: 77, nestDeathNum: 1, revisability: 0 }],
  })
})

// Follows the numbers of one litter. G1 bears 13 + 2 = 15, gives 4 to T1 and loses 1, which leaves
// 10. The corrected birth of 12 + 2 makes it 9. Of these, 8 are weaned and 1 is sold on the
// weaning form, and a further sale of 3 leaves 5. T1 has 7 + 4 = 11 all along.
it('piglets are counted from birth over fostering and weaning to their sale', async () => {
  const farm = sowFarm()
  const giver = await farm.sow('G1', Stage.pregnant, 115)
  const taker = await farm.sow('T1', Stage.lactating, 3, { childQty: '7', bornAvgWeight: '1.5' })
  const waiting = async () =>
    (await farm.user.get('/api/ep/getTransferWaitList?currPage=1&pageSize=10&')).data
  const alive = async () =>
    Object.fromEntries((await farm.litters()).map(litter => [litter.earTag1, litter.currentNumber]))

  // The flag puts the litter on the list of those waiting for a foster sow. Fostering some of its
  // piglets takes it off again, even though 11 remain with her.
  await farm.does('addPigBorn', farm.farrowing(giver, TODAY, 13, 2, { transferWaitFlag: '1' }))
  expect(await waiting()).toMatchObject({ count: 1, result: [{ parentEarTag: 'G1', currentNumber: 15 }] })
  const fostering = { fromPigId: giver, toPigId: taker, boardQty: 4, reason: '产仔过多', boardDate: TODAY }
  await farm.does('addBoardRec', fostering)
  expect(await waiting()).toEqual({ count: 0, result: [] })
  const dead = { pigtype: 2, pigId: giver, ttDate: TODAY, reasonId: CRUSHED, count: '1' }
  await farm.does('addDeathPig', dead)
  expect(await alive()).toEqual({ G1: 10, T1: 11 })

  // The birth is corrected: one of those that left can't be unborn.
  const [litter] = await farm.litters({ pigId: giver })
  const born = (...alive: [number, number?]) => farm.farrowing(giver, TODAY, ...alive)
  const corrected = { nestId: litter.nestId, ...born(12, 2) }
  await farm.does('changePigBirthData', { ...corrected, shown: born(13, 2) })
  // Five piglets have left the litter by now, 4 fostered and 1 dead, so a birth with only 4 alive
  // can't be true and is refused. The correction to 14 before it was possible.
  const tooFew = { ...corrected, ...born(4), shown: corrected }
  expect(await farm.ep('changePigBirthData', tooFew)).toMatchObject({
    result: 0,
    msg: 'G1 活仔数少于已离开本窝的头数',
  })

  farm.setDay('2026-07-06')
  const weaning = { pigId: giver, weaningDate: '2026-07-06', count: 8, totalWeight: 56, locationId: '' }
  await farm.does('addWeaningRec', { ...weaning, saleQty: 1, deathQty: 0 })
  await farm.does('addSowSaleRec', { pigtype: 2, pigId: giver, saleDate: '2026-07-06', count: 3, amount: 0 })
  expect(await alive()).toEqual({ G1: 5, T1: 11 })
  // With this filter the litter of G1 is gone, as it has been weaned, though 5 of its piglets are
  // still alive.
  expect((await farm.litters({ infanMilstoneId: 110 })).map(({ earTag1 }) => earTag1)).toEqual(['T1'])
  // The sale on the weaning form counts as well: 1 + 3 = 4 in July. Fostered piglets are no
  // departure, so June has only the one death.
  expect(await farm.records('getDepartureSummary')).toEqual([
    { yearMonth: '2026-07', saleCount: 4, ttCount: 0, deathCount: 0 },
    { yearMonth: '2026-06', saleCount: 0, ttCount: 0, deathCount: 1 },
  ])
})

it('piglets without a birth record get one when they are entered late or weaned', async () => {
  const farm = sowFarm()
  // Registered as nursing for 10 days, but without piglets, so her card has no litter yet. The
  // birth entered next is dated 06-03, two days before the registered start, and moves her stage
  // back with it: 12 days in place of 10.
  const late = await farm.sow('L1', Stage.lactating, 10)
  const never = await farm.sow('L2', Stage.lactating, 20, { pregnancyNum: 3 })
  expect(await farm.card(late)).toMatchObject({ nestInfo: null })
  await farm.does('addPigBorn', farm.farrowing(late, '2026-06-03', 10))
  expect(await farm.card(late)).toMatchObject({ days: 12, nestInfo: { infantCurrentNumber: 10 } })
  // She has no litter to wean from, so the weaning makes one. Its birth is the day her stage
  // began, 20 days before, with 9 piglets at 1.2 each, or 10.8 in all.
  const weaning = { pigId: never, weaningDate: TODAY, count: 9, totalWeight: 60, bornAvgWeight: '1.2' }
  await farm.does('addWeaningRec', { ...weaning, deathQty: 0, saleQty: 0, locationId: '' })
  expect(await farm.litters({ pigId: never })).toMatchObject([
    { bornDate: '2026-05-26', normalNumber: 9, totalWeight: 10.8, currentNumber: 9, updateFlag: 0 },
  ])
  // The birth made up for the weaning doesn't raise her parity, since the 3 she was registered
  // with already includes it.
  expect(await farm.profile(never)).toMatchObject({ fetus: 3 })

  // She was entered as weaned yesterday, and had been with her litter for ten days.
  const mistaken = await farm.sow('L3', Stage.weaned, 1)
  await farm.setStage(mistaken, Stage.lactating, '2026-06-05')
  const litter = farm.farrowing(mistaken, '2026-06-05', 8)
  await farm.does('addPigBorn', litter)
  const [{ nestId }] = await farm.litters({ pigId: mistaken })
  // A correction that changes nothing must go through too, even for a litter entered after her
  // stage was put right.
  await farm.does('changePigBirthData', { nestId, ...litter, shown: litter })
})

it('a mating, a weaning and a stage can be corrected afterwards', async () => {
  const farm = sowFarm()
  // 30 days of pregnancy put the first mating on 2026-05-16. This is the limit for the second
  // mating, so moving that one to 05-15 is refused further down.
  const sow = await farm.sow('C1', Stage.pregnant, 30)
  await farm.does('addBreedRec', { pigId: sow, breedDate: '2026-06-10', malepigid: '', testResult: 3 })
  await farm.changeMating(sow, { breedDate: '2026-06-08', malepigid: 'B2' })
  expect(await farm.card(sow)).toMatchObject({
    days: 7,
    nextEvent: { startDate: addDays('2026-06-08', 114) },
  })
  const checks = (await farm.user.get('/api/ep/getPregnancyTestDetail?pageIndex=1&pageSize=5&yearMonth='))
    .data
  // The return was recorded together with the second mating and has to move with it, from 06-10 to
  // 06-08.
  expect(checks.result).toMatchObject([{ pregnancyTestDate: '2026-06-08', testResult: 3 }])
  expect(await farm.changeMating(sow, { breedDate: '2026-05-15' })).toMatchObject({
    result: 0,
    msg: 'C1 日期不能早于2026-05-16',
  })

  // She was a gilt all along: nothing of the past counts as hers.
  const shown = [{ pigId: sow, milestoneId: Stage.pregnant, since: '2026-06-08' }]
  // Several sows can be sent as one list of ids. The unknown 999 is reported in data, while the
  // other sow is still corrected and the result is 1.
  const toGilt = { pigId: `${sow},999`, milestoneId: Stage.gilt, milestoneDate: '2025-12-01', shown }
  expect(await farm.register('changePigMilestone', toGilt)).toMatchObject({
    result: 1,
    data: [{ objId: 999, msg: '没有找到该母猪', skipType: 2 }],
  })
  expect(await farm.profile(sow)).toMatchObject({ milestoneName: '引种后备', fetus: 0, estrusReturnTimes: 0 })
  expect(await farm.records('getBreedRec')).toEqual([])
  // For a gilt, the date of a corrected stage is her birthday: from 2025-12-01 to 2026-06-15 is
  // 196 days. Her house isn't touched by the correction.
  expect(await farm.card(sow)).toMatchObject({ bornDay: 196, buildingMsg: '产房1舍' })
})

type Farm = ReturnType<typeof sowFarm>
/**
 * One step of a scenario in the table below. It gets the sow in question and a second one that
 * nurses, which only the fostering steps and a few others need. Its promise is awaited before the
 * next step starts.
 */
type Form = (farm: Farm, pigId: number, other: number) => Promise<unknown>
/**
 * The count and the deaths together must equal the live piglets she has at that point of the
 * scenario, or the form is refused. For a litter of ten that has lost one, weans(7, 2) fits.
 */
const weans = (count: number, deathQty = 0, weaningDate = TODAY): Form => {
  const weaning = { weaningDate, count, deathQty, deathReasonId: CRUSHED, totalWeight: 70 }
  return (farm, pigId) => farm.does('addWeaningRec', { pigId, ...weaning })
}
/**
 * Moves all live piglets of her litter into a pen. From then on a correction of her stage can no
 * longer bring them back to her, which several scenarios depend on.
 */
const pens: Form = async (farm, pigId) => {
  const [{ nestId, currentNumber }] = await farm.litters({ pigId })
  await farm.toPen(nestId, currentNumber, TODAY)
}
const mates =
  (breedDate: string, testResult = 0): Form =>
  (farm, pigId) =>
    farm.does('addBreedRec', { pigId, breedDate, malepigid: 'B1', testResult })
const checks =
  (pregnancyTestDate: string, testResult: number): Form =>
  (farm, pigId) =>
    farm.does('addPregnancyTest', { pigId, pregnancyTestDate, testResult })
const farrows =
  (day: string, healthy: number): Form =>
  (farm, pigId) =>
    farm.does('addPigBorn', farm.farrowing(pigId, day, healthy))
const losesOne: Form = (farm, pigId) =>
  farm.does('addDeathPig', { pigtype: 2, pigId, ttDate: TODAY, reasonId: CRUSHED, count: 1 })
/**
 * Moves piglets from her to the other sow, or with back from the other sow to her. The wrapper
 * lets a scenario name the direction without knowing any ids.
 */
const fosters = (boardQty: number, back = false): Form => {
  const fostering = { boardQty, reason: '', boardDate: TODAY }
  return (farm, her, other) => {
    const [fromPigId, toPigId] = back ? [other, her] : [her, other]
    return farm.does('addBoardRec', { ...fostering, fromPigId, toPigId })
  }
}
/**
 * Sends a correction of her stage and checks a part of the answer. A message about a single sow
 * comes in data and is looked at first; otherwise the general msg counts. It doesn't check result,
 * so a scenario can include a correction that is refused, and the row's end state shows what came
 * of it.
 */
const says =
  (stage: number, day: string, told = ''): Form =>
  async (farm, pigId) => {
    const { data, msg } = await farm.setStage(pigId, stage, day)
    expect(data[0]?.msg ?? msg).toContain(told)
  }

/** The sows of these began to nurse ten on 05-24, or to be pregnant on 02-20. */
const nursing = [Stage.lactating, 22, { childQty: 10 }] as const
const pregnant = [Stage.pregnant, 115] as const
// Each row gives a registered sow, the forms in order, her state as "stage days live piglets", and
// the kinds of events that still count. In the first row ten piglets lose one, then 7 are weaned
// and 2 die on that form. Taking the weaning back returns those 9, so she nurses for 22 days with
// 9. Only the birth and the first death remain as records. A dash for the piglets means that she
// has no litter at her side, which differs from 0.
it.each<
  [what: string, sow: readonly [number, number, object?], forms: Form[], then: string, records: string]
>([
  [
    'the wrong sow was weaned: all of that form is undone',
    nursing,
    [losesOne, weans(7, 2), says(Stage.lactating, '2026-05-24', 'S1 已取消06-15死亡2头、断奶7头')],
    '哺乳 22 9',
    'farrow death',
  ],
  [
    'the same, by who picks a day for want of a better',
    nursing,
    [weans(10), says(Stage.lactating, '2026-06-10', '断奶10头，现为哺乳（2026-05-24起）')],
    '哺乳 22 10',
    'farrow',
  ],
  [
    'the same, by who picks today: he reads which day to pick',
    nursing,
    [
      weans(10),
      says(Stage.lactating, TODAY, '06-15断奶10头仍保留，录错的请将日期选为2026-05-24'),
      says(Stage.lactating, '2026-06-10'),
    ],
    '哺乳 22 10',
    'farrow',
  ],
  [
    'the wrong sow was weaned, whose litter was not on record before',
    [Stage.lactating, 22],
    [weans(10), says(Stage.lactating, '2026-05-24')],
    '哺乳 22 -',
    'enter',
  ],
  [
    'the wrong sow was weaned and mated',
    nursing,
    [weans(10, 0, '2026-06-08'), mates('2026-06-12'), says(Stage.lactating, '2026-05-24', '配种')],
    '哺乳 22 10',
    'farrow',
  ],
  [
    'the wrong sow was weaned, and her piglets have a pen: those that she nurses are fostered to her',
    nursing,
    [
      weans(10),
      pens,
      says(Stage.lactating, '2026-05-24', '断奶10头仍保留，因为仔猪已在别处'),
      fosters(9, true),
    ],
    '哺乳 22 9',
    'farrow wean nurse',
  ],
  [
    'the same, and mated: the mating was a mistake too',
    nursing,
    [
      weans(10, 0, '2026-06-08'),
      pens,
      mates('2026-06-12'),
      says(Stage.lactating, '2026-05-24', '已取消06-12配种'),
    ],
    '哺乳 22 0',
    'farrow wean nurse',
  ],
  [
    'a nurse sow takes over a litter on the day of her weaning',
    nursing,
    [weans(10), says(Stage.lactating, TODAY), fosters(9, true), weans(9)],
    '断奶空怀 0 -',
    'farrow wean nurse wean',
  ],
  [
    'the wrong sow was mated today',
    [Stage.weaned, 5],
    [mates(TODAY), says(Stage.weaned, TODAY, '已取消06-15配种')],
    '断奶空怀 5 -',
    'enter',
  ],
  [
    'the same, who had returned: the list to choose from has one row for all empty sows',
    [Stage.returned, 5],
    [mates('2026-06-14'), says(Stage.weaned, '2026-06-12', '已取消06-14配种')],
    '返情空怀 5 -',
    'enter',
  ],
  [
    'a sow was found empty',
    [Stage.weaned, 45],
    [mates('2026-05-05'), says(Stage.weaned, TODAY)],
    '断奶空怀 0 -',
    'enter mating stage',
  ],
  [
    'the wrong sow was checked',
    pregnant,
    [checks('2026-06-01', 4), says(Stage.pregnant, '2026-02-20', '已取消06-01鉴定空怀')],
    '妊娠 115 -',
    'mating',
  ],
  [
    'the wrong sow was mated again',
    pregnant,
    [checks('2026-03-25', 1), mates('2026-06-01', RETURNED), says(Stage.pregnant, '2026-02-20')],
    '妊娠 115 -',
    'mating check',
  ],
  [
    'the same, twice on one day, by who picks the day before it',
    pregnant,
    [mates(TODAY, RETURNED), mates(TODAY, RETURNED), says(Stage.pregnant, '2026-06-14')],
    '妊娠 115 -',
    'mating',
  ],
  [
    'a sow was mated on the day of her return',
    pregnant,
    [checks(TODAY, RETURNED), says(Stage.pregnant, TODAY, '06-15返情仍保留，录错的请将日期选为2026-02-20')],
    '妊娠 0 -',
    'mating check stage',
  ],
  [
    'the wrong sow farrowed, and one piglet died',
    pregnant,
    [
      farrows('2026-06-12', 9),
      losesOne,
      says(Stage.pregnant, '2026-06-01', '录错的请将阶段调整为妊娠，日期选为2026-02-20'),
      says(Stage.pregnant, '2026-02-20', '产仔9头、06-15死亡1头'),
    ],
    '妊娠 115 -',
    'mating',
  ],
  [
    'the same, when one was fostered',
    pregnant,
    [farrows('2026-06-12', 9), fosters(1), says(Stage.pregnant, '2026-02-20', '06-15寄养1头')],
    '妊娠 115 -',
    'mating',
  ],
  [
    'the same, when the other sow was weaned with it: it lives on, and so does the litter',
    pregnant,
    [
      farrows('2026-06-12', 9),
      fosters(1),
      (farm, _, other) => weans(10)(farm, other, 0),
      says(Stage.pregnant, '2026-02-20', '仔猪已有变动，不能取消06-12产仔9头，剩下的请先寄养或断奶'),
    ],
    '哺乳 3 8',
    'mating farrow',
  ],
  [
    'the same, when all are weaned and penned by now: they live on',
    pregnant,
    [
      farrows('2026-06-01', 9),
      weans(9),
      pens,
      says(Stage.pregnant, '2026-02-20', '产仔9头仍保留，因为仔猪已在别处'),
    ],
    '妊娠 115 -',
    'mating farrow wean stage',
  ],
  [
    'the same, when none was born alive, by who picks the day before',
    pregnant,
    [
      farrows('2026-06-01', 0),
      says(Stage.pregnant, '2026-05-31', '产仔0头仍保留，录错的请将日期选为2026-02-20'),
      says(Stage.pregnant, '2026-02-20'),
    ],
    '妊娠 115 -',
    'mating',
  ],
  [
    'a sow lost her litter, and was mated since',
    pregnant,
    [farrows('2026-06-01', 0), says(Stage.pregnant, '2026-06-08')],
    '妊娠 7 -',
    'mating farrow stage',
  ],
  [
    'somebody picks a day of an earlier pregnancy: what happened since stays on record',
    pregnant,
    [
      farrows('2026-06-01', 0),
      weans(0, 0, '2026-06-02'),
      mates('2026-06-03'),
      checks('2026-06-10', 4),
      says(Stage.pregnant, '2026-02-25'),
    ],
    '妊娠 110 -',
    'mating farrow wean mating check stage',
  ],
  [
    'she was registered with a litter that she never had',
    nursing,
    [
      losesOne,
      says(Stage.pregnant, TODAY, '日期选在2026-05-24之前'),
      says(Stage.pregnant, '2026-03-15', '已取消05-24产仔10头、06-15死亡1头'),
    ],
    '妊娠 92 -',
    'stage',
  ],
  [
    'a gilt was born on another day',
    [Stage.gilt, 200],
    [says(Stage.gilt, '2025-12-07')],
    '引种后备 190 -',
    'enter',
  ],
  [
    'only the day was wrong',
    pregnant,
    [says(Stage.pregnant, '2026-02-22', '2026-02-20已改为2026-02-22')],
    '妊娠 113 -',
    'mating',
  ],
  [
    'only the day was wrong, and a piglet has died since',
    nursing,
    [losesOne, says(Stage.lactating, '2026-05-20'), says(Stage.lactating, '2026-05-26')],
    '哺乳 20 9',
    'farrow death',
  ],
])('a stage and since when: %s', async (_, [stage, days, more], forms, then, records) => {
  const farm = sowFarm()
  const sow = await farm.sow('S1', stage, days, more)
  // The second sow nurses nine piglets born on 06-12. A scenario that fosters 9 back takes all of
  // hers, and one that gives her 1 leaves her ten to wean.
  const other = await farm.sow('S2', Stage.lactating, 3, { childQty: 9 })
  // The forms must run one after another, since each builds on the state that the one before has
  // left.
  for (const form of forms) await form(farm, sow, other)
  const { milestoneName, days: since, nestInfo } = (await farm.card(sow))!
  expect(`${milestoneName} ${since} ${nestInfo?.infantCurrentNumber ?? '-'}`).toBe(then)
  // Lists the valid events that belong to her or to a litter of hers, in the order of their entry.
  // Fosterings and the arrival of piglets are left out, so the expected text shows only what a
  // correction has kept, voided or added.
  const counted = farm.ctx.db.prepare(
    `select group_concat(kind, ' ') from (select kind from event where void = 0 and kind not in ('litterin', 'foster')
       and (sow_id = @sow or litter_id in (select id from litter where sow_id = @sow)) order by id)`,
  )
  expect(counted.pluck().get({ sow })).toBe(records)
  // Whatever a correction did, the numbers on the home tab must still equal the length of the
  // lists behind them.
  for (const { name, shown, listed } of await homeAndLists(farm.user))
    expect([name, shown]).toEqual([name, listed])
})

it('taking a weaning back is done once, though its answer got lost', async () => {
  const farm = sowFarm()
  const sow = await farm.sow('M3', Stage.lactating, 22, { childQty: 10 })
  await farm.does('addWeaningRec', { pigId: sow, weaningDate: TODAY, count: 10, totalWeight: 70 })
  const headers = { requestnumber: 'a1b2c3d4e5f60718' }
  // Both calls start without waiting for each other and carry the same request number, as when an
  // app sends again after a lost answer. The second must get the same success and not be told that
  // she is no longer in the stage shown. Her ten piglets are there once.
  const answers = [1, 2].map(() => farm.setStage(sow, Stage.lactating, '2026-05-24', headers))
  for (const answer of answers) expect(await answer).toMatchObject({ result: 1, data: [] })
  expect(await farm.card(sow)).toMatchObject({ days: 22, nestInfo: { infantCurrentNumber: 10 } })
})

it('a weaning can be corrected as long as its day lies between the birth and the move into a pen', async () => {
  const farm = sowFarm()
  const sow = await farm.sow('K1', Stage.lactating, 25, { childQty: 10 })
  await weans(9, 1, '2026-06-12')(farm, sow, 0)
  // This death is entered after the weaning of 06-12 but dated before it. It must be accepted, and
  // still leave room to move the weaning to 06-11, the day after.
  const died = { pigtype: 2, pigId: sow, ttDate: '2026-06-10', reasonId: CRUSHED, count: 1 }
  await farm.does('addDeathPig', died)
  const weanedOn = (weaningDate: string) => farm.changeWeaning(sow, { weaningDate })
  expect(await weanedOn('2026-06-11')).toMatchObject({ result: 1 })

  const [{ nestId }] = await farm.litters()
  // Five of the nine weaned piglets go into a pen on 06-13. They can't have been moved before they
  // were weaned, so this day becomes the latest for the weaning: 06-14 is refused, and 06-13
  // itself is allowed.
  await farm.toPen(nestId, 5, '2026-06-13')
  expect(await weanedOn('2026-06-14')).toMatchObject({ result: 0, msg: 'K1 日期不能晚于2026-06-13' })
  expect(await weanedOn('2026-06-13')).toMatchObject({ result: 1 })
  // What has died by then is on the same form.
  const dead = await farm.records('getDeathPigDetail', { yearMonth: '2026-06' })
  // The death on the weaning form has moved to 06-13 with the weaning, while the one that was
  // entered by itself keeps its own day.
  expect(dead.map(({ deathDate }: { deathDate: string }) => deathDate.slice(0, 10))).toEqual([
    '2026-06-13',
    '2026-06-10',
  ])
})

it('gilts that were mated by mistake keep their birthdays when several are put right at once', async () => {
  const farm = sowFarm()
  const gilts = [await farm.sow('G1', Stage.gilt, 240), await farm.sow('G2', Stage.gilt, 230)]
  for (const id of gilts) await mates(TODAY)(farm, id, id)
  // The form has the latest birthday.
  for (const id of gilts) await farm.setStage(id, Stage.gilt, addDays(TODAY, -230))
  const cards = await Promise.all(gilts.map(farm.card))
  // The form gave both a birthday 230 days ago. G1 is older than that, and as undoing the mating
  // restores what was known of her, she remains at 240 days.
  expect(cards.map(card => card!.bornDay)).toEqual([240, 230])
})

it('a litter is as old as the piglets that its sow is given when she has none, and is weaned by that', async () => {
  const farm = sowFarm()
  const nurse = await farm.sow('N1', ...nursing)
  const mother = await farm.sow('N2', Stage.lactating, 3, { childQty: 9 })
  // She weans her own ten and is set back to nursing on the same day, so she has no piglets when
  // the 8 from the other sow arrive. The litter at her side must then take its age from them and
  // not from her own farrowing 22 days ago.
  await weans(10)(farm, nurse, mother)
  await farm.setStage(nurse, Stage.lactating, TODAY)
  await fosters(8, true)(farm, nurse, mother)
  // Returns the age of the litter she nurses, its live piglets, the weaning day from the litter
  // list and the start of the next event on her card. The last two come from different answers and
  // have to agree.
  const seen = async (pigId = nurse) => {
    const [{ days, currentNumber, expectWeaningDate }] = await farm.litters({ pigId, infanMilstoneId: 110 })
    return [days, currentNumber, expectWeaningDate, (await farm.card(pigId))!.nextEvent!.startDate]
  }
  // The piglets were born on 06-12: they are 3 days old and due for weaning 21 days after birth,
  // on 07-03. Moving their mother's farrowing to 06-10 makes them 5 days old wherever they are,
  // and the weaning is due on 07-01.
  expect(await seen()).toEqual([3, 8, '2026-07-03', '2026-07-03'])
  await farm.setStage(mother, Stage.lactating, '2026-06-10')
  expect(await seen()).toEqual([5, 8, '2026-07-01', '2026-07-01'])

  // Her own litter has gone, and newborns take its place.
  await fosters(1)(farm, mother, nurse)
  const other = await farm.sow('N3', Stage.lactating, 0, { childQty: 14 })
  await fosters(6)(farm, other, mother)
  // Her last own piglet has been fostered away, so the six newborns alone set the age: 0 days, due
  // 21 days from today.
  expect(await seen(mother)).toEqual([0, 6, '2026-07-06', '2026-07-06'])
  // The list without a filter shows the litters as they were born, and their ages aren't changed
  // by the fosterings.
  const born = (await farm.litters()).map(({ earTag1, days }) => `${earTag1} ${days}`)
  expect(born.sort()).toEqual(['N1 22', 'N2 5', 'N3 0'])
})

it('a piglet that died before more newborns came to its litter is told of afterwards', async () => {
  const farm = sowFarm()
  const taker = await farm.sow('N1', Stage.lactating, 3, { childQty: 5 })
  const giver = await farm.sow('N2', Stage.lactating, 0, { childQty: 14 })
  await fosters(7)(farm, giver, taker)
  const died = { pigtype: 2, pigId: taker, reasonId: CRUSHED, count: 1 }
  // Seven newborns joined the litter on 06-15, but five piglets have been there since 06-12. One
  // of those can have died on 06-14, so the later arrivals must not push the earliest day forward.
  // 06-11 lies before the birth and is refused.
  await farm.does('addDeathPig', { ...died, ttDate: '2026-06-14' })
  expect(await farm.ep('addDeathPig', { ...died, ttDate: '2026-06-11' })).toMatchObject({ result: 0 })
})

it('what a colleague has entered since a profile was opened stays when something else of it is edited', async () => {
  const farm = sowFarm()
  const sow = await farm.sow('P5', Stage.pregnant, 115, { pregnancyNum: 2 })
  // The profile as it was opened, with parity 2. The birth entered next raises it to 3, so every
  // later edit here is sent from an outdated form.
  const shown = { pigId: sow, earTag1: 'P5', earTag2: null, fetus: '2', returnTimes: '0', varietyId: '1' }
  await farm.does('addPigBorn', farm.farrowing(sow, TODAY, 9))
  const edit = (edited: object) => farm.register('updatePigprofile', { ...shown, ...edited, shown })
  // Only the tag differs from what was shown, so only the tag is written. The form still says
  // parity 2, but this must not overwrite the 3.
  await edit({ earTag1: 'P6' })
  expect(await farm.profile(sow)).toMatchObject({ eartag1: 'P6', fetus: 3 })
  // Now the parity itself is edited, and the stored 3 isn't the 2 that the form had shown. The
  // whole form is refused, so the second tag that came with it isn't written either.
  expect(await edit({ fetus: '5', earTag2: '77' })).toMatchObject({
    result: 0,
    msg: 'P6 胎次已是3，请重新打开后再修改',
  })
  expect(await farm.profile(sow)).toMatchObject({ eartag1: 'P6', eartag2: null, fetus: 3 })
  const tags = { newEarTag1: 'P5', newEarTag2: '' }
  // The form still shows P5 as the first tag, though it is P6 by now. As that field wasn't edited,
  // P6 stays and only the second tag is set.
  await farm.register('adjustEarTag', { pigId: sow, ...tags, newEarTag2: '79', shown: tags })
  expect(await farm.profile(sow)).toMatchObject({ eartag1: 'P6', eartag2: '79' })
  // Had there been no answer, he could put it back all the same.
  const opened = { newEarTag1: 'P6', newEarTag2: '' }
  // The stored second tag 79 differs from what this form had shown, which would be a conflict. It
  // equals an attempt listed in tried, so it counts as the user's own change and can be replaced.
  // The value nil clears the tag.
  const putBack = {
    newEarTag1: 'P7',
    newEarTag2: 'nil',
    shown: opened,
    tried: [{ ...opened, newEarTag2: '79' }],
  }
  await farm.register('adjustEarTag', { pigId: sow, ...putBack })
  expect(await farm.profile(sow)).toMatchObject({ eartag1: 'P7', eartag2: null })
})

it('records that two people correct keep what each of them has changed', async () => {
  const farm = sowFarm()
  const mated = await farm.sow('Q1', Stage.gilt, 200)
  await farm.does('addBreedRec', { pigId: mated, breedDate: '2026-06-10', malepigid: 'B7' })
  const [mating] = await farm.records('getBreedRecDetail')
  // Each call starts from the same mating as first read, like two people with the same form open.
  // Fields equal to shown count as unedited.
  const correct = (edited: object) =>
    farm.ep('modifyBreedRec', { pigId: mated, ...mating, ...edited, shown: mating })
  await correct({ malepigid: 'B99' })
  // The form still holds the old boar B7, but only the date was edited, so B99 from the call
  // before must survive. The next call edits the boar as well and is refused because of it.
  await correct({ breedDate: '2026-06-12' })
  expect((await correct({ malepigid: 'B8' })).msg).toBe('Q1 公猪耳标已改为B99，请重新打开后再修改')
  expect(await farm.records('getBreedRecDetail')).toMatchObject([
    { breedDate: '2026-06-12', malepigid: 'B99' },
  ])
  const returned = { pigId: mated, breedDate: TODAY, malepigid: 'B1', testResult: RETURNED }
  await farm.does('addBreedRec', returned)
  expect((await correct({ malepigid: 'B8' })).msg).toBe('Q1 该母猪已有新的记录，原记录不能修改')

  const sow = await farm.sow('Q2', Stage.pregnant, 115)
  const litter = farm.farrowing(sow, '2026-06-12', 8)
  await farm.does('addPigBorn', litter)
  const [{ nestId }] = await farm.litters({ pigId: sow })
  // Works like correct above: each call is compared with the first version of the litter, with 8
  // healthy piglets.
  const change = (edited: object) =>
    farm.ep('changePigBirthData', { nestId, ...litter, ...edited, shown: litter })
  await change(farm.farrowing(sow, '2026-06-12', 9, 1))
  // Only the day was edited, so the 9 healthy and 1 weak of the previous correction stay, with the
  // weight of ten piglets at 1.40, which is 14. The following edit to 7 conflicts with them.
  await change({ bornDate: '2026-06-11' })
  expect((await change(farm.farrowing(sow, '2026-06-12', 7))).msg).toContain('健仔9头、弱仔1头')
  expect(await farm.litters({ pigId: sow })).toMatchObject([
    { bornDate: '2026-06-11', normalNumber: 9, weakNumber: 1, totalWeight: 14 },
  ])
})

it('a stage is put right only while she is in the one that the list showed', async () => {
  const farm = sowFarm()
  const sow = await farm.sow('W1', Stage.weaned, 5)
  await farm.does('addBreedRec', { pigId: sow, breedDate: '2026-06-14', malepigid: '' })
  // This was true until the mating of 06-14: five days as weaned count from 06-10.
  const weaned = [{ pigId: sow, milestoneId: Stage.weaned, since: '2026-06-10' }]
  // He saw her pregnant too, but not by the mating that a colleague has entered since.
  const pregnant = [{ pigId: sow, milestoneId: Stage.pregnant, since: '2026-05-06' }]
  for (const [milestoneId, shown] of [
    [Stage.lactating, weaned],
    [Stage.pregnant, weaned],
    [Stage.weaned, pregnant],
    [Stage.lactating, []],
    [Stage.lactating, undefined],
  ]) {
    const correction = { pigId: sow, milestoneId, milestoneDate: TODAY, shown }
    // A wrong stage, a right stage with a wrong first day, and a list that lacks her are all
    // treated alike: she is skipped, and the message gives her present stage and since when.
    expect((await farm.register('changePigMilestone', correction)).data).toMatchObject([
      { eartag: 'W1', msg: '该母猪现为妊娠（2026-06-14起），请重新选择' },
    ])
  }
  expect(await farm.card(sow)).toMatchObject({ milestoneName: '妊娠', days: 1 })
})

it('litters of two sows that bore the same tag have names of their own', async () => {
  const farm = sowFarm()
  const first = await farm.sow('A1', Stage.lactating, 25, { childQty: 10 })
  await farm.does('addWeaningRec', { pigId: first, weaningDate: TODAY, count: 10, totalWeight: 70 })
  await farm.does('addTTrec', { pigIds: first, ttDate: TODAY, reasonId: OLD })
  // The tag is free again once its first bearer has left, and a1 counts as the same tag as A1. The
  // litters are therefore numbered on across both sows, 1 for the first and 2 for the second, so
  // that no two names are equal but for their case.
  await farm.sow('a1', Stage.lactating, 3, { childQty: 8 })
  expect((await farm.litters()).map(({ nestCode }) => nestCode)).toEqual(['a1-2', 'A1-1'])
})

it('a litter that grew by fostering is weaned whole, and known by the tag that its sow has now', async () => {
  const farm = sowFarm()
  const [taker, giver] = [
    await farm.sow('F1', Stage.lactating, 22, { childQty: 20 }),
    await farm.sow('F2', Stage.lactating, 22, { childQty: 20 }),
  ]
  // 20 + 16 = 36 piglets is more than the 30 that one birth may have, but that limit must not
  // apply to a weaning.
  const fostering = { fromPigId: giver, toPigId: taker, boardQty: 16, reason: '', boardDate: TODAY }
  await farm.does('addBoardRec', fostering)
  const weaning = { pigId: taker, weaningDate: TODAY, count: 36, totalWeight: 250 }
  // Sixteen of the 36 came only today, so the litter can't have been weaned whole yesterday. The
  // day of the fostering is the earliest, both for a new weaning and for a corrected one.
  const earlier = { weaningDate: addDays(TODAY, -1) }
  const tooEarly = { result: 0, msg: `F1 断奶日期不能早于${TODAY}` }
  expect(await farm.ep('addWeaningRec', { ...weaning, ...earlier })).toEqual(tooEarly)
  await farm.does('addWeaningRec', weaning)
  expect(await farm.changeWeaning(taker, earlier)).toEqual({ ...tooEarly, msg: `F1 日期不能早于${TODAY}` })
  const tags = { newEarTag1: 'F1', newEarTag2: 'nil' }
  await farm.register('adjustEarTag', { pigId: taker, ...tags, newEarTag1: 'F7', shown: tags })
  const { result } = await farm.records('getWeaningRec_v2', { yearMonth: '2026-06' })
  expect(result).toMatchObject([{ nestCode: 'F7-1', weaningQty: 36 }])
})

it('records stand by the day on which things happened, not by that of their entry', async () => {
  const farm = sowFarm()
  const june = { yearMonth: '2026-06' }
  // Neither ascending nor descending, so a list in the order of entry, or its reverse, can't pass
  // for one in the order of days.
  const days = ['2026-06-12', '2026-06-05', '2026-06-09']
  const newestFirst = ['2026-06-12', '2026-06-09', '2026-06-05']
  for (const [number, day] of days.entries()) {
    const tag = (letter: string) => letter + number
    const litter = { childQty: 12 }
    const mated = await farm.sow(tag('A'), Stage.weaned, 20)
    await farm.does('addBreedRec', { pigId: mated, breedDate: day, malepigid: '', testResult: '' })
    const farrows = await farm.sow(tag('B'), Stage.pregnant, 115)
    await farm.does('addPigBorn', farm.farrowing(farrows, day, 9))
    const weaned = await farm.sow(tag('C'), Stage.lactating, 30, litter)
    await farm.does('addWeaningRec', { pigId: weaned, weaningDate: day, count: 12, totalWeight: 80 })
    const nursing = await farm.sow(tag('D'), Stage.lactating, 30, litter)
    await farm.does('addDeathPig', { pigtype: 2, pigId: nursing, ttDate: day, reasonId: CRUSHED, count: 1 })
    await farm.does('addSowSaleRec', { pigtype: 2, pigId: nursing, saleDate: day, count: 1 })
    const old = await farm.sow(tag('E'), Stage.weaned, 30)
    await farm.does('addTTrec', { pigIds: old, ttDate: day, reasonId: OLD })
  }
  // Some of these answers hold their rows in result and others are the rows themselves. Dates may
  // carry a time, so just the day is compared.
  const listed = async (action: string, field: string, more = {}) => {
    const data = await farm.records(action, { ...june, ...more })
    return (data.result ?? data).map((row: Record<string, string>) => row[field].slice(0, 10))
  }
  expect(await listed('getBreedRecDetail', 'breedDate')).toEqual(newestFirst)
  expect(await listed('getPigBornDetail_v2', 'bornDate')).toEqual(newestFirst)
  expect(await listed('getPigBornDetail_v2', 'bornDate', { milstoneIds: [110] })).toEqual(newestFirst)
  expect(await listed('getWeaningRec_v2', 'weaningDate')).toEqual(newestFirst)
  expect(await listed('getDeathPigDetail', 'deathDate')).toEqual(newestFirst)
  expect(await listed('getSaleRecDetail', 'saleDate')).toEqual(newestFirst)
  expect(await listed('getTTrec', 'ttDate')).toEqual(newestFirst)

  // A corrected stage may lie before what was entered earlier.
  const pigId = await farm.sow('H1', Stage.weaned, 5)
  await farm.does('addBreedRec', { pigId, breedDate: '2026-06-14', malepigid: '', testResult: '' })
  // The mating of 06-14 was entered first and this correction second, but with an earlier day. The
  // history must put the mating on top.
  await farm.setStage(pigId, Stage.aborted, '2026-06-07')
  const page = `pigId=${pigId}&pageIndex=1&pageSize=9`
  const { data } = await farm.user.get(`/api/ep/getChangeMilestoneRec?${page}`)
  expect(data.result.map((change: { changeTime: string }) => change.changeTime.slice(0, 10))).toEqual([
    '2026-06-14',
    '2026-06-07',
  ])
})

it('what cannot be is refused in words, and nothing is written', async () => {
  const farm = sowFarm()
  const gilt = await farm.sow('R1', Stage.gilt, 200)
  const pregnant = await farm.sow('R3', Stage.pregnant, 100)
  const nursing = await farm.sow('R4', Stage.lactating, 5, { childQty: 10 })
  const empty = await farm.sow('R6', Stage.weaned, 4)
  const gone = await farm.sow('R9', Stage.weaned, 40)
  await farm.does('addTTrec', { pigIds: gone, ttDate: TODAY, reasonId: OLD })
  // A second login brings a farm of its own. Its sow is written straight to the database, to show
  // that this user's forms can't find a sow of another farm.
  const stranger = farm.login()
  const theirs = stranger.farm
  const theirSow = Number(
    farm.ctx.db
      .prepare("insert into sow (farm, tag, breed, entered_on) values (?, 'X1', 1, ?)")
      .run(theirs, TODAY).lastInsertRowid,
  )

  const mating = { breedDate: TODAY, malepigid: '', locationId: '', testResult: '' }
  const check = { pregnancyTestDate: TODAY, locationId: '', testResult: '1', abortionReasonId: '' }
  const weaning = { pigId: nursing, weaningDate: TODAY, totalWeight: 60, deathQty: 0, saleQty: 0, count: 10 }
  const newSow = { earTag1: 'N1', cycleId: 1, days: 100, pigVarieties: 1, pregnancyNum: 0 }
  // Each row is a form that would be in order but for one thing, with a part of the message it has
  // to give. The rows run in turn on the same farm, so they rely on each refusal leaving the sows
  // as they were.
  const refusals: [action: string, body: object, msg: string][] = [
    ['ep/addBreedRec', { ...mating, pigId: theirSow }, '没有找到该母猪'],
    ['ep/addBreedRec', { ...mating, pigId: gone }, '该母猪已离场'],
    ['ep/addBreedRec', { ...mating, pigId: nursing }, '该母猪正在妊娠或哺乳'],
    ['ep/addBreedRec', { ...mating, pigId: gilt, testResult: 3 }, '该母猪不在妊娠期'],
    ['ep/addBreedRec', { ...mating, pigId: gilt, breedDate: '2026-02-30' }, '请选择日期'],
    ['ep/addBreedRec', { ...mating, pigId: gilt, breedDate: '2026-06-16' }, '日期不能晚于今天'],
    [
      'ep/addBreedRec',
      { ...mating, pigId: empty, breedDate: '2026-06-10' },
      '日期不能早于该猪进入当前阶段的日期',
    ],
    ['ep/addBreedRec', { ...mating, pigId: gilt, locationId: 999 }, '没有找到该栋舍'],
    ['ep/addPregnancyTest', { ...check, pigId: empty }, '该母猪不在妊娠期'],
    ['ep/addPregnancyTest', { ...check, pigId: pregnant, testResult: '2' }, '请选择流产原因'],
    ['ep/addPigBorn', farm.farrowing(nursing, TODAY, 9), '该母猪已有2026-06-10的产仔记录'],
    ['ep/addPigBorn', farm.farrowing(empty, TODAY, 9), '该母猪不在妊娠期'],
    ['ep/addPigBorn', farm.farrowing(pregnant, TODAY, 28, 2), '产仔总数不能超过30头'],
    [
      'ep/addPigBorn',
      { ...farm.farrowing(pregnant, TODAY, 9), childrenWeight: weights(8) },
      '仔猪体重与活仔数不符',
    ],
    [
      'ep/addPigBorn',
      { ...farm.farrowing(pregnant, TODAY, 1), childrenWeight: 'Infinity' },
      '仔猪体重与活仔数不符',
    ],
    ['ep/addWeaningRec', { ...weaning, count: 11 }, '该窝现有10头，请重新填写断奶头数'],
    ['ep/addWeaningRec', { ...weaning, count: 9 }, '该窝现有10头，请重新填写断奶头数'],
    ['ep/addWeaningRec', { ...weaning, count: 9, deathQty: 1 }, '请选择原因'],
    ['ep/addSowSaleRec', { pigtype: 1, pigId: nursing, saleDate: TODAY }, '还有哺乳仔猪，请先寄养或断奶'],
    [
      'ep/addSowSaleRec',
      { pigtype: 2, pigId: nursing, saleDate: TODAY, count: 11 },
      '数量大于当前存活数，该窝现有10头',
    ],
    ['ep/addSowSaleRec', { pigtype: 2, pigId: empty, saleDate: TODAY, count: 1 }, '该母猪没有仔猪'],
    ['ep/addSowSaleRec', { pigId: gilt, saleDate: TODAY, count: 1 }, '请选择离场的猪只'],
    ['ep/addBoardRec', { fromPigId: nursing, toPigId: empty, boardQty: 1 }, 'R6 该母猪不在哺乳期'],
    ...[' R 1 ', 'r1', 'Ｒ1', 'R\u200b1'].map((earTag1): (typeof refusals)[number] => [
      'pigrecord/PigReg',
      { ...newSow, earTag1 },
      '已存在',
    ]),
    ['pigrecord/changeLocation', { locationId: farm.house, pigs: [{ id: empty }, { id: gone }] }, 'R9已离场'],
    ['pigrecord/PigReg', { ...newSow, days: '' }, '请填写正确的天数'],
    ['pigrecord/PigReg', { ...newSow, cycleId: 5 }, '请选择阶段'],
  ]
  // Counted before and after all the refusals, so that a form that writes an event and is then
  // refused would show up.
  const events = farm.ctx.db.prepare('select count(*) from event').pluck()
  const before = events.get()
  for (const [action, body, msg] of refusals)
    expect([action, await farm.user.post(`/api/${action}`, body)]).toMatchObject([
      action,
      { result: 0, msg: expect.stringContaining(msg) },
    ])
  expect(events.get()).toBe(before)
  // The tag of a sow that has left is free again, and only a search by tag still finds her.
  expect((await farm.search({ EarTag1: 'r9' })).map(({ statusName }) => statusName)).toEqual(['淘汰'])
  // The total of 5 is R1, R3, R4, R6 and the new R9. Neither the sow that left nor the one on the
  // other farm counts.
  expect(await farm.register('PigReg', { ...newSow, earTag1: 'R9' })).toMatchObject({
    result: 1,
    totalNum: 5,
  })
})

it('a to-do is confirmed once, and a group of them all or none', async () => {
  const farm = sowFarm()
  const sows = [await farm.sow('W1', Stage.weaned, 8), await farm.sow('W2', Stage.weaned, 9)]
  const nursing = await farm.sow('W4', Stage.lactating, 22, { childQty: 10 })
  // Both weaned sows are due for event 30 today. The nursing one isn't among them, as the check of
  // the ids below shows.
  const due = (await farm.ep('getToDoItemDetail_v2', { date: TODAY, fixEventId: 30 })).data
    .pigList as TodoPigRow[]
  const confirm = (obj: object[], kind = 30, feedback: object = { malepigid: 'B1' }) =>
    farm.ep('eventProcess', {
      pigfixeventId: kind,
      obj,
      confirmPropResult: JSON.stringify(feedback),
      eventOccurDate: TODAY,
      locationId: farm.house,
    })
  const entries = due.map(({ pigId, todoitemId }) => ({ pigId, todoId: todoitemId }))
  expect(entries.map(({ pigId }) => pigId).sort()).toEqual(sows)

  const [first, second] = entries
  // The answer names her, so that the form can go on without her.
  expect(await confirm([first, { ...second, todoId: '999' }])).toEqual({
    result: 0,
    msg: 'W1 现为断奶空怀（2026-06-07起），该待办已结束',
    pigList: `${second.pigId},`,
  })
  expect((await farm.search({ milestoneIdList: '3' })).length).toBe(0)

  // Both confirmations are sent before either is answered. Exactly one may succeed, and the total
  // of 2 matings shows that the other one wrote nothing.
  const answers = await Promise.all([confirm(entries), confirm(entries)])
  expect(answers.map(({ result }) => result).sort()).toEqual([0, 1])
  expect(answers.find(({ result }) => result === 1)!.pigList).toBe(
    entries.map(({ pigId }) => `${pigId},`).join(''),
  )
  expect((await farm.records('getBreedRec'))[0]).toMatchObject({ count: 2, list: 2 })

  // Rows of the overdue lists carry no number.
  const unnamed = async (tag: string, days: number) =>
    (await confirm([{ pigId: await farm.sow(tag, Stage.weaned, days), todoId: '' }])).result
  // Without a to-do number, 9 days after weaning is refused and 10 days is accepted.
  expect([await unnamed('W7', 9), await unnamed('W8', 10)]).toEqual([0, 1])

  const { todoId } = (await farm.card(nursing))!.nextEvent!
  // The confirmation of event 90 stands for a whole weaning form, so its numbers must add up to
  // her litter here too: 9 weaned and 1 dead of 10.
  const weaned = {
    count: '9',
    totalWeight: '65',
    deathQty: '1',
    deathReasonId: CRUSHED,
    saleQty: 0,
    bornAvgWeight: 0,
  }
  expect(await confirm([{ pigId: nursing, todoId }], 90, weaned)).toMatchObject({ result: 1 })
  expect(await farm.card(nursing)).toMatchObject({ milestoneName: '断奶空怀', nestInfo: null })
})

it('a good pregnancy check is confirmed once, though she stays pregnant', async () => {
  const farm = sowFarm()
  // The reminder asks for a check 30 days into pregnancy. She is at day 32, pregnant since 05-14,
  // so the check may be dated from 06-13 on, and 06-12 is refused.
  farm.ctx.db
    .prepare(
      "insert into reminder (farm, name, type, event, days, effect, text) values (?, '孕检', 1, 3, 30, 10, '')",
    )
    .run(farm.user.farm)
  const pigId = await farm.sow('P1', Stage.pregnant, 32)
  const [todo] = (await farm.ep('getToDoItemDetail_v2', { date: TODAY, fixEventId: 40 })).data.pigList
  const checked = {
    pigfixeventId: 40,
    obj: [{ pigId, todoId: todo.todoitemId }],
    confirmPropResult: JSON.stringify({ testResult: 1, abortionReasonId: '' }),
    eventOccurDate: TODAY,
  }
  // That check would have been too early to count.
  expect(await farm.ep('eventProcess', { ...checked, eventOccurDate: '2026-06-12' })).toEqual({
    result: 0,
    msg: 'P1 孕检日期不能早于2026-06-13',
  })
  expect(await farm.ep('eventProcess', checked)).toMatchObject({ result: 1 })
  // A good result leaves both her stage and its first day as they were, so these can't show that
  // the to-do is done. The check on record has to stop the second confirmation.
  expect(await farm.ep('eventProcess', checked)).toMatchObject({ result: 0, msg: 'P1 已于2026-06-15孕检' })
})

it.each([
  ['not in heat yet', 2, { milestoneId: Stage.gilt, nextEvent: { fixEventId: 20, startDate: '2026-06-22' } }],
  [
    'in heat, but not mated',
    0,
    { milestoneId: Stage.inHeat, nextEvent: { fixEventId: 28, startDate: '2026-07-06' } },
  ],
  ['mated', 1, { milestoneId: Stage.pregnant, nextEvent: { fixEventId: 60, startDate: '2026-10-07' } }],
])('a gilt found %s is due again on the right day', async (_, feedBackCode, card) => {
  // The three answers lead to different waits from 2026-06-15: 7 days until she is looked at again
  // if not in heat, 21 days if she was in heat but not mated, and 114 days to farrowing if mated.
  const farm = sowFarm()
  const pigId = await farm.sow('H1', Stage.gilt, 190)
  const { todoId } = (await farm.card(pigId))!.nextEvent!
  const confirmed = {
    pigfixeventId: 20,
    obj: [{ pigId, todoId }],
    confirmPropResult: JSON.stringify({ feedBackCode }),
    eventOccurDate: TODAY,
    locationId: '',
  }
  // The answer includes her new stage and since when.
  expect(await farm.ep('eventProcess', confirmed)).toEqual({
    result: 1,
    msg: '',
    pigList: `${pigId},`,
    stages: [{ pigId, milestoneId: card.milestoneId, since: expect.any(String) }],
  })
  expect(await farm.card(pigId)).toMatchObject(card)
  // The same to-do is refused a second time even for the gilt that wasn't in heat, although her
  // stage is still the same.
  expect(await farm.ep('eventProcess', confirmed)).toMatchObject({
    result: 0,
    msg: expect.stringMatching(/^H1 现为.+，该待办已结束$/),
  })
})

it('the first sows of a farm are taken in one by one', async () => {
  const farm = sowFarm()
  const entry = { milestoneId: 6, stateDays: '3', birthTimes: '2', childData: {} }
  // 12 born and 10 living means 2 dead, and 10 living at 1.5 each give the litter weight of 15
  // that is expected below.
  const litter = { milestoneId: 4, childData: { birthCount: '12', livingCount: '10', birthWeight: '1.5' } }
  const sowList = [
    { ...entry, earTag: 'F1' },
    { ...entry, earTag: 'F1' },
    { ...entry, ...litter, earTag: 'F2' },
    { ...entry, ...litter, earTag: 'F3', childData: { ...litter.childData, birthWeight: '.' } },
  ]
  // One bad entry doesn't stop the others, and the result is still 1. Failures are named by their
  // place in the list, counted from 0: the second F1 is a duplicate, and F3 has a birth weight
  // that isn't a number.
  expect(await farm.register('addPigGuide', { sowType: '3', sowCount: 4, sowList })).toMatchObject({
    result: 1,
    data: {
      failPig: [{ index: 1, failEarTag: 'F1', failMsg: '耳标号F1已存在' }],
      failInfant: [{ index: 3, failEarTag: 'F3', failMsg: '请填写正确的数字' }],
    },
  })
  // F3 is missing as a whole, so a sow whose litter can't be read isn't taken in without it.
  expect((await farm.search()).map(({ earTag1, buildingMsg }) => [earTag1, buildingMsg])).toEqual([
    ['F1', ''],
    ['F2', '产房1舍'],
  ])
  expect(await farm.litters()).toMatchObject([{ normalNumber: 10, deathNumber: 2, totalWeight: 15 }])
  expect((await farm.search({ milestoneIdList: SOLD })).length).toBe(0)
})
