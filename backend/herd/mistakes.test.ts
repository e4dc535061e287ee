/*
 * Plays a random but seeded history on a small farm and checks that a mistaken entry can be taken
 * back without a trace. In each round one sow may get an ordinary entry, then all that is visible
 * is stored, and another sow gets entries she shouldn't have. The stage and day she had before are
 * then sent as a correction. If the answer says that this was a plain cancellation, everything
 * must look as it was stored.
 */
import { expect, it } from 'vitest'
import { Check, Stage } from '@contract/codes'
import type { PigListItem } from '@contract/herd'
import { addDays } from '../core/dates'
import { testBackend } from '../core/testing'
import { chances } from '../sample/chance'
import { herd } from '.'
import { homeAndLists } from './testing'

/**
 * Some actions read `pageIndex` and others `currPage`, so both are sent; the large size puts all
 * rows on one page.
 */
const page = { pageIndex: 1, currPage: 1, pageSize: 999 }
const query = new URLSearchParams(Object.entries(page).map(([name, value]) => [name, String(value)]))

it.each([1, 2, 3, 4, 5, 6])(
  'what was entered for the wrong sow leaves nothing behind: farm %i',
  async seed => {
    const { one, of, between } = chances(seed)
    const back = testBackend([herd], '2026-03-01')
    const user = back.login()
    const ask = (action: string, body: object) => {
      back.wait(1000)
      return user.post(`/api/${action}`, body)
    }
    const sows = async (): Promise<PigListItem[]> =>
      (await ask('pigrecord/ListPig_v2', { ...page, pageIndex: 0 })).data
    const read = async (id: number) => (await sows()).find(({ pigId }) => pigId === id)!

    // Most can't be at that moment, and are refused.
    const lately = () => addDays(back.ctx.today(), -between(0, 1))
    const mate = (testResult: number) => (pigId: number) =>
      ask('ep/addBreedRec', { pigId, breedDate: lately(), malepigid: '', testResult })
    const foster = (fromPigId: number, toPigId: number) =>
      ask('ep/addBoardRec', { fromPigId, toPigId, boardQty: between(1, 3), reason: '', boardDate: lately() })
    const stageForms = [
      mate(0),
      mate(Check.Returned),
      (pigId: number) =>
        ask('ep/addPregnancyTest', { pigId, pregnancyTestDate: lately(), testResult: Check.Empty }),
      (pigId: number) => {
        const normalNumber = between(0, 9)
        // One weight for each piglet: 3 piglets give "1.4,1.4,1.4", and 0 give an empty text.
        const childrenWeight = Array(normalNumber).fill(1.4).join()
        return ask('ep/addPigBorn', { pigId, bornDate: lately(), normalNumber, childrenWeight })
      },
      async (pigId: number) => {
        const live = (await read(pigId)).nestInfo?.infantCurrentNumber ?? 9
        // With no live piglets this stays 0, so `count` can't fall below 0. With 9 live and 1
        // dead, 8 are weaned.
        const deathQty = live && between(0, 1)
        const weaned = { count: live - deathQty, deathQty, deathReasonId: 11, totalWeight: 60 }
        return ask('ep/addWeaningRec', { pigId, weaningDate: lately(), ...weaned })
      },
    ]
    const forms = [
      ...stageForms,
      (pigId: number) =>
        ask('ep/addDeathPig', { pigtype: 2, pigId, ttDate: lately(), reasonId: 11, count: 1 }),
      foster,
      (pigId: number, other: number) => foster(other, pigId),
    ]

    /** All that people see of the farm. */
    async function everything() {
      // The rounds run from 4 March to 19 May at the latest, so these months cover the entries
      // made in them.
      const months = ['2026-03', '2026-04', '2026-05']
      return Promise.all([
        sows(),
        user.get(`/api/ep/getSubfieldList?${query}`),
        ...[1, 2, 3].map(type => user.get(`/api/ep/getReport?type=${type}&pageId=1`)),
        ...months.flatMap(yearMonth => [
          ...['getBreedRecDetail', 'getPigBornDetail_v2', 'getWeaningRec_v2', 'getDeathPigDetail'].map(
            action => ask(`ep/${action}`, { ...page, yearMonth }),
          ),
          ...['getPregnancyTestDetail', 'getBoardRecDetail'].map(action =>
            user.get(`/api/ep/${action}?${query}&yearMonth=${yearMonth}`),
          ),
        ]),
      ])
    }

    for (const [at, days] of [100, 30, 20, 4, 3].entries()) {
      const cycleId = [Stage.Pregnant, Stage.Pregnant, Stage.Lactating, Stage.Lactating, Stage.Weaned][at]
      const sow = { earTag1: `S${at}`, earTag2: '', pigVarieties: 1, pregnancyNum: 1, buildingMsg: '' }
      const childQty = cycleId === Stage.Lactating ? 9 : ''
      expect(await ask('pigrecord/PigReg', { ...sow, cycleId, days, childQty })).toMatchObject({ result: 1 })
    }
    let putRight = 0
    for (let day = 3; day < 80; day += between(1, 4)) {
      back.setDay(addDays('2026-03-01', day))
      // Moves the session's last use along with the clock, so that the skipped days don't count as
      // time without use.
      back.ctx.db.prepare('update session set used_at = ?').run(back.ctx.now())
      const [sow, other] = (await sows()).sort(() => between(0, 1) - 0.5)
      await one(forms)(sow.pigId, other.pigId)

      // After 2 days in a stage, an entry dated today or yesterday begins the next one on a later
      // day. That is why a changed `since` can end the tries below.
      const before = await read(other.pigId)
      if (before.days < 2) continue
      const all = await everything()
      for (let tries = 0; tries < 9 && (await read(other.pigId)).since === before.since; tries++)
        await one(stageForms)(other.pigId)
      const bore = (await read(other.pigId)).milestoneId === Stage.Lactating
      // In half of the rounds a further entry may lie on top of the mistake. Once she has a
      // litter, this can also be a dead piglet or a fostering that involves the other sow.
      if (of(0.5)) await one(bore ? forms : stageForms)(other.pigId, sow.pigId)

      const { pigId, milestoneId, since } = await read(other.pigId)
      // The list of stages has one row for all empty sows.
      const chosen = Math.min(before.milestoneId, Stage.Weaned)
      const correction = { pigId, milestoneId: chosen, milestoneDate: before.since }
      const shown = [{ pigId, milestoneId, since }]
      const { msg } = await ask('pigrecord/changePigMilestone', { ...correction, shown })
      // An answer that goes on after a full stop reports more than a cancellation, and a refusal
      // doesn't match either; neither is compared.
      if (/^S\d 已取消[^。]*$/.test(msg)) {
        putRight++
        // `msg` stands on both sides just so that a failure shows which answer it belongs to.
        expect([msg, await everything()]).toEqual([msg, all])
      }
    }
    // Without this the test would pass even if no correction ever reached the comparison.
    expect(putRight).toBeGreaterThan(5)
    for (const { name, shown, listed } of await homeAndLists(user))
      expect([name, shown]).toEqual([name, listed])
  },
)
