import { Type, type Static, type TObject, type TProperties, type TSchema } from '@sinclair/typebox'
import { List, type Read } from './fields'

export type Method = 'GET' | 'POST'

/**
 * One request of the app and its answer. The service objects build their bodies from `Input`, the back-end's
 * handlers take `Taken` and give back `Given`, so a field that changes on one side fails to compile on the other.
 */
export interface Action<
  I extends TSchema = TSchema,
  A = unknown,
  Path extends string = string,
  M extends Method = Method,
> {
  method: M
  /** Without ".json"; path parameters as `:name`. Query, path and body fields all stand in `input`. */
  path: Path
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

// Path and method are part of the type: the app's service objects find an action by them without loading this code.
const action =
  <M extends Method>(method: M) =>
  <const Path extends string, P extends TProperties, A = Record<never, never>>(
    path: Path,
    fields: P,
    _answer?: A,
  ): Action<TObject<P>, A, Path, M> => ({ method, path, input: Type.Object(fields) })

export const get = action('GET')
export const post = action('POST')

/** A request whose body is a JSON array. */
export const postList = <const Path extends string, I extends TSchema, A = Record<never, never>>(
  path: Path,
  item: I,
  _answer?: A,
): Action<ReturnType<typeof List<I>>, A, Path, 'POST'> => ({
  method: 'POST',
  path,
  input: List(item),
})
