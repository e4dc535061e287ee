/*
 * Keeps a farm's list of vaccines. The other functions work from one query, which leaves out other
 * farms' rows and those marked gone, so both count as not found. Removal only sets that mark: the
 * row and its id stay in the table.
 */
import type { Vaccine } from '@contract/immune'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'

export const vaccines = (ctx: Context, farm: number) =>
  ctx.db
    .prepare(
      'select id, model_id modeId, name vaccineName from vaccine where farm = ? and gone = 0 order by id',
    )
    .all(farm) as Vaccine[]

export const mustVaccine = (ctx: Context, farm: number, id: number | null) =>
  vaccines(ctx, farm).find(vaccine => vaccine.id === id) ?? refuse('请选择疫苗名称')

const MOST = 200
/** A name that the farm has already answers that vaccine. */
export function addVaccine(ctx: Context, who: Who, name: string): Vaccine {
  // Refuses null-like and empty names; the steps below rely on refuse not returning.
  if (!name || name.length > limits.vaccineName) refuse(`疫苗名称应为1到${limits.vaccineName}个字`)
  const all = vaccines(ctx, who.farm)
  const known = all.find(vaccine => vaccine.vaccineName === name)
  if (known) return known
  // Checked after the search for the name, so a farm with 200 vaccines can still send a name it
  // has.
  if (all.length >= MOST) refuse(`一个猪场最多添加${MOST}种疫苗`)
  const { lastInsertRowid } = ctx.db
    .prepare('insert into vaccine (farm, model_id, name) values (?, 0, ?)')
    .run(who.farm, name)
  return { id: Number(lastInsertRowid), modeId: 0, vaccineName: name }
}

export function removeVaccine(ctx: Context, who: Who, id: number | null) {
  // A vaccine with a modeId other than 0 can't be removed and is answered as not found. Those from
  // addVaccine have 0.
  const vaccine = vaccines(ctx, who.farm).find(one => one.id === id && !one.modeId)
  if (!vaccine) refuse('没有找到该疫苗')
  // Plan items that are gone themselves don't hold the vaccine back.
  if (ctx.db.prepare('select 1 from plan_item where vaccine_id = ? and gone = 0').get(vaccine.id))
    refuse('该疫苗已有免疫程序，请先删除')
  ctx.db.prepare('update vaccine set gone = 1 where id = ?').run(vaccine.id)
  return vaccine
}
