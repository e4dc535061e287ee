/*
 * Checks the calendar, to-do lists, home tab, monthly report and reminders against a backend whose
 * day the test sets. A test starts from newFarm, which logs in and sets up the farm before any
 * animal is added, then writes through the API and reads the result back. Database access is kept
 * to looking up ids and copying events in bulk. Dates matter throughout, because expected ages and
 * due days are counted from the day the farm was made or from a later setDay.
 */
import { expect, it } from 'vitest'
import { Due, Overdue, Stage } from '@contract/codes'
import type { PigListItem } from '@contract/herd'
import type { CalendarDay, TodoBatchRow, TodoPigRow, UnitRmdRec } from '@contract/home'
import { account } from '../account'
import { testBackend } from '../core/testing'
import { herd } from './'
import { homeAndLists } from './testing'

const TODAY = '2026-06-15'
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** A farm as a new owner gets it: with houses, pens and reminders. */
async function newFarm(today = TODAY) {
  // Login comes with farm 0, and UpdateUnits must follow before sows are registered, as it sets up
  // the farm with its houses.
  const back = testBackend([account, herd], today)
  const user = back.login('ORG_PG_ADMIN', 0)
  await user.post('/api/pigrecord/UpdateUnits', {
    unitName: '青山猪场',
    provinceName: '湖南省',
    cityName: '长沙市',
    districtName: '浏阳市',
    address: '大瑶镇1号',
    latitude: 28.1,
    longitude: 113.6,
    contactName: '李四',
  })
  return {
    ...back,
    user,
    // Registers a sow who has already been in the given stage for some days, and returns her id.
    // The id is found by ear tag, so tags must differ within a test.
    async sow(earTag1: string, cycleId: number, days: number, childQty = 0) {
      const sow = { earTag1, cycleId, days, childQty, pigVarieties: 1, pregnancyNum: 1, bornAvgWeight: 1.5 }
      expect(await user.post('/api/pigrecord/PigReg', sow)).toMatchObject({ result: 1 })
      return back.ctx.db.prepare('select id from sow where tag = ?').pluck().get(earTag1) as number
    },
    calendar: async () =>
      (await user.get('/api/ep/getTodoCalendar')).data as Record<string, CalendarDay> &
        Record<string, unknown>,
    items: async (fixEventId: number, date: string) =>
      (await user.post('/api/ep/getToDoItemDetail_v2', { date, fixEventId })).data as {
        pigList?: TodoPigRow[]
        batchList?: TodoBatchRow[]
      },
  }
}

it('every figure of the home tab and the calendar equals the list that it opens', async () => {
  const farm = await newFarm()
  const { user } = farm
  // Days in stage, by stage number. They are spread so that the figures and circles checked below
  // are not zero; dropping one may leave a comparison that proves nothing.
  const days = { 1: [100, 170, 260], 2: [5], 3: [3, 22, 31, 45, 62, 95, 110, 114, 120], 6: [3, 20], 7: [22] }
  for (const [stage, all] of Object.entries(days))
    for (const day of all) await farm.sow(`S${stage}-${day}`, Number(stage), day)
  await farm.sow('L1', 4, 2, 11)
  await farm.sow('L2', 4, 40)
  const weaned = await farm.sow('L3', 4, 22, 9)
  // The nine piglets are fully accounted for: 8 weaned, 1 dead and none sold.
  await user.post('/api/ep/addWeaningRec', {
    pigId: weaned,
    weaningDate: TODAY,
    count: 8,
    totalWeight: 56,
    deathQty: 1,
    deathReasonId: 11,
    saleQty: 0,
  })
  // Three pens of type 3 and two of type 4, with 10 to 14 pigs, matched by position to the ages on
  // the next line.
  const pens = [3, 3, 3, 4, 4].map((type, number) => ({ type, colName: `${number + 1}`, count: 10 + number }))
  const ages = ['30', '72', '90', '100', '158']
  await user.post('/api/pigrecord/addBatchGuide', {
    batchPigs: pens.map((pen, number) => ({ ...pen, avgdays: ages[number], avgWeight: 20 })),
  })

  const compared = await homeAndLists(user)
  for (const { name, shown, listed } of compared) expect([name, shown]).toEqual([name, listed])
  // Names with ' on ' belong to a day of the calendar, where zeros are normal. The others must all
  // be above zero, or 0 equal to 0 would pass without testing anything.
  const named = compared.filter(({ name }) => !name.includes(' on '))
  expect(named.filter(({ shown }) => !shown)).toEqual([])
  const circles = compared.filter(({ name, shown }) => name.includes(' on ') && shown)
  // Taken over the whole week, the five circles 30, 60, 90, 130 and 140 must each be filled on at
  // least one day.
  expect(new Set(circles.map(({ name }) => name.split(' ')[0])).size).toBe(5)
  // All records were written on one day, which gives the lowest degree above zero.
  expect((await user.get('/api/ep/getHomeSummary')).data.activeDegree).toBe(1)
})

// The rows sit on both sides of each limit. Farrowing is due at 114 days, so 107 lies 7 days
// ahead, just outside the week, and 108 falls on its last day. Overdue begins later than due: a
// sow at 116 days stands under today without a mark, at 117 with one.
it.each([
  { stage: Stage.Pregnant, days: 107, circle: Due.Farrow, daysAhead: 7, late: '' },
  { stage: Stage.Pregnant, days: 108, circle: Due.Farrow, daysAhead: 6, late: '' },
  { stage: Stage.Pregnant, days: 114, circle: Due.Farrow, daysAhead: 0, late: '' },
  { stage: Stage.Pregnant, days: 116, circle: Due.Farrow, daysAhead: 0, late: '' },
  { stage: Stage.Pregnant, days: 117, circle: Due.Farrow, daysAhead: 0, late: Overdue.Farrow },
  { stage: Stage.Lactating, days: 20, circle: Due.Wean, daysAhead: 1, late: '' },
  { stage: Stage.Lactating, days: 36, circle: Due.Wean, daysAhead: 0, late: Overdue.Wean },
  { stage: Stage.Gilt, days: 158, circle: Due.BreedAgain, daysAhead: 2, late: '' },
  { stage: Stage.Gilt, days: 251, circle: Due.BreedAgain, daysAhead: 0, late: Overdue.Breed },
  { stage: Stage.Weaned, days: 9, circle: Due.BreedAgain, daysAhead: 0, late: '' },
  { stage: Stage.Weaned, days: 10, circle: Due.BreedAgain, daysAhead: 0, late: Overdue.BreedAgain },
])(
  'a sow $days days in stage $stage stands $daysAhead days ahead in the calendar, overdue as "$late"',
  async ({ stage, days, circle, daysAhead, late }) => {
    const farm = await newFarm()
    await farm.sow('A1', stage, days)
    const { currentDate: _today, ...week } = await farm.calendar()
    // The cast only satisfies the type; the key used is the circle of the row.
    const counts = Object.values(week).map(day => day[`${circle}` as '30'])
    // A sow may stand on one day only, and with 7 days ahead no day matches, so the whole week
    // must be zero.
    expect(counts).toEqual([0, 1, 2, 3, 4, 5, 6].map(ahead => Number(ahead === daysAhead)))
    if (daysAhead > 6) return
    const day = Object.keys(week)[daysAhead]
    const { pigList } = await farm.items(circle, day)
    expect(pigList).toMatchObject([
      { earTag1: 'A1', msDate: days, beginDays: pigList![0].beginDays, abnormalFlag: late },
    ])
    // Past the due day beginDays may drop below zero, while the calendar keeps the sow under
    // today, hence the cut at 0.
    expect(Math.max(pigList![0].beginDays, 0)).toBe(daysAhead)
  },
)

it('lists the longest overdue first, also when the page still shows yesterday', async () => {
  const farm = await newFarm()
  for (const [tag, days] of Object.entries({ A: 114, B: 120, C: 115, D: 130, E: 114 }))
    await farm.sow(tag, 3, days)
  // The date sent is a day behind the backend's, and the sows due today must still be in the list.
  const { pigList } = await farm.items(Due.Farrow, '2026-06-14')
  // By days: D 130, B 120, C 115, then A and E, who tie at 114 and keep the order in which they
  // were registered.
  expect(pigList!.map(row => row.earTag1).join('')).toBe('DBCAE')
})

it('pigs whose nursery is ended from the calendar leave it, and stand there again when they can be sold', async () => {
  // The pigs arrive aged 70 days on 10 June, so on the 15th they are 75, and their nursery was due
  // to end on the day they came.
  const farm = await newFarm('2026-06-10')
  const pen = { type: 3, colName: '保育1栏', count: 20, avgdays: 70, avgWeight: 29 }
  await farm.user.post('/api/pigrecord/addBatchGuide', { batchPigs: [pen] })
  farm.setDay(TODAY)
  const [todo] = (await farm.items(130, TODAY)).batchList!
  expect(todo).toMatchObject({ days: 75, currNumber: 20, expectFinishDate: '2026-06-10', weightMean: 29 })
  // The 54 days are counted from weaning, 75 less 21, not from the day the pigs were put in the
  // pen.
  expect(todo, 'weaned at 21 days').toMatchObject({ createDate: '2026-06-10', createDays: 54 })
  // Sends the same to-do id on both calls, so the second must be refused. The pigs stay in their
  // own pen and only their stage changes; the finishing weight becomes the starting weight of the
  // next stage.
  const confirm = () =>
    farm.user.post('/api/ep/eventProcess', {
      pigfixeventId: '130',
      obj: [{ pigId: todo.batchId, todoId: todo.todoitemId }],
      confirmPropResult: JSON.stringify({ finishType: '45', transferColId: todo.colId, finishWeight: '30' }),
      eventOccurDate: TODAY,
    })
  expect(await confirm()).toMatchObject({ result: 1, pigList: `${todo.batchId},` })
  expect((await confirm()).msg).toContain('该待办已处理')
  expect((await farm.items(130, TODAY)).batchList).toEqual([])

  farm.setDay('2026-08-01')
  // From 15 June to 1 August makes 47 days in the new stage. The pigs are then 122 days old and
  // reach 160 on 8 September, the day asked for.
  const [ready] = (await farm.items(140, '2026-09-08')).batchList!
  expect(ready).toMatchObject({ batchId: todo.batchId, createDays: 47, startWeight: 30 })
  // The page of the pen counts from their arrival in it, which the change of stage must not move.
  const inPen = await farm.user.get(`/api/pigrecord/detailColumn?colId=${ready.colId}`)
  expect(inPen.data.createDate, 'in this pen since').toBe('2026-06-10')
})

it('a day without work has nothing but a "0", and a farm without animals nothing but zeros', async () => {
  const farm = await newFarm()
  const { currentDate, ...week } = await farm.calendar()
  const lunar = {
    monthDay: '五月初一',
    week: '星期一',
    weekOfYear: '第25周',
    lunarDesc: '农历丙午年五月初一',
  }
  expect(currentDate.lunar).toEqual({ ...lunar, suitable: [], avoid: [] })
  for (const day of Object.values(week)) expect([day['0'], day['-10']]).toEqual([0, undefined])
  // The second login never sets up a farm, and must get the same ten figures as a farm with houses
  // but no animals.
  for (const user of [farm.user, farm.login('ORG_PG_ADMIN', 0)]) {
    const { data } = await user.get('/api/ep/getHomeSummary')
    // The sum includes activeDegree, so setting up a farm must not count as a day with records.
    expect([Object.keys(data).length, sum(Object.values(data))]).toEqual([10, 0])
  }
})

it('reports half a year of matings, lost pregnancies and births by month', async () => {
  const farm = await newFarm('2026-01-10')
  const send = async (action: string, body: object) =>
    expect(await farm.user.post(`/api/ep/${action}`, body)).toMatchObject({ result: 1 })
  // The names tell what becomes of the four sows, all mated on the same day in January.
  const [farrows, returns, aborts, sold] = [
    await farm.sow('A', 6, 5),
    await farm.sow('B', 6, 5),
    await farm.sow('C', 6, 5),
    await farm.sow('D', 6, 5),
  ]
  for (const pigId of [farrows, returns, aborts, sold])
    await send('addBreedRec', { pigId, breedDate: '2026-01-10' })
  farm.setDay('2026-02-01')
  // This one entry counts twice in February: as the loss of the January pregnancy and as a new
  // mating.
  await send('addBreedRec', { pigId: returns, breedDate: '2026-02-01', testResult: 3 })
  await send('addPregnancyTest', {
    pigId: aborts,
    pregnancyTestDate: '2026-02-01',
    testResult: 2,
    abortionReasonId: 21,
  })
  // Her mating still counts as a success, since she was sold without a failed pregnancy.
  await send('addSowSaleRec', { pigtype: 1, pigId: sold, count: 1, saleDate: '2026-02-01' })
  farm.setDay('2026-03-20')
  await send('addPregnancyTest', { pigId: farrows, pregnancyTestDate: '2026-03-20', testResult: 1 })
  farm.setDay('2026-05-04')
  // Three weights for the three born alive, adding up to 3.9; the dead piglet counts among the 4
  // born but has no weight.
  const births = {
    normalNumber: 2,
    weakNumber: 1,
    deathNumber: 1,
    mummyNumber: 0,
    childrenWeight: '1.5,1.5,0.9',
  }
  await send('addPigBorn', { pigId: farrows, bornDate: '2026-05-04', totalWeight: 3.9, ...births })

  farm.setDay(TODAY)
  const report = async (type: number, pageId = 1) =>
    (await farm.user.get(`/api/ep/getReport?unitId=&type=${type}&pageId=${pageId}`)).data
  // January has 4 matings, of which the return and the abortion failed, leaving 2 and 50 percent.
  // Months without matings are left out, though the range spans the half year up to the current
  // month.
  expect(await report(1)).toEqual({
    MinMonth: '2026-01-01',
    MaxMonth: '2026-06-01',
    repOfMonth: [
      { month: 1, MonthWithYear: '2026-01', breed_times: 4, breed_succ_times: 2, breed_succ_rate: 50 },
      { month: 2, MonthWithYear: '2026-02', breed_times: 1, breed_succ_times: 1, breed_succ_rate: 100 },
    ],
  })
  expect((await report(2)).repOfMonth).toEqual([
    { month: 2, MonthWithYear: '2026-02', break_preg_pig_num: 2 },
  ])
  expect((await report(3)).repOfMonth).toEqual([
    { month: 5, MonthWithYear: '2026-05', health_piglet_num: 2, child_num: 4, health_piglet_rate: 50 },
  ])
  // Page 2 is the half year before, with an empty list but its range still given.
  expect(await report(1, 2)).toEqual({ MinMonth: '2025-07-01', MaxMonth: '2025-12-01', repOfMonth: [] })

  // Of a large farm a month is counted in several parts.
  farm.ctx.db.exec(`insert into event (farm, kind, day, at, sow_id, result)
    with recursive n(i) as (select 1 union all select i + 1 from n where i < 5000)
    select farm, kind, day, at, sow_id, result from n, (select * from event where kind = 'check' and result = 2)`)
  // The only event matching the copy is the abortion; its 5000 copies join the 2 losses counted
  // before.
  expect((await report(2)).repOfMonth).toMatchObject([{ month: 2, break_preg_pig_num: 5002 }])
})

it('a sow stays where she was moved to last, though an earlier move is sent again for want of an answer', async () => {
  const farm = await newFarm()
  const [gilts, mating, pregnant] = farm.ctx.db.prepare('select id from house').pluck().all() as number[]
  const sow = await farm.sow('A1', 3, 20)
  // A request number is 32 characters long; sending one again stands for a phone repeating a
  // request whose answer it never got.
  const move = (locationId: number, number: string) =>
    farm.user.post(
      '/api/pigrecord/changeLocation',
      { locationId, pigs: [{ id: sow }] },
      { requestNumber: number.repeat(32) },
    )
  // The third call repeats the number of the first. It is answered with success, yet must not
  // bring the sow back to the first house.
  for (const [house, number] of [
    [gilts, 'a'],
    [mating, 'b'],
    [gilts, 'a'],
  ] as const)
    expect(await move(house, number)).toMatchObject({ result: 1 })
  const inHouse = async (LocationId: number) =>
    (await farm.user.post('/api/pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 9, LocationId })).data.length
  expect([await inHouse(gilts), await inHouse(mating), await inHouse(pregnant)]).toEqual([0, 1, 0])
})

it('a preset house is for sows who still stand where the list showed them', async () => {
  const farm = await newFarm()
  // Ordered by type because the houses are picked by position on the next line.
  const rows = farm.ctx.db.prepare('select id from house order by type').pluck().all() as number[]
  const [gilts, , pregnant, farrowing] = rows
  const move = (id: number, locationId: number) =>
    farm.user.post('/api/pigrecord/changeLocation', { locationId, pigs: [{ id }] })
  const sows = [await farm.sow('A1', 3, 114), await farm.sow('A2', 3, 114)]
  for (const sow of sows) await move(sow, pregnant)
  // The list is read before the second sow is moved, so it still shows her in the pregnant house.
  // That stale value is what is sent as shownIn.
  const { pigList } = await farm.items(Due.Farrow, TODAY)
  await move(sows[1], gilts)

  const births = { normalNumber: 1, weakNumber: 0, childrenWeight: '1.5' }
  // Both farrowings are recorded, but the house is applied only where shownIn still holds: the
  // first sow goes to the farrowing house, the second stays with the gilts.
  for (const { pigId, todoitemId: todoId, locationId: shownIn } of pigList!)
    await farm.user.post('/api/ep/eventProcess', {
      pigfixeventId: Due.Farrow,
      obj: [{ pigId, todoId }],
      confirmPropResult: JSON.stringify(births),
      eventOccurDate: TODAY,
      locationId: farrowing,
      shownIn,
    })
  const now = (await farm.user.post('/api/pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 9 })).data
  expect(now.map(({ milestoneId, buildingMsg }: PigListItem) => [milestoneId, buildingMsg])).toEqual([
    [4, '产房1舍'],
    [4, '后备1舍'],
  ])
})

it('a reminder that is switched off keeps the days that a colleague has set', async () => {
  const farm = await newFarm()
  const reminders = async () => (await farm.user.get('/api/ep/listUnitRmd')).data as UnitRmdRec[]
  const [{ id: rmdId, effectDays, ...shown }] = await reminders()
  // Sends the values as first loaded under shown, next to the edited ones, so the backend can tell
  // what this user really changed.
  const change = (edited: Partial<UnitRmdRec>) =>
    farm.user.post('/api/ep/updateUnitRmd', { rmdId, effectDays, ...shown, ...edited, shown })
  await change({ intervalDays: shown.intervalDays + 2 })
  // This call still carries the old intervalDays, equal to the shown one, so it must not undo the
  // two days added before.
  await change({ isEnabled: 0 })
  expect((await reminders())[0]).toMatchObject({ isEnabled: 0, intervalDays: shown.intervalDays + 2 })
})
