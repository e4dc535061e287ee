/** A service object is a list of its operations: each names its action, what callers give, and what is sent of it. */
import type { EnvKey } from '@contract/account'
import type { Input, Method, Reply } from '@contract/action'
import { ExCommunication, type AnswerText, type Problem } from '@/framework/requests'
import { currentFarm, ExStorage } from '@/framework/storage'

/** Types alone: the code of these files belongs to the back-end. */
type Contract =
  typeof import('@contract/account') | typeof import('@contract/home') | typeof import('@contract/housing')
type Actions = Contract extends infer Area ? (Area extends unknown ? Area[keyof Area] : never) : never
type Named<Domain extends string, Name extends string> = Extract<Actions, { path: `/api/${Domain}/${Name}` }>
type NamesOf<A, Domain extends string, M extends Method> = A extends {
  path: `/api/${Domain}/${infer Name}`
  method: M
}
  ? Name
  : never

/** Ids and figures as a form holds them; the back-end reads "12" and 12 alike. */
export type Value = string | number | null
export type Success<A> = (answer: AnswerText<Reply<A>>) => void
export type Failure = (problem: Problem) => void
type Operation<Given extends unknown[], A> = (
  ...all: [...given: Given, success: Success<A>, failure: Failure]
) => void

/** No field that the action doesn't know. */
type Known<Sent, Fields> = Sent & Record<Exclude<keyof Sent, keyof Fields>, never>

interface Rows<Domain extends string, M extends Method> {
  /** Sends the caller's record as it is; an action without fields takes none. */
  <Name extends NamesOf<Actions, Domain, M>>(
    action: Name,
  ): Operation<
    keyof Input<Named<Domain, Name>> extends never ? [] : [record: Input<Named<Domain, Name>>],
    Named<Domain, Name>
  >
  /** `fields` says what is sent, in this order. */
  <Name extends NamesOf<Actions, Domain, M>, Given extends Value[], Sent extends Input<Named<Domain, Name>>>(
    action: Name,
    fields: (...given: Given) => Known<Sent, Input<Named<Domain, Name>>>,
  ): Operation<Given, Named<Domain, Name>>
  <Name extends NamesOf<Actions, Domain, M>, Given extends object, Sent extends Input<Named<Domain, Name>>>(
    action: Name,
    fields: (record: Given) => Known<Sent, Input<Named<Domain, Name>>>,
  ): Operation<[record: Given], Named<Domain, Name>>
}

/** The operations need no `this`, so that pages can hand them on: `ask(records.addBorn, ...)`. */
export function service<Domain extends string>(environment: EnvKey, domain: Domain) {
  const exComm = new ExCommunication(environment, domain)
  const rows =
    (send: (action: string, fields: object, success: Success<unknown>, failure: Failure) => void) =>
    (action: string, fields = (...given: unknown[]) => given[0] ?? {}) =>
    (...all: unknown[]) => {
      const [success, failure] = all.splice(-2) as [Success<unknown>, Failure]
      send(action, fields(...all), success, failure)
    }
  return {
    exComm,
    get: rows((action, fields, ...heard) => exComm.Get({ action, params: [fields] }, ...heard)) as Rows<
      Domain,
      'GET'
    >,
    post: rows((action, reqData, ...heard) => exComm.Post({ action, reqData }, ...heard)) as Rows<
      Domain,
      'POST'
    >,
  }
}

/** The farm at the moment of asking: the user may have changed it since the page opened. */
export const farmId = () => currentFarm()?.curPigfarmId ?? ''

/** Keeps a value under a key as well. */
export function remember<V extends Value>(key: string, value: V) {
  ExStorage.Set(key, value)
  return value
}
