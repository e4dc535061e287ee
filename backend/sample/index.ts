/*
 * Fills a new data file with a sample farm: accounts, a farm with its members, its played history,
 * and then posts and purchases. The steps build on each other, since the farm needs its owner's
 * account and the members need the farm. At the end the accounts and their password are told once.
 */
import type { RoleCode } from '@contract/codes'
import { addAccount } from '../account/accounts'
import { createFarm } from '../account/farm'
import { hashAtStart, newPassword } from '../account/passwords'
import type { Context } from '../core/context'
import type { Who } from '../core/sessions'
import { playFarm } from './play'
import { buy, writePosts } from './town'

const OWNER = '13800000001'
/**
 * The order counts: the first is taken as operator and the second as observer, below and in the
 * message.
 */
const HELPERS: [string, RoleCode][] = [
  ['13800000002', 'ORG_PIG_OPR'],
  ['13800000003', 'ORG_PIG_VIEW'],
]
/**
 * Gets no account, only a row among the members who have left.
 */
const FORMER_HELPER = '13800000009'
/** To see how a new user sets up his farm. */
const NEWCOMER = '13800000004'

/** A farm to look around in, and accounts of every role. */
export function makeSampleFarm(ctx: Context) {
  // An empty setting counts as none, and a new password is made.
  const password = ctx.settings.samplePassword || newPassword()
  const hash = hashAtStart(password)
  const owner = addAccount(ctx, OWNER, hash)
  const farm = createFarm(ctx, owner, {
    name: '示例猪场',
    contact: '张三',
    province: '湖南省',
    city: '长沙市',
    district: '长沙县',
    address: '星沙街道示例路1号',
    lat: 28.247,
    lng: 113.081,
  })
  const [operator, observer] = HELPERS.map(([mobile, role]) => {
    const account = addAccount(ctx, mobile, hash)
    ctx.db.prepare('insert into member (account_id, farm_id, role) values (?, ?, ?)').run(account, farm, role)
    return { account, farm, role }
  })
  // Without a member row this account belongs to no farm.
  addAccount(ctx, NEWCOMER, hash)
  ctx.db
    .prepare('insert into member_gone (farm_id, mobile, role, gone_at) values (?, ?, ?, ?)')
    .run(farm, FORMER_HELPER, 'ORG_PIG_OPR', ctx.now())
  const farmer: Who = { account: owner, farm, role: 'ORG_PG_ADMIN' }
  playFarm(ctx, farmer)
  writePosts(ctx, farmer, operator, observer)
  buy(ctx, farmer, operator, observer)

  ctx.tell('Sample accounts of this new data file, all with the same password:')
  ctx.tell(
    `  ${OWNER} owner, ${HELPERS[0][0]} operator, ${HELPERS[1][0]} observer, ${NEWCOMER} without a farm`,
  )
  ctx.tell(`  Password: ${password} (shown only this once)`)
}
