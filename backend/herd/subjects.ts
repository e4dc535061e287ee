import type { Taken } from '@contract/action'
import { Due, PigKind } from '@contract/codes'
import { getSubject } from '@contract/herd'
import type { Context } from '../core/context'
import type { Service } from '../core/server'
import { batches } from '../model/batches'
import { tagsOf } from './checks'

const isThere = <T>(one: T | null | undefined): one is T => Boolean(one)

function nameOf(ctx: Context, farm: number, sent: Taken<typeof getSubject>) {
  const todos = sent.obj?.map(({ pigId }) => pigId) ?? []
  const ofPens = sent.pigfixeventId === Due.EndNursery
  const from = [sent.batchId ?? sent.fromBatchId, ...(ofPens ? todos : [])]
    .filter(isThere)
    .map(id => batches(ctx, farm, { id })[0]?.pen_id)
  const pens = [...from, sent.columnId, sent.toColumnId].filter(isThere)
  if (pens.length) return tagsOf(ctx, farm, PigKind.Nursery, pens)
  if (sent.objIds?.length) return tagsOf(ctx, farm, sent.objType ?? PigKind.Sow, sent.objIds)
  const moved = sent.pigs?.map(({ id }) => id) ?? []
  const sows = [sent.pigId, sent.fromPigId, sent.toPigId, sent.pigIds, moved, todos].flat()
  return tagsOf(ctx, farm, PigKind.Sow, sows.filter(isThere))
}

/** For a phone that tells what became of an entry after its form was left. */
export const subjects: Service = (on, ctx) =>
  on.read(getSubject, (sent, { farm }) => {
    const { earTag1, roomId, colName, vaccineName, disObj } = sent
    const told = [earTag1, roomId, colName, vaccineName, ...(disObj ?? []).map(one => one.disObjName)]
    const name = told.filter(Boolean).join('、') || nameOf(ctx, farm, sent)
    // Who has left the form since the figure was wrong sees which one was saved.
    const heads = sent.pigtype === PigKind.Sow ? '' : sent.count
    return { name: name && heads ? `${name} ${heads}头` : name }
  })
