import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { RoleCode } from '@contract/codes'
import type { Context } from './context'
import { prepared } from './database'
import { Refusal, refuse } from './replies'

export interface Who {
  account: number
  /** 0 = the account has no farm yet. */
  farm: number
  role: RoleCode
}
export const NO_ONE: Who = { account: 0, farm: 0, role: 'ORG_PIG_VIEW' }

const SESSION_MS = 60 * 86_400_000
const MOST_OF_AN_ACCOUNT = 100
const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')

export function openSession(ctx: Context, account: number) {
  const token = randomBytes(32).toString('hex')
  // The oldest make room: log-ins without end would fill the disk.
  ctx.db
    .prepare(
      `delete from session where token_hash in
         (select token_hash from session where account_id = ? order by used_at desc limit -1 offset ?)`,
    )
    .run(account, MOST_OF_AN_ACCOUNT - 1)
  ctx.db
    .prepare('insert into session (token_hash, account_id, used_at) values (?, ?, ?)')
    .run(hashOf(token), account, ctx.now())
  return token
}

export function closeSession(ctx: Context, token: string) {
  ctx.db.prepare('delete from session where token_hash = ?').run(hashOf(token))
}

export function closeSessions(ctx: Context, account: number) {
  ctx.db.prepare('delete from session where account_id = ?').run(account)
}

/** The account of a live session, which is thereby used again; null without one. */
export function accountOf(ctx: Context, token: string): number | null {
  const hash = hashOf(token)
  const session = prepared(
    ctx.db,
    'select account_id, used_at from session where token_hash = ? and used_at > ?',
  ).get(hash, ctx.now() - SESSION_MS) as { account_id: number; used_at: number } | undefined
  if (!session) return null
  // An hour's precision is enough for a session of 60 days, and spares most requests a write.
  if (ctx.now() - session.used_at > 3_600_000)
    try {
      ctx.db.prepare('update session set used_at = ? where token_hash = ?').run(ctx.now(), hash)
    } catch {
      // A disk that is full or may only be read keeps nobody from reading.
    }
  return session.account_id
}

/** Header text as the app's request classes send it: some encode it, the picture upload adds a prefix. */
export function headerText(value: unknown) {
  const text = typeof value === 'string' ? value : ''
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
export const tokenOf = (request: FastifyRequest) =>
  headerText(request.headers.token).replace(/^uic\.token\./, '')

const senders = new WeakMap<FastifyRequest, number | null>()
/** Who has sent it, as it came in. It may have waited since: `whoAsks` looks again before it is answered. */
export function sentBy(ctx: Context, request: FastifyRequest) {
  if (!senders.has(request)) senders.set(request, accountOf(ctx, tokenOf(request)))
  return senders.get(request) ?? null
}

export function memberOf(ctx: Context, account: number): Who {
  const member = prepared(ctx.db, 'select farm_id, role from member where account_id = ?').get(account) as
    { farm_id: number; role: RoleCode } | undefined
  return { account, farm: member?.farm_id ?? 0, role: member?.role ?? 'ORG_PG_ADMIN' }
}

export function loggedIn(account: number | null) {
  if (account === null) throw new Refusal('身份信息已过期', -1)
  return account
}

export function whoAsks(ctx: Context, request: FastifyRequest): Who {
  const who = memberOf(ctx, loggedIn(accountOf(ctx, tokenOf(request))))
  const { query, body } = request as { query?: { unitId?: unknown }; body?: { unitId?: unknown } }
  for (const named of [request.headers.unitid, query?.unitId, body?.unitId]) {
    const farm = headerText(typeof named === 'number' ? String(named) : named).trim()
    if (farm && Number(farm) !== who.farm) refuse('没有该猪场的权限')
  }
  return who
}
