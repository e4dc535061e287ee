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
const HEAP = 512

/** A log-in for each farm, without 200 passwords to compare. */
function tokens(file: string) {
  const ctx = makeContext(openDatabase(file), {} as Context['settings'])
  const accounts = ctx.db.prepare<[], number>('select account_id from member').pluck().all()
  const opened = ctx.db.transaction(() => accounts.map(account => openSession(ctx, account)))()
  ctx.db.close()
  return opened
}

export async function measureStart(): Promise<Measured[]> {
  const folder = mkdtempSync(join(tmpdir(), 'farms-'))
  const file = join(folder, 'farm.db')
  console.log(`Writing ${FARMS} farms (some minutes, 3 GB) ...`)
  const system = new System({
    DATA_FILE: file,
    SAMPLE_FARM: 'off',
    NODE_OPTIONS: `--max-old-space-size=${HEAP}`,
  })
  try {
    writeFarm(file, SOWS, FARMS)
    const owners = tokens(file)
    const began = performance.now()
    await system.start()
    const start = performance.now() - began

    const first: number[] = []
    const again: number[] = []
    for (const token of owners)
      for (const times of [first, again]) {
        const asked = performance.now()
        const { result } = await system.request('/api/ep/getHomeSummary.json?unitId=', token)
        if (result !== 1) throw new Error('A farm got no answer.')
        times.push(performance.now() - asked)
      }
    const farms = `${FARMS} farms of ${SOWS} sows`
    return [
      {
        what: `the start with ${farms}`,
        figure: `${start.toFixed(0)} ms`,
        goal: 'at most 1000 ms',
        met: start <= 1000,
      },
      {
        what: `the home tab of each, with ${HEAP} MB`,
        figure: `${median(first).toFixed(0)} ms the first time, then ${median(again).toFixed(1)} ms`,
        goal: 'at most 200 ms, then 20 ms',
        met: median(first) <= 200 && median(again) <= 20,
      },
    ]
  } finally {
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
