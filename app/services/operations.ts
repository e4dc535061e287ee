/** A service object is a list of its operations: each names its action, what callers give, and what is sent of it. */
import type { EnvKey } from '@contract/account'
import type { Input, Method, Reply } from '@contract/action'
import { ExCommunication, type AnswerText, type Indata, type Problem } from '@/framework/requests'
import { currentFarm, ExStorage } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

/** Types alone: the code of these files belongs to the back-end. */
type Contract =
  | typeof import('@contract/account')
  | typeof import('@contract/disease')
  | typeof import('@contract/herd')
  | typeof import('@contract/home')
  | typeof import('@contract/housing')
  | typeof import('@contract/immune')
  | typeof import('@contract/points')
  | typeof import('@contract/prices')
type Actions = Contract extends infer Area ? (Area extends unknown ? Area[keyof Area] : never) : never

/** What follows the module in the addresses of its actions. */
type Names<Domain extends string, M extends Method, A = Actions> = A extends {
  path: `/api/${Domain}/${infer Name}`
  method: M
}
  ? Name
  : never
type Named<Domain extends string, Name extends string> = Extract<Actions, { path: `/api/${Domain}/${Name}` }>
type Fields<Domain extends string, Name extends string> = Input<Named<Domain, Name>>
/** No field that the action doesn't know. */
type Known<Sent, All> = Sent & Record<Exclude<keyof Sent, keyof All>, never>

/** Ids and figures as a form holds them; the back-end reads "12" and 12 alike. */
export type Value = string | number | null
export type Success<A> = (answer: AnswerText<Reply<A>>) => void
export type Failure = (problem: Problem) => void
type Operation<Given extends unknown[], A> = (
  ...all: [...given: Given, success: Success<A>, failure: Failure]
) => void

interface Rows<Domain extends string, M extends Method> {
  /** Sends the caller's record as it is; an action without fields takes none. */
  <Name extends Names<Domain, M>>(
    action: Name,
  ): Operation<
    keyof Fields<Domain, Name> extends never ? [] : [record: Fields<Domain, Name>],
    Named<Domain, Name>
  >
  /** `fields` says what is sent, in this order. */
  <Name extends Names<Domain, M>, Given extends Value[], Sent extends Fields<Domain, Name>>(
    action: Name,
    fields: (...given: Given) => Known<Sent, Fields<Domain, Name>>,
  ): Operation<Given, Named<Domain, Name>>
  <Name extends Names<Domain, M>, Given extends object, Sent extends Fields<Domain, Name>>(
    action: Name,
    fields: (record: Given) => Known<Sent, Fields<Domain, Name>>,
  ): Operation<[record: Given], Named<Domain, Name>>
}

/** Versioned addresses ("v1/...") have no ending, and take fields such as `:id` into their path. */
function question(action: string, fields: object): Indata {
  if (!/^v\d/.test(action)) return { action, params: [fields] }
  const rest = new Map(Object.entries(fields))
  const path = action.replace(/:(\w+)/g, (_, name) => {
    const value = encodeURIComponent(rest.get(name))
    rest.delete(name)
    return value
  })
  return { action: `/${path}`, params: rest.size ? [Object.fromEntries(rest)] : undefined, urlType: 6 }
}
const command = (action: string, reqData: object): Indata =>
  /^v\d/.test(action) ? { action: `/${action}`, reqData, urlType: 6 } : { action, reqData }

/** The operations need no `this`, so that pages can hand them on: `ask(records.addBorn, ...)`. */
export function service<Domain extends string>(environment: EnvKey, domain: Domain) {
  const exComm = new ExCommunication(environment, domain)
  const rows =
    (send: typeof exComm.Get, indata: typeof question) =>
    (action: string, fields = (...given: unknown[]) => given[0] ?? {}) =>
    (...all: unknown[]) => {
      const [success, failure] = all.splice(-2) as [Success<unknown>, Failure]
      send(indata(action, fields(...all)), success, failure)
    }
  return {
    exComm,
    get: rows(exComm.Get, question) as Rows<Domain, 'GET'>,
    post: rows(exComm.Post, command) as Rows<Domain, 'POST'>,
  }
}

/** The farm at the moment of asking: the user may have changed it since the page opened. */
export const farmId = () => currentFarm()?.curPigfarmId ?? ''

/** Keeps a value under a key as well. */
export function remember<V extends Value>(key: StoredKey, value: V) {
  ExStorage.Set(key, value)
  return value
}
