/*
 * Runs the housing side of the herd service through its HTTP actions, from pigs being bought in to
 * their pens being empty again, and checks replies, stored figures and refusals. pigFarm builds a
 * fresh farm for each case and returns helpers that post the forms and read a pen or the houses
 * back. Its clock stands still until a case moves it, so ages and dates can be worked out by hand.
 * Most cases act, then read the pen again, because a refused entry must leave the figures as they
 * were. Later cases cover imports, repeated sending, size limits and entries that arrive late.
 */
import { expect, it } from 'vitest'
import type { HouseRow, PenWithBatch } from '@contract/housing'
import { testBackend } from '../core/testing'
import { herd } from './'

/**
 * Reason code that a move accepts. BITTEN is a reason of death, and a move that carries it is
 * refused with 请选择原因.
 */
const MOVED = 42
const BITTEN = 32

/** A farm with two nursery pens, a fattening and a growing pen, and a farrowing house. */
async function pigFarm(today = '2026-06-01') {
  // The given day is what the backend takes for today. Dates in the forms are checked against it,
  // so a case that needs older pigs moves the day instead of backdating entries.
  const back = testBackend([herd], today)
  const user = back.login()
  const add = (locType: number, roomId: string, colsQty = 0) =>
    user.post('/api/pigrecord/addLocColumns', { locType, roomId, colsQty })
  // The order of these four calls matters: houses are listed in the order they were made, and the
  // cases pick them by position, the farrowing house at 0 and the nursery house at 1.
  await add(3, '产房1舍')
  await add(4, '保育1舍', 2)
  await add(5, '育肥1舍', 2)
  await add(7, '育成1舍', 1)
  const houses = async () =>
    (
      await user.post('/api/pigrecord/listLocColumns', {
        pageIndex: 1,
        pageSize: 100,
        locId: '',
        locType: [],
      })
    ).data.locData as HouseRow[]
  // Filled once, while the pens are still empty. Pens made later are not in here, and an unknown
  // name gives undefined, which a case uses to provoke 没有找到该栏.
  const pens: Record<string, number> = {}
  for (const house of await houses()) {
    const { colData } = (await user.post('/api/pigrecord/listColumns', { locId: house.locId, colId: '' }))
      .data
    // The key is the first two characters of the house name plus the pen name, so pen 2 of 育肥1舍
    // becomes 育肥2. It goes on pointing to the same pen id when house or pen is renamed or removed.
    for (const { colId, colName } of colData.noBatchList)
      pens[house.locName[0] + house.locName[1] + colName] = colId
  }
  return {
    ...back,
    user,
    houses,
    /** Pens by house type and name, such as 保育1. */
    pens,
    pen: async (name: string) =>
      (await user.get(`/api/pigrecord/detailColumn?colId=${pens[name]}&`)).data as PenWithBatch,
    // Sends no shownBatch, so the check that the form knew of the pigs in the pen is passed over
    // and a purchase can join an occupied pen.
    buy: (name: string, qty: number, avgAge: number, avgWeight: number, date = back.ctx.today()) =>
      user.post('/api/ep/addBatchByType', {
        type: 1,
        columnId: pens[name],
        qty,
        avgAge,
        avgWeight,
        date,
      }),
    // Looks up the batch that is in the pen at the moment of the call, so that a case can move
    // pigs repeatedly without keeping ids. The blank avgWeight suits moves within a stage; going
    // from nursery to fattening needs a weight in `change`, which overrides the fields before it.
    async move(from: string, to: string, qty: number, change = {}) {
      const { batchId } = (await user.get(`/api/pigrecord/detailColumn?colId=${pens[from]}`)).data
      return user.post('/api/ep/editColumns', {
        fromBatchId: batchId,
        toColumnId: pens[to],
        qty,
        avgWeight: '',
        typeId: MOVED,
        date: back.ctx.today(),
        ...change,
      })
    },
    // Registers a sow whose litter is `age` days old, weans all piglets today at 7 kg a head and
    // returns the id of the litter. The sow stays in the farrowing house, and the piglets count
    // there too until they get a pen.
    async weanedLitter(earTag1: string, piglets: number, age: number) {
      const buildingMsg = (await houses())[0].locId
      const sow = {
        earTag1,
        buildingMsg,
        pigVarieties: 1,
        cycleId: 4,
        days: age,
        pregnancyNum: 1,
        childQty: piglets,
      }
      await user.post('/api/pigrecord/PigReg', { ...sow, bornAvgWeight: 1.5 })
      // The id is read straight from the database by ear tag, so tags must differ within a case.
      const sowId = back.ctx.db.prepare('select id from sow where tag = ?').pluck().get(earTag1)
      const weaning = {
        pigId: sowId,
        weaningDate: back.ctx.today(),
        count: piglets,
        totalWeight: piglets * 7,
      }
      await user.post('/api/ep/addWeaningRec', { ...weaning, deathQty: 0, saleQty: 0 })
      const waiting = await user.get(
        '/api/ep/getSubfieldList?pageIndex=1&pageSize=100&todoDate=&locationId=&',
      )
      return waiting.data.result.find((litter: { earTag: string }) => litter.earTag === earTag1)
        .infantId as number
    },
  }
}

it('pigs are bought in, joined by weaned ones, moved, fattened and sold until their pens are free', async () => {
  const farm = await pigFarm()
  const { user, pens } = farm
  // 20 pigs of 30 days. Nursery lasts until day 70 here, so 40 days remain and the expected end is
  // 2026-06-01 plus 40 days, which is 2026-07-11.
  await farm.buy('保育1', 20, 30, 8)
  const bought = await farm.pen('保育1')
  expect(bought).toMatchObject({
    batchCode: '260601-保1-1',
    milstoneId: 120,
    curQty: 20,
    avgAge: 30,
    expEndDate: '2026-07-11',
    endRemainDay: 40,
    weightMean: 24.5,
    locTypeId: 4,
    isNewBatch: false,
  })

  const litter = await farm.weanedLitter('A1', 10, 24)
  const housed = { columnId: pens['保育1'], date: '2026-06-01' }
  // Only 4 of the 10 piglets go, with the number sent as text as a form field would send it. The
  // reply must say that 6 are left, and the litter must stay in the waiting list.
  const four = { ...housed, infants: [{ infantId: litter, trfQty: '4' }] }
  const left = [{ id: litter, heads: 6 }]
  expect(await user.post('/api/ep/addBatchByInfant', four)).toMatchObject({ present: left })
  const waiting = () => user.get('/api/ep/getSubfieldList?pageIndex=1&pageSize=10&todoDate=2026-06-01&')
  expect((await waiting()).data.result).toMatchObject([{ currentNumber: 6, subfieldQty: 4, weaningQty: 10 }])
  // The other 6 empty the litter, which drops out of the list. Joining in two steps must give the
  // same means as in one: (20 × 8 + 4 × 7) / 24 = 7.83 kg, then (24 × 7.83 + 6 × 7) / 30 = 7.67
  // kg.
  await user.post('/api/ep/addBatchByInfant', { ...housed, infants: [{ infantId: litter, trfQty: 6 }] })
  expect((await waiting()).data).toEqual({ count: 0, result: [] })
  // 20 pigs of 30 days and 8 kg, 10 of 24 days and 7 kg
  expect(await farm.pen('保育1')).toMatchObject({ curQty: 30, avgAge: 28, avgWeight: 7.67 })

  // 42 days later the pigs of 28 days are 70 days old, the end of nursery.
  farm.setDay('2026-07-13')
  // 12 of 30 leave and 18 stay, so the old pen is not cleared. Both pens are nursery pens, which
  // is why stage and weight travel along unchanged.
  expect((await farm.move('保育1', '保育2', 12)).data).toEqual({ isClear: 0 })
  expect(await farm.pen('保育2')).toMatchObject({ milstoneId: 120, avgAge: 70, avgWeight: 7.67, curQty: 12 })
  // The last 18 go to a fattening house. They change stage on the way, so a weight is required,
  // and the new batch takes 25 kg instead of the 7.67 kg on record.
  expect((await farm.move('保育1', '育肥1', 18, { avgWeight: '25' })).data).toEqual({ isClear: 1 })
  // An emptied pen is still found and reports isNewBatch, meaning that the next pigs will open a
  // batch of their own.
  expect(await farm.pen('保育1')).toMatchObject({ isNewBatch: true, colName: '1' })
  expect(await farm.pen('育肥1')).toMatchObject({ milstoneId: 130, avgWeight: 25, batchCode: '260713-育1-1' })

  const { batchId } = await farm.pen('育肥1')
  // 18 moved in and 3 die, so 15 are left. That makes the sale of 16 below one too many.
  const dead = { batchId, ttDate: '2026-07-13', count: '3', reasonId: BITTEN }
  expect((await user.post('/api/ep/addUnitDeathPig', dead)).data).toEqual({ isClear: 0 })
  const sale = { batchId, saleDate: '2026-07-13', saleWeight: '104', pigtype: 4, amount: 1 }
  expect((await user.post('/api/ep/addSaleRec', { ...sale, count: 16 })).msg).toBe(
    '育肥1舍1栏 数量大于当前头数，该栏现有15头',
  )
  // By its `pigList` a form that works off to-dos knows that this one is done, also when it hears so late.
  const sold = { data: { isClear: 0 }, pigList: `${batchId},` }
  expect(await user.post('/api/ep/addSaleRec', { ...sale, count: 5 })).toMatchObject(sold)
  // Deaths and sales are kept apart from the intake: 18 − 3 − 5 = 10 heads now, while totalQty
  // stays at 18.
  expect(await farm.pen('育肥1')).toMatchObject({ totalQty: 18, deadQty: 3, saleQty: 5, curQty: 10 })
  expect((await user.post('/api/ep/addSaleRec', { ...sale, count: 10 })).data).toEqual({ isClear: 1 })
  // The one pig in the farrowing house is the sow, whose piglets have all been housed. The nursery
  // house keeps the 12 pigs that were moved to its second pen.
  expect((await farm.houses()).map(house => [house.locName, house.pigQty, house.batchQty])).toEqual([
    ['产房1舍', 1, 0],
    ['保育1舍', 12, 1],
    ['育肥1舍', 0, 0],
    ['育成1舍', 0, 0],
  ])
})

// Way 45 lets the pigs stay, 46 moves them and 47 clears the pen. An empty target gets a code with
// the day of the move, while an occupied one keeps its own code and adds the heads, 5 + 20 = 25.
// Undefined stands for a pen without a batch.
it.each([
  { type: 45, to: '保育1', code: '260601-保1-1', stage: 130, heads: 20, inOldPen: 20 },
  { type: 46, to: '育肥1', code: '260706-育1-1', stage: 130, heads: 20, inOldPen: undefined },
  { type: 46, to: '育肥2', code: '260601-育1-2', stage: 130, heads: 25, inOldPen: undefined },
  { type: 47, to: '保育1', code: undefined, stage: undefined, heads: undefined, inOldPen: undefined },
])('at the end of nursery (way $type) the pen $to holds $heads pigs', async ({ type, to, ...expected }) => {
  const farm = await pigFarm()
  await farm.buy('保育1', 20, 35, 9)
  await farm.buy('育肥2', 5, 80, 30)
  // The pigs bought at 35 days are now 70 days old.
  farm.setDay('2026-07-06')
  const { batchId } = await farm.pen('保育1')
  // One form serves all ways: transferColId counts for 46 and shownQty for 47, where it must equal
  // the 20 pigs in the pen.
  const end = { finishType: String(type), transferColId: farm.pens[to], finishWeight: '25', shownQty: 20 }
  const finish = () =>
    farm.user.post('/api/ep/finishBatch', { batchId, eventOccurDate: '2026-07-06', ...end })
  expect((await finish()).result).toBe(1)
  const pen = await farm.pen(to)
  expect(pen.batchCode).toBe(expected.code)
  expect(pen.milstoneId).toBe(expected.stage)
  expect(pen.curQty).toBe(expected.heads)
  expect((await farm.pen('保育1')).curQty).toBe(expected.inOldPen)
  // The same form sent again is refused, because the batch has by then either left the nursery
  // stage or been closed.
  expect((await finish()).result).toBe(0)
})

it('a count sets the figures of a pen, opens an empty one and clears it at 0', async () => {
  const farm = await pigFarm()
  // What a form shows of an empty pen: batch 0 and blank figures.
  const none = { batchId: 0, curQty: '', avgAge: '', avgWeight: '' } as object as PenWithBatch
  /** On a form that shows the pen as it was. */
  const count = (
    were: PenWithBatch,
    qty: number | '',
    avgAge: number | '' = 50,
    avgWeight: number | '' = 14,
  ) =>
    farm.user.post('/api/ep/addBatchByType', {
      type: 2,
      columnId: farm.pens['保育1'],
      qty,
      avgAge,
      avgWeight,
      shown: { qty: were.curQty, avgAge: were.avgAge, avgWeight: were.avgWeight },
      shownBatch: were.batchId,
      date: '',
    })
  expect((await count(none, 0)).msg).toBe('保育1舍1栏 空栏的数量不能为0')
  expect((await count(none, '')).msg).toBe('保育1舍1栏 请填写正确的数量')
  // Counting 12 in an empty pen opens a batch with the default 50 days and 14 kg.
  await count(none, 12)
  // A count corrects the intake as well: 12 becomes 9 in both curQty and totalQty, and no death is
  // recorded.
  await count(await farm.pen('保育1'), 9, 52, 15)
  const nine = await farm.pen('保育1')
  expect(nine).toMatchObject({ curQty: 9, totalQty: 9, avgAge: 52, avgWeight: 15 })
  // Two have died since the form was opened, in which only the weight was put right.
  const dead = { batchId: nine.batchId, ttDate: '2026-06-01', count: 2, reasonId: BITTEN }
  await farm.user.post('/api/ep/addUnitDeathPig', dead)
  // The form still shows 9 and sends 9, so the number counts as untouched and the present 7 stays.
  // The weight was changed from 15 to 16 and is taken over.
  await count(nine, 9, 52, 16)
  const seven = await farm.pen('保育1')
  expect(seven).toMatchObject({ curQty: 7, avgWeight: 16 })
  // Here the number itself was changed, from 9 to 0, while the pen has gone from 9 to 7. Nobody
  // has seen those 7, so the count is refused.
  expect((await count(nine, 0, 52, 15)).msg).toBe('保育1舍1栏 该栏现有7头，请核对后再保存')
  // With 0 heads the age and the weight may be blank; they are not needed to close a batch.
  expect((await count(seven, 0, '', '')).data).toEqual({ isClear: 1 })
  expect(await farm.pen('保育1')).toMatchObject({ isNewBatch: true })

  // Somebody else was there meanwhile: neither may sold pigs come back, nor bought ones be lost.
  expect((await count(seven, 7, 52, 17)).msg).toBe('保育1舍1栏已没有猪，请重新填写')
  expect(await farm.pen('保育1')).toMatchObject({ isNewBatch: true })
  await farm.buy('保育1', 30, 40, 12)
  const changed = '保育1舍1栏现有30头猪，请重新填写'
  // Two outdated forms meet the 30 bought pigs: one that showed an empty pen, and one that showed
  // the batch that has since been closed. Both get the same refusal.
  expect((await count(none, 5)).msg).toBe(changed)
  expect((await count(seven, 7, 52, 17)).msg).toBe(changed)
  // Neither refused count has touched the newcomers' number, age or weight.
  expect(await farm.pen('保育1')).toMatchObject({ curQty: 30, avgAge: 40, avgWeight: 12 })
})

it('clears a pen only of the pigs that were shown', async () => {
  const farm = await pigFarm()
  await farm.buy('保育1', 33, 40, 12)
  await farm.buy('保育2', 20, 40, 12)
  const { batchId } = await farm.pen('保育1')
  const end = { batchId, finishType: 47, finishWeight: 25, eventOccurDate: '2026-06-01' }
  const clear = (shownQty: number) => farm.user.post('/api/ep/finishBatch', { ...end, shownQty })
  // The 10 pigs join the existing batch, so its id stays the same and cannot reveal the change.
  // Only the number shown on the form, 33 against 43, does.
  await farm.move('保育2', '保育1', 10)
  expect((await clear(33)).msg).toBe('保育1舍1栏 该栏现有43头猪，请返回重新打开后再清空')
  // The refusal comes before anything is written: the batch is still in nursery and has all its
  // pigs.
  expect(await farm.pen('保育1')).toMatchObject({ curQty: 43, milstoneId: 120 })
  expect((await clear(43)).data).toEqual({ isClear: 1 })
})

it('pigs join others only when their form has shown those', async () => {
  const farm = await pigFarm()
  // At 70 days these pigs fit both uses below: they may still be moved between nursery pens, and
  // they can finish nursery.
  await farm.buy('保育1', 20, 70, 25)
  const { batchId } = await farm.pen('保育1')
  const infants = [{ infantId: await farm.weanedLitter('A1', 10, 24), trfQty: 10 }]
  const date = farm.ctx.today()
  const figures = { qty: 5, avgAge: 70, avgWeight: 25 }
  const ofPen = { batchId, eventOccurDate: date, finishType: 46, finishWeight: 25 }
  // The two ways that end nursery name their target by transferColId, and eventProcess carries it
  // inside a JSON text, so shownBatch has to be put in there as well.
  const toPen = (name: string, shownBatch: number) => ({ transferColId: farm.pens[name], shownBatch })
  // Each way by which pigs can get into a pen, with the pen it aims at and the fields that its own
  // form needs. The target and shownBatch are passed in, so that the same way can be tried
  // uninformed and informed.
  const ways: [action: string, pen: string, form: (pen: string, shownBatch: number) => object][] = [
    ['addBatchByType', '保育2', () => ({ type: 1, ...figures })],
    ['addBatchByInfant', '保育2', () => ({ infants })],
    ['editColumns', '保育2', () => ({ fromBatchId: batchId, qty: 5, typeId: MOVED })],
    [
      'eventProcess',
      '育肥1',
      (...to) => ({
        pigfixeventId: 130,
        obj: [{ pigId: batchId, todoId: `b${batchId}-120` }],
        confirmPropResult: JSON.stringify({ ...ofPen, ...toPen(...to) }),
        eventOccurDate: date,
      }),
    ],
    ['finishBatch', '育肥1', (...to) => ({ ...ofPen, ...toPen(...to) })],
  ]
  // Sends the pen under both names that the actions use, columnId and toColumnId. Fields from the
  // form of the way come last and win.
  const into = ([action, name, form]: (typeof ways)[number], shownBatch: number) => {
    const columnId = farm.pens[name]
    const pen = { columnId, toColumnId: columnId, shownBatch, date }
    return farm.user.post(`/api/ep/${action}`, { ...pen, ...form(name, shownBatch) })
  }
  await farm.buy('保育2', 12, 40, 12)
  await farm.buy('育肥1', 12, 100, 50)
  // All five claim that the pen was empty, though 12 pigs are in it. The action's name is given as
  // the message, so a failure tells which way let them in.
  for (const way of ways)
    expect((await into(way, 0)).msg, way[0]).toMatch(/(保育1舍2|育肥1舍1)栏现有12头猪，请/)
  expect(await farm.pen('保育2')).toMatchObject({ curQty: 12, avgAge: 40 })
  expect(await farm.pen('育肥1')).toMatchObject({ curQty: 12, avgAge: 100 })
  // The fifth way is left out, since eventProcess has already ended nursery for the same batch and
  // there is nothing left to finish.
  for (const way of ways.slice(0, 4))
    expect((await into(way, (await farm.pen(way[1])).batchId)).msg, way[0]).toBe('')
  // 12 pigs, 5 bought, 10 weaned and 5 moved make 32.
  expect(await farm.pen('保育2')).toMatchObject({ curQty: 32 })
  // The 20 pigs lost 5 by the move, so 15 finish nursery and join the 12.
  expect(await farm.pen('育肥1')).toMatchObject({ curQty: 27 })
})

it('refuses what the pens and their pigs do not allow', async () => {
  const farm = await pigFarm()
  await farm.buy('保育1', 20, 30, 8)
  await farm.buy('育肥1', 10, 90, 40)
  await farm.buy('保育2', 5, 60, 20)
  // Ends nursery in the same pen. Used on 保育2, it leaves fattening pigs in a nursery house, so
  // that young pigs are refused there for their stage and not for the type of house.
  const inPlace = { finishType: 45, transferColId: '', finishWeight: 20, eventOccurDate: '2026-06-01' }
  await farm.user.post('/api/ep/finishBatch', { ...inPlace, batchId: (await farm.pen('保育2')).batchId })
  const litter = await farm.weanedLitter('A1', 10, 24)
  // `times` repeats the litter within one form: twice 6 is more than its 10 piglets, although each
  // entry alone would fit.
  const house = (infantId: number, trfQty: number, name: string, date = '2026-06-01', times = 1) =>
    farm.user.post('/api/ep/addBatchByInfant', {
      columnId: farm.pens[name],
      date,
      infants: Array(times).fill({ infantId, trfQty }),
    })
  // A second login has a farm of its own; the batches and pens of the first must look to it as if
  // they did not exist.
  const stranger = farm.login()
  const { batchId } = await farm.pen('保育1')
  // The pen is removed while empty, and its id is still used below as a target for a move, a
  // finish and a purchase.
  await farm.user.post('/api/pigrecord/removeColumns', { colId: farm.pens['育肥2'] })
  const toDeleted = { ...inPlace, batchId, finishType: 46, transferColId: farm.pens['育肥2'] }
  const yesterday = '2026-05-31'
  const dead = { batchId, ttDate: yesterday, count: 1, reasonId: BITTEN }
  const sale = { batchId, saleDate: yesterday, count: 1, saleWeight: 30 }
  const tooEarly = '日期不能早于该栏的猪转入的日期（2026-06-01）'
  // All requests are sent while this list is built, before the first answer is checked. That works
  // because none of them may change anything. The purchase dated 2026-02-01 shows a subtle case:
  // 20 days fits the nursery then, but 120 days later the pigs would be 140 days old.
  const refusals: [Promise<{ result: number; msg: string }>, string][] = [
    [farm.buy('保育1', 5, 71, 8), '日龄不符合该栏的阶段'],
    [farm.buy('育肥1', 5, 69, 8), '日龄不符合该栏的阶段'],
    [farm.buy('保育1', 5, 20, 8, '2026-02-01'), '日期与其他记录不符'],
    [farm.buy('保育1', 0, 30, 8), '请填写正确的数量'],
    [farm.buy('保育1', 5, 30, 1000), '请填写正确的重量'],
    [farm.buy('没有', 5, 30, 8), '没有找到该栏'],
    [farm.move('保育1', '保育1', 5), '请选择其他栏'],
    [farm.move('保育1', '育成1', 5), '不能转入该类型的栋舍'],
    [farm.move('育肥1', '保育1', 5), '不能转入该类型的栋舍'],
    [farm.move('保育1', '保育2', 5), '目标栏的猪只阶段不同'],
    [farm.move('保育1', '育肥2', 5, { avgWeight: 25 }), '保育1舍1栏 目标栏 育肥1舍2栏已删除'],
    [farm.user.post('/api/ep/finishBatch', toDeleted), '保育1舍1栏 目标栏 育肥1舍2栏已删除'],
    [farm.buy('育肥2', 5, 90, 40), '育肥1舍2栏已删除'],
    [farm.move('保育1', '育肥1', 21, { avgWeight: 25 }), '调栏数量大于当前头数，该栏现有20头'],
    [farm.move('保育1', '育肥1', 5), '请填写正确的重量'],
    [farm.move('保育1', '育肥1', 5, { avgWeight: 25, typeId: BITTEN }), '请选择原因'],
    [farm.move('保育1', '育肥1', 5, { avgWeight: 25, date: '2026-06-02' }), '日期不能晚于今天'],
    [farm.move('保育1', '育肥1', 5, { avgWeight: 25, date: yesterday }), tooEarly],
    [farm.user.post('/api/ep/addUnitDeathPig', dead), tooEarly],
    [farm.user.post('/api/ep/addSaleRec', sale), tooEarly],
    [house(litter, 11, '保育1'), 'A1的仔猪已有变动'],
    [house(litter, 6, '保育1', '2026-06-01', 2), 'A1的仔猪已有变动'],
    [house(litter, 5, '保育1', '2026-05-31'), '转入日期不能早于断奶日期'],
    [house(litter, 5, '保育2'), '目标栏的猪只阶段不同'],
    [house(litter, 5, '育成1'), '请选择保育舍或育肥舍的栏'],
    [farm.user.post('/api/ep/finishBatch', { ...inPlace, batchId, finishType: 46 }), '没有找到该栏'],
    [farm.user.post('/api/ep/finishBatch', { ...inPlace, batchId, finishWeight: 0 }), '请填写正确的重量'],
    [stranger.post('/api/ep/finishBatch', { ...inPlace, batchId }), '请选择栏'],
    [stranger.post('/api/pigrecord/removeColumns', { colId: farm.pens['育成1'] }), '没有找到该栏'],
  ]
  for (const [answer, msg] of refusals)
    expect(await answer).toMatchObject({ result: 0, msg: expect.stringContaining(msg) })
  // The farm is as it was set up: a sow with 10 piglets, 20 + 5 in the nursery house, 10 fattening
  // pigs and an empty growing house.
  expect((await farm.houses()).map(one => one.pigQty)).toEqual([11, 25, 10, 0])
})

it('a nursery house tells its sows and fattening pigs, whose weight stays as they leave it', async () => {
  const farm = await pigFarm()
  await farm.buy('保育1', 20, 60, 20)
  const { batchId, locId } = await farm.pen('保育1')
  const end = { finishType: 45, finishWeight: 26, eventOccurDate: '2026-06-01' }
  // The 20 pigs become fattening pigs at 26 kg but stay in their nursery pen, which is why the
  // house counts them as fattenQty.
  await farm.user.post('/api/ep/finishBatch', { ...end, batchId })
  // A sow may be registered in a nursery house too. She belongs to the house and not to a pen,
  // which makes 21 pigs with the 20 in the pen.
  const sow = { earTag1: 'A1', cycleId: 1, days: 100, pigVarieties: 1, pregnancyNum: 0, buildingMsg: locId }
  await farm.user.post('/api/pigrecord/PigReg', sow)
  expect((await farm.houses())[1]).toMatchObject({ pigQty: 21, sowQty: 1, fattenQty: 20 })

  // No weight is sent. These pigs finished nursery earlier, so the move takes the 26 kg from their
  // batch instead of demanding a figure.
  expect((await farm.move('保育1', '育肥1', 20)).data).toEqual({ isClear: 1 })
  expect(await farm.pen('育肥1')).toMatchObject({ avgWeight: 26, milstoneId: 130 })
  expect(await farm.user.post('/api/pigrecord/deletePigLocation', { locId })).toMatchObject({
    msg: '保育1舍还有1头母猪，不能删除',
  })
})

it('houses and pens are named once, and go only when they are empty', async () => {
  const farm = await pigFarm()
  const { user, pens } = farm
  await farm.buy('保育1', 20, 30, 8)
  await farm.weanedLitter('A1', 10, 24)
  const [farrowing, nursery, fattening] = (await farm.houses()).map(house => house.locId)
  // Returns just the message; an empty one means that the change was accepted.
  const change = async (action: string, body: object) =>
    (await user.post(`/api/pigrecord/${action}`, body)).msg
  expect(await change('addLocColumns', { locType: 4, roomId: '保育1舍', colsQty: 3 })).toBe('已有同名栋舍')
  // Sends along the name that the form has shown, by which a rename made meanwhile by somebody
  // else is noticed.
  const rename = (locId: number, from: string, roomId: string) =>
    change('editPigLocation', { locId, roomId, shown: { roomId: from } })
  expect(await rename(fattening, '育肥1舍', '保育1舍')).toBe('已有同名栋舍')
  // Ten characters, the longest name allowed. The words 育肥 and 舍 are not counted, so adding one
  // more character between them is what breaks the limit.
  const long = '一二三四五六七八九十'
  expect(await rename(fattening, '育肥1舍', `育肥${long}一舍`)).toBe('栋舍名称不能超过10个字')
  expect(await rename(fattening, '育肥1舍', `育肥${long}舍`)).toBe('')
  expect(await change('deletePigLocation', { locId: nursery })).toBe('保育1舍还有猪，不能删除')
  expect(await change('addColumns', { locId: nursery, colName: '2' })).toBe('已有同名栏')
  const renamePen = (from: string, colName: string) =>
    change('editColumnsName', { colId: pens['保育2'], colName, shown: { colName: from } })
  expect(await renamePen('2', '12345')).toBe('栏名称应为1到4个字')
  expect(await renamePen('2', '西二')).toBe('')
  // The form still shows 2, but the pen is called 西二 by now. The refusal gives the present name
  // and does not overwrite it.
  expect(await renamePen('2', '东二')).toContain('该栏已改名为西二')
  expect(await renamePen('西二', '2')).toBe('')
  expect(await change('removeColumns', { colId: pens['保育1'] })).toBe('保育1舍1栏还有猪，不能删除')

  expect(await change('removeColumns', { colId: pens['保育2'] })).toBe('')
  // Removing pen 2 has freed its name for a new pen, whereas the same request was refused above.
  expect(await change('addColumns', { locId: nursery, colName: '2' })).toBe('')
  expect(await change('deletePigLocation', { locId: fattening })).toBe('')
  // The type of a house does not follow from its name: called 育肥1舍, it still is of type 4 in the
  // list below.
  expect(await rename(nursery, '保育1舍', '育肥1舍')).toBe('')
  expect(await rename(nursery, '保育1舍', '保育9舍')).toContain('该舍已改名为育肥1舍')
  expect(await change('LocationReg', { description: '' })).toBe('')
  expect((await farm.houses()).map(house => [house.locName, house.locType, house.colsQty])).toEqual([
    ['产房1舍', 3, 0],
    ['育肥1舍', 4, 2],
    ['育成1舍', 7, 1],
    ['默认', 6, 0],
  ])
  // A sow and her weaned piglets are still there.
  expect(await change('deletePigLocation', { locId: farrowing })).toBe('产房1舍还有猪，不能删除')
})

it('the pens of a new farm are made one by one, beside those in use', async () => {
  const farm = await pigFarm()
  await farm.buy('保育1', 20, 30, 8)
  // Figures are text, as typed in. `.5` without a leading zero has to be read as half a kilo.
  const pen = (type: number, colName: string, count = '10') => ({
    type,
    colName,
    count,
    avgdays: '40',
    avgWeight: '.5',
  })
  // Pen 1 is in use, so the first entry goes to pen 2. The second is refused for its 0, and the
  // pen made for it must vanish again, or 保育3栏 would find its name taken. 育肥2栏 comes twice:
  // refused with x, then accepted, which shows that a failed entry does not occupy its pen.
  const batchPigs = [
    pen(3, '保育1栏'),
    pen(3, '保育2栏', '0'),
    pen(3, '保育3栏'),
    pen(4, '育肥2栏', 'x'),
    pen(4, '育肥2栏'),
    pen(4, '育肥12栏'),
  ]
  const { data, msg } = await farm.user.post('/api/pigrecord/addBatchGuide', {
    test1: '',
    test2: '',
    batchPigs,
  })
  expect(msg).toBe('保育1栏已有猪，录入到2栏')
  // The index is the position in the list that was sent, so the form can mark the right rows.
  expect(data.failobj).toEqual([
    { index: 1, failEarTag: '保育2栏', failMsg: '请填写正确的数量' },
    { index: 3, failEarTag: '育肥2栏', failMsg: '请填写正确的数量' },
  ])
  // Nursery: 20 bought and twice 10 imported in three pens. Fattening: pens 2 and 12 with 10 each,
  // while pen 1 stays empty.
  expect(
    (await farm.houses()).map(house => [house.locName, house.batchQty, house.colsQty, house.pigQty]),
  ).toEqual([
    ['产房1舍', 0, 0, 0],
    ['保育1舍', 3, 3, 40],
    ['育肥1舍', 2, 3, 20],
    ['育成1舍', 0, 1, 0],
  ])
  expect((await farm.pen('育肥2')).curQty).toBe(10)
  expect(await farm.pen('育肥1')).toMatchObject({ isNewBatch: true })
})

it('pigs stand once in the books, however often their entry is sent for want of an answer', async () => {
  const farm = await pigFarm()
  const [columnId, date] = [farm.pens['保育1'], farm.ctx.today()]
  const sow = { earTag: 'F1', milestoneId: 3, stateDays: 100, birthTimes: 1, childData: {} }
  const pen = { type: 3, colName: '保育2栏', count: 10, avgdays: 40, avgWeight: 12 }
  const entries: [string, object][] = [
    ['ep/addBatchByType', { type: 1, columnId, qty: 40, avgAge: 30, avgWeight: 8, date }],
    ['pigrecord/addPigGuide', { sowType: 3, sowCount: 1, sowList: [sow] }],
    ['pigrecord/addBatchGuide', { batchPigs: [pen] }],
  ]
  for (const [position, [action, body]] of entries.entries()) {
    // A number of 32 equal digits, different for each entry. Both sendings of an entry share it,
    // and by it the second is recognised.
    const requestNumber = String(position).repeat(32)
    const send = () => farm.user.post(`/api/${action}`, body, { requestNumber })
    const first = await send()
    expect(first).toMatchObject({ result: 1 })
    // The second answer equals the first, with the mark `repeated` added, so the sender learns the
    // outcome without anything being booked again.
    expect(await send()).toEqual({ ...first, repeated: requestNumber })
  }
  // 40 bought and 10 imported, each once. The imported sow is counted in none of the four houses.
  expect((await farm.houses()).map(({ pigQty }) => pigQty)).toEqual([0, 50, 0, 0])
})

it('each sow and pen of an import is booked once, in whatever lists it comes', async () => {
  const farm = await pigFarm()
  const number = (digit: number) => String(digit).repeat(32)
  const send = async (action: string, body: object, requestNumber = '') =>
    (await farm.user.post(`/api/pigrecord/${action}`, body, { requestNumber })).data
  // Here each pen carries a number of its own, so it is recognised even when it comes in a
  // different list.
  const pen = (number: string, colName: string, count = 10) => ({
    number,
    type: 3,
    colName,
    count,
    avgdays: 40,
    avgWeight: 12,
  })
  const sow = (number: string, earTag: string, breed?: string) => ({
    number,
    earTag,
    breed,
    milestoneId: 6,
    stateDays: 3,
    birthTimes: 2,
  })
  // The second list sends pen 1 again with a suffix and another count; it is reported as booked
  // and its 12 pigs are not added. Pen 2 fails for its 0 and is accepted in the third list, since
  // a refused number stays open for correction.
  const lists: [object[], object][] = [
    [[pen(number(1), '保育4栏')], { failobj: [], booked: [] }],
    [
      [pen(`${number(1)}.2`, '保育4栏', 12), pen(number(2), '保育5栏', 0), pen(number(3), '保育6栏')],
      { failobj: [{ index: 1 }], booked: [number(1)] },
    ],
    [[pen(number(2), '保育5栏')], { failobj: [], booked: [] }],
  ]
  for (const [batchPigs, data] of lists)
    expect(await send('addBatchGuide', { batchPigs })).toMatchObject(data)
  // Three pens of 10 pigs, for five entries sent.
  expect((await farm.houses()).map(({ pigQty }) => pigQty)).toEqual([0, 30, 0, 0])
  // A new number for a pen name in use means other pigs, so they get another pen. The second round
  // sends the same number under a request number, and the message about the pen must come again.
  const again = { batchPigs: [pen(number(6), '保育4栏')] }
  for (const requestNumber of ['', '7'.repeat(32)])
    expect(await farm.user.post('/api/pigrecord/addBatchGuide', again, { requestNumber })).toMatchObject({
      msg: expect.stringMatching(/^保育4栏已有猪，录入到\d+栏$/),
    })

  const first = [sow(number(4), 'F1'), sow(number(5), 'F2', '1')]
  // The first round books both sows. The second reports their numbers as booked and adds none.
  for (const booked of [[], [number(4), number(5)]])
    expect(await send('addPigGuide', { sowType: 3, sowList: first })).toEqual({
      failPig: [],
      failInfant: [],
      booked,
    })
  // F1 names no breed and is stored with 3, while F2 keeps the 1 it was sent with. Two rows also
  // show that no sow was added twice.
  expect(farm.ctx.db.prepare('select breed from sow order by tag').pluck().all()).toEqual([3, 1])
})

it('no farm grows beyond what the others can wait for', async () => {
  const { ctx, user, pens } = await pigFarm()
  // Counts from 1 up to the bound parameter inside SQLite, which fills the tables in one statement
  // instead of thousands of requests.
  const numbers = 'with recursive n(id) as (select 1 union all select id + 1 from n where id < ?)'
  const { house_id } = ctx.db.prepare('select house_id from pen where id = ?').get(pens['保育1']) as {
    house_id: number
  }
  // The farm has 5 pens, so 4990 more make 4995. Ten further ones would pass 5000 and are refused
  // as a whole, not cut down to the 5 that would fit.
  ctx.db.prepare(`insert into pen (house_id, name) ${numbers} select ${house_id}, 'N' || id from n`).run(4990)
  ctx.db
    .prepare(
      `insert into sow (farm, tag, breed, parity0, entered_on) ${numbers} select ${user.farm}, id, 1, 0, '${ctx.today()}' from n`,
    )
    .run(20_000)
  const pen = { type: 3, colName: '', count: '10', avgdays: '40', avgWeight: '9' }
  const sow = { earTag: 'F1', milestoneId: 6, stateDays: 3, birthTimes: 2 }
  const full: [path: string, body: object, msg: string][] = [
    ['addBatchGuide', { batchPigs: Array(10).fill(pen) }, '一个猪场最多添加5000个栏'],
    ['addLocColumns', { locType: 4, roomId: '保育9舍', colsQty: 10 }, '一个猪场最多添加5000个栏'],
    ['addPigGuide', { sowType: 3, sowList: [sow] }, '一个猪场最多登记20000头母猪'],
  ]
  for (const [path, body, msg] of full)
    expect(await user.post(`/api/pigrecord/${path}`, body)).toEqual({ result: 0, msg })
})

it('a death that is sent late takes no pig twice, after a colleague has weaned or counted, or on another phone', async () => {
  const farm = await pigFarm()
  const litter = {
    pigtype: 2,
    pigId: 1,
    infantId: await farm.weanedLitter('A1', 12, 21),
    ttDate: '2026-06-01',
    reasonId: 11,
  }
  await farm.buy('保育1', 20, 40, 12)
  const { batchId } = await farm.pen('保育1')
  const dead = { batchId, ttDate: '2026-06-01', reasonId: BITTEN }
  // `waited` tells in milliseconds how long the entry lay on the phone, so the backend can place
  // it in time. Returns `booked` or the refusal.
  const tell = async (action: string, body: object, hours: number) => {
    const { result, msg } = await farm.user.post(`/api/ep/${action}?waited=${hours * 3_600_000}`, body)
    return result === 1 ? 'booked' : msg
  }
  farm.wait(60_000)
  // Entered an hour ago, before the weaning of a minute ago. The litter has been counted at
  // weaning since, so the death may already be in that count.
  expect(await tell('addDeathPig', { ...litter, count: 1 }, 1)).toMatch(/后来已断奶/)
  expect(await tell('addUnitDeathPig', { ...dead, count: 1 }, 1)).toBe('booked')
  expect(await tell('addUnitDeathPig', { ...dead, count: 1 }, 1)).toMatch(/相同的记录/)
  // Another pig, which died of something else.
  expect(await tell('addUnitDeathPig', { ...dead, reasonId: BITTEN + 1, count: 1 }, 1)).toBe('booked')
  // Two pigs are not the same record as one, so this is booked as well. Of the 20 pigs, 1 + 1 + 2
  // are now dead.
  expect(await tell('addUnitDeathPig', { ...dead, count: 2 }, 1)).toBe('booked')
  expect(await farm.pen('保育1')).toMatchObject({ curQty: 16 })

  farm.wait(3_600_000)
  // An hour after the weaning, an entry that waited half an hour was made after it, so it is
  // accepted.
  expect(await tell('addDeathPig', { ...litter, count: 1 }, 0.5)).toBe('booked')
  const shown = { qty: 16, avgAge: 40, avgWeight: 12 }
  // The later qty overrides the 16 from `shown`: the form showed 16 and the count says 15.
  const counted = { type: 2, columnId: farm.pens['保育1'], shownBatch: batchId, shown, ...shown, qty: 15 }
  expect(await farm.user.post('/api/ep/addBatchByType', counted)).toMatchObject({ result: 1 })
  farm.wait(60_000)
  // Entered half an hour ago, but the pen was counted a minute ago. The 15 may already leave out
  // the three dead pigs, so they are not taken off again.
  expect(await tell('addUnitDeathPig', { ...dead, count: 3 }, 0.5)).toMatch(/盘点/)
  expect(await farm.pen('保育1')).toMatchObject({ curQty: 15 })
})
