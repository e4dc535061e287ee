/*
 * Lets a farm's owner invite helpers by a code, change their role, remove them and see who was
 * removed. An invitation takes two requests: the first texts a code to the invited phone, the
 * second brings that code back and makes the membership. Both check that the person is free to
 * join, because a day may lie between them. An account belongs to one farm at a time, so joining
 * replaces an earlier membership, and changes by account id alone must first look the helper up on
 * the owner's farm.
 */
import {
  oprHistoryList,
  SendCodeNew,
  subAccountDel,
  subAccountList,
  subAccountRegister,
  subAccountUpdate,
} from '@contract/account'
import { roles, type RoleCode } from '@contract/codes'
import type { Context } from '../core/context'
import { ownAddress } from '../core/origins'
import { pageOf } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { closeSessions, memberOf, NO_ONE, type Who } from '../core/sessions'
import { batches } from '../model/batches'
import { litters } from '../model/litters'
import { herd } from '../model/sows'
import { accountByMobile, addAccount } from './accounts'
import { farmOf } from './farm'
import { guessCounter } from './guesses'
import { hashOf, newPassword } from './passwords'
import { codes, sendText, useCode } from './textMessages'

/** Numbers a day. */
const MOST_INVITED = 100

/** A farm has one owner: others help him or look on. */
function helperRole(code: string): RoleCode {
  // Refusing the owner's role here keeps both registration and update from making a second owner.
  if (code !== 'ORG_PIG_OPR' && code !== 'ORG_PIG_VIEW') refuse('请选择角色')
  return code
}

/** Whoever tries the app alone founds a farm. He can leave it for another one once nobody and no animal is there. */
function whatHolds(ctx: Context, farm: number, role: RoleCode) {
  if (role !== 'ORG_PG_ADMIN') return '请先由该猪场的管理员删除这个子账号'
  const people = ctx.db.prepare<[number], number>('select count(*) from member where farm_id = ?').pluck()
  // The count includes the owner himself, so 2 means that one helper is left.
  if (people.get(farm)! > 1) return '请对方先删除那里的子账号'
  const animals = [herd(ctx, farm), litters(ctx, farm, { live: true }), batches(ctx, farm)]
  // Gives false when nothing holds the farm, else the sentence that `mustBeFree` puts into its
  // refusal.
  return animals.some(({ length }) => length) && '请对方先把那里的猪全部记入“离场记录”'
}

/** The farm of his own that the invited person would give up, if any. */
function mustBeFree(ctx: Context, mobile: string, ownFarm: number) {
  const account = accountByMobile(ctx, mobile)
  const { farm, role } = account ? memberOf(ctx, account.id) : NO_ONE
  // Who has no farm gives up nothing: the caller gets undefined and goes on.
  if (!farm) return
  if (farm === ownFarm) refuse('该手机号已在您的猪场')
  const held = whatHolds(ctx, farm, role)
  return held ? refuse(`该手机号已属于其他猪场，${held}`) : farmOf(ctx, farm)
}

/**
 * Invitations are counted by account, not by network. The hourly limit on messages and the limit
 * on wrong codes use this same text.
 */
const senderOf = (who: Who) => `account ${who.account}`

export const subAccounts: Service = (on, ctx) => {
  // These codes have a count of wrong guesses of their own, apart from the one in sign-in.
  const { send, find } = codes(ctx)
  const invited = guessCounter(ctx, 86_400_000)
  /** The helper of that number on the owner's farm. */
  function helper(farm: number, mobile: string) {
    const found = ctx.db
      .prepare<[string, number], { id: number; role: RoleCode }>(
        `select account.id, role from member join account on account.id = account_id
         where mobile = ? and farm_id = ? and role <> 'ORG_PG_ADMIN'`,
      )
      .get(mobile, farm)
    return found ?? refuse('没有找到该子账号')
  }

  on.ownerOnly(SendCodeNew, ({ mobile }, who) => {
    // Codes are stored with farm 0 as "no farm", so an invitation needs a real one to be tied to.
    if (!who.farm) refuse('请先填写猪场信息')
    const sender = senderOf(who)
    // The answer tells whether a number is in use here.
    if (invited.of(sender) >= MOST_INVITED) refuse('获取验证码次数过多，请明天再试')
    // Counted before the check below, because its refusal tells about the number just as a sent
    // code does.
    invited.count(sender)
    const own = mustBeFree(ctx, mobile, who.farm)
    // Whoever passes the code on agrees.
    const joins = `告诉对方后您将加入猪场“${farmOf(ctx, who.farm)!.name}”`
    const leaves = own ? `，不再使用自己的猪场“${own.name}”` : ''
    // `find` looks for the code under the same farm, so it can't be used to join another one.
    send(mobile, 'invite', sender, who.farm, `。${joins}${leaves}`)
  })

  on.preparedWrite(subAccountRegister, async ({ subAccount, inviteCode, roleCode }, who) => {
    // The other routes here are registered as `ownerOnly`; this one checks the role itself.
    if (who.role !== 'ORG_PG_ADMIN') refuse('只有管理员可以管理子账号')
    const code = find(subAccount, 'invite', inviteCode, senderOf(who), who.farm)
    const role = helperRole(roleCode)
    const password = newPassword()
    // Made before it is known whether it's needed: for a number that already has an account it
    // goes unused.
    const hash = await hashOf(password, senderOf(who))
    return () => {
      useCode(ctx, code)
      // Checked anew, since the person may have joined a farm, or filled his own, after the code
      // was sent.
      mustBeFree(ctx, subAccount, who.farm)
      let account = accountByMobile(ctx, subAccount)?.id
      // Must be worked out before the next line, after which `account` is set in either case. Only
      // a new account is told a password; an existing one keeps its own.
      const how = account ? '请用原来的密码登录' : `登录密码是 ${password}`
      account ??= addAccount(ctx, subAccount, hash)
      const { name } = farmOf(ctx, who.farm)!
      sendText(ctx, subAccount, `您已加入猪场“${name}”，请打开 ${ownAddress(ctx)} ，${how}`)
      // An unused farm of his own is given up, also by his phone.
      if (memberOf(ctx, account).farm) closeSessions(ctx, account)
      // Takes the place of the membership in the farm given up. That farm's own row isn't touched
      // here.
      ctx.db
        .prepare('insert or replace into member (account_id, farm_id, role) values (?, ?, ?)')
        .run(account, who.farm, role)
    }
  })

  on.ownerOnly(subAccountList, ({ pageIndex, pageSize }, who) => {
    const helpers = ctx.db
      .prepare<[number], { mobile: string; role: RoleCode }>(
        `select mobile, role from member join account on account.id = account_id
         where farm_id = ? and role <> 'ORG_PG_ADMIN' order by account.id`,
      )
      .all(who.farm)
    const result = pageOf(helpers, pageIndex, pageSize).map(({ mobile, role }) => ({
      subAccount: mobile,
      roleCode: role,
      roleName: roles[role],
    }))
    return { data: { result } }
  })

  on.ownerOnly(subAccountUpdate, ({ subAccount, newRoleCode }, who) => {
    // Both arguments are worked out before the update runs, so a wrong role or a stranger's number
    // changes nothing. `helper` also leaves out the owner, who thus can't lower his own role.
    ctx.db
      .prepare('update member set role = ? where account_id = ?')
      .run(helperRole(newRoleCode), helper(who.farm, subAccount).id)
    return { subAccount, newRoleCode }
  })

  on.ownerOnly(subAccountDel, ({ subAccount }, who) => {
    // The role has to be read before the membership is deleted, because the history row below
    // needs it.
    const { id, role } = helper(who.farm, subAccount)
    ctx.db.prepare('delete from member where account_id = ?').run(id)
    // The account itself stays; its open sessions end, as they were opened while it belonged to
    // the farm.
    closeSessions(ctx, id)
    ctx.db
      .prepare('insert into member_gone (farm_id, mobile, role, gone_at) values (?, ?, ?, ?)')
      .run(who.farm, subAccount, role, ctx.now())
  })

  on.ownerOnly(oprHistoryList, (_input, who) => {
    // Holds removals only, the latest first; current helpers are in `subAccountList`.
    const gone = ctx.db
      .prepare<[number], { mobile: string; role: RoleCode }>(
        'select mobile, role from member_gone where farm_id = ? order by id desc',
      )
      .all(who.farm)
    return { historyList: gone.map(({ mobile, role }) => ({ description: `${mobile} ${roles[role]}` })) }
  })
}
