import { type TSchema } from '@sinclair/typebox'
import { TypeCompiler } from '@sinclair/typebox/compiler'
import { TransformDecodeError, Value } from '@sinclair/typebox/value'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Action, Given, Taken } from '@contract/action'
import { WrongValue, type Read } from '@contract/fields'
import type { Context } from './context'
import { inOneStep } from './database'
import { refuse } from './replies'
import { NO_ONE, whoAsks, type Who } from './sessions'

/** What a handler gives back: nothing where the app only wants to know that it is done. */
type Answer<A> = object extends Given<A> ? Given<A> | void : Given<A>
type Handler<A> = (input: Taken<A>, who: Who, request: FastifyRequest) => Answer<A> | Promise<Answer<A>>
type WriteHandler<A> = (input: Taken<A>, who: Who) => Answer<A>

/** A body that doesn't fit its schema is refused in words before any handler sees it. */
export function reader<T extends TSchema>(schema: T) {
  const check = TypeCompiler.Compile(schema)
  return (sent: unknown): Read<T> => {
    const whole = Value.Default(schema, sent)
    if (!check.Check(whole)) refuse('请求内容不正确')
    try {
      return check.Decode(whole) as Read<T>
    } catch (error) {
      if (error instanceof TransformDecodeError && error.error instanceof WrongValue)
        refuse(error.error.message)
      throw error
    }
  }
}

const record = (value: unknown) => (value && typeof value === 'object' ? value : {})

/** How a service registers its requests: each function names who may send them. */
export function actions(app: FastifyInstance, ctx: Context) {
  /** Who may not ask is told so before his values are looked at. */
  function route<A extends Action>(
    action: A,
    run: (input: () => Taken<A>, request: FastifyRequest) => unknown,
    bodyLimit?: number,
  ) {
    const read = reader(action.input)
    app.route({
      method: action.method,
      url: action.path,
      bodyLimit,
      async handler(request, reply) {
        const { body, query, params } = request
        const sent = Array.isArray(body) ? body : { ...record(query), ...record(body), ...record(params) }
        const answer = await run(() => read(sent) as Taken<A>, request)
        reply.header('cache-control', 'no-store')
        return { result: 1, msg: '', ...(answer as object) }
      },
    })
  }

  return {
    /** Needs no log-in, and ignores one. */
    open<A extends Action>(action: A, handler: Handler<A>) {
      route(action, (input, request) => handler(input(), NO_ONE, request), 16_384)
    },

    /** Reads of a logged-in account. Without a farm `who.farm` is 0: its lists are empty, its figures 0. */
    read<A extends Action>(action: A, handler: Handler<A>) {
      route(action, (input, request) => {
        const who = whoAsks(ctx, request)
        return handler(input(), who, request)
      })
    },

    /** What belongs to the account itself and is open to every role: posts, check-ins, orders, addresses. */
    ownWrite<A extends Action>(action: A, handler: WriteHandler<A>) {
      route(action, (input, request) => {
        const who = whoAsks(ctx, request)
        return inOneStep(ctx.db, () => handler(input(), who))
      })
    },

    /** Changes the farm's records: never by an observer, never without a farm. All or nothing. */
    farmWrite<A extends Action>(action: A, handler: WriteHandler<A>) {
      route(action, (input, request) => {
        const who = whoAsks(ctx, request)
        if (!who.farm) refuse('请先填写猪场信息')
        if (who.role === 'ORG_PIG_VIEW') refuse('抱歉 观察员无此权限')
        return inOneStep(ctx.db, () => handler(input(), who))
      })
    },

    /** The owner's alone: sub-accounts and their history. */
    ownerOnly<A extends Action>(action: A, handler: WriteHandler<A>) {
      route(action, (input, request) => {
        const who = whoAsks(ctx, request)
        if (who.role !== 'ORG_PG_ADMIN') refuse('只有管理员可以管理子账号')
        return inOneStep(ctx.db, () => handler(input(), who))
      })
    },
  }
}

export type Actions = ReturnType<typeof actions>
