/** How long the owner of another farm waits for the home tab while one account sends all that it can. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { addDays } from '../../backend/core/dates'
import { System } from '../../tests/system'
import { backToGilts, LONGEST, many, newPen, newSow } from './backend'
import { OWNER, writeFarm } from './farm'
import type { Measured } from './measured'

const SOWS = 2500
const NEIGHBOUR = String(Number(OWNER) + 1)
const HOME = '/api/ep/getHomeSummary.json'

interface Load {
  path: string
  body?: (round: number) => object
  times: number
  atOnce: number
}

const loads: Record<string, Load> = {
  'the home tab': { path: HOME, times: 200, atOnce: 50 },
  '1000 sows of the pig list': {
    path: '/api/pigrecord/ListPig_v2.json',
    body: () => ({ pageIndex: 0, pageSize: 1000 }),
    times: 100,
    atOnce: 50,
  },
  'the calendar': { path: '/api/ep/getTodoCalendar.json', times: 200, atOnce: 50 },
  'lists without end': {
    path: '/api/pigrecord/addPigGuide.json',
    body: () => ({ sowList: many(330_000, () => ({})) }),
    times: 50,
    atOnce: 25,
  },
  '2000 sows with tags of 300 signs': {
    path: '/api/pigrecord/addPigGuide.json',
    body: () => ({ sowType: 1, sowList: many(2000, () => ({ ...newSow(1), earTag: 'x'.repeat(300) })) }),
    times: 20,
    atOnce: 10,
  },
  '2000 sows moved': {
    path: '/api/pigrecord/changeLocation.json',
    body: () => ({ locationId: 1, pigs: many(2000, number => ({ id: number + 1 })) }),
    times: 18,
    atOnce: 6,
  },
  '100 sows set back to gilts': {
    path: '/api/pigrecord/changePigMilestone.json',
    body: round => backToGilts(round ? 1 : 3, addDays('2025-01-01', round)),
    times: 30,
    atOnce: 10,
  },
  '500 pens typed in': {
    path: '/api/pigrecord/addBatchGuide.json',
    body: () => ({ batchPigs: many(500, newPen) }),
    times: 20,
    atOnce: 5,
  },
  '2000 sows typed in with their litters': {
    path: '/api/pigrecord/addPigGuide.json',
    body: round => ({ sowType: 1, sowList: many(2000, number => newSow(round * 2000 + number)) }),
    times: 12,
    atOnce: 6,
  },
  'a house renamed': {
    path: '/api/pigrecord/editPigLocation.json',
    body: round => {
      const [from, to] = round % 2 ? ['后备2舍', '后备1舍'] : ['后备1舍', '后备2舍']
      return { locId: 1, roomId: to, shown: { roomId: from } }
    },
    times: 20,
    atOnce: 5,
  },
}

async function slowest(system: System, busy: string, neighbour: string, load: Load) {
  const { path, times, atOnce } = load
  const bodies = many(times, round => load.body && JSON.stringify(load.body(round)))
  const headers = { token: busy, 'content-type': 'application/json' }
  async function send() {
    while (bodies.length) {
      const body = bodies.shift()
      const answer = await fetch(system.address + path, { method: body ? 'POST' : 'GET', headers, body })
      await answer.arrayBuffer()
    }
  }
  let isOver = false
  const work = Promise.all(many(atOnce, send)).finally(() => (isOver = true))
  let most = 0
  while (!isOver) {
    const from = performance.now()
    await system.request(HOME, neighbour)
    most = Math.max(most, performance.now() - from)
  }
  await work
  return most
}

export async function measureOthers(): Promise<Measured[]> {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  const file = join(folder, 'farm.db')
  writeFarm(file, SOWS, 2)
  const system = new System({ DATA_FILE: file, SAMPLE_FARM: 'off' })
  try {
    await system.start()
    const [busy, neighbour] = [await system.login(OWNER), await system.login(NEIGHBOUR)]
    // The first time its own herd is derived.
    await system.request(HOME, neighbour.token)
    const rows: Measured[] = []
    for (const [what, load] of Object.entries(loads)) {
      const most = await slowest(system, busy.token, neighbour.token, load)
      rows.push({
        what: `${what}, ${load.times} times, ${load.atOnce} at once`,
        figure: `others wait ${most.toFixed(0)} ms at most`,
        goal: `at most ${LONGEST} ms`,
        met: most <= LONGEST,
      })
    }
    return rows
  } finally {
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
