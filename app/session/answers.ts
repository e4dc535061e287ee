import { parsed, type AnswerText } from '@/framework/requests'

type Send<A> = (success: (text: AnswerText<A>) => void, failure: () => void) => void

/** Null when no answer came: the pages around the log-in have their own words for that. */
export const answerTo = <A>(send: Send<A>) =>
  new Promise<A | null>(resolve =>
    send(
      text => resolve(parsed(text)),
      () => resolve(null),
    ),
  )
