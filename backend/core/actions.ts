import { type TSchema } from '@sinclair/typebox'
import { TypeCompiler } from '@sinclair/typebox/compiler'
import { ValueErrorType } from '@sinclair/typebox/errors'
import { TransformDecodeError, Value } from '@sinclair/typebox/value'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Action, Given, Taken } from '@contract/action'
import type { Change } from '@contract/entries'
import { WrongValue, tooMany, type Read } from '@contract/fields'
import { allowance } from './allowance'
import type { Context } from './context'
import { inOneRead, inOneStep } from './database'
import { firstAnswer, once, unlessEntered } from './repeats'
import { refuse } from './replies'
import { NO_ONE, loggedIn, sentBy, whoAsks, type Who } from './sessions'

/** What a handler gives back: nothing where the app only wants to know that it is done. */
type Answer<A> = object extends Given<A> ? Given<A> | void : Given<A>
type Handler<A> = (input: Taken<A>, who: Who, request: FastifyRequest) => Answer<A> | Promise<Answer<A>>
type WriteHandler<A> = (input: Taken<A>, who: Who) => Answer<A>
/** Waits for what it needs, such as a hashed password, and gives back the step that writes. */
type PreparingHandler<A> = (input: Taken<A>, who: Who) => Promise<() => Answer<A>>

/** A request that isn't a mere read: the phone has to know what to do when its answer gets lost. */
type Told<A> = [A] extends [Change] ? A : 'contract/entries.ts has to say what it is'

/** A body that doesn't fit its schema is refused in words before any handler sees it. */
export function reader<T extends TSchema>(schema: T) {
  const check = TypeCompiler.Compile(schema)
  return (sent: unknown): Read<T> => {
    const whole = Value.Default(schema, sent)
    if (!check.Check(whole)) {
      const { type, schema: wanted } = check.Errors(whole).First()!
      refuse(type === ValueErrorType.ArrayMaxItems ? tooMany(wanted.maxItems) : '请求内容不正确')
    }
    try {
      return check.Decode(whole) as Read<T>
    } catch (error) {
      if (error instanceof TransformDecodeError && error.error instanceof WrongValue)
        refuse(error.error.message)
      throw error
    }
  }
}

/** Tells the phone that an entry has changed records, so that pages which show them load again. */
export const CHANGED = 'changed'

const record = (value: unknown) => (value && typeof value === 'object' ? value : {})

/** Of one account. Their bodies and unread answers lie in memory. */
const MOST_AT_ONCE = 100

/** How a service registers its requests: each function names who may send them. */
export function actions(app: FastifyInstance, ctx: Context) {
  const underWay = new Map<number, number>()
  const allowed = allowance(ctx)
  /** Before the body is read. */
  async function letIn(request: FastifyRequest, reply: FastifyReply) {
    const account = loggedIn(sentBy(ctx, request))
    const count = (change: number) => underWay.set(account, (underWay.get(account) ?? 0) + change)
    if (underWay.get(account)! >= MOST_AT_ONCE) refuse('同时提交的请求太多，请分几次提交')
    count(1)
    reply.raw.once('close', () => count(-1))
  }

  /** Who may not ask is told so before his values are looked at. */
  function route<A extends Action>(
    action: A,
    run: (input: () => Taken<A>, request: FastifyRequest) => unknown,
    { isOpen, changes }: { isOpen?: boolean; changes?: boolean } = {},
  ) {
    const read = reader(action.input)
    app.route({
      method: action.method,
      url: action.path,
      ...(!isOpen && { onRequest: letIn, bodyLimit: 1024 * 1024 }),
      async handler(request, reply) {
        const { body, query, params } = request
        const sent = Array.isArray(body) ? body : { ...record(query), ...record(body), ...record(params) }
        const answer = await run(() => read(sent) as Taken<A>, request)
        reply.header('cache-control', 'no-store')
        if (changes) reply.header(CHANGED, 'true')
        return { result: 1, msg: '', ...(answer as object) }
      },
    })
  }

  function mustBeWorker({ farm, role }: Who) {
    if (!farm) refuse('请先填写猪场信息')
    if (role === 'ORG_PIG_VIEW') refuse('抱歉 观察员无此权限')
  }
  function mustBeOwner({ role }: Who) {
    if (role !== 'ORG_PG_ADMIN') refuse('只有管理员可以管理子账号')
  }

  /** All or nothing. `check` refuses whoever may not. */
  const write =
    (booked: 'once' | 'each time', check?: (who: Who) => void) =>
    <A extends Action>(action: A & Told<A>, handler: WriteHandler<A>) => {
      const run = (input: () => Taken<A>, request: FastifyRequest) => {
        const who = whoAsks(ctx, request)
        check?.(who)
        const work = () => allowed(who, () => handler(input(), who))
        if (booked === 'each time') return inOneStep(ctx.db, work)
        const waited = Number((request.query as { waited?: string }).waited)
        return once(ctx, who, request.headers.requestnumber, () =>
          waited ? unlessEntered(ctx, waited, work) : work(),
        )
      }
      route(action, run, { changes: true })
    }

  return {
    /** Needs no log-in, and ignores one. */
    open<A extends Action>(action: A & Told<A>, handler: Handler<A>, { changes = false } = {}) {
      route(action, (input, request) => handler(input(), NO_ONE, request), { isOpen: true, changes })
    },

    /** Reads of a logged-in account. Without a farm `who.farm` is 0: its lists are empty, its figures 0. */
    read<A extends Action>(action: A, handler: Handler<A>) {
      route(action, (input, request) => {
        const who = whoAsks(ctx, request)
        return inOneRead(ctx.db, () => handler(input(), who, request))
      })
    },

    /** Adds to the farm's records: never by an observer, never without a farm. */
    farmWrite: write('once', mustBeWorker),
    /**
     * The same for what sets a value that is there, such as a name or a switch. It is carried out each time: the value
     * may have been set otherwise since an answer got lost.
     */
    farmEdit: write('each time', mustBeWorker),

    /** What belongs to the account itself and is open to every role: posts, orders, addresses. */
    ownWrite: write('once'),
    ownEdit: write('each time'),

    /** The owner's alone: sub-accounts and their history. */
    ownerOnly: write('each time', mustBeOwner),

    preparedWrite<A extends Action>(action: A & Told<A>, handler: PreparingHandler<A>) {
      const run = async (input: () => Taken<A>, request: FastifyRequest) => {
        const who = whoAsks(ctx, request)
        const known = firstAnswer(ctx, who, request.headers.requestnumber)
        if (known !== undefined) return known
        const step = await handler(input(), who)
        return once(ctx, who, request.headers.requestnumber, () => allowed(who, step))
      }
      route(action, run, { changes: true })
    },
  }
}

export type Actions = ReturnType<typeof actions>
