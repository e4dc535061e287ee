import type { PigListItem } from '@contract/herd'
import { ExSystem } from '@/framework/codes'

/** What a card shows of a sow; lists of other areas know less of her than the herd list. */
export type ShownSow = Pick<
  PigListItem,
  'pigId' | 'earTag1' | 'milestoneName' | 'days' | 'bornDay' | 'buildingMsg'
> &
  Partial<Pick<PigListItem, 'statusId' | 'statusName' | 'nextEvent' | 'rmdList'>>

export interface CardKind {
  /** The part that ticks the sow; the rest opens or picks her. */
  ticks?: 'stage' | 'card'
  circle?: boolean
  /** None on cards for immunisations, which look only at the sow as she is. */
  timeline?: { entered: string }
  unhealthy(sow: ShownSow): boolean
  button?(): string
  /** Of more than two reminders this many are left out, and "..." follows. */
  hiddenReminders: 0 | 1
}

/** A tap opens the sow, or picks her for the form that asked. */
const nextStep = () => ExSystem.PUB_getNextStep().Descript

const immune = {
  ticks: 'card',
  unhealthy: sow => sow.statusName !== '健康',
  hiddenReminders: 0,
} as const satisfies CardKind

export const cardKinds = {
  /** Herd lists: a tap on her stage ticks the sow, any other opens her. */
  select: {
    ticks: 'stage',
    circle: true,
    timeline: { entered: '已进入' },
    unhealthy: sow => Number(sow.statusId) !== 1,
    button: nextStep,
    hiddenReminders: 1,
  },
  /** Lists from which a form lets pick one sow. */
  pick: { timeline: { entered: '已经入' }, unhealthy: () => false, button: nextStep, hiddenReminders: 0 },
  immuneSelect: { ...immune, circle: true, button: () => '选择' },
  immuneShow: immune,
} satisfies Record<string, CardKind>
export type CardName = keyof typeof cardKinds

/** How a sow without a next event has left the herd. */
export const hasLeft = ({ nextEvent, statusName = '' }: ShownSow) =>
  !nextEvent && ['死亡', '淘汰', '出售'].includes(statusName)
