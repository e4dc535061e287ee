import type { Conversation, VetMessage } from '@contract/disease'
import { addMessage, type Message } from '../chat'
import type { Context } from '../core/context'
import { localMoment } from '../core/dates'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'

const VET = '值班兽医'

const unreadByRecord = `
  select c.disease_id record, count(*) count, max(m.id) latest from channel c join message m on m.channel_id = c.id
  where c.farm = ? and c.disease_id is not null and m.account_id is null and m.id > coalesce(
    (select last_id from read_mark where account_id = ? and channel_id = c.id), 0)
  group by c.disease_id`

const unread = (ctx: Context, who: Who) =>
  ctx.db.prepare(unreadByRecord).all(who.farm, who.account) as {
    record: number
    count: number
    latest: number
  }[]

/** Answers of the vet that this account has not read, by disease record. */
export const unreadAnswers = (ctx: Context, who: Who) =>
  new Map(unread(ctx, who).map(({ record, count }) => [record, count]))

/** For the home tab: all of them, and what the latest says. */
export function vetUnread(ctx: Context, who: Who) {
  const records = unread(ctx, who)
  const latest = Math.max(0, ...records.map(record => record.latest))
  const text = ctx.db.prepare('select text from message where id = ?').pluck().get(latest) as
    string | undefined
  return {
    unreadCount: records.reduce((sum, record) => sum + record.count, 0),
    lastMessage: decodeURI(text ?? ''),
  }
}

const messages = (ctx: Context, channel: number, before: number, size: number) =>
  ctx.db
    .prepare('select * from message where channel_id = ? order by id desc limit ? offset ?')
    .all(channel, size, before) as Message[]

const shown = (message: Message): VetMessage => ({
  id: message.id,
  replyStatus: message.account_id === null ? 2 : 1,
  replyContent: message.text,
  replyTime: localMoment(message.at),
  replierName: message.author,
  replierSource: '',
})

/** A record has one conversation, from the vet's first answer on. */
export function conversations(ctx: Context, who: Who, record: number): Conversation[] {
  const channel = ctx.db
    .prepare('select id from channel where disease_id = ? and farm = ?')
    .pluck()
    .get(record, who.farm) as number | undefined
  if (!channel) return []
  const latest = shown(messages(ctx, channel, 0, 1)[0])
  return [
    {
      conversationId: channel,
      diseaseRecId: record,
      authorName: VET,
      authorSource: '',
      replyTime: latest.replyTime,
      replyContent: latest.replyContent,
      unReadCount: unreadAnswers(ctx, who).get(record) ?? 0,
    },
  ]
}

const mustChannel = (ctx: Context, farm: number, id: number | null) =>
  (ctx.db
    .prepare('select id from channel where id = ? and farm = ? and disease_id is not null')
    .pluck()
    .get(id, farm) as number | undefined) ?? refuse('没有找到该对话')

/** Whoever sees the newest messages has read them all. */
export function replies(ctx: Context, who: Who, conversation: number | null, before: number, size: number) {
  const channel = mustChannel(ctx, who.farm, conversation)
  const list = messages(ctx, channel, before, size)
  if (before === 0 && list.length)
    ctx.db
      .prepare('insert or replace into read_mark (account_id, channel_id, last_id) values (?, ?, ?)')
      .run(who.account, channel, list[0].id)
  return list.map(shown)
}

function decoded(text: string) {
  try {
    return decodeURI(text)
  } catch {
    refuse('内容格式不正确')
  }
}

/** The question comes encoded and is kept so. */
export function askVet(ctx: Context, who: Who, conversation: number | null, question: string) {
  const channel = mustChannel(ctx, who.farm, conversation)
  const { length } = decoded(question)
  if (length < 1 || length > 200) refuse('提问内容应为1到200个字')
  const farm = ctx.db.prepare('select name from farm where id = ?').pluck().get(who.farm) as string
  return shown(addMessage(ctx, channel, farm, question, who.account))
}

/** What the vet says, typed in at the desk. The first answer opens the record's conversation. */
export function answerDisease(ctx: Context, record: number, answer: string) {
  const text = answer.trim()
  if (!text) refuse('请填写回复内容')
  ctx.db.transaction(() => {
    const farm = ctx.db.prepare('select farm from disease where id = ?').pluck().get(record)
    if (!farm) refuse('没有找到该疾病记录')
    const channel =
      ctx.db.prepare('select id from channel where disease_id = ?').pluck().get(record) ??
      ctx.db.prepare('insert into channel (farm, disease_id, name) values (?, ?, ?)').run(farm, record, VET)
        .lastInsertRowid
    addMessage(ctx, Number(channel), VET, encodeURI(text))
  })()
}
