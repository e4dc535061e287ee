/** Measures the start on a data file with many farms, and what they take when all of them are asked for. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeContext, type Context } from '../../backend/core/context'
import { openDatabase } from '../../backend/core/database'
import { openSession } from '../../backend/core/sessions'
import { System } from '../../tests/system'
import { writeFarm } from './farm'
import { median, type Measured } from './measured'

const FARMS = 200
const SOWS = 2000
/** In MB: what Node takes by itself on a machine with 1 GB. */
const HEAP = 512
const PEOPLE = 10
const ANSWERS = 4000
const HOME = '/api/ep/getHomeSummary.json?unitId='

/** A log-in for each farm, without 200 passwords to compare. */
function tokens(file: string) {
  // The sessions go straight into the file before the system is started, in one transaction for
  // all accounts instead of one for each.
  const ctx = makeContext(openDatabase(file), {} as Context['settings'])
  const accounts = ctx.db.prepare<[], number>('select account_id from member').pluck().all()
  const opened = ctx.db.transaction(() => accounts.map(account => openSession(ctx, account)))()
  ctx.db.close()
  return opened
}

/**
 * Gives the milliseconds that an answer took.
 */
type Ask = (path: string, token: string, body?: object) => Promise<number>

/** What people look at first, each time on another farm; gives the times of the home tab. */
async function inUse(ask: Ask, owners: string[]) {
  const home: number[] = []
  let answers = 0
  const person = async () => {
    // All ten people share the count and look at it before each three requests, so slightly more
    // than 4000 are answered: at most 4029, when nine are still under way as one reaches 4002.
    while (answers < ANSWERS) {
      const token = owners[Math.floor(Math.random() * owners.length)]
      home.push(await ask(HOME, token))
      await ask('/api/ep/getTodoCalendar.json', token)
      await ask('/api/pigrecord/ListPig_v2.json', token, { pageIndex: 0, pageSize: 10 })
      answers += 3
    }
  }
  const began = performance.now()
  await Promise.all(Array.from({ length: PEOPLE }, person))
  // Uses the real count, not ANSWERS: 4002 answers in 20 seconds are about 200 a second.
  return { home, perSecond: (answers * 1000) / (performance.now() - began) }
}

export async function measureStart(): Promise<Measured[]> {
  const folder = mkdtempSync(join(tmpdir(), 'farms-'))
  const file = join(folder, 'farm.db')
  console.log(`Writing ${FARMS} farms (some minutes, 4 GB) ...`)
  // Node reads NODE_OPTIONS as it starts, so the limit holds for the system's process and not for
  // this one, which writes the farms.
  const system = new System({
    DATA_FILE: file,
    SAMPLE_FARM: 'off',
    NODE_OPTIONS: `--max-old-space-size=${HEAP}`,
  })
  // An answer whose result isn't 1 ends the measurement, so a quick refusal can't pass for a good
  // time.
  const ask: Ask = async (path, token, body) => {
    const asked = performance.now()
    const { result } = await system.request(path, token, body)
    if (result !== 1) throw new Error('A farm got no answer.')
    return performance.now() - asked
  }
  try {
    writeFarm(file, SOWS, FARMS)
    const owners = tokens(file)
    // Only the start is timed; the farms and sessions are written by then.
    const began = performance.now()
    await system.start()
    const start = performance.now() - began

    const first: number[] = []
    // One after another, and before inUse, which asks for farms at random: here each is asked for
    // the first time since the start.
    for (const token of owners) first.push(await ask(HOME, token))
    const { home, perSecond } = await inUse(ask, owners)
    const farms = `${FARMS} farms of ${SOWS} sows`
    return [
      {
        what: `the start with ${farms}`,
        figure: `${start.toFixed(0)} ms`,
        goal: 'at most 1000 ms',
        met: start <= 1000,
      },
      {
        what: 'the home tab of a farm that is asked for first',
        figure: `${median(first).toFixed(0)} ms`,
        goal: 'at most 200 ms',
        met: median(first) <= 200,
      },
      {
        what: `${PEOPLE} people on all farms in turn, with ${HEAP} MB`,
        figure: `${perSecond.toFixed(0)} answers a second, the home tab in ${median(home).toFixed(0)} ms`,
        goal: 'at least 150, at most 100 ms',
        met: perSecond >= 150 && median(home) <= 100,
      },
    ]
  } finally {
    // The system works on the file in this folder, so it ends before the folder goes.
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
