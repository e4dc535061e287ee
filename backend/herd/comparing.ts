/*
 * Reads the counts that a user is shown and then opens the list behind each through the same API,
 * so that a test can hold the two against each other. `askedBy` ties the list requests to one
 * user, and `homeAndLists` collects a name with the shown and the listed count. Nothing is judged
 * here: pairs that differ are returned like the rest.
 */
import type { CalendarDay, HomeFigures } from '@contract/home'
import type { HouseRow, PenWithBatch } from '@contract/housing'
import type { TestBackend } from '../core/testing'

type User = Pick<ReturnType<TestBackend['login']>, 'get' | 'post'>
interface Compared {
  name: string
  shown: number
  listed: number
}
type Row = Record<string, number>

/**
 * One page has to hold the whole list: with more than 1000 rows, the listed count would fall short
 * of the shown one.
 */
const all = { pageIndex: 1, pageSize: 1000 }
const sum = <R>(rows: R[], heads: (row: R) => number) => rows.reduce((total, row) => total + heads(row), 0)

function askedBy(user: User) {
  const sows = async (criteria: object) =>
    (await user.post('/api/pigrecord/ListPig_v2', { pageIndex: 0, pageSize: 1000, ...criteria })).data.length
  return {
    sows,
    async headsInPens(mileStoneId: number) {
      const houses: HouseRow[] = (await user.post('/api/pigrecord/locByMilestone', { ...all, mileStoneId }))
        .data.locData
      // The houses with pens of this stage come first, then the pens of each house, asked for all
      // at once. Heads are added up, not pens.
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
      return sum(data.result as Row[], litter => litter.currentNumber)
    },
    waiting: async () =>
      (await user.get('/api/ep/getSubfieldList?pageIndex=1&pageSize=1000&todoDate=&locationId=')).data
        .result as Row[],
    async items(fixEventId: string, date: string) {
      // Work on batches is answered with a `batchList` and no `pigList`, so whichever came is
      // counted.
      const { pigList, batchList } = (await user.post('/api/ep/getToDoItemDetail_v2', { date, fixEventId }))
        .data
      return (pigList ?? batchList).length as number
    },
  }
}

/** Every figure of the home tab, the calendar and the overdue tiles, beside the length of the list that it opens. */
export async function homeAndLists(user: User): Promise<Compared[]> {
  const { sows, headsInPens, litters, waiting, items } = askedBy(user)
  const home = await user.get('/api/ep/getHomeSummary?unitId=')
  const figures: HomeFigures = home.data
  const weaned = await waiting()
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
  // The names come from `behind`, so a figure that opens no list, such as `activeDegree`, is left
  // out.
  const compared = Object.entries(behind).map(([name, listed]) => ({
    name,
    shown: figures[name as keyof HomeFigures],
    listed,
  }))

  for (const [id, { rmdName, qty }] of Object.entries<{ rmdName: string; qty: number }>(home.alerts))
    compared.push({ name: rmdName, shown: qty, listed: await sows({ rmdIds: id }) })

  const { abnormalList } = (await user.get('/api/pigrecord/getUnitAbnormalList')).data
  for (const { abnormalEventId, abnormalEventName, pigCount } of abnormalList)
    compared.push({ name: abnormalEventName, shown: pigCount, listed: await sows({ abnormalEventId }) })

  // With `currentDate` taken out, the keys that remain are the days.
  const { currentDate, ...week } = (await user.get('/api/ep/getTodoCalendar')).data
  for (const [day, counts] of Object.entries<CalendarDay>(week))
    for (const circle of ['30', '60', '90', '130', '140'] as const)
      compared.push({
        name: `${circle} on ${day}`,
        shown: counts[circle]!,
        listed: await items(circle, day),
      })
  // This circle opens the weaned litters, which all stand on today, so it has no part in the loop
  // over days.
  compared.push({ name: '120 today', shown: week[currentDate.date]['120'], listed: weaned.length })
  return compared
}
