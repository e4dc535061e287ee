/** The kinds of pigs that are immunised, and what a plan item counts from. */
import { PigKind, PlanType } from '@contract/codes'
import type { PlanItem } from '@contract/immune'

export const kindNames: Record<number, string> = {
  [PigKind.Sow]: '母猪',
  [PigKind.Piglet]: '哺乳仔猪',
  [PigKind.Nursery]: '保育猪',
  [PigKind.Fattening]: '育肥猪',
}
export const kindName = (kind: number) => kindNames[kind] ?? '错误猪类型'

/** The shared pick-list of pigs has numbers of its own; the same exchange leads back. */
export const kindPicked = (id: string | number) => [0, 1, 4, 3, 2][Number(id)] ?? 0

export const planTypes: Record<number, { badge: string; unit: string }> = {
  [PlanType.Age]: { badge: '日', unit: '日龄' },
  [PlanType.Yearly]: { badge: '普免', unit: '' },
  [PlanType.Pregnancy]: { badge: '妊娠', unit: '天' },
  [PlanType.Farrowing]: { badge: '产后', unit: '天' },
}
export function timingText({ type, days, specialDate }: Pick<PlanItem, 'type' | 'days' | 'specialDate'>) {
  if (type === PlanType.Yearly) return specialDate.slice(5, 10) || '空'
  return planTypes[type] ? `${days}${planTypes[type].unit}` : '空'
}
