import { PigKind, Stage, dictionaries, inHerd, stageName } from '@contract/codes'
import type { Present, Skipped } from '@contract/herd'
import { limits } from '@contract/limits'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { isDay } from '../core/dates'
import { Refusal, refuse } from '../core/replies'
import type { Who } from '../core/sessions'
import { batches, type BatchNow } from '../model/batches'
import { litters } from '../model/litters'
import { mustSow, sowNow, stageBefore, type SowNow } from '../model/sows'

/** Checks that many forms share, each with its one text. */

/** A real day that is not in the future nor, for a sow, before her present stage. */
export function checkDay(ctx: Context, day: string, notBefore?: string) {
  // Some pages send a moment.
  const date = day.trim().split(' ')[0]
  if (!isDay(date)) refuse('请选择日期')
  if (date > ctx.today()) refuse('日期不能晚于今天')
  if (notBefore && date < notBefore) refuse('日期不能早于该猪进入当前阶段的日期')
  return date
}

export const NOT_PREGNANT = '该母猪不在妊娠期'
export const OTHER_RECORDS = '日期与其他记录不符'
/** A correction names the record that its person has seen. */
export const NEWER_RECORD = '该母猪已有新的记录，原记录不能修改'

type Sent<Record> = { [Field in keyof Record]: Record[Field] | null }
/**
 * A form sends all its fields, and in `shown` what they held when it was opened: only fields that differ are changed.
 * If somebody else has changed one of these meanwhile, nothing is written, and the refusal names it by `says`. Values
 * in `tried` were set by earlier tries from the same form, so they aren't somebody else's.
 */
export function corrected<
  Now extends object,
  Form extends Sent<Now> & { shown: Sent<Now> | null; tried?: Sent<Now>[] },
>(
  form: Form,
  /** Every field that can be corrected. */
  now: Now & Record<keyof NonNullable<Form['shown']>, unknown>,
  says: Record<keyof Now, string>,
  advice = '请重新打开后再修改',
): Pick<Form, keyof Now> {
  const shown: Sent<Now> = form.shown ?? refuse(advice)
  const fields = Object.keys(now) as (keyof Now)[]
  const known = (field: keyof Now) =>
    form.tried?.some(one => one[field] === now[field]) ? now[field] : shown[field]
  const isKept = (field: keyof Now) => (form[field] as unknown) === known(field)
  const changedBy = fields.filter(
    field => !isKept(field) && ![known(field), form[field]].includes(now[field]),
  )
  if (changedBy.length) refuse([...new Set(changedBy.map(field => says[field])), advice].join('，'))
  const values = fields.map(field => [field, isKept(field) ? now[field] : form[field]])
  return Object.fromEntries(values) as Pick<Form, keyof Now>
}

/** A day on which the pigs of a pen were in it. */
export function checkBatchDay(ctx: Context, batch: BatchNow, sent: string) {
  const day = checkDay(ctx, sent)
  return day < batch.opened_on ? refuse(`日期不能早于该栏的猪转入的日期（${batch.opened_on}）`) : day
}

/** The house that a sow is moved to; null when none was chosen, and she stays where she is. */
export function checkHouse(ctx: Context, farm: number, id: number | null) {
  if (!id) return null
  const known = prepared(ctx.db, 'select 1 from house where id = ? and farm = ? and gone = 0').get(id, farm)
  return known ? id : refuse('没有找到该栋舍')
}

/** Ear tags hold nothing that can't be seen: two that look the same are the same, in searches too. */
export const plainTag = (tag: string) =>
  tag.normalize('NFKC').replace(/[\s\p{C}\p{Default_Ignorable_Code_Point}\u2800]+/gu, '')

/** A tag may be used again once its sow has left the herd. */
export function checkTag(ctx: Context, farm: number, sent: string, ownId = 0) {
  const tag = plainTag(sent)
  if (!tag) refuse('请填写耳标号')
  if (tag.length > limits.earTag) refuse('耳标号过长')
  const others = prepared(ctx.db, 'select id from sow where farm = ? and tag = ? collate nocase and id <> ?')
    .pluck()
    .all(farm, tag, ownId) as number[]
  if (others.some(id => inHerd(sowNow(ctx, farm, id)!.stage))) refuse(`耳标号${tag}已存在`)
  return tag
}

/** `what` names the field in the refusal: 数量, 日龄, 天数 or 胎次. */
export function whole(value: number | null, min: number, max: number, what = '数量') {
  if (value === null || !Number.isInteger(value) || value < min || value > max) refuse(`请填写正确的${what}`)
  return value
}

/** Means that a form has worked out have more decimals than the two that count. */
export function kilos(value: number | null) {
  const weight = value === null || value < 0 ? NaN : Number(value.toFixed(2))
  return weight <= limits.kilos ? weight : refuse('请填写正确的重量')
}

/** A reason of the dictionary that the form offers. */
export function reason(id: number | null, keyId: number, msg = '请选择原因') {
  return dictionaries[keyId].reason.some(one => one.id === id) ? id! : refuse(msg)
}

export interface Pen {
  id: number
  name: string
  house_id: number
  house_name: string
  house_type: number
}
/** A pen of the farm, also one that is deleted. */
export const penOf = (ctx: Context, farm: number, id: number | null) =>
  prepared(
    ctx.db,
    `select p.id, p.name, house_id, h.name house_name, h.type house_type, p.gone
       from pen p join house h on h.id = house_id where p.id = ? and h.farm = ?`,
  ).get(id, farm) as (Pen & { gone: number }) | undefined

export function mustPen(ctx: Context, farm: number, id: number | null): Pen {
  const pen = penOf(ctx, farm, id) ?? refuse('没有找到该栏')
  return pen.gone ? refuse(`${penName(pen.house_name, pen.name)}已删除`) : pen
}

/** The batch that is in its pen. One whose last pigs somebody else has sold or moved is named, as a to-do that is done. */
export function mustBatch(ctx: Context, farm: number, id: number | null): BatchNow {
  const batch = batches(ctx, farm, { id })[0] ?? refuse('请选择栏')
  return batch.closed_on === null ? batch : refuse('该栏的猪已全部离开', { pigList: `${batch.id},` })
}

export const penName = (house: string, pen: string) => `${house}${pen}栏`

/** Says which animal or pen is refused, as the form of the entry may have been left by then. */
export function named<Answer>(name: string, work: () => Answer) {
  try {
    return work()
  } catch (error) {
    throw error instanceof Refusal
      ? new Refusal(`${name} ${error.message}`.trim(), error.result, error.extra)
      : error
  }
}
export const namedSow = <Answer>(ctx: Context, farm: number, id: number | null, work: () => Answer) =>
  named(sowNow(ctx, farm, id)?.tag ?? '', work)
/** The same for an entry about a sow or her piglets. */
export const ofSow =
  <Sent extends { pigId: number | null }, Answer>(
    ctx: Context,
    work: (ctx: Context, who: Who, sent: Sent) => Answer,
  ) =>
  (sent: Sent, who: Who) =>
    namedSow(ctx, who.farm, sent.pigId, () => work(ctx, who, sent))

const kindWords: Record<number, { unit: string; changed: string }> = {
  [PigKind.Sow]: { unit: '头', changed: '已离场' },
  [PigKind.Piglet]: { unit: '窝', changed: '的仔猪已有变动' },
}
const penWords = { unit: '栏', changed: '的猪已有变动' }

const SHOWN_TAGS = 3
/** Sows and litters by their ear tags, others by their pens; of many the first few. */
export function tagsOf(ctx: Context, farm: number, kind: number, ids: number[]) {
  const tags = ids.slice(0, SHOWN_TAGS).flatMap(id => {
    if (kind === PigKind.Sow) return sowNow(ctx, farm, id)?.tag ?? []
    if (kind === PigKind.Piglet) return litters(ctx, farm, { id })[0]?.tag ?? []
    const pen = penOf(ctx, farm, id)
    return pen ? penName(pen.house_name, pen.name) : []
  })
  const { unit } = kindWords[kind] ?? penWords
  return tags.join('、') + (ids.length > SHOWN_TAGS ? `等${ids.length}${unit}` : '')
}

/**
 * Others have sold, moved or counted them since a form chose them. It learns how many are there, so that the rest can
 * stay chosen. `unknown` is said when the farm never had them.
 */
export function refuseChanged(
  ctx: Context,
  farm: number,
  kind: number,
  present: NonNullable<Present['present']>,
  unknown: string,
): never {
  const ids = present.map(({ id }) => id)
  const tags = tagsOf(ctx, farm, kind, ids)
  refuse(tags ? `${tags}${(kindWords[kind] ?? penWords).changed}，请核对后再保存` : unknown, { present })
}

export const hasPiglets = (ctx: Context, sow: SowNow) =>
  sow.stage === Stage.Lactating &&
  litters(ctx, sow.farm, { sow: sow.id, suckling: true, live: true }).length > 0

/** Refuses to take a sow from her litter: its piglets have to be fostered or weaned before. */
export function mayLeave(ctx: Context, sow: SowNow) {
  if (!hasPiglets(ctx, sow)) return
  const before = stageBefore(ctx, sow.basis)
  const [stage, day] = before
    ? [stageName(before.stage), `选为${before.day}`]
    : ['正确的阶段', `选在${sow.since}之前`]
  refuse(`还有哺乳仔猪，请先寄养或断奶，录错的请将阶段调整为${stage}，日期${day}`)
}

/** Does the work for each sow that allows it, and tells why the others stay as they are. */
export function eachSow(ctx: Context, who: Who, ids: number[], work: (sow: SowNow) => void): Skipped[] {
  return [...new Set(ids)].flatMap(id => {
    try {
      work(mustSow(ctx, who.farm, id))
      return []
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return [{ objId: id, eartag: sowNow(ctx, who.farm, id)?.tag ?? '', msg: error.message, skipType: 2 }]
    }
  })
}
