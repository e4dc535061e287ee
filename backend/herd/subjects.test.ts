/*
 * Registers two sows, sets up a house with two pens, puts a batch in the first pen and records an
 * illness, then asks the backend to name entries of many shapes. The expected names rely on the
 * ids these calls hand out, so their order matters: S1 is sow 1, and the batch in pen 1 is batch
 * 1.
 */
import { expect, it } from 'vitest'
import { Due } from '@contract/codes'
import { testBackend } from '../core/testing'
import { disease } from '../disease'
import { herd } from './'

it('an entry is named by its sows, its pens, or what is new by it', async () => {
  const back = testBackend([herd, disease], '2026-06-01')
  const user = back.login()
  for (const earTag1 of ['S1', 'S2'])
    await user.post('/api/pigrecord/PigReg', {
      earTag1,
      cycleId: 6,
      days: 5,
      pigVarieties: 1,
      pregnancyNum: 1,
    })
  await user.post('/api/pigrecord/addLocColumns', { locType: 4, roomId: '保育1舍', colsQty: 2 })
  const pigs = { type: 1, qty: 9, avgAge: 40, avgWeight: 12, date: '2026-06-01' }
  await user.post('/api/ep/addBatchByType', { columnId: 1, ...pigs })

  const sick = { disObjId: 1, disObjName: 'S1', disObjQty: 1, disObjType: 1 }
  const illness = { disObj: [sick], lastDays: '3', symptomId: ['101'], symptomContent: '', symptomPath: [] }
  await user.post('/api/diseases/v1/add', illness)

  // With this event the pigId is a batch, so its pen is named instead of sow 1.
  const toDo = { pigfixeventId: Due.EndNursery, obj: [{ pigId: 1, todoId: 'b1' }] }
  // The last row holds malformed values, which must give an empty name rather than an error.
  const names: [entry: object, name: string][] = [
    [{ pigId: 1, breedDate: '2026-06-01' }, 'S1'],
    [{ pigId: '1,2', milestoneId: 3 }, 'S1、S2'],
    [{ pigs: [{ id: 2 }], locationId: 1 }, 'S2'],
    [{ fromPigId: 1, toPigId: 2, boardQty: 3 }, 'S1、S2 3头'],
    [{ pigfixeventId: Due.Breed, obj: [{ pigId: 2, todoId: '1' }] }, 'S2'],
    [toDo, '保育1舍1栏'],
    [{ columnId: 2, ...pigs }, '保育1舍2栏 9头'],
    [{ fromBatchId: 1, toColumnId: 2, qty: 3 }, '保育1舍1栏、保育1舍2栏 3头'],
    [{ batchId: 1, count: '9', pigtype: 3 }, '保育1舍1栏 9头'],
    [{ colName: '3', locId: 1 }, '3'],
    [illness, 'S1'],
    [{ disObjId: 1, objStatus: 1 }, 'S1'],
    [{ pigId: ['x', { toString: 1 }], obj: 'x', pigs: [null] }, ''],
  ]
  for (const [entry, name] of names)
    expect(await user.post('/api/ep/getSubject', { entry })).toMatchObject({ name })
})
