/** What pages ask with, and what they get. */
import { Middle, toast } from '@phone/page'
import { connectFail, inform } from '../messages'

declare const holds: unique symbol
/** An answer's text as it arrived; the type remembers what is in it. */
export type AnswerText<A> = string & { readonly [holds]?: A }
export const parsed = <A>(text: AnswerText<A>) => JSON.parse(text) as A

export interface AnyReply {
  result: number
  msg?: string
  /** The refusal names animals that the form has to leave out. */
  present?: unknown
}
/** Why there is no success: the refusal, or a text; both are empty when the user has been told already. */
export type Problem = AnyReply | string

export type Heard<A, D = undefined> = (answer: A, callBackData: D) => void
export type Failed<D = undefined> = (problem: Problem, callBackData?: D) => void

/** What callers get who expect a record where there was no answer. */
export const NO_ANSWER: AnyReply = { result: 0, msg: '' }

type Operation<Inputs extends unknown[], A> = (
  ...all: [...Inputs, success: (answer: A) => void, failure: (problem?: Problem) => void]
) => unknown
type Parsed<A> = A extends AnswerText<infer Record> ? Record : A

/**
 * Makes an operation of a service object something to await: `await ask(records.addBorn, farrowing)`. The operation
 * must not need its `this`. Without an answer `result` is 0 and `msg` empty, since the user was told already.
 */
export const ask = <Inputs extends unknown[], A>(operation: Operation<Inputs, A>, ...inputs: Inputs) =>
  new Promise<Parsed<A>>(resolve => {
    const give = (answer: unknown) => resolve(answer as never)
    operation(
      ...inputs,
      answer => give(typeof answer === 'string' ? JSON.parse(answer) : answer),
      problem => give(typeof problem === 'object' ? problem : NO_ANSWER),
    )
  })

/** A refusal has a text. Without one no answer came back, and the user has been told. */
export const isAnswer = ({ result, msg }: AnyReply) => result === 1 || Boolean(msg)

/** The same, but null when no answer came, for pages with words of their own for that. */
export async function answerOrNull<Inputs extends unknown[], A>(
  operation: Operation<Inputs, A>,
  ...inputs: Inputs
) {
  const answer = await ask(operation, ...inputs)
  return answer === NO_ANSWER ? null : answer
}

/**
 * The answer when it was accepted; else null, and the user has been told why: a refusal in whatever words it came, or
 * `failure`, the page's own text where the back-end gives none.
 */
export function accepted<A extends AnyReply>(answer: A, failure?: string) {
  if (answer.result === 1) return answer
  if (answer.msg && answer.present) void inform(answer.msg)
  else if (answer.msg) toast(answer.msg, 2000, Middle)
  else if (failure) void connectFail(failure)
  return null
}

/** The usual way to ask: the accepted answer, or null. */
export const wanted = async <Inputs extends unknown[], A>(
  operation: Operation<Inputs, A>,
  ...inputs: Inputs
) => accepted((await ask(operation, ...inputs)) as Parsed<A> & AnyReply)
