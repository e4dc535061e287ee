import type { Conversation, VetMessage } from '@contract/disease'
import { limits } from '@contract/limits'
import {
  answer,
  countUnread,
  decoded,
  latestMessages,
  mustChannel,
  readMessages,
  say,
  unread,
  type Message,
} from '../chat/channels'
import type { Context } from '../core/context'
import { localMoment } from '../core/dates'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'

const VET = '值班兽医'

/** Answers of the vet that this account has not read, by disease record. */
export const unreadAnswers = (ctx: Context, who: Who) =>
  new Map(unread(ctx, who, 'vet').map(({ disease_id, count }) => [disease_id!, count]))

/** For the home tab: all of them, and what the latest says. */
export function vetUnread(ctx: Context, who: Who) {
  const talks = unread(ctx, who, 'vet')
  const latest = Math.max(0, ...talks.map(talk => talk.latest))
  const text = ctx.db.prepare('select text from message where id = ?').pluck().get(latest) as
    string | undefined
  return {
    unreadCount: countUnread(talks),
    lastMessage: decodeURI(text ?? ''),
  }
}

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
  const latest = shown(latestMessages(ctx, channel, 1)[0])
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

export function replies(ctx: Context, who: Who, conversation: number | null, before: number, size: number) {
  const { id } = mustChannel(ctx, who.farm, 'vet', conversation)
  return readMessages(ctx, who, id, before, size).map(shown)
}

/** The question comes encoded and is kept so. */
export function askVet(ctx: Context, who: Who, conversation: number | null, question: string) {
  const { id } = mustChannel(ctx, who.farm, 'vet', conversation)
  const { length } = decoded(question)
  if (length < 1 || length > limits.question) refuse(`提问内容应为1到${limits.question}个字`)
  return shown(say(ctx, who, id, question))
}

/** What the vet says, typed in at the desk. The first answer opens the record's conversation. */
export function answerDisease(ctx: Context, record: number, typed: string) {
  ctx.db.transaction(() => {
    const farm = ctx.db.prepare('select farm from disease where id = ?').pluck().get(record)
    if (!farm) refuse('没有找到该疾病记录')
    const channel =
      ctx.db.prepare('select id from channel where disease_id = ?').pluck().get(record) ??
      ctx.db.prepare('insert into channel (farm, disease_id, name) values (?, ?, ?)').run(farm, record, VET)
        .lastInsertRowid
    answer(ctx, Number(channel), VET, typed)
  })()
}
