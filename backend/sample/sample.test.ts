/*
 * Checks a freshly made sample farm through the back-end's own requests, as its owner sees it. The
 * tests compare the figures on the home tab with the lists, add up the records of each month, do
 * all of today's work, and make the farm twice. Each starts its own farm on the same fixed day, so
 * work done in one test leaves the others alone.
 */
import { expect, it } from 'vitest'
import { Due, HouseType, PigKind } from '@contract/codes'
import type { CalendarDay, ReportMonthRow, SubfieldRec, TodoBatchRow, TodoPigRow } from '@contract/home'
import type { HouseRow } from '@contract/housing'
import type { ImmuneTodo } from '@contract/immune'
import { homeAndLists, wholeFarm } from '../herd/testing'
import { OWNER, sampleFarm, type Person } from './testing'

/**
 * The dates and ages expected below hang on this day.
 */
const TODAY = '2026-06-15'
/** The owner of the sample farm, on the first start of a new back-end. */
async function firstStart() {
  // The context is kept beside the logged-in owner, so that a test can also read the database
  // directly.
  const { ctx, login } = sampleFarm(TODAY)
  return { ctx, ...(await login(OWNER)) }
}

async function expectFiguresToAgree(owner: Person) {
  // The name stands on both sides, so that a failure tells which figure is wrong. The other loops
  // below do the same.
  for (const { name, shown, listed } of await wholeFarm(owner)) expect([name, shown]).toEqual([name, listed])
}

it('shows on the home tab what the lists hold, and has something in every list', async () => {
  const owner = await firstStart()
  await expectFiguresToAgree(owner)
  // Figures for a single date have " on " in their name, and of those only today's are kept, since
  // other days may well be empty.
  const today = (await homeAndLists(owner)).filter(
    ({ name }) => !name.includes(' on ') || name.endsWith(TODAY),
  )
  expect(today.filter(({ shown }) => !shown)).toEqual([])

  // These names end in the word for overdue. The sample play leaves one piece of each kind undone
  // past its end, and here exactly these four must show, in this order.
  const late = today.map(({ name }) => name).filter(name => name.endsWith('超期'))
  expect(late).toEqual(['发情超期', '配种超期', '产仔超期', '断奶超期'])
  const { result: waiting } = (await owner.get('/api/ep/getSubfieldList?pageIndex=1&pageSize=99')).data
  // Dates written this way sort as text, so the first litter was weaned more than seven days
  // before today.
  expect(waiting[0].weanningDate < '2026-06-08', 'an overdue litter').toBe(true)
  for (const [circle, latestAge] of [
    [Due.EndNursery, 77],
    [Due.Sell, 174],
  ]) {
    // The first batch must be older than the last age at which its work is still in time.
    const { batchList } = await todosOf(owner, circle)
    expect(batchList![0].days, `${circle} overdue`).toBeGreaterThan(latestAge)
  }
  // The rarer stages are filled on purpose: checkSows forces an abortion, an empty sow and a
  // returned one within the last 12 days.
  for (const stage of [1, 2, 3, 4, 6, 7, 8, 9]) {
    const { totalQty } = await owner.post('/api/pigrecord/ListPig_v2', { milestoneIdList: stage })
    expect(totalQty, `stage ${stage}`).toBeGreaterThan(0)
  }
  // These litters were flagged at birth, when more than 11 piglets were born alive.
  const { result: fostering } = (await owner.get('/api/ep/getTransferWaitList?currPage=1&pageSize=9')).data
  expect(fostering.length, 'litters to be fostered').toBeGreaterThan(0)

  // Both flags must be false, so each kind of pigs needs a plan and at least one record.
  for (const kind of Object.values(PigKind)) {
    const { obj: plan } = (await owner.get(`/api/immune/v1/getUnitImmunes/${kind}`)).data
    const { obj: records } = (await owner.get(`/api/immune/v1/getImmuneRecList/${kind}`)).data
    expect([kind, !plan.length, !records.length]).toEqual([kind, false, false])
  }
  const { disData } = (await owner.get('/api/diseases/v1/list/0?page=0&size=9')).data
  // The litter and the nursery pen are still ill, while the sow recovered before them.
  expect(disData.map((record: { status: number }) => record.status)).toEqual([0, 0, 1])
  // The owner checked in on each of the 24 days up to yesterday, and the total counts on that.
  expect((await owner.get('/api/chkin/v1/get-sign-days/flgj')).data).toMatchObject({ totalPoints: 165 })
})

/**
 * The answer fills one of two lists, by the kind of to-do: sows come in pigList and pens in
 * batchList. Callers therefore assert the one they expect.
 */
const todosOf = async (owner: Person, fixEventId: number) =>
  (await owner.post('/api/ep/getToDoItemDetail_v2', { date: TODAY, fixEventId })).data as {
    pigList?: TodoPigRow[]
    batchList?: TodoBatchRow[]
  }

type Row = Record<string, number>
/**
 * For figures that count records and not heads.
 */
const one = () => 1
/** Each list of months with its figures, and what a record of the month adds to them. */
const monthLists: [months: string, records: string, figures: Record<string, (record: Row) => number>][] = [
  ['getBreedRec', 'getBreedRecDetail', { list: one }],
  ['getPregnancyTestInfo', 'getPregnancyTestDetail', { count: one }],
  [
    'getPigBorn',
    'getPigBornDetail_v2',
    {
      totalWeaningMumPigsNum: one,
      totalNormalNumber: litter => litter.normalNumber,
      // All that were born, dead ones too: 10 normal, 1 weak and 1 dead add 12 here, but 10 to the
      // figure above.
      totalNumber: litter =>
        litter.normalNumber + litter.weakNumber + litter.deathNumber + litter.mummyNumber,
    },
  ],
  [
    'getWeaningRec',
    'getWeaningRec_v2',
    { weaningMumPigsNum: one, weaningChildPigsNum: litter => litter.weaningQty },
  ],
  ['getBoardRecMonth', 'getBoardRecDetail', { recCount: one }],
  ['getDepartureSummary', 'getSaleRecDetail', { saleCount: left => left.count }],
  ['getDepartureSummary', 'getTTrec', { ttCount: left => left.count }],
  ['getDepartureSummary', 'getDeathPigDetail', { deathCount: left => left.deathCount }],
]

it('counts in each month and report what the records of that month say', async () => {
  const owner = await firstStart()
  // Without a month it fetches the list of months, with one the records of that month.
  const list = async (action: string, yearMonth = ''): Promise<Row[]> => {
    // The page number goes under both names, so that one helper serves all these actions.
    const page = { pageIndex: 1, currPage: 1, pageSize: 1000, yearMonth }
    // Actions with these words in their name are read with GET, the others with POST.
    const isRead = /Pregnancy|Board/.test(action)
    const { data } = isRead
      ? await owner.get(`/api/ep/${action}?pageIndex=1&currPage=1&pageSize=1000&yearMonth=${yearMonth}`)
      : await owner.post(`/api/ep/${action}`, page)
    // Some answers wrap their rows in a result, others are the rows themselves.
    return data.result ?? data
  }
  // Keeps each sum under its figure and month, as "list" and the month, for the reports further
  // down.
  const counted: Record<string, number> = {}
  for (const [months, records, figures] of monthLists) {
    const rows = await list(months)
    // The play covers 420 days, so at least 12 months must show in every list.
    expect(rows.length, months).toBeGreaterThan(11)
    for (const row of rows) {
      // Rows name their month in one of two ways. The text serves both as the question for the
      // details and as part of the key, so it must read as in the reports.
      const month = String(row.yearMonth ?? `${row.year}-${row.month}`)
      const details = await list(records, month)
      for (const [figure, heads] of Object.entries(figures)) {
        const listed = details.reduce((sum, record) => sum + heads(record), 0)
        expect([month, figure, row[figure]]).toEqual([month, figure, listed])
        counted[`${figure} ${month}`] = listed
      }
      // The months' own figures have no such count, so it is made here only for the report:
      // results above 1 are lost pregnancies.
      if (records === 'getPregnancyTestDetail')
        counted[`lost ${month}`] = details.filter(({ testResult }) => testResult > 1).length
    }
  }

  // Each row holds the report's type, its figure, and the sum from above that it must equal.
  for (const [type, figure, counts] of [
    [1, 'breed_times', 'list'],
    [2, 'break_preg_pig_num', 'lost'],
    [3, 'child_num', 'totalNumber'],
  ] as const) {
    const rows: ReportMonthRow[] = (await owner.get(`/api/ep/getReport?type=${type}&pageId=1`)).data
      .repOfMonth
    expect(rows.length).toBeGreaterThan(3)
    // A month that was never counted above gives undefined and fails as well.
    for (const { MonthWithYear: month, [figure]: shown } of rows)
      expect([figure, month, shown]).toEqual([figure, month, counted[`${counts} ${month}`]])
  }
})

/** What the confirm forms send for a sow. */
const forms: Record<number, (row: TodoPigRow) => object> = {
  [Due.BreedAgain]: () => ({ feedBackCode: 1, malepigid: 'D01' }),
  // One weight for each living piglet, hence two.
  [Due.Farrow]: () => ({ normalNumber: 2, weakNumber: 0, childrenWeight: '1.4,1.5' }),
  // The whole litter is weaned, so that none stays behind with the sow.
  [Due.Wean]: row => ({ count: row.infantCurrentNumber, totalWeight: 60 }),
}

it("lets each of today's to-dos be done once, and then has none left", async () => {
  const owner = await firstStart()
  async function onlyOnce(action: string, body: object) {
    // The second request starts only after the first has been answered. The same body must succeed
    // once, with an empty message, and then change nothing, with the result 0.
    const results = [await owner.post(action, body), await owner.post(action, body)]
    expect([action, body, results[0].msg]).toEqual([action, body, ''])
    expect([action, body, results[1].result]).toEqual([action, body, 0])
  }
  const confirm = (kind: number, pigId: number, todoId: string, form: object) =>
    onlyOnce('/api/ep/eventProcess', {
      pigfixeventId: kind,
      obj: [{ pigId, todoId }],
      confirmPropResult: JSON.stringify(form),
      eventOccurDate: TODAY,
    })

  // The keys come back as text and are made numbers again. Each row is confirmed with its own
  // event number, which need not be that of the circle.
  for (const [circle, form] of Object.entries(forms))
    for (const row of (await todosOf(owner, Number(circle))).pigList!)
      await confirm(row.fixEventId, row.pigId, row.todoitemId, form(row))
  // A batch goes in the place of the pig, as it does in the sample's own confirm.
  for (const { batchId, todoitemId } of (await todosOf(owner, Due.EndNursery)).batchList!)
    await confirm(Due.EndNursery, batchId, todoitemId, { finishType: 45, finishWeight: 25 })
  // A sale has its own request, and only selling the whole pen settles the to-do.
  for (const { batchId, currNumber } of (await todosOf(owner, Due.Sell)).batchList!)
    await onlyOnce('/api/ep/addSaleRec', { batchId, count: currNumber, saleDate: TODAY, saleWeight: 110 })

  const { locData } = (await owner.post('/api/pigrecord/listLocColumns', { locType: HouseType.Fattening }))
    .data
  const [house]: HouseRow[] = locData
  // A new pen makes sure that an empty one exists. All waiting litters then go into the same pen,
  // as the list is fetched once.
  await owner.post('/api/pigrecord/addColumns', { locId: house.locId, colName: '新' })
  const pens = (await owner.post('/api/pigrecord/listColumns', { locId: house.locId })).data.colData
  // Asked for only now, so that the litters weaned above are included.
  const { result } = (await owner.get('/api/ep/getSubfieldList?pageIndex=1&pageSize=99')).data
  for (const { infantId, currentNumber } of result as SubfieldRec[])
    await onlyOnce('/api/ep/addBatchByInfant', {
      columnId: pens.noBatchList[0].colId,
      infants: [{ infantId, trfQty: currentNumber }],
      date: TODAY,
    })

  for (const todo of (await owner.get('/api/immune/v1/getImmuneTodoList/0')).data.obj as ImmuneTodo[]) {
    const version = todo.objType === PigKind.Piglet ? 'v2' : 'v1'
    const due = { immuneId: todo.immuneId, immuneType: todo.immuneType, days: 0 }
    // Sows and litters are confirmed by their ids, a sow's under id and a litter's under nestId.
    // Other pigs go by head count alone, with an empty list.
    const isNamed = todo.objType === PigKind.Sow || todo.objType === PigKind.Piglet
    const objs = isNamed
      ? (await owner.post(`/api/immune/${version}/getImmuneObjList`, due)).data.obj.objs
      : []
    await onlyOnce(`/api/immune/${version}/immuneTodoConfirm`, {
      operType: 0,
      immuneId: todo.immuneId,
      immuneDate: TODAY,
      immunePlanDate: todo.immuneDate,
      comments: '',
      operatorName: '',
      objIds: objs.map((one: { id?: number; nestId?: number }) => one.id ?? one.nestId),
      objCount: todo.objCount,
      shownCount: todo.objCount,
      otherObjIds: [],
    })
  }
  const today: CalendarDay = (await owner.get('/api/ep/getTodoCalendar')).data[TODAY]
  // After all the work above, a single to-do left over in one of these counts fails the test.
  expect(today).toMatchObject({ 0: 0, 30: 0, 60: 0, 90: 0, 120: 0, 130: 0, 140: 0 })
  // The figures must agree with the lists also when today's are empty.
  await expectFiguresToAgree(owner)
})

it('is the same farm whenever it is made on the same day', async () => {
  // The stored events match because chance starts from a fixed seed and each past day has its own
  // clock, which runs from eight in steps of 20 seconds.
  const diary = async () => (await firstStart()).ctx.db.prepare('select * from event').all()
  expect(await diary()).toEqual(await diary())
})
