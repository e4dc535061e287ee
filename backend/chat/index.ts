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

export function addMessage(ctx: Context, channel: number, author: string, text: string, account?: number) {
  const { lastInsertRowid } = ctx.db
    .prepare('insert into message (channel_id, account_id, author, text, at) values (?, ?, ?, ?, ?)')
    .run(channel, account ?? null, author, text, ctx.now())
  return ctx.db.prepare('select * from message where id = ?').get(lastInsertRowid) as Message
}

/** Messages of others that this account has not read, by the farm's service channel. */
const unreadByChannel = (ctx: Context, who: Who) =>
  new Map(
    ctx.db
      .prepare<[number, number, number], [number, number]>(
        `select c.id, count(*) from channel c join message m on m.channel_id = c.id
         where c.farm = ? and c.disease_id is null and m.account_id is not ? and m.id > coalesce(
           (select last_id from read_mark where account_id = ? and channel_id = c.id), 0)
         group by c.id`,
      )
      .raw()
      .all(who.farm, who.account, who.account),
  )

export const unreadMessages = (ctx: Context, who: Who) =>
  [...unreadByChannel(ctx, who).values()].reduce((sum, count) => sum + count, 0)

/** What the other party of a channel says, typed in at the desk. */
export function answerChannel(ctx: Context, channel: number, answer: string) {
  const text = answer.trim()
  if (!text) refuse('请填写回复内容')
  const name = ctx.db
    .prepare<[number], string>('select name from channel where id = ? and disease_id is null')
    .pluck()
    .get(channel)
  if (!name) refuse('没有找到该对话')
  addMessage(ctx, channel, name, encodeURI(text))
}
