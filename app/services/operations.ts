/** A service object is a list of its operations: each names its action, what callers give, and what is sent of it. */
import type { EnvKey } from '@contract/account'
import type { Input, Method, Reply } from '@contract/action'
import type { Actions } from '@contract/all'
import type { AnswerText, AnyReply, Problem } from '@/framework/requests'
import { ExCommunication } from '@/framework/requests/ExCommunication'
import { ExCommunication_mall } from '@/framework/requests/ExCommunication_mall'
import { ExCommunication_v2 } from '@/framework/requests/ExCommunication_v2'
import type { Indata } from '@/framework/requests/addresses'
import { ExLoader } from '@/framework/loader'
import { currentFarm, ExStorage } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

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
/** Services with versions of their own answer with records, all others with texts. */
type Form = 'text' | 'record'
export type Success<A, F extends Form = 'text'> = (
  answer: F extends 'text' ? AnswerText<Reply<A>> : Reply<A>,
  /** What was asked for, as text; only beside records. */
  asked?: string,
) => void
export type Failure = (problem: Problem, asked?: string) => void
type Operation<Given extends unknown[], A, F extends Form> = (
  ...all: [...given: Given, success: Success<A, F>, failure: Failure]
) => void

/** Fields of a POST that stand in its address instead of its body. */
type InAddress<Domain extends string, Name extends string> = (keyof Fields<Domain, Name>)[]
interface Rows<Domain extends string, M extends Method, F extends Form> {
  /** Sends the caller's record as it is; an action without fields takes none. */
  <Name extends Names<Domain, M>>(
    action: Name,
    fields?: undefined,
    inAddress?: InAddress<Domain, Name>,
  ): Operation<
    keyof Fields<Domain, Name> extends never ? [] : [record: Fields<Domain, Name>],
    Named<Domain, Name>,
    F
  >
  /** `fields` says what is sent, in this order. */
  <Name extends Names<Domain, M>, Given extends Value[], Sent extends Fields<Domain, Name>>(
    action: Name,
    fields: (...given: Given) => Known<Sent, Fields<Domain, Name>>,
    inAddress?: InAddress<Domain, Name>,
  ): Operation<Given, Named<Domain, Name>, F>
  /** The same for records and lists, whose types `fields` names itself. */
  <Name extends Names<Domain, M>, Given extends unknown[], Sent extends Fields<Domain, Name>>(
    action: Name,
    fields: (...given: Given) => Known<Sent, Fields<Domain, Name>>,
    inAddress?: InAddress<Domain, Name>,
  ): Operation<Given, Named<Domain, Name>, F>
}

/** Takes fields such as `:id` into the path; the others are left. */
function intoPath(action: string, fields: object) {
  const rest = new Map(Object.entries(fields))
  const path = action.replace(/:(\w+)\??/g, (_, name) => {
    const value = encodeURIComponent(rest.get(name) ?? '').replaceAll('%2C', ',')
    rest.delete(name)
    return value
  })
  return { path, rest: Object.fromEntries(rest) }
}

/** Versioned addresses ("v1/...") have no ending. */
const isVersioned = (action: string) => /^v\d/.test(action)
function question(action: string, fields: object): Indata {
  if (!isVersioned(action)) return { action, params: [fields] }
  const { path, rest } = intoPath(action, fields)
  return { action: `/${path}`, params: Object.keys(rest).length ? [rest] : undefined, urlType: 6 }
}
function command(action: string, fields: object, inAddress?: string[]): Indata {
  const address: Indata = isVersioned(action) ? { action: `/${action}`, urlType: 6 } : { action }
  if (!inAddress) return { ...address, reqData: fields }
  const [pairs, body] = [true, false].map(wanted =>
    Object.fromEntries(Object.entries(fields).filter(([name]) => inAddress.includes(name) === wanted)),
  )
  return { ...address, params: [pairs], reqData: body }
}

/** The page is free again before its callback says more. */
const afterHiding = (callback: (...heard: unknown[]) => void) =>
  ((...heard: unknown[]) => {
    ExLoader.Hide()
    callback(...heard)
  }) as never

interface Service<Domain extends string, F extends Form, Requests> {
  exComm: Requests
  get: Rows<Domain, 'GET', F>
  post: Rows<Domain, 'POST', F>
}

/** The operations need no `this`, so that pages can hand them on: `ask(records.addBorn, ...)`. */
export function service<Domain extends string>(
  environment: EnvKey,
  domain: Domain,
): Service<Domain, 'text', ExCommunication>
export function service<Domain extends string>(
  environment: EnvKey,
  domain: Domain,
  Requests: typeof ExCommunication_v2,
): Service<Domain, 'record', ExCommunication_v2>
export function service(
  environment: EnvKey,
  domain: string,
  Requests: typeof ExCommunication | typeof ExCommunication_v2 = ExCommunication,
) {
  const exComm = new Requests(environment, domain)
  type Send = (indata: Indata, success: never, failure: Failure, asked?: string) => void
  const rows =
    (send: Send, indata: typeof command) =>
    (action: string, fields = (...given: unknown[]) => given[0] ?? {}, inAddress?: string[]) =>
    (...all: unknown[]) => {
      const [success, failure] = all.splice(-2) as never[]
      const sent = fields(...all)
      const question = indata(action, sent, inAddress)
      if (Requests === ExCommunication) return send(question, success, failure)
      const record = typeof all[0] === 'object' ? all[0] : sent
      ExLoader.Show()
      send(
        { ...question, params: question.params ?? [] },
        afterHiding(success),
        afterHiding(failure),
        JSON.stringify(record, null, 4),
      )
    }
  return { exComm, get: rows(exComm.Get, question), post: rows(exComm.Post, command) } as never
}

type MallNames<M extends Method, A = Actions> = A extends { path: `/api/${infer Name}`; method: M }
  ? Name
  : never
type OfMall<Name extends string, M extends Method> = Extract<Actions, { path: `/api/${Name}`; method: M }>
type MallOperation<Given, A> = (
  record: Given,
  success: (answer: Reply<A>, sent: string) => void,
  failure: (problem: AnyReply, sent: string) => void,
) => void
interface MallRow<M extends Method> {
  <Name extends MallNames<M>>(path: Name): MallOperation<Input<OfMall<Name, M>>, OfMall<Name, M>>
  /** `fields` says what is sent of the caller's record. */
  <Name extends MallNames<M>, Given extends object>(
    path: Name,
    fields: (record: Given) => Input<OfMall<Name, M>>,
  ): MallOperation<Given, OfMall<Name, M>>
}

/**
 * The mall's actions, by what follows "/api/": `mall().get('product/detail/:sn')`. Both callbacks get the caller's
 * record back as text.
 */
export function mall(): { get: MallRow<'GET'>; post: MallRow<'POST'> } {
  const exComm = new ExCommunication_mall()
  type Callback = (answer: AnyReply, sent: string) => void
  const rows =
    (send: typeof exComm.Get) =>
    (action: string, fields = (record: object) => record) =>
    (record: object, success: Callback, failure: Callback) => {
      const { path, rest } = intoPath(action, fields(record))
      const sent = JSON.stringify(record, null, 4)
      send<AnyReply>(
        path,
        rest,
        answer => success(answer, sent),
        problem => failure(problem, sent),
      )
    }
  return { get: rows(exComm.Get), post: rows(exComm.Post) } as never
}

/** The farm at the moment of asking: the user may have changed it since the page opened. */
export const farmId = () => currentFarm()?.curPigfarmId ?? ''

/** Keeps a value under a key as well. */
export function remember<V extends Value>(key: StoredKey, value: V) {
  ExStorage.Set(key, value)
  return value
}
