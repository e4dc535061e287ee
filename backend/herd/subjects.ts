import { Due, PigKind } from '@contract/codes'
import { valuesOf, type Subject } from '@contract/entries'
import { getSubject } from '@contract/herd'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import type { Service } from '../core/server'
import { batches } from '../model/batches'
import { tagsOf } from './checks'

/** What one field of an entry says, in words. */
type Say = (ctx: Context, farm: number, values: string[], entry: unknown) => string

const tags =
  (kind: number): Say =>
  (ctx, farm, ids) =>
    tagsOf(ctx, farm, kind, ids.map(Number))
const [sows, litters, pens] = [PigKind.Sow, PigKind.Piglet, PigKind.Nursery].map(tags)
const pensOf: Say = (ctx, farm, ids, entry) =>
  pens(
    ctx,
    farm,
    ids.map(id => `${batches(ctx, farm, { id: Number(id) })[0]?.pen_id}`),
    entry,
  )
/** By a query for an id and the farm. */
const found =
  (query: string): Say =>
  (ctx, farm, [id]) =>
    prepared(ctx.db, query).pluck().all(Number(id), farm).join('、')
const sick = (column: string) =>
  found(
    `select o.name from disease_obj o join disease d on d.id = disease_id where ${column} = ? and farm = ?`,
  )
const asSent: Say = (_ctx, _farm, texts) => texts.join('、')
/** The title of its form says enough. */
const nothing: Say = () => ''

/** Fields by which entries say what they are about, and where animals go. */
const words: Record<Subject | 'toPigId' | 'columnId' | 'toColumnId', Say> = {
  vaccineId: found('select name from vaccine where id = ? and farm = ?'),
  vaccineName: asSent,
  immuneId: found(
    'select v.name from plan_item p join vaccine v on v.id = vaccine_id where p.id = ? and p.farm = ?',
  ),
  objIds: (ctx, farm, ids, entry) =>
    tags(Number(valuesOf(entry, 'objType')[0]) || PigKind.Sow)(ctx, farm, ids, entry),
  pigId: sows,
  pigIds: sows,
  'pigs.id': sows,
  'obj.pigId': (ctx, farm, ids, entry) =>
    (valuesOf(entry, 'pigfixeventId')[0] === `${Due.EndNursery}` ? pensOf : sows)(ctx, farm, ids, entry),
  fromPigId: sows,
  toPigId: sows,
  infantId: litters,
  'infants.infantId': litters,
  batchId: pensOf,
  fromBatchId: pensOf,
  columnId: pens,
  toColumnId: pens,
  colId: pens,
  earTag1: asSent,
  roomId: asSent,
  description: asSent,
  colName: asSent,
  subAccount: asSent,
  'disObj.disObjId': (_ctx, _farm, _ids, entry) => valuesOf(entry, 'disObj.disObjName').join('、'),
  disObjId: sick('o.id'),
  diseaseRecId: sick('d.id'),
  id: nothing,
  locId: nothing,
  rmdId: nothing,
  managerId: nothing,
  blogId: nothing,
}
const HEADS = ['count', 'boardQty', 'qty']

/** For a phone that tells what became of an entry after its form was left. */
export const subjects: Service = (on, ctx) =>
  on.read(getSubject, ({ entry }, { farm }) => {
    const filled = (field: string) => valuesOf(entry, field).filter(Boolean)
    const told = Object.entries(words).map(([field, say]) => {
      const values = filled(field)
      return values.length ? say(ctx, farm, values, entry) : ''
    })
    const name = [...new Set(told.filter(Boolean))].join('、')
    // Who has left the form since the figure was wrong sees which one was saved.
    const isSow = filled('pigtype')[0] === `${PigKind.Sow}`
    const [heads] = isSow ? [] : HEADS.flatMap(filled)
    return { name: name && heads ? `${name} ${heads}头` : name }
  })
