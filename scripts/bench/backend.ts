/** Measures the back-end by HTTP on large farms with three years of records. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { PigListItem } from '@contract/herd'
import { addDays } from '../../backend/core/dates'
import { System } from '../../tests/system'
import { daysSinceMating, OWNER, pregnantSows, writeFarm } from './farm'
import { median, type Measured } from './measured'

const SMALL = 2500
const LARGE = 10_000
const ROUNDS = 60
const GOAL = 20
/** Nobody else is answered meanwhile. */
export const LONGEST = 500

type Request = (ask: Ask, round: number) => Promise<unknown>
type Ask = (path: string, body?: object) => Promise<{ result: number; msg: string; data?: unknown }>
const month = (ago: number) => {
  const now = new Date()
  return new Date(Date.UTC(now.getFullYear(), now.getMonth() - ago)).toISOString().slice(0, 7)
}
const months = (round: number) => ({ pageIndex: 1, pageSize: 10, yearMonth: month((round % 30) + 1) })

const today = new Date().toISOString().slice(0, 10)
let nursing: PigListItem

/** What the app's busiest pages ask for. */
const requests: Record<string, Request> = {
  'a page of the pig list': (ask, round) =>
    ask('/api/pigrecord/ListPig_v2.json', { pageIndex: round, pageSize: 10, milestoneIdList: '3' }),
  'a search by ear tag': (ask, round) =>
    ask('/api/pigrecord/ListPig_v2.json', { pageIndex: 0, pageSize: 10, EarTag1: `${round}` }),
  'the home tab': ask => ask('/api/ep/getHomeSummary.json?unitId='),
  'the calendar': ask => ask('/api/ep/getTodoCalendar.json'),
  'the to-dos of a day': ask => ask('/api/ep/getToDoItemDetail_v2.json', { date: '', fixEventId: 60 }),
  'the months with matings': ask => ask('/api/ep/getBreedRec.json', { pageIndex: 1, pageSize: 10 }),
  "a month's matings": (ask, round) => ask('/api/ep/getBreedRecDetail.json', months(round)),
  "a month's litters": (ask, round) => ask('/api/ep/getPigBornDetail_v2.json', months(round)),
  'a report': (ask, round) => ask(`/api/ep/getReport.json?type=${(round % 3) + 1}&pageId=1`),
  'the home tab after a new record': ask => ask('/api/ep/getHomeSummary.json?unitId='),
  'a weaning': ask =>
    ask('/api/ep/addWeaningRec.json', {
      pigId: nursing.pigId,
      weaningDate: today,
      count: nursing.nestInfo!.infantCurrentNumber,
      totalWeight: 70,
    }),
}
const before: Record<string, Request> = {
  'the home tab after a new record': (ask, round) =>
    ask('/api/pigrecord/changeLocation.json', { locationId: 1, pigs: [{ id: round + 1 }] }),
  async 'a weaning'(ask) {
    const first = { pageIndex: 0, pageSize: 1, milestoneIdList: '4' }
    ;[nursing] = (await ask('/api/pigrecord/ListPig_v2.json', first)).data as PigListItem[]
  },
}

/** The back-end with a farm of so many sows, and its owner's requests. */
async function onFarm<T>(sows: number, work: (ask: Ask) => Promise<T>) {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  const file = join(folder, 'farm.db')
  writeFarm(file, sows)
  const system = new System({ DATA_FILE: file, SAMPLE_FARM: 'off' })
  try {
    await system.start()
    const { token } = await system.login(OWNER)
    return await work(async (path, body) => {
      const answer = await system.request(path, token, body)
      if (answer.result !== 1) throw new Error(`${path}: ${answer.msg}`)
      return answer
    })
  } finally {
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function timed(work: () => Promise<unknown>) {
  const from = performance.now()
  await work()
  return performance.now() - from
}

async function medians(ask: Ask) {
  const figures: Record<string, number> = {}
  for (const [what, request] of Object.entries(requests)) {
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await before[what]?.(ask, round)
      times.push(await timed(() => request(ask, round)))
    }
    figures[what] = median(times)
  }
  return figures
}

export const many = <Entry>(length: number, entry: (number: number) => Entry) =>
  Array.from({ length }, (_, number) => entry(number))
export const newSow = (number: number) => ({
  earTag: `N${number}`,
  milestoneId: '4',
  stateDays: String(number % 20),
  birthTimes: '1',
  childData: { birthCount: '12', livingCount: '11', birthWeight: '1.4' },
})
/** A hundred sows, whom the form shows pregnant, or as gilts since a day. */
export const backToGilts = (milestoneDate: string, since?: string) => {
  const sows = pregnantSows(100)
  const shown = sows.map(pigId =>
    since
      ? { pigId, milestoneId: 1, since }
      : { pigId, milestoneId: 3, since: addDays(today, -daysSinceMating(pigId)) },
  )
  return { pigId: sows, milestoneId: 1, milestoneDate, shown }
}
export const newPen = (number: number) => ({
  type: '3',
  colName: String(number + 1),
  count: '20',
  avgdays: '40',
  avgWeight: '12',
})

/** Requests with as many entries as they take. */
const lists: Record<string, (ask: Ask) => Promise<unknown>> = {
  '2000 sows typed in with their litters': ask =>
    ask('/api/pigrecord/addPigGuide.json', { sowType: 1, sowList: many(2000, newSow) }),
  '500 pens typed in': ask => ask('/api/pigrecord/addBatchGuide.json', { batchPigs: many(500, newPen) }),
  '2000 sows moved': ask =>
    ask('/api/pigrecord/changeLocation.json', {
      locationId: 1,
      pigs: many(2000, number => ({ id: number + 1 })),
    }),
  'the home tab after that': ask => ask('/api/ep/getHomeSummary.json?unitId='),
  '100 sows set back to gilts': ask => ask('/api/pigrecord/changePigMilestone.json', backToGilts(today)),
}
async function longest(ask: Ask) {
  const figures: Record<string, number> = {}
  for (const [what, request] of Object.entries(lists)) figures[what] = await timed(() => request(ask))
  return figures
}

export async function measureBackend(): Promise<Measured[]> {
  const small = await onFarm(SMALL, medians)
  const [large, whole] = await onFarm(LARGE, async ask => [await medians(ask), await longest(ask)])
  const rows = Object.entries(large).map(([what, time]) => {
    const growth = time / small[what]
    return {
      what: `${what}, ${LARGE} sows`,
      figure: `${time.toFixed(1)} ms; ${growth.toFixed(1)} times that of ${SMALL} sows`,
      goal: `at most ${GOAL} ms and ${LARGE / SMALL} times`,
      met: time <= GOAL && growth <= LARGE / SMALL,
    }
  })
  const atOnce = Object.entries(whole).map(([what, time]) => ({
    what,
    figure: `${time.toFixed(0)} ms`,
    goal: `at most ${LONGEST} ms`,
    met: time <= LONGEST,
  }))
  return [...rows, ...atOnce]
}
