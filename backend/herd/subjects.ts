import type { Taken } from '@contract/action'
import { Due, PigKind } from '@contract/codes'
import { getSubject } from '@contract/herd'
import type { Context } from '../core/context'
import type { Service } from '../core/server'
import { batches } from '../model/batches'
import { tagsOf } from './checks'

function nameOf(ctx: Context, farm: number, sent: Taken<typeof getSubject>) {
  const todos = sent.obj?.map(({ pigId }) => pigId!) ?? []
  const ofPens = sent.pigfixeventId === Due.EndNursery
  const batch = sent.batchId ?? sent.fromBatchId ?? (ofPens ? todos[0] : null)
  const pen = batch ? batches(ctx, farm, { id: batch })[0]?.pen_id : sent.columnId
  if (pen) return tagsOf(ctx, farm, PigKind.Nursery, [pen])
  if (sent.objIds?.length) return tagsOf(ctx, farm, sent.objType ?? PigKind.Sow, sent.objIds)
  const sow = sent.pigId ?? sent.fromPigId
  return tagsOf(ctx, farm, PigKind.Sow, sow ? [sow] : [...(sent.pigIds ?? []), ...todos])
}

/** For a phone that tells what became of an entry after its form was left. */
export const subjects: Service = (on, ctx) =>
  on.read(getSubject, (sent, { farm }) => {
    const told = [sent.earTag1, ...(sent.disObj ?? []).map(({ disObjName }) => disObjName)].filter(Boolean)
    return { name: told.join('、') || nameOf(ctx, farm, sent) }
  })
