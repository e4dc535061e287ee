import { dictionaries } from '@contract/codes'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import type { Who } from '../core/sessions'
import { confirmTodos } from '../herd/confirm'
import { houses } from '../herd/houses'
import type { Duty } from '../model/duties'
import type { Chance } from './chance'

/** One day on the sample farm. Its entries are the very ones that the app's forms make. */
export interface Day {
  ctx: Context
  who: Who
  today: string
  /** Days until the present, which is 0. */
  ago: number
  chance: Chance
}

/** A past day: work begins at eight, and each entry takes its time. */
export function dayAgo(present: Context, who: Who, chance: Chance, ago: number): Day {
  const today = addDays(present.today(), -ago)
  let now = Date.parse(`${today}T08:00:00`)
  const ctx = { ...present, today: () => today, now: () => (now += 20_000) }
  return { ctx, who, today, ago, chance }
}

export const someHouse = ({ ctx, who, chance }: Day, type: number) =>
  chance.one(houses(ctx, who.farm).filter(house => house.type === type)).id

export const someReason = ({ chance }: Day, keyId: number) => chance.one(dictionaries[keyId].reason)

/** Confirms a to-do of the calendar with what its form asks for. */
export function confirm(
  { ctx, who, today }: Day,
  duty: Duty,
  form: object,
  locationId: number | null = null,
) {
  const pigId = (duty.sow ?? duty.batch)!.id
  confirmTodos(ctx, who, {
    pigfixeventId: duty.kind,
    obj: [{ pigId, todoId: duty.todoId }],
    confirmPropResult: JSON.stringify(form),
    eventOccurDate: today,
    locationId,
    shownIn: null,
  })
}
