/*
 * Kills the back-end while four writers add sows, starts it again and compares its list with the
 * answers that had come. An answered entry must be there with its litter of 10. One without an
 * answer may be missing or whole, but not there without a litter.
 */
import { expect, test } from '@playwright/test'
import { System } from './system'

const system = new System()
test.afterEach(() => system.end())

test('a back-end killed in the middle of writes keeps every answered one, and no half one', async () => {
  await system.start()
  const { token } = await system.login('13800000001')
  const answered: string[] = []
  let writing = true
  // Each entry writes a sow, her event and her litter.
  const writer = async (name: string) => {
    for (let n = 0; writing; n++) {
      const earTag1 = `${name}${n}`
      const sow = {
        earTag1,
        pigVarieties: 1,
        cycleId: 4,
        days: 3,
        pregnancyNum: 1,
        childQty: 10,
        bornAvgWeight: 1.4,
      }
      // A request that the kill cuts off gives null and is not noted as answered.
      const answer = await system.request('/api/pigrecord/PigReg.json', token, sow).catch(() => null)
      if (answer?.result === 1) answered.push(earTag1)
    }
  }
  const writers = ['K', 'L', 'M', 'N'].map(writer)
  // Waits for more than forty answers, so that the kill falls among running writes.
  await expect.poll(() => answered.length).toBeGreaterThan(40)
  await system.stop('SIGKILL')
  writing = false
  await Promise.all(writers)

  await system.start()
  const list = await system.request('/api/pigrecord/ListPig_v2.json', token, { pageIndex: 0, pageSize: 1000 })
  const kept = new Map(
    list.data.map((sow: { earTag1: string; nestInfo: unknown }) => [sow.earTag1, sow.nestInfo]),
  )
  for (const tag of answered) expect(kept.get(tag)).toEqual({ infantCurrentNumber: 10 })
  for (const [tag, litter] of kept) if (/^[K-N]\d/.test(tag as string)) expect(litter).not.toBeNull()
})
