/** What a farm's talks have in common, with its service staff and with the vet about a disease record. */
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'

export interface Message {
  id: number
  channel_id: number
  /** Null: the vet or the service staff. */
  account_id: number | null
  author: string
  /** URI-encoded, as the app sends and reads it. */
  text: string
  at: number
}

export interface Channel {
  id: number
  disease_id: number | null
  name: string
  subhead: string
  intro: string
  contact_type: number
  last_id: number | null
}

type Partner = 'staff' | 'vet'
const areWith = { staff: 'disease_id is null', vet: 'disease_id is not null' }

const channelRows = (partner: Partner) =>
  `select channel.*, (select max(id) from message where channel_id = channel.id) last_id
   from channel where farm = ? and ${areWith[partner]}`

export const channels = (ctx: Context, farm: number, partner: Partner) =>
  ctx.db.prepare(channelRows(partner)).all(farm) as Channel[]

export const mustChannel = (ctx: Context, farm: number, partner: Partner, id: number | null) =>
  (ctx.db.prepare(`${channelRows(partner)} and id = ?`).get(farm, id) as Channel | undefined) ??
  refuse('没有找到该对话')

// ---- Messages

export function addMessage(ctx: Context, channel: number, author: string, text: string, account?: number) {
  const { lastInsertRowid } = ctx.db
    .prepare('insert into message (channel_id, account_id, author, text, at) values (?, ?, ?, ?, ?)')
    .run(channel, account ?? null, author, text, ctx.now())
  return ctx.db.prepare('select * from message where id = ?').get(lastInsertRowid) as Message
}

/** What a person of the farm says. */
export function say(ctx: Context, who: Who, channel: number, text: string) {
  const farm = ctx.db.prepare('select name from farm where id = ?').pluck().get(who.farm) as string
  return addMessage(ctx, channel, farm, text, who.account)
}

/** What the other party says, typed in at the desk. */
export function answer(ctx: Context, channel: number, author: string, typed: string) {
  addMessage(ctx, channel, author, encodeURI(typed.trim() || refuse('请填写回复内容')))
}

/** A text that doesn't decode would break the page that shows it. */
export function decoded(text: string) {
  try {
    return decodeURI(text)
  } catch {
    return refuse('内容格式不正确')
  }
}

/** Newest first. */
export const latestMessages = (ctx: Context, channel: number | null, size: number, before = 0) =>
  ctx.db
    .prepare('select * from message where channel_id = ? order by id desc limit ? offset ?')
    .all(channel, size, before) as Message[]

/** Whoever sees the newest messages has read them all. */
export function readMessages(ctx: Context, who: Who, channel: number, before: number, size: number) {
  const messages = latestMessages(ctx, channel, size, before)
  if (before === 0 && messages.length)
    ctx.db
      .prepare('insert or replace into read_mark (account_id, channel_id, last_id) values (?, ?, ?)')
      .run(who.account, channel, messages[0].id)
  return messages
}

// ---- What is unread

/** Of the talks with the vet his answers alone count. */
const areHeard = { staff: 'm.account_id is not @account', vet: 'm.account_id is null' }

/** The channels with messages that this account has not read. */
export const unread = (ctx: Context, who: Who, partner: Partner) =>
  ctx.db
    .prepare(
      `select c.id, disease_id, count(*) count, max(m.id) latest
       from channel c join message m on m.channel_id = c.id
       where c.farm = @farm and ${areWith[partner]} and ${areHeard[partner]} and m.id > coalesce(
         (select last_id from read_mark where account_id = @account and channel_id = c.id), 0)
       group by c.id`,
    )
    .all({ farm: who.farm, account: who.account }) as {
    id: number
    disease_id: number | null
    count: number
    latest: number
  }[]
export const countUnread = (channels: { count: number }[]) =>
  channels.reduce((sum, { count }) => sum + count, 0)
