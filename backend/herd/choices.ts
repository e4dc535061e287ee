/*
 * Answers the lookups behind filters and pick-lists. Breeds, stages and health states are fixed
 * lists shared by all requests, while houses are read anew for the farm of whoever asks. The
 * combined read at the end is built from the same lists as the single ones, so the two agree.
 */
import { Health, Stage, breeds, dictionaries, healthName } from '@contract/codes'
import * as asked from '@contract/herd'
import type { Context } from '../core/context'
import type { Service } from '../core/server'
import { houses } from './houses'

// The app itself searches "1,2" for gilts and "6,7,8,9" for empty sows, so each of them has a single entry here.
const stages = [
  { id: Stage.Gilt, name: '引种后备' },
  { id: Stage.Pregnant, name: '妊娠' },
  { id: Stage.Lactating, name: '哺乳' },
  { id: Stage.Weaned, name: '空怀' },
]
const states = Object.values(Health).map(id => ({ id, statusName: healthName(id) }))

const houseChoices = (ctx: Context, farm: number) =>
  houses(ctx, farm).map(({ id, name, type }) => ({ id, desc: name, locType: type }))

/** What the filters and pick-lists offer. */
export const choices: Service = (on, ctx) => {
  on.read(asked.ListPigVariety, () => ({ data: breeds }))
  on.read(asked.ListPigMilestone, () => ({ data: stages }))
  on.read(asked.ListPigState, () => ({ data: states }))
  on.read(asked.ListBuildingMsg, (_input, who) => ({ data: houseChoices(ctx, who.farm) }))
  on.read(asked.ListPigBuildStateMilestone, (_input, who) => ({
    data: { mileStoneData: stages, stateData: states, locationData: houseChoices(ctx, who.farm) },
  }))
  // A missing `keyId` is looked up as 0, and a key without a dictionary gets an empty one of the
  // same shape.
  on.read(asked.searchDict, ({ keyId }) => ({
    data: dictionaries[keyId ?? 0] ?? { reasonName: '', reason: [] },
  }))
}
