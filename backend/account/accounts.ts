/*
 * Reads and adds accounts and builds the reply that a signed-in app works from. `signedIn` joins
 * the account, its membership and its farm into one object, and opens a session only when the
 * caller passes no token, so a live session can be carried on.
 */
import type { LoginReply } from '@contract/account'
import { roles } from '@contract/codes'
import type { Context } from '../core/context'
import { memberOf, openSession } from '../core/sessions'
import { ENV_VERSION, environment } from './environment'
import { farmOf } from './farm'

/**
 * `openid` is null while no messenger identity is bound.
 */
export interface Account {
  id: number
  mobile: string
  password: string
  openid: string | null
}
const FIELDS = 'id, mobile, password, openid'
export const accountByMobile = (ctx: Context, mobile: string) =>
  ctx.db.prepare<[string], Account>(`select ${FIELDS} from account where mobile = ?`).get(mobile)
/**
 * The id must belong to an existing account, as the `!` hides a missing row from the type checker
 * and `signedIn` would then fail on reading `mobile`.
 */
export const accountById = (ctx: Context, id: number) =>
  ctx.db.prepare<[number], Account>(`select ${FIELDS} from account where id = ?`).get(id)!

export const addAccount = (ctx: Context, mobile: string, password: string) =>
  Number(
    ctx.db
      .prepare('insert into account (mobile, password, created_at) values (?, ?, ?)')
      .run(mobile, password, ctx.now()).lastInsertRowid,
  )

/** The farm whose owner has removed this helper. */
const farmLeft = (ctx: Context, mobile: string) =>
  ctx.db
    .prepare<[string], string>(
      'select name from member_gone join farm on farm.id = farm_id where mobile = ? order by member_gone.id desc limit 1',
    )
    .pluck()
    .get(mobile)

/** What the app keeps of a signed-in account: its farm, role and where the services are. */
export function signedIn(ctx: Context, account: number, token = openSession(ctx, account)): LoginReply {
  const { farm: farmId, role } = memberOf(ctx, account)
  const farm = farmOf(ctx, farmId)
  const { mobile } = accountById(ctx, account)
  // Looked up only for somebody without a farm, so whoever has joined or founded one gets no
  // notice about an earlier farm.
  const left = farm ? undefined : farmLeft(ctx, mobile)
  return {
    ...(left && { msg: `您已不在猪场“${left}”中，如需继续使用请联系其管理员` }),
    resultCode: 1,
    token,
    mobile,
    userId: account,
    EnvVersion: ENV_VERSION,
    UnitId: farm?.id ?? '',
    UnitName: farm?.name ?? '',
    Address: farm?.address ?? '',
    provinceName: farm?.province ?? '',
    cityName: farm?.city ?? '',
    districtName: farm?.district ?? '',
    ...(farm && {
      maxDays: {
        weaning: farm.weaning_days,
        nonpregnant: farm.empty_days,
        childCare: farm.nursery_days,
        fatten: farm.fatten_days,
      },
    }),
    Role: [{ role_code: role, role_name: roles[role] }],
    data: JSON.stringify(environment(ctx)),
  }
}
