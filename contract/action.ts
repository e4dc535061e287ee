import { Type, type Static, type TObject, type TProperties, type TSchema } from '@sinclair/typebox'
import type { Read } from './fields'

/**
 * One request of the app and its answer. The service objects build their bodies from `Input`, the back-end's
 * handlers take `Taken` and give back `Given`, so a field that changes on one side fails to compile on the other.
 */
export interface Action<I extends TSchema = TSchema, A = unknown> {
  method: 'GET' | 'POST'
  /** Without ".json"; path parameters as `:name`. Query, path and body fields all stand in `input`. */
  path: string
  input: I
  answer?: A
}

/** Members of an answer beside `result` and `msg`. */
export type Given<A> = A extends Action<TSchema, infer Answer> ? Answer : never
export type Input<A> = A extends Action<infer I, unknown> ? Static<I> : never
export type Taken<A> = A extends Action<infer I, unknown> ? Read<I> : never

/** An answer as it arrives: `result` 1 success, 0 refusal with `msg`, -1 identity expired, -9 version too low. */
export type Reply<A> = { result: number; msg?: string } & Given<A>

/** Names an answer's type in a table of actions; nothing is there at run time. */
export const gives = <A>(): A => undefined as A

const action =
  (method: 'GET' | 'POST') =>
  <P extends TProperties, A = Record<never, never>>(
    path: string,
    fields: P,
    _answer?: A,
  ): Action<TObject<P>, A> => ({ method, path, input: Type.Object(fields) })

export const get = action('GET')
export const post = action('POST')

/** A request whose body is a JSON array. */
export const postList = <I extends TSchema, A = Record<never, never>>(
  path: string,
  item: I,
  _answer?: A,
): Action<ReturnType<typeof Type.Array<I>>, A> => ({ method: 'POST', path, input: Type.Array(item) })
