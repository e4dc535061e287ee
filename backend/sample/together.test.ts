/*
 * Two people of the sample farm send the same entry at once, and exactly one of them must be
 * refused, with a fitting reason. The entries run in order against one database, so each body is
 * built from what the earlier ones have left. At the end, the figures shown for the farm must
 * equal the listed ones.
 */
import { expect, it } from 'vitest'
import { BatchStage, Check, Due, Finish, HouseType, PigKind, Stage } from '@contract/codes'
import { wholeFarm } from '../herd/testing'
import { houses, pensIn } from '../herd/houses'
import { batches } from '../model/batches'
import { duties } from '../model/duties'
import { litters } from '../model/litters'
import { herd } from '../model/sows'
import { OPERATOR, OWNER, sampleFarm } from './testing'

const date = '2026-06-15'

it('what two people enter at once counts once, and the second reads why', async () => {
  const { ctx, login } = sampleFarm(date)
  const people = [await login(OWNER), await login(OPERATOR)]
  const farm = ctx.db.prepare('select farm from event limit 1').pluck().get() as number

  const confirm = (kind: number, form: object) => {
    // Takes the first duty of this kind that has begun by `date`. If there is none, destructuring
    // undefined throws and the test ends here.
    const { todoId, sow, batch } = duties(ctx, farm).find(duty => duty.kind === kind && duty.start <= date)!
    const obj = [{ pigId: (sow ?? batch)!.id, todoId }]
    // A duty without a batch leaves `shownQty` undefined, and `JSON.stringify` drops such a field,
    // so only batch duties send a head count.
    const confirmPropResult = JSON.stringify({ ...form, shownQty: batch?.cur })
    return { pigfixeventId: kind, obj, confirmPropResult, eventOccurDate: date }
  }
  const pregnant = () => herd(ctx, farm).find(sow => sow.stage === Stage.Pregnant)!.id
  const penned = (stage: number) => batches(ctx, farm, { stage })[0]
  // Reads the batches anew at each call, because an earlier entry may have filled the pen that was
  // free before.
  const freePen = () => {
    const inUse = new Set(batches(ctx, farm).map(batch => batch.pen_id))
    const nurseries = houses(ctx, farm).filter(house => house.type === HouseType.Nursery)
    return nurseries.flatMap(house => pensIn(ctx, house.id)).find(pen => !inUse.has(pen.id))!.id
  }

  const entries: [action: string, entry: () => object, reason: string][] = [
    ['ep/eventProcess', () => confirm(Due.BreedAgain, { feedBackCode: 1, malepigid: 'D01' }), '该待办已结束'],
    [
      'ep/eventProcess',
      () => confirm(Due.EndNursery, { finishType: Finish.PenCleared, finishWeight: 25 }),
      '该栏的猪已全部离开',
    ],
    [
      'ep/addSaleRec',
      () => {
        const { id, cur } = penned(BatchStage.Fattening)
        // The count is the whole pen, so the first sale leaves nothing for the second. Selling
        // only a part could let both through.
        return { batchId: id, count: cur, saleDate: date, saleWeight: 110 }
      },
      '该栏的猪已全部离开',
    ],
    [
      'ep/editColumns',
      () => {
        const { id, cur } = penned(BatchStage.Nursery)
        return { fromBatchId: id, toColumnId: freePen(), qty: cur, typeId: 42, date }
      },
      '该栏的猪已全部离开',
    ],
    [
      'ep/addBatchByType',
      () => {
        const { id, pen_id, cur } = penned(BatchStage.Fattening)
        return { type: 2, columnId: pen_id, qty: 0, shown: { qty: cur }, shownBatch: id }
      },
      '栏已没有猪',
    ],
    [
      'ep/addBatchByType',
      () => ({ type: 2, columnId: freePen(), qty: 5, avgAge: 40, avgWeight: 12, shownBatch: 0 }),
      '栏现有5头猪',
    ],
    [
      'ep/addBatchByInfant',
      () => {
        const [{ id, live }] = litters(ctx, farm, { suckling: false, live: true })
        return { columnId: freePen(), infants: [{ infantId: id, trfQty: live }], date }
      },
      '的仔猪已有变动',
    ],
    [
      'ep/addWeaningRec',
      () => {
        const [{ sow_id, live }] = litters(ctx, farm, { suckling: true, live: true })
        return { pigId: sow_id, weaningDate: date, count: live, totalWeight: 60, deathQty: 0, saleQty: 0 }
      },
      '该母猪不在哺乳期',
    ],
    [
      'ep/addPregnancyTest',
      () => ({ pigId: pregnant(), pregnancyTestDate: date, testResult: Check.Empty }),
      '该母猪不在妊娠期',
    ],
    [
      'ep/addSowSaleRec',
      () => ({ pigtype: PigKind.Sow, pigId: pregnant(), count: 1, saleDate: date }),
      '该母猪已离场',
    ],
    [
      'diseases/v1/close',
      () => ({
        diseaseRecId: ctx.db.prepare('select id from disease where closed_on is null').pluck().get(),
        closeReason: 1,
      }),
      '该疾病记录已关闭',
    ],
  ]
  for (const [action, entry, reason] of entries) {
    // Built once for both people, and only when its turn comes: built up front, it could name a
    // pen or sow that an earlier entry has changed.
    const sent = entry()
    const answers = await Promise.all(people.map(person => person.post(`/api/${action}`, sent)))
    const refused = answers.filter(({ result }) => result !== 1)
    // Two successes would leave `[action]` and two refusals would give three elements, so both
    // fail against the expected pair. The action stands in front so that a failure tells which
    // entry it was.
    expect([action, ...refused.map(({ msg }) => msg)]).toEqual([action, expect.stringContaining(reason)])
  }
  for (const { name, shown, listed } of await wholeFarm(people[1]))
    expect([name, shown]).toEqual([name, listed])
})
