/*
 * Keeps the likes and comments of posts and articles in two shared tables, where target and
 * target_id together name what a row belongs to. Nothing here checks that the target exists, so
 * callers look it up before they write. counts supplies the totals as subqueries to be put into
 * the callers' own selects.
 */
import type { Comment } from '@contract/community'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { pageSize, rowsBefore } from '../core/paging'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'
import { shownName, shownPicture } from './people'

/** Likes and comments, of posts and articles alike. */
type Target = 'post' | 'article'

interface RemarkRow {
  id: number
  account_id: number
  text: string
  at: number
  name: string
  mobile: string
  head_img: string
}
const remarkRows = `select remark.id, account_id, text, at, name, mobile, head_img
  from remark join account on account.id = account_id`

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
/**
 * A flat 30 days, whatever the calendar says.
 */
const MONTH = 30 * DAY

/**
 * Each difference is the full age in its own unit, not a remainder: 25 hours give diffDay 1,
 * diffHour 25 and diffMin 1500. A time ahead of the clock counts as age 0, which keeps the numbers
 * from going negative.
 */
function shown(ctx: Context, row: RemarkRow): Comment & { picture: string } {
  const age = Math.max(ctx.now() - row.at, 0)
  return {
    userId: row.account_id,
    userName: shownName(row),
    picture: shownPicture(ctx, row.head_img),
    targetUserId: '',
    targetName: '',
    commentContent: row.text,
    updatedTime: row.at,
    diffMonth: Math.floor(age / MONTH),
    diffDay: Math.floor(age / DAY),
    diffHour: Math.floor(age / HOUR),
    diffMin: Math.floor(age / MINUTE),
  }
}

/** Oldest first. */
export const remarks = (ctx: Context, target: Target, id: number, page: number | null, size: number | null) =>
  (
    prepared(
      ctx.db,
      `${remarkRows} where target = ? and target_id = ? order by remark.id limit ? offset ?`,
    ).all(target, id, pageSize(size), rowsBefore(page, size, 0)) as RemarkRow[]
  ).map(row => shown(ctx, row))

export function addRemark(ctx: Context, who: Who, target: Target, id: number, text: string) {
  if (!text) refuse('请填写内容')
  const { lastInsertRowid } = ctx.db
    .prepare('insert into remark (target, target_id, account_id, text, at) values (?, ?, ?, ?, ?)')
    .run(target, id, who.account, text, ctx.now())
  // Read back through the join, since the reply needs the author's name and picture, which the
  // insert does not have.
  return shown(ctx, ctx.db.prepare(`${remarkRows} where remark.id = ?`).get(lastInsertRowid) as RemarkRow)
}

/** Once an account; a second time changes nothing. */
export const like = (ctx: Context, who: Who, target: Target, id: number) =>
  ctx.db
    .prepare('insert or ignore into liked (target, target_id, account_id) values (?, ?, ?)')
    .run(target, id, who.account)

export const isLiked = (ctx: Context, who: Who, target: Target, id: number) =>
  !!prepared(ctx.db, 'select 1 from liked where target = ? and target_id = ? and account_id = ?').get(
    target,
    id,
    who.account,
  )

/** Members of a card's query. */
export const counts = (target: Target) => `
  (select count(*) from liked where target = '${target}' and target_id = ${target}.id) likes,
  (select count(*) from remark where target = '${target}' and target_id = ${target}.id) remarks`
