/** Piglet counts of a weaning: what leaves a litter without being weaned was sold or died. */
import { onlyDigits } from './inputs'

/** Living piglets of the chosen sow's litter; she may have none on record, or no sow is chosen yet. */
export type Litter = number | 'no litter' | 'no sow'

/** What is wrong with the number of weaned piglets, what the field then holds, and how many piglets are left over. */
export function checkWeaned(text: string, litter: Litter) {
  if (litter === 'no sow') return { problem: '您还未选择需要断奶的母猪', text: '', left: 0 }
  if (text.length > 2) return { problem: '长度不能大于2位', text: '', left: 0 }
  const count = text.trim() ? Number(text) : NaN
  // Nothing typed yet, only a sign, or nothing to compare with.
  if (litter === 'no litter' || Number.isNaN(count)) return { problem: '', text, left: 0 }
  if (count < 0) return { problem: '断奶头数不能小于0', text: '0', left: litter }
  if (count > litter) return { problem: '需要添加寄养流程', text, left: 0 }
  return { problem: '', text, left: litter - count }
}

/** One of the two counts was typed; the other one takes the rest of what was left over. */
export function shareLeft(text: string, left: number) {
  const count = onlyDigits(text)
  return Number(count) > left
    ? { problem: `出售数量不能大于${left}头`, text: '0', other: left }
    : { problem: '', text: count, other: left - Number(count) }
}

export function leavingProblem(sold: string, dead: string, reason: string) {
  const missing = (text: string) => text === '' || text === 'null'
  if (missing(sold)) return '请输入出售数量'
  if (missing(dead)) return '请输入死亡数量'
  if (Number(dead) > 0 && missing(reason)) return '请选择死亡原因'
  return Number(sold) === 0 && Number(dead) === 0 ? '请输入死亡或出售数量' : ''
}

/** What a form knows of a weaning. Piglets that aren't weaned were sold or died. */
export interface Weaned {
  count: string
  sold: string
  dead: string
  reason: { id: string | number; name: string }
}
export const noneWeaned = (count = ''): Weaned => ({
  count,
  sold: '0',
  dead: '0',
  reason: { id: '', name: '' },
})

/** The text of what is missing; empty when every piglet is accounted for. */
export function weanedProblem({ count, sold, dead, reason }: Weaned, litter: Litter) {
  const { problem, left } = checkWeaned(count, litter)
  if (problem || !left) return problem
  // Others may have entered some of them meanwhile.
  const fits = Number(sold) + Number(dead) === left
  return leavingProblem(sold, dead, reason.name) || (fits ? '' : `出售和死亡头数应共${left}头`)
}
/** The piglets that were not weaned, as the requests name them. */
export function leftOver({ count, sold, dead, reason }: Weaned, litter: Litter) {
  if (!checkWeaned(count, litter).left) return { saleQty: 0, deathQty: 0, deathReasonId: 0 }
  return { saleQty: sold, deathQty: dead, deathReasonId: Number(dead) ? reason.id : 0 }
}
