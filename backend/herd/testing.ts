/*
 * Collects figures that the API shows, each paired with a count taken from the matching list or
 * detail, so that a test can demand that both agree. The functions only gather pairs of shown and
 * listed numbers and assert nothing themselves; the caller compares them. They go through the same
 * HTTP routes as a client and send no entries, so they can run on a farm in any state. The
 * requests of one user are mostly made one after another, and wholeFarm joins the four groups into
 * a single array.
 */
import { Due, PigKind } from '@contract/codes'
import type { DiseaseDetail, DiseaseItem } from '@contract/disease'
import type { CalendarDay, HomeFigures } from '@contract/home'
import type { HouseRow, Pen, PenWithBatch } from '@contract/housing'
import type { ImmuneRecord, ImmuneTodo, ImmunisedLitter } from '@contract/immune'
import type { TestBackend } from '../core/testing'

type User = Pick<ReturnType<TestBackend['login']>, 'get' | 'post'>
interface Compared {
  name: string
  shown: number
  listed: number
}
type Row = Record<string, number>

/**
 * The page is large so that a list is counted in one request; a list with more than 1000 rows
 * would not be compared in full.
 */
const all = { pageIndex: 1, pageSize: 1000 }
const sum = <R>(rows: R[], heads: (row: R) => number) => rows.reduce((total, row) => total + heads(row), 0)

function askedBy(user: User) {
  // This list is asked for from page 0, unlike those that use the shared paging above.
  const sows = async (criteria: object) =>
    (await user.post('/api/pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 1000, ...criteria })).data.length
  return {
    sows,
    // Goes from the houses of a stage to the pens of each house, then adds up the pigs now in
    // those pens. The stage is sent again with the pens, since a house is not bound to hold one
    // stage only.
    async headsInPens(mileStoneId: number) {
      const houses: HouseRow[] = (await user.post('/api/pigrecord/locByMilestone', { ...all, mileStoneId }))
        .data.locData
      const lists = houses.map(({ locId }) =>
        user.post('/api/pigrecord/listColumns', { locId, colId: '', milestoneId: mileStoneId }),
      )
      const batches: PenWithBatch[] = (await Promise.all(lists)).flatMap(list => list.data.colData.batchList)
      return sum(batches, batch => batch.curQty)
    },
    async litters() {
      const { data } = await user.post('/api/ep/getPigBornDetail_v2', {
        ...all,
        infanMilstoneId: 110,
        current: true,
      })
      // Heads are added up, not rows: two litters of 11 and 8 give 19.
      return sum(data.result as Row[], litter => litter.currentNumber)
    },
    waiting: async () =>
      (await user.get('/api/ep/getSubfieldList?pageIndex=1&pageSize=1000&todoDate=&locationId=')).data
        .result as Row[],
    async items(fixEventId: string, date: string) {
      const { pigList, batchList } = (await user.post('/api/ep/getToDoItemDetail_v2', { date, fixEventId }))
        .data
      // To-dos about sows come as pigList and those about pens as batchList; an empty pigList
      // still counts as 0, because ?? falls through only on null or undefined.
      return (pigList ?? batchList).length as number
    },
  }
}

/** Every figure of the home tab, the calendar and the overdue tiles, beside the length of the list that it opens. */
export async function homeAndLists(user: User): Promise<Compared[]> {
  const { sows, headsInPens, litters, waiting, items } = askedBy(user)
  const home = await user.get('/api/ep/getHomeSummary?unitId=')
  const figures: HomeFigures = home.data
  // Fetched once and used twice: its heads stand against fullGrownQty, its number of litters
  // against today's weaned circle.
  const weaned = await waiting()
  // The keys must be names in HomeFigures, as they are used below to look up the shown figure.
  // activeDegree has no list behind it and is left out.
  const behind: Partial<HomeFigures> = {
    sowQty: await sows({}),
    reserveSowQty: await sows({ milestoneIdList: '1,2' }),
    wait4deliverySowQty: await sows({ milestoneIdList: '3' }),
    lactationSowQty: await sows({ milestoneIdList: '4' }),
    nonpregnantSowQty: await sows({ milestoneIdList: '6,7,8,9' }),
    lactationChildQty: await litters(),
    fullGrownQty: sum(weaned, litter => litter.currentNumber),
    childcareQty: await headsInPens(120),
    fattenQty: await headsInPens(130),
  }
  const compared = Object.entries(behind).map(([name, listed]) => ({
    name,
    shown: figures[name as keyof HomeFigures],
    listed,
  }))

  // The alerts are keyed by the reminder's id, which is also the filter for the herd list.
  for (const [id, { rmdName, qty }] of Object.entries<{ rmdName: string; qty: number }>(home.alerts))
    compared.push({ name: rmdName, shown: qty, listed: await sows({ rmdIds: id }) })

  const { abnormalList } = (await user.get('/api/pigrecord/getUnitAbnormalList')).data
  for (const { abnormalEventId, abnormalEventName, pigCount } of abnormalList)
    compared.push({ name: abnormalEventName, shown: pigCount, listed: await sows({ abnormalEventId }) })

  // currentDate sits among the days in the same object, so it is taken out before the remaining
  // keys are read as dates.
  const { currentDate, ...week } = (await user.get('/api/ep/getTodoCalendar')).data
  for (const [day, counts] of Object.entries<CalendarDay>(week))
    for (const circle of ['30', '60', '90', '130', '140'] as const)
      compared.push({
        name: `${circle} on ${day}`,
        shown: counts[circle]!,
        listed: await items(circle, day),
      })
  // Litters waiting after weaning have no list by date, so only today's circle is compared, with
  // the whole waiting list.
  compared.push({ name: '120 today', shown: week[currentDate.date]['120'], listed: weaned.length })
  return compared
}

/** Every house in the list of houses beside its own page, its sows and litters, and its pens one by one. */
async function housesAndPens(user: User): Promise<Compared[]> {
  const { sows } = askedBy(user)
  const compared: Compared[] = []
  const houses: HouseRow[] = (await user.post('/api/pigrecord/listLocColumns', all)).data.locData
  for (const house of houses) {
    const add = (name: string, shown: number, listed: number) =>
      compared.push({ name: `${house.locName} ${name}`, shown, listed })
    const { data: page } = await user.post('/api/pigrecord/listColumns', { locId: house.locId })
    const { batchList, noBatchList }: { batchList: PenWithBatch[]; noBatchList: Pen[] } = page.colData
    // Asked for by house, so both the number of litters and their piglets can be held against the
    // house's row.
    const litters = (
      await user.post('/api/ep/getPigBornDetail_v2', { ...all, locationId: house.locId, current: true })
    ).data.result as Row[]
    const [young, penned] = [sum(litters, litter => litter.currentNumber), sum(batchList, pen => pen.curQty)]

    // A house's total is made of sows, unweaned or waiting litters, and pigs in pens; with 2 sows,
    // 19 young and 40 penned it must be 61.
    add('pigs', house.pigQty, house.sowQty + young + penned)
    add('pigs on its page', page.pigTotal, house.pigQty)
    add('sows', house.sowQty, await sows({ LocationId: house.locId }))
    add('litters', house.infantQty, litters.length)
    add('piglets', house.smallPigQty, young)
    // Pens with and without pigs come in separate lists, and the house counts both.
    add('pens', house.colsQty, batchList.length + noBatchList.length)
    add('pens in use', house.batchQty, batchList.length)
    for (const pen of batchList) {
      const { data: alone } = await user.get(`/api/pigrecord/detailColumn?colId=${pen.colId}`)
      add(`pen ${pen.colName}`, alone.curQty, pen.curQty)
      add(
        `came to pen ${pen.colName}`,
        pen.totalQty,
        pen.curQty + pen.deadQty + pen.saleQty + pen.transferQty,
      )
      // The batch code starts with the day as six digits: 2026-06-01 becomes 260601. Comparing
      // numbers keeps both sides alike if the year begins with a zero.
      const codedDay = Number(pen.batchCode.split('-')[0])
      add(`first day in pen ${pen.colName}`, Number(pen.createDate.slice(2).replaceAll('-', '')), codedDay)
      // Not an equality of two figures but a lower bound: the pair agrees only if weightMean is at
      // least avgWeight. A mean of 29 against 30 would be listed as 30 and differ.
      add(`grown in pen ${pen.colName}`, pen.weightMean, Math.max(pen.weightMean, pen.avgWeight))
    }
  }
  return compared
}

/** What is due and what was given, beside the animals that each to-do and record names. */
async function immunisations(user: User): Promise<Compared[]> {
  const compared: Compared[] = []
  const { currentDate: _today, ...week } = (await user.get('/api/ep/getTodoCalendar')).data
  // The position of a day in the calendar, 0 for the first, is the number of days ahead that the
  // immunisation list takes.
  for (const [days, [date, counts]] of Object.entries<CalendarDay>(week).entries()) {
    const due: ImmuneTodo[] = (await user.get(`/api/immune/v1/getImmuneTodoList/${days}`)).data.obj
    compared.push({ name: `immunisations on ${date}`, shown: counts[Due.Immunise] ?? 0, listed: due.length })
    for (const { immuneId, immuneType, objType, vaccineName, objCount } of due) {
      // Only to-dos for sows and piglets have their animals looked up here; others are checked by
      // the number of to-dos alone.
      if (objType !== PigKind.Sow && objType !== PigKind.Piglet) continue
      const version = objType === PigKind.Piglet ? 'v2' : 'v1'
      const asked = { immuneId, immuneType, days }
      const { objs } = (await user.post(`/api/immune/${version}/getImmuneObjList`, asked)).data.obj
      // A row with currentNumber stands for a litter and counts its heads; a row without it is one
      // animal.
      const listed = sum(objs as Row[], one => one.currentNumber ?? 1)
      compared.push({ name: `${vaccineName} on ${date}`, shown: objCount, listed })
    }
  }
  for (const kind of [PigKind.Sow, PigKind.Piglet]) {
    const records: ImmuneRecord[] = (await user.get(`/api/immune/v1/getImmuneRecList/${kind}`)).data.obj
    for (const record of records) {
      const { notExcept } = (await user.get(`/api/immune/v1/getImmuneRecDetail/${record.recId}`)).data.obj
      const litters: ImmunisedLitter[] = notExcept.immuneChirdObj
      // Splitting an empty string would give one empty tag, so a record without tags has to be
      // caught first.
      const tags = notExcept.earTag ? notExcept.earTag.split(',').length : 0
      const listed = kind === PigKind.Sow ? tags : sum(litters, litter => litter.objQty)
      compared.push({
        name: `${record.vaccineName} given on ${record.immuneDate}`,
        shown: record.objCount,
        listed,
      })
    }
  }
  return compared
}

/** The home tab's open diseases and the records of sick animals, beside their lists; sick sows beside the herd list. */
async function diseases(user: User): Promise<Compared[]> {
  const listOf = async (kind: number) =>
    (await user.get(`/api/diseases/v1/list/${kind}?page=0&size=1000`)).data.disData as DiseaseItem[]
  const isOpen = ({ status }: DiseaseItem) => status === 0
  // Kind 0 lists all diseases, the others one kind each; the order here must match the names that
  // the counts are unpacked into.
  const open = await Promise.all(
    [0, 1, 2, 3, 4, 6].map(async kind => (await listOf(kind)).filter(isOpen).length),
  )
  const [every, sows, litters, nursery, fattening, herd] = open
  const { summary } = await user.get('/api/ep/getHomeSummary')
  const tile = (id: number) =>
    (summary as { id: string; counts: number }[]).find(one => one.id === `-10@${id}`)?.counts ?? 0
  // A disease of the whole herd counts once among the open ones but in all three tiles. With one
  // sow and one herd disease, the open figure is 2 while the tiles show 2, 1 and 1.
  const compared = [
    { name: 'open diseases', shown: every, listed: sows + litters + nursery + fattening + herd },
    { name: 'diseases of sows', shown: tile(1), listed: sows + herd },
    { name: 'diseases of piglets', shown: tile(2), listed: litters + herd },
    { name: 'diseases of pigs in pens', shown: tile(3), listed: nursery + fattening + herd },
  ]
  for (const { diseaseRecId, disObjQty, disTotalQty, status } of await listOf(0)) {
    const detail: DiseaseDetail = (await user.get(`/api/diseases/v1/detail?diseaseRecId=${diseaseRecId}`))
      .data
    const add = (name: string, shown: number, listed: number) =>
      compared.push({ name: `disease ${diseaseRecId}: ${name}`, shown, listed })
    add('animals', disObjQty, detail.disObj.length)
    add(
      'pigs',
      disTotalQty,
      sum(detail.disObj, one => one.disObjQty),
    )
    // The status is 1 once all animals of the record are closed, so one animal still ill must keep
    // it at 0.
    add('closed', status, Number(detail.disObj.every(one => one.objStatus === 1)))
  }
  return compared
}

/** Every figure of the farm beside what its list holds. */
export const wholeFarm = async (user: User) => [
  ...(await homeAndLists(user)),
  ...(await housesAndPens(user)),
  ...(await immunisations(user)),
  ...(await diseases(user)),
]
