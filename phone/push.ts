/** Push messages. Nobody sends any here: the panel beside the phone on a desktop does it. */
import { ask, follow, tell } from './link'

export interface PushHandlers {
  /** A message for the app itself. */
  message?(text: string): void
  /** The user has tapped a notification. */
  opened?(text: string): void
}
export type PushEvent = { kind: keyof PushHandlers; text: string }

/** Heard as long as the page is open. */
export const onPush = (handlers: PushHandlers) =>
  follow<PushEvent>(({ kind, text }) => handlers[kind]?.(text), 'hearPush')
export const stopPush = () => tell('runPush', false)
export const resumePush = () => tell('runPush', true)
/** Under which name this phone is reached; the empty text removes it. `result` 0: done. */
export const setPushAlias = (alias: string) => ask<{ result: number }>('setPushAlias', alias)
