/*
 * Runs the immunisation service against a test back-end, from plan items through due to-dos to
 * confirmed records. Each test calls farm or nursery for a database and login of its own, adds
 * animals, and moves the clock with setDay to see what falls due. A to-do is read before it is
 * confirmed, because confirm sends back what the to-do showed; several tests change the farm
 * between those two steps to pin down what a stale form may still book. The foster tests follow
 * piglets between sows and check that age and vaccine go with them.
 */
import { Stage } from '@contract/codes'
import type { DueLitter } from '@contract/immune'
import { describe, expect, it } from 'vitest'
import { immune } from '.'
import { steps } from '../core/schema'
import { testBackend } from '../core/testing'
import { addPen, houses } from '../herd/houses'
import { addBatchByInfant } from '../herd/penPigs'
import { foster } from '../herd/piglets'
import { register } from '../herd/register'
import { litters } from '../model/litters'
import { sowNow } from '../model/sows'
import { animals } from './testing'
import { copyShots } from './shots'
import { immuneTodoCounts } from './todos'

/**
 * Ages and due days in the tests are worked out from this day.
 */
const TODAY = '2026-06-15'
/**
 * These three numbers are sent as objectType and objType, and also end the addresses of lists:
 * getImmuneRecList/2 lists the records of litters.
 */
const SOWS = 1
const LITTERS = 2
const NURSERY = 3

/**
 * Sets up a logged-in user and one vaccine, but no plan and no animals, so that each test states
 * what can fall due.
 */
async function farm() {
  const back = testBackend([immune, register], TODAY)
  const user = back.login()
  // Posts when there is a body and gets otherwise. A refusal comes back as its message, so tests
  // can compare successes and refusals alike; a success without an object reads 'done'.
  const ask = async (action: string, body?: object) => {
    const address = `/api/immune/${action}`
    const answer = await (body ? user.post(address, body) : user.get(address))
    return answer.result === 1 ? (answer.data?.obj ?? 'done') : answer.msg
  }
  // The spaces around the name are intended: the record of an unplanned immunisation later shows
  // it without them.
  const vaccine = (await ask('v1/addUnitVaccines', { id: 0, modeId: '', vaccineName: ' 猪瘟疫苗 ' })).id
  // Numbers are strings here, as a form sends them. With validDays 10, something due on 5 June can
  // be done up to and including 15 June.
  const item = { vaccineId: String(vaccine), dose: '2', validDays: '10' }
  return {
    ...back,
    ...animals(back, user),
    user,
    ask,
    /** A farm that opens the app now and then stays logged in. */
    setDay(day: string) {
      back.setDay(day)
      back.ctx.db.prepare('update session set used_at = ?').run(back.ctx.now())
    },
    vaccine,
    item,
    planByAge: (objectType: number, days: string) =>
      ask('v1/addDaysUnitImmunes', { ...item, objectType, days }),
    // With isBefore 0 the days count from the start of the pregnancy, with 1 from the farrowing.
    // Such to-dos carry immuneType 3 and 4.
    planForSows: (days: string, isBefore: 0 | 1) =>
      ask('v1/addSowUnitImmunes', { ...item, objectType: SOWS, days, isBefore }),
    planYearly: (date: string) => ask('v1/addNormalUnitImmunes', { ...item, objectType: SOWS, date }),
    // The offset counts days from the current day of the back-end, so 0 is today and 3 is three
    // days ahead.
    todos: (offset = 0) => ask(`v1/getImmuneTodoList/${offset}`),
    // Calls the function behind the home calendar directly: seven numbers, today first.
    counts: () => immuneTodoCounts(back.ctx, user.farm),
    // Sends a to-do back as the form showed it, including its count and last plan day, dated
    // today. The fields in more are spread last and therefore win, which lets a test choose
    // animals or backdate. Litters use the v2 address, the others v1.
    confirm: (todo: Record<string, unknown>, more: object) =>
      ask(`${todo.objType === LITTERS ? 'v2' : 'v1'}/immuneTodoConfirm`, {
        operType: 0,
        immuneId: todo.immuneId,
        immuneDate: back.ctx.today(),
        immunePlanDate: todo.immuneDate,
        dose: todo.dose,
        expireDate: todo.expireDate,
        comments: '',
        objType: todo.objType,
        operatorName: '李四',
        objIds: [],
        objCount: '',
        otherObjIds: [],
        otherCount: '',
        shownCount: todo.objCount,
        lastPlanDate: todo.lastPlanDate,
        ...more,
      }),
  }
}

describe('litters', () => {
  it('are due at their age, stay due until done or too late, and are confirmed once', async () => {
    const { litter, planByAge, todos, confirm, counts, ask, setDay, ctx } = await farm()
    // At seven days of age A1 is due on 10 June, A2 on 15 June and A3 on 5 June.
    const early = litter('A1', '2026-06-03', 10)
    const late = litter('A2', '2026-06-08', 12)
    litter('A3', '2026-05-29', 9) // today is the last of its ten days
    const { id: immuneId } = await planByAge(LITTERS, '7')

    // Counts to-dos, not animals: three litters under one plan item make 1.
    expect(await counts()).toEqual([1, 0, 0, 0, 0, 0, 0])
    const [todo] = await todos()
    // The to-do bears the day of its earliest litter, A3, and that litter's last valid day.
    expect(todo).toMatchObject({
      immuneId,
      immuneType: 1,
      immuneDate: '2026-06-05',
      expireDate: '2026-06-15',
      objs: 3,
    })
    // A3 is now past its last day and drops out, so A1 sets the date. 10 + 12 piglets at a dose of
    // 2 make 44.
    setDay('2026-06-16')
    const [next] = await todos()
    expect(next).toMatchObject({ immuneDate: '2026-06-10', objs: 2, objCount: 22, totalDose: 44 })
    const { objs } = await ask('v2/getImmuneObjList', { immuneId, immuneType: 2, days: '0' })
    expect(objs).toMatchObject([
      {
        nestId: early.id,
        pigId: early.sow,
        totalBirths: 10,
        days: 13,
        location: { locationName: '保育1舍' },
      },
      { nestId: late.id, totalBirths: 12 },
    ])

    // A1 gets the vaccine and A2 is excepted. Both count as dealt with, so no to-do remains.
    const choice = { objIds: [early.id], objCount: 10, otherObjIds: [late.id], otherCount: 12 }
    expect(await confirm(next, choice)).toBe('done')
    // Sending the same form twice is refused, with the tag of a litter that is already done.
    expect(await confirm(next, choice)).toMatch(/^A1的免疫待办已处理/)
    expect(await todos()).toEqual([])
    const [record] = await ask('v1/getImmuneRecList/2')
    // Excepted piglets use no vaccine: 10 treated at a dose of 2 make 20.
    expect(record).toMatchObject({ objCount: 10, otherCount: 12, objs: 1, otherObjs: 1, totalDose: 20 })
    // Days are the ages on the day of the immunisation: A1 was born on 3 June and is 13 days old,
    // A2 on 8 June and is 8.
    expect(await ask(`v1/getImmuneRecDetail/${record.recId}`)).toEqual({
      notExcept: {
        objCount: 10,
        earTag: '',
        operatorName: '李四',
        supplierCorpName: '',
        immuneChirdObj: [{ days: 13, earTag: 'A1', room: '保育1舍', objQty: 10 }],
      },
      except: {
        objCount: 12,
        earTag: '',
        comments: '',
        immuneChirdObj: [{ days: 8, earTag: 'A2', room: '保育1舍', objQty: 12 }],
      },
    })
    // A farrowing that was entered by mistake.
    ctx.db.prepare("update event set void = 1 where kind = 'farrow' and litter_id = ?").run(early.id)
    // A record keeps its litter's tag, age and number even when the farrowing behind it is void.
    expect(await ask(`v1/getImmuneRecDetail/${record.recId}`)).toMatchObject({
      notExcept: { immuneChirdObj: [{ days: 13, earTag: 'A1', objQty: 10 }] },
    })
  })
})

/** With a vaccine for piglets of three days. */
async function nursery() {
  // Adds ways to move piglets and to change a sow's stage, which decides whether she can nurse.
  // The item at three days is planned before the test adds a litter.
  const back = await farm()
  const { ctx, user, ask, planByAge, todos } = back
  const who = { ...user, role: 'ORG_PG_ADMIN' } as const
  const fosters = (fromPigId: number, toPigId: number, boardQty: number) =>
    foster(ctx, who, { fromPigId, toPigId, boardQty, boardDate: ctx.today(), reason: '' })
  // Reads the sow's current stage first and sends it as shown, so the change is never based on an
  // outdated view. An empty list as answer means that nothing stood in the way.
  const says = async (pigId: number, milestoneId: number, milestoneDate: string) => {
    const { stage, since } = sowNow(ctx, user.farm, pigId)!
    const shown = [{ pigId, milestoneId: stage, since }]
    const change = { pigId, milestoneId, milestoneDate, shown }
    return (await user.post('/api/pigrecord/changePigMilestone', change)).data
  }
  const { id: immuneId } = await planByAge(LITTERS, '3')
  // Gives one string for each due litter, as tag, number due and age: 'A1 7 3' is seven piglets of
  // three days with A1. The object list is asked for only when there is a to-do.
  const due = async () => {
    if (!(await todos()).length) return []
    const { objs } = await ask('v2/getImmuneObjList', { immuneId, immuneType: 1, days: '0' })
    return objs.map(({ earTag1, currentNumber, days }: DueLitter) => `${earTag1} ${currentNumber} ${days}`)
  }
  /** The piglets of some sows, and when they were born. */
  const seen = (...sows: number[]) =>
    sows.map(id => {
      const [{ live, born_on }] = litters(ctx, user.farm, { sow: id })
      return `${live} ${born_on}`
    })
  return { ...back, fosters, says, due, seen }
}

it('piglets are as old as they were with their mother, and what they got is not due again', async () => {
  const { ctx, user, ask, sow, litter, todos, confirm, setDay, fosters, says, due, seen } = await nursery()
  // A1 is ten days old and was due on 8 June, so it can still be done. A2 is born today and due on
  // 18 June.
  const [older, newborn] = [litter('A1', '2026-06-05', 12), litter('A2', TODAY, 17)]
  const [nurse, right] = ['N1', 'N2'].map(tag => sow(tag, Stage.Weaned, '2026-06-10'))
  const [todo] = await todos()
  await confirm(todo, { objIds: [older.id], objCount: 12 })
  // The nurse has to be lactating before piglets can be put to her.
  await says(nurse, Stage.Lactating, TODAY)
  // All twelve of A1 go to the nurse before seven newborn ones take their place, so A1 is then a
  // litter of other piglets than those that were treated.
  fosters(older.sow, nurse, 12)
  fosters(newborn.sow, older.sow, 7)
  expect(await due()).toEqual([])
  setDay('2026-06-18')
  // The seven with A1 are due at their own age of three days, although A1's first litter was
  // treated. The twelve with the nurse are not due again.
  expect(await due()).toEqual(['A1 7 3', 'A2 10 3'])
  // The record still tells of the twelve ten-day-old piglets, not of the seven that A1 has now.
  const [{ recId }] = await ask('v1/getImmuneRecList/2')
  expect((await ask(`v1/getImmuneRecDetail/${recId}`)).notExcept.immuneChirdObj).toMatchObject([
    { earTag: 'A1', objQty: 12, days: 10 },
  ])

  // The wrong nurse: her litter goes back to its mother, who has others by now, and from there to the right one.
  expect(await says(nurse, Stage.Weaned, '2026-06-10')).toEqual([])
  // The 12 that came back and the 7 guests make 19. The mixed litter shows the birthday of the
  // older ones.
  expect(seen(older.sow)).toEqual(['19 2026-06-05'])
  await says(right, Stage.Lactating, TODAY)
  // Of the 19, the twelve older ones must move on, as the birthdays below show; the seven younger
  // stay with A1.
  fosters(older.sow, right, 12)
  expect(await due()).toEqual(['A1 7 3', 'A2 10 3'])
  expect(seen(right, older.sow)).toEqual(['12 2026-06-05', '7 2026-06-15'])

  // Another one was the wrong nurse, too. Her litter got its vaccine there, and goes back with it.
  const third = sow('N3', Stage.Weaned, '2026-06-10')
  await says(third, Stage.Lactating, '2026-06-18')
  fosters(newborn.sow, third, 10)
  // Her litter has an id of its own, so the vaccine is booked on it and not on A2.
  const { id } = litters(ctx, user.farm, { sow: third })[0]
  await confirm((await todos())[0], { objIds: [id], objCount: 10 })
  await says(third, Stage.Weaned, '2026-06-10')
  expect(litters(ctx, user.farm, { id: newborn.id })[0].live).toBe(10)
  // The ten are back with A2 and bring their vaccine along, which leaves the seven with A1.
  expect(await due()).toEqual(['A1 7 3'])
})

it.each([
  ['newborn', 0, 1],
  ['older', 1, 0],
])('%s piglets who were with a sow who has others come back as they were', async (_, guests, host) => {
  const { litter, todos, confirm, setDay, fosters, due, seen } = await nursery()
  const [older, newborn] = [litter('A1', '2026-06-05', 10), litter('A2', TODAY, 10)]
  await confirm((await todos())[0], { objIds: [older.id], objCount: 10 })
  // The numbers in the table above are places in this list: 0 is the sow with the newborn litter,
  // 1 the one with the older.
  const sows = [newborn.sow, older.sow]
  fosters(sows[guests], sows[host], 10)
  setDay('2026-06-16')
  // The host has 20 piglets by now, and the ten who leave must be the ten who came. A wrong choice
  // would show in the birthdays and in who is due.
  fosters(sows[host], sows[guests], 10)
  expect(seen(older.sow, newborn.sow)).toEqual(['10 2026-06-05', '10 2026-06-15'])
  setDay('2026-06-18')
  // The older ones had their vaccine before the move, so the newborn ten are the only ones due, at
  // three days.
  expect(await due()).toEqual(['A2 10 3'])
})

it('litters that were swapped and put right are as old as they were, also where piglets had died', async () => {
  const { write, litter, fosters, seen, ctx } = await nursery()
  const [older, newborn] = [litter('A1', '2026-06-05', 10), litter('A2', TODAY, 9)]
  // One death each leaves 9 and 8 piglets, so the numbers moved differ from the numbers born.
  for (const { id } of [older, newborn]) write({ kind: 'death', day: ctx.today(), litter_id: id, qty: 1 })
  // The first round swaps the litters and the second swaps them back. In each round one sow has 17
  // piglets for a moment, and the eight who then leave must not be taken from the nine who just
  // arrived.
  for (const [giver, taker] of [
    [older, newborn],
    [newborn, older],
  ]) {
    fosters(giver.sow, taker.sow, 9)
    fosters(taker.sow, giver.sow, 8)
  }
  expect(seen(older.sow, newborn.sow)).toEqual(['9 2026-06-05', '8 2026-06-15'])
})

it('piglets who join vaccinated ones are due, and only they', async () => {
  const { ask, litter, todos, confirm, setDay, fosters, says, due, seen, sow } = await nursery()
  // At three days of age these are due on 15, 16 and 18 June, so only A1 can be treated today.
  const [first, second, third] = [
    litter('A1', '2026-06-12', 12),
    litter('A2', '2026-06-13', 12),
    litter('A3', TODAY, 12),
  ]
  const nurse = sow('N1', Stage.Weaned, '2026-06-10')
  await says(nurse, Stage.Lactating, TODAY)
  await confirm((await todos())[0], { objIds: [first.id], objCount: 12 })
  // The nurse gets six treated piglets, three that are due tomorrow and two that are due in three
  // days.
  fosters(first.sow, nurse, 6)
  fosters(second.sow, nurse, 3)
  fosters(third.sow, nurse, 2)
  setDay('2026-06-16')
  // Those who would be due two days later are treated with the others of their litter.
  expect(await due()).toEqual(['A2 9 3', 'N1 5 3'])
  // Nine are left with A2, and with the nurse 3 + 2 are due while the six treated ones are not: 9
  // + 5 = 14.
  const [todo] = await todos()
  expect(todo).toMatchObject({ objs: 2, objCount: 14 })
  // The nurse's litter came into being right after A3, so its id is two above that of A2. Adding a
  // litter in between would break this.
  await confirm(todo, { objIds: [second.id, second.id + 2], objCount: 14 })
  const [{ recId, objs }] = await ask('v1/getImmuneRecList/2')
  expect(objs).toBe(2)
  expect((await ask(`v1/getImmuneRecDetail/${recId}`)).notExcept.immuneChirdObj).toMatchObject([
    { earTag: 'A2', objQty: 9, days: 3 },
    { earTag: 'N1', objQty: 5, days: 3 },
  ])
  // The two of A3 who were with the nurse had theirs on 16 June, so ten remain.
  setDay('2026-06-18')
  expect(await due()).toEqual(['A3 10 3'])

  // Each goes back to its mother. Not all of A3 have got it.
  await says(nurse, Stage.Weaned, '2026-06-10')
  expect(seen(first.sow, second.sow, third.sow)).toEqual(['12 2026-06-12', '12 2026-06-13', '12 2026-06-15'])
  // Two of the twelve have had it and ten have not. A litter that is mixed in this way is due as a
  // whole.
  expect(await due()).toEqual(['A3 12 3'])
})

it('what a litter got before the update is not due again, nor for those who had joined it', async () => {
  const { ctx, litter, todos, confirm, fosters } = await nursery()
  const [own, other] = [litter('A1', '2026-06-05', 12), litter('A2', TODAY, 12)]
  // Two newborn piglets join A1, so at the time of the vaccine its litter has twelve who are due
  // and two who are too young.
  fosters(other.sow, own.sow, 2)
  await confirm((await todos())[0], { objIds: [own.id], objCount: 12 })
  // The steps are found by a text in one of them, so steps put in before it do not shift which
  // ones run.
  const births = steps.slice(steps.findIndex(step => step.includes('litter ADD COLUMN born_id')))
  // Takes away what is known of fostering and sets the basis of the shots to 0, then runs three
  // schema steps on that data.
  ctx.db.exec(`drop table fostered; update shot_obj set basis = 0; ${births.slice(0, 3).join('')}`)
  // Writes make the back-end look again.
  ctx.db.exec('update sow set tag = tag')
  expect(await todos()).toEqual([])
  // Ten are still with A2 and due in three days. The two that had joined A1 count as treated with
  // it.
  expect(await todos(3)).toMatchObject([{ objCount: 10 }])
})

describe('sows', () => {
  it('are due again with each pregnancy and each farrowing', async () => {
    const { sow, write, planForSows, todos, confirm, setDay } = await farm()
    // A hundred days from 1 March is 9 June.
    const id = sow('B7', Stage.Pregnant, '2026-03-01')
    await planForSows('100', 0)
    setDay('2026-06-09')
    const [pregnant] = await todos()
    expect(pregnant).toMatchObject({ immuneType: 3, immuneDate: '2026-06-09', objCount: 1 })
    await confirm(pregnant, { objIds: [id] })

    await planForSows('5', 1)
    write({ kind: 'farrow', day: '2026-06-20', sow_id: id, stage: Stage.Lactating })
    setDay('2026-06-20')
    // Five days after the farrowing is 25 June, so today's list is empty and the one five days
    // ahead is not.
    expect(await todos()).toEqual([])
    expect(await todos(5)).toMatchObject([{ immuneType: 4, immuneDate: '2026-06-25' }])

    // A hundred days from 20 July is 28 October. The vaccine from the pregnancy before does not
    // count for this one.
    write({ kind: 'mating', day: '2026-07-20', sow_id: id, stage: Stage.Pregnant })
    setDay('2026-10-28')
    expect(await todos()).toMatchObject([{ immuneType: 3, immuneDate: '2026-10-28' }])
  })

  it('are due like other pigs when they are new to the farm, but not for what they had before a new start', async () => {
    const { sow, write, planForSows, todos, ctx } = await farm()
    await planForSows('100', 0)
    await planForSows('5', 1)
    // She comes to the farm today, but her pregnancy has run since 1 March, so she is due from 9
    // June like a sow that was here all along.
    sow('N1', Stage.Pregnant, '2026-03-01', TODAY)
    const gilt = sow('N2', Stage.Lactating, '2026-06-08')
    write({ kind: 'farrow', day: '2026-06-08', sow_id: gilt })
    expect(await todos()).toMatchObject([
      { immuneType: 3, immuneDate: '2026-06-09', objCount: 1 },
      { immuneType: 4, immuneDate: '2026-06-13', objCount: 1 },
    ])
    // The sow starts anew with this event. Her farrowing lies before it, so the to-do from it
    // goes, while that of the other sow stays.
    const event = write({ kind: 'stage', day: TODAY, sow_id: gilt, stage: Stage.Gilt })
    ctx.db.prepare('update sow set fresh_from = ? where id = ?').run(event, gilt)
    expect(await todos()).toMatchObject([{ immuneType: 3 }])
  })

  it('are all due on a yearly day, those who come later from the next year on', async () => {
    const { sow, planYearly, todos, confirm, counts, setDay, ask } = await farm()
    const old = sow('C1', Stage.Gilt, '2025-01-01')
    const left = sow('C2', Stage.Gilt, '2025-01-01')
    expect((await planYearly('2026-06-17')).specialDate).toBe('2026-06-17')
    // The day lies two days ahead, hence the third number.
    expect(await counts()).toEqual([0, 0, 1, 0, 0, 0, 0])
    setDay('2026-06-18')
    sow('C3', Stage.Gilt, '2026-06-18')
    const [todo] = await todos()
    // C3 arrived after the yearly day and is not counted until next year.
    expect(todo).toMatchObject({ immuneType: 2, immuneDate: '2026-06-17', objCount: 2 })
    // C2 is excepted, which closes this year's to-do for her as well.
    await confirm(todo, { objIds: [old], otherObjIds: [left] })
    const [{ recId }] = await ask('v1/getImmuneRecList/1')
    expect(await ask(`v1/getImmuneRecDetail/${recId}`)).toMatchObject({
      notExcept: { earTag: 'C1' },
      except: { earTag: 'C2', objCount: 1 },
    })
    expect(await counts()).toEqual([0, 0, 0, 0, 0, 0, 0])
    setDay('2027-06-17')
    // The next year asks for all three again: the treated, the excepted and the late arrival.
    expect(await todos()).toMatchObject([{ objCount: 3 }])
  })

  it('a sow that became due while the form was open stays due, and none is immunised twice', async () => {
    const { sow, planForSows, todos, confirm } = await farm()
    // Ten days from 5 June is today, for both sows.
    const first = sow('D1', Stage.Pregnant, '2026-06-05')
    await planForSows('10', 0)
    const [todo] = await todos()
    const second = sow('D2', Stage.Pregnant, '2026-06-05')
    // The form was opened before D2 was there and names D1 alone, so D2 must stay due.
    await confirm(todo, { objIds: [first] })
    // One sow that is already done refuses the whole form. D2 is not booked along the way, as the
    // next list still has her.
    expect(await confirm(todo, { objIds: [first, second] })).toMatch(/^D1的免疫待办已处理/)
    expect(await todos()).toMatchObject([{ objCount: 1 }])
    // The old form can still book D2 by herself, since sows are named one by one.
    expect(await confirm(todo, { objIds: [second] })).toBe('done')
  })
})

describe('a form that is sent the day after it was opened', () => {
  it('books the animals that it has shown, and names those that are due no more with what became of them', async () => {
    const { sow, write, planForSows, todos, confirm, setDay, ask } = await farm()
    const since = '2026-05-26'
    // Ten days from 26 May is 5 June, so with ten valid days today is the last on which these four
    // can be done.
    const [given, done, left, farrowed] = ['E1', 'E2', 'E3', 'E4'].map(tag => sow(tag, Stage.Pregnant, since))
    const item = await planForSows('10', 0)
    const [todo] = await todos()
    expect(todo).toMatchObject({ expireDate: TODAY, objCount: 4 })
    await confirm(todo, { objIds: [done] })

    setDay('2026-06-16')
    write({ kind: 'sale', day: TODAY, sow_id: left, stage: Stage.Sold })
    write({ kind: 'farrow', day: TODAY, sow_id: farrowed, stage: Stage.Lactating })
    const byHand = '已免疫的请记为计划外免疫'
    // Three of the four are named, each with its own reason: done, gone from the farm, changed in
    // stage. E1 is not named, since the date sent lies within the valid days.
    expect(await confirm(todo, { objIds: [given, done, left, farrowed], immuneDate: TODAY })).toBe(
      `E2的免疫待办已处理；E3的免疫待办因离场已取消；E4的免疫待办因阶段或计划变动已取消，${byHand}；请核对后再提交`,
    )
    // Without a date of its own the form is dated 16 June, one day too late for E1.
    expect(await confirm(todo, { objIds: [given] })).toContain(`E1的免疫待办已过有效期，${byHand}`)
    // What counts is the day of the immunisation, not the day on which the form is sent.
    expect(await confirm(todo, { objIds: [given], immuneDate: TODAY })).toBe('done')
    await ask(`v1/blockUnitImmune/${item.id}`)
    // Once the item is stopped the answer speaks of the to-do as a whole and names no sow.
    expect(await confirm(todo, { objIds: [given] })).toBe(`该免疫待办因阶段或计划变动已取消，${byHand}`)
  })

  it('closes no pigs of a pen that fall due on that day', async () => {
    // At 35 days of age the first batch is due on 15 June and the second on 16 June.
    const { batch, planByAge, todos, confirm, setDay } = await farm()
    batch('2026-05-11', 40)
    batch('2026-05-12', 12)
    await planByAge(NURSERY, '35')
    const [todo] = await todos()
    setDay('2026-06-16')
    expect(await todos()).toMatchObject([{ objCount: 52 }])
    // The form shows 40 head and the last plan day of 15 June. The twelve that fell due later are
    // neither booked nor a reason to refuse it.
    expect(await confirm(todo, { objCount: 40, immuneDate: TODAY })).toBe('done')
    expect(await todos()).toMatchObject([{ objCount: 12 }])
  })
})

describe('pigs in pens', () => {
  it('weaned litters are due while they wait for a pen, and take along what they were given', async () => {
    const { batch, litter, write, planByAge, todos, confirm, ctx, user, counts } = await farm()
    const pigs = batch('2026-05-15', 20)
    const { id, sow } = litter('W1', '2026-05-15', 10)
    // A litter and a batch share the same id here on purpose: a shot looked up by id alone could
    // be taken for the other's.
    expect(id).toBe(pigs.id)
    // Once weaned, the litter counts among the pigs in pens, although it has no pen yet.
    write({ kind: 'wean', day: '2026-06-08', sow_id: sow, litter_id: id, stage: Stage.Weaned, qty: 10 })
    await planByAge(NURSERY, '30')
    const [todo] = await todos()
    // 20 in the batch and 10 in the litter, both 30 days old on 14 June.
    expect(todo).toMatchObject({ objCount: 30, immuneDate: '2026-06-14' })
    expect(await confirm(todo, { objCount: 30 })).toBe('done')
    expect(await todos()).toEqual([])

    const who = { ...user, role: 'ORG_PG_ADMIN' } as const
    const columnId = addPen(ctx, who, { locId: houses(ctx, user.farm)[0].id, colName: '新' })
    const infants = [{ infantId: id, trfQty: 10 }]
    // The ten leave the litter for a new batch in the new pen. Had their shot stayed behind, they
    // would be due once more.
    addBatchByInfant(ctx, who, { columnId, shownBatch: null, infants, date: ctx.today() })
    expect(await counts()).toEqual([0, 0, 0, 0, 0, 0, 0])
  })

  it('are counted by head, and keep what they were given when they get a pen of their own', async () => {
    const { batch, planByAge, todos, confirm, ctx, ask } = await farm()
    const { id } = batch('2026-05-10', 40)
    const { id: immuneId } = await planByAge(NURSERY, '35')
    const [todo] = await todos()
    expect(todo).toMatchObject({ objCount: 40, immuneDate: '2026-06-14', dose: 2 })
    // They get what the form shows, though the plan asks for more by now.
    await ask('v1/updateUnitImmunes', [{ immuneId, date: '', days: '35', dose: '3', validDays: '10' }])
    // 37 treated and 3 excepted make up the 40 that are there; 41 would be more than the pen
    // holds.
    expect(await confirm(todo, { objCount: 41 })).toContain('现有40头')
    expect(await confirm(todo, { objCount: 37, otherCount: 3, comments: '病猪' })).toBe('done')

    const moved = batch('2026-05-10', 10)
    // The new batch has the same birthday but no shots yet, so it is due until it gets those of
    // the batch it comes from.
    expect(await todos()).toHaveLength(1)
    copyShots(ctx, id, moved.id)
    expect(await todos()).toEqual([])
    const records = await ask('v1/getImmuneRecList/3')
    // The record has the dose of 2 from the form, not the 3 of the changed plan. Copying the shots
    // adds no second record.
    expect(records).toMatchObject([{ objCount: 37, otherCount: 3, dose: 2 }])
    expect(await ask(`v1/getImmuneRecDetail/${records[0].recId}`)).toMatchObject({
      except: { objCount: 3, comments: '病猪' },
    })
  })

  it('a to-do that was given up is gone and leaves no record', async () => {
    const { batch, planByAge, todos, confirm, ask } = await farm()
    batch('2026-05-10', 40)
    await planByAge(NURSERY, '35')
    // An operType of 1 gives up the to-do, and nobody is counted as treated.
    expect(await confirm((await todos())[0], { operType: 1, objCount: 0 })).toBe('done')
    expect([await todos(), await ask('v1/getImmuneRecList/3')]).toEqual([[], []])
  })

  it.each([
    { way: 'done', sent: { operType: 0, objCount: 40 } },
    { way: 'given up', sent: { operType: 1, objCount: 0 } },
  ])('pigs that became due while a to-do was open stay due when it is $way', async ({ sent }) => {
    const { batch, planByAge, todos, confirm } = await farm()
    batch('2026-05-10', 40)
    await planByAge(NURSERY, '35')
    const [todo] = await todos()
    // These twelve have the same due day as the forty. Pigs in pens are known by number and not by
    // name, so booking the old form would leave it open who was meant. It is refused, and the list
    // then shows 52.
    batch('2026-05-10', 12)
    expect(await confirm(todo, sent)).toBe('待免疫头数已增至52头，请返回列表重新打开')
    expect(await todos()).toMatchObject([{ objCount: 52 }])
  })
})

describe('the plan', () => {
  it('is changed as a whole: two items may swap their days, but never be the same', async () => {
    const { planByAge, ask, vaccine } = await farm()
    const week = await planByAge(LITTERS, '7')
    const fortnight = await planByAge(LITTERS, '14')
    const item = { date: '', dose: '1', validDays: '3' }
    // Each change is an item's id, the days that the form showed and the days that it asks for.
    const change = (...changes: [number, string, string][]) =>
      ask(
        'v1/updateUnitImmunes',
        changes.map(([immuneId, from, days]) => ({
          immuneId,
          ...item,
          days,
          shown: { ...item, days: from },
        })),
      )
    const stored = async () =>
      (await ask('v1/searchUnitImmunes', { objectType: 2, vaccineId: vaccine, validDays: 1 })).map(
        (item: { days: number }) => item.days,
      )
    // Taken one by one the first change would clash, as both items would stand at 14 for a moment.
    // The check has to look at the outcome of all changes.
    expect(await change([week.id, '7', '14'], [fortnight.id, '14', '7'])).toBe('done')
    expect(await stored()).toEqual([14, 7])
    // Both would end at 21 days. The refusal leaves both items untouched, not just the second.
    expect(await change([week.id, '14', '21'], [fortnight.id, '7', '21'])).toBe('已有相同的免疫程序')
    expect(await stored()).toEqual([14, 7])

    // A colleague has changed the days since the forms were opened.
    const shown = { ...item, days: '7' }
    const correct = (changed: object) =>
      ask('v1/updateUnitImmunes', [{ immuneId: week.id, ...shown, ...changed, shown }])
    // The days sent equal the days shown, so they count as unchanged and the stored 14 stays,
    // although the form still says 7.
    expect(await correct({ dose: '2' })).toBe('done')
    expect(await stored()).toEqual([14, 7])
    // Here the days themselves are changed on an outdated form, which is refused with the value
    // that now holds.
    expect(await correct({ days: '8' })).toContain('免疫天数已改为14天')
  })

  it('an item of 29 February keeps its day when only its dose is changed', async () => {
    const { planYearly, ask, setDay } = await farm()
    setDay('2028-01-01')
    const { id } = await planYearly('2028-02-29')
    setDay('2029-01-01')
    // In a year without 29 February the form shows the 28th. Sent back as shown, it must not
    // replace the stored day.
    const shown = { date: '2029-02-28', days: '', dose: '2', validDays: '10' }
    expect(await ask('v1/updateUnitImmunes', [{ immuneId: id, ...shown, dose: '3', shown }])).toBe('done')
    setDay('2032-01-01')
    const [{ immuneList }] = await ask('v1/getUnitImmunes/1')
    // The next leap year has the 29th again, with the new dose.
    expect(immuneList).toMatchObject([{ specialDate: '2032-02-29', dose: 3 }])
  })

  it('a stopped item asks for nothing until it runs again; a vaccine goes when its items are gone', async () => {
    const { litter, planByAge, todos, ask, vaccine } = await farm()
    litter('A1', '2026-06-08', 10)
    const { id } = await planByAge(LITTERS, '7')
    await ask(`v1/blockUnitImmune/${id}`)
    expect(await todos()).toEqual([])
    // A stopped item stays in the plan with its mark, so it can be started again.
    expect((await ask('v1/getUnitImmunes/2'))[0].immuneList).toMatchObject([{ id, unenabled: true }])
    await ask(`v1/unblockUnitImmune/${id}`)
    expect(await todos()).toHaveLength(1)

    // The vaccine can go only after the item that uses it, hence the order of these steps.
    expect(await ask(`v1/deleteVaccine/${vaccine}`)).toBe('该疫苗已有免疫程序，请先删除')
    expect(await ask(`v1/deleteUnitImmune/${id}`)).toMatchObject({ id, type: 1 })
    expect(await ask(`v1/deleteVaccine/${vaccine}`)).toEqual({ id: vaccine, vaccineModelId: 0 })
    expect(await ask('v1/getUnitVaccines')).toEqual([])
  })
})

it.each([
  ['v1/addUnitVaccines', { vaccineName: '一二三四五六七八九十一二三四五六' }, '疫苗名称应为1到15个字'],
  ['v1/addDaysUnitImmunes', { vaccineId: 999 }, '请选择疫苗名称'],
  ['v1/addDaysUnitImmunes', { objectType: SOWS }, '请选择疫苗对象'],
  ['v1/addDaysUnitImmunes', { dose: '0' }, '请填写正确的剂量'],
  ['v1/addDaysUnitImmunes', { days: '1.5' }, '请填写正确的天数'],
  ['v1/addDaysUnitImmunes', {}, '已有相同的免疫程序'],
  ['v1/addNormalUnitImmunes', { objectType: SOWS, date: '2026-02-30' }, '请选择免疫日期'],
  ['v1/addUnplannedImmune', { objType: SOWS, objIds: [999] }, '请完善免疫对象'],
  ['v1/addUnplannedImmune', { objType: NURSERY, objCount: '0' }, '请填写正确的数量'],
  [
    'v1/addUnplannedImmune',
    { objType: NURSERY, objCount: '5', immuneDate: '2026-06-16' },
    '日期不能晚于今天',
  ],
])('%s with %j is refused: %s', async (action, wrong, msg) => {
  const { ask, item, planByAge } = await farm()
  // The same item is planned first, so the row without a wrong field is refused as a duplicate.
  // Each other row spoils a field of a body that is otherwise filled in.
  await planByAge(LITTERS, '7')
  expect(await ask(action, { ...item, objectType: LITTERS, days: '7', ...wrong })).toBe(msg)
})

it('a plan holds 200 items at most, as each is looked for on the home tab', async () => {
  const { ask, item, planByAge } = await farm()
  // The days from 0 to 199 make 200 different items; the one at 200 days would be the 201st.
  for (let days = 0; days < 200; days++) await planByAge(LITTERS, String(days))
  const more = { ...item, objectType: LITTERS, days: '200' }
  expect(await ask('v1/addDaysUnitImmunes', more)).toBe('一个猪场最多添加200条免疫程序')
})

it('an immunisation outside the plan is recorded with its sows or heads', async () => {
  const { sow, litter, write, ask, item } = await farm()
  const shot = { ...item, operatorName: '', vendorName: '示例厂', immuneDate: '2026-06-10' }
  // A10 is added before A9, to show that the record sorts tags by their number and not by age or
  // letters.
  const sows = [sow('A10'), sow('A9')]
  const sold = sow('A11')
  write({ kind: 'sale', day: TODAY, sow_id: sold, stage: Stage.Sold })
  const withSold = { ...shot, objType: SOWS, objIds: [...sows, sold] }
  // One sow that has left refuses the whole entry. The later record of two sows shows that nothing
  // was kept of it.
  expect(await ask('v1/addUnplannedImmune', withSold)).toBe('A11已离场，请核对后再保存')
  await ask('v1/addUnplannedImmune', { ...shot, objType: SOWS, objIds: sows, objCount: '' })
  await ask('v1/addUnplannedImmune', {
    ...shot,
    objType: LITTERS,
    objIds: [litter('B1', '2026-06-01', 11).id],
  })
  // Born on 11 June, a day after the date of the shot, so the litter could not have had it.
  const unborn = [litter('B2', '2026-06-11', 9).id]
  const early = { ...shot, objType: LITTERS, objIds: unborn }
  expect(await ask('v1/addUnplannedImmune', early)).toBe('日期与其他记录不符')
  await ask('v1/addUnplannedImmune', { ...shot, objType: NURSERY, objIds: [], objCount: '25' })
  const [record] = await ask('v1/getImmuneRecList/1')
  // Two sows at a dose of 2 make 4, though objCount was sent empty: the number comes from the sows
  // named.
  expect(record).toMatchObject({
    vaccineName: '猪瘟疫苗',
    immuneDate: '2026-06-10',
    objCount: 2,
    totalDose: 4,
  })
  expect(await ask(`v1/getImmuneRecDetail/${record.recId}`)).toEqual({
    notExcept: {
      objCount: 2,
      earTag: 'A9,A10',
      supplierCorpName: '示例厂',
      operatorName: '',
      immuneChirdObj: [],
    },
  })
  expect(await ask('v1/getImmuneRecList/2')).toMatchObject([{ objCount: 11, objs: 1 }])
  expect(await ask('v1/getImmuneRecList/3')).toMatchObject([{ objCount: 25, totalDose: 50 }])
})

it('another farm knows none of it', async () => {
  const { login, planByAge, item, ask } = await farm()
  const { id } = await planByAge(LITTERS, '7')
  // A second login belongs to a farm of its own.
  const other = login()
  expect(await other.get(`/api/immune/v1/deleteUnitImmune/${id}`)).toMatchObject({
    msg: '没有找到该免疫程序',
  })
  // The vaccine exists, but on the first farm, so for this one it counts as not chosen.
  expect(
    await other.post('/api/immune/v1/addDaysUnitImmunes', { ...item, objectType: LITTERS, days: '9' }),
  ).toMatchObject({ msg: '请选择疫苗名称' })
  // The item is still there after the other farm asked for its deletion.
  expect(await ask('v1/getUnitImmunes/2')).toHaveLength(1)
})
