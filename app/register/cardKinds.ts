import { Health, inHerd } from '@contract/codes'
import type { PigListItem } from '@contract/herd'
import { ExSystem, PUB_getToDoMsgByfixEventId, PUB_getToDoNameBymiles } from '@/framework/codes'
import { sowWords, type Words } from '@/parts/timeline'

/** What a card shows of a sow; lists of other areas know less of her than the herd list. */
export type ShownSow = Pick<
  PigListItem,
  'pigId' | 'earTag1' | 'milestoneId' | 'milestoneName' | 'days' | 'bornDay' | 'buildingMsg'
> &
  Partial<Pick<PigListItem, 'since' | 'statusId' | 'statusName' | 'nextEvent' | 'rmdList'>>

export interface CardKind {
  /** The part that ticks the sow; the rest opens or picks her. */
  ticks?: 'stage' | 'card'
  circle?: boolean
  /** None on cards for immunisations, which look only at the sow as she is. */
  timeline?(sow: ShownSow): Words
  unhealthy(sow: ShownSow): boolean
  /** Empty where a sow needs none. */
  button(sow: ShownSow): string
  /** Of more than two reminders this many are left out, and "..." follows. */
  hiddenReminders: 0 | 1
}

/** A tap opens the sow, or picks her for the form that asked. */
const nextStep = () => ExSystem.PUB_getNextStep().Descript

const eventOf = (sow: ShownSow) => PUB_getToDoMsgByfixEventId(sow.nextEvent?.fixEventId ?? 0)
const awaits = (entered: string) => (sow: ShownSow) => sowWords(eventOf(sow), entered)

const isOverdue = ({ nextEvent }: ShownSow) =>
  Boolean(nextEvent && nextEvent.beginDays < 0 && nextEvent.endDays < 0)

const isUnwell = ({ statusId }: ShownSow) => Number(statusId) !== Health.Well

/** Ear tags are corrected below the card. */
const tags = {
  timeline: awaits('已进入'),
  unhealthy: () => false,
  hiddenReminders: 0,
} as const satisfies Omit<CardKind, 'button'>

export const cardKinds = {
  /** Herd lists: a tap on her stage ticks the sow, any other opens her. */
  select: {
    ticks: 'stage',
    circle: true,
    timeline: awaits('已进入'),
    unhealthy: isUnwell,
    button: nextStep,
    hiddenReminders: 1,
  },
  /** Lists from which a form lets pick one sow. */
  pick: { timeline: awaits('已经入'), unhealthy: () => false, button: nextStep, hiddenReminders: 0 },
  /** To-dos name what ends the stage, and only on the day itself the event. */
  todo: {
    ticks: 'stage',
    circle: true,
    timeline(sow) {
      const due = `${PUB_getToDoNameBymiles(sow.milestoneId ?? 0)}期`
      return {
        ahead: days => `离${due}还剩${days}天`,
        today: () => `已进入${eventOf(sow)}期`,
        open: days => `已进入${due}${days}天`,
        overdue: days => `已超${due}${days}天`,
      }
    },
    unhealthy: () => false,
    button: sow => (isOverdue(sow) ? '恢复状态' : ''),
    hiddenReminders: 0,
  },
  edit: { ...tags, button: () => '修改' },
  editing: { ...tags, button: () => '返回' },
  immuneSelect: {
    ticks: 'card',
    circle: true,
    unhealthy: isUnwell,
    button: () => '选择',
    hiddenReminders: 0,
  },
} satisfies Record<string, CardKind>
export type CardName = keyof typeof cardKinds

/** `statusName` tells how. */
export const hasLeft = ({ nextEvent, statusId = 0 }: ShownSow) => !nextEvent && !inHerd(Number(statusId))
