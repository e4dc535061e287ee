import { parsed, type AnswerText } from '@/framework/requests'

/** As `ask`, but null when no answer came: the pages around the log-in have their own words for that. */
export const answerOrNull = <Inputs extends unknown[], A>(
  operation: (...all: [...Inputs, success: (text: AnswerText<A>) => void, failure: () => void]) => unknown,
  ...inputs: Inputs
) =>
  new Promise<A | null>(resolve =>
    operation(
      ...inputs,
      text => resolve(parsed(text)),
      () => resolve(null),
    ),
  )
