import { openTopicAndChart, topicAndChartList, topicList, type ChatMessage } from '@contract/chat'
import { shownPicture } from '../community/people'
import type { Context } from '../core/context'
import { html, sendPage } from '../core/html'
import { pageOf, pageSize, rowsBefore } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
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

// ---- Conversations of a farm, as its people see them

interface ChannelRow {
  id: number
  name: string
  subhead: string
  intro: string
  contact_type: number
  last_id: number | null
}
const channelRows = `select channel.*, (select max(id) from message where channel_id = channel.id) last_id
  from channel where farm = ? and disease_id is null`

const mustChannel = (ctx: Context, who: Who, id: number | null) =>
  (ctx.db.prepare(`${channelRows} and id = ?`).get(who.farm, id) as ChannelRow | undefined) ??
  refuse('没有找到该对话')

const members = (ctx: Context, farm: number) =>
  ctx.db
    .prepare<[number], string>(
      'select head_img from member join account on account.id = account_id where farm_id = ?',
    )
    .pluck()
    .all(farm)

function messageShown(ctx: Context, who: Who, message: Message): ChatMessage {
  const isOwn = message.account_id === who.account
  const picture = ctx.db
    .prepare<[number | null], string>('select head_img from account where id = ?')
    .pluck()
    .get(message.account_id)
  return {
    id: message.id,
    chartUserType: isOwn ? 0 : 1,
    chartUserName: message.author,
    [isOwn ? 'chartUserImg' : 'wxIconUrl']: shownPicture(ctx, picture ?? ''),
    chartMsg: message.text,
    createdDate: message.at,
  }
}

/** A text that doesn't decode would break the page that shows it. */
function checkEncoded(text: string) {
  if (text.length > 1000) refuse('聊天内容过长')
  try {
    if (!decodeURI(text).trim()) refuse('请输入聊天内容')
  } catch (error) {
    if (error instanceof URIError) refuse('内容格式不正确')
    throw error
  }
}

export const chat: Service = (on, ctx, app) => {
  const message = (id: number | null) =>
    ctx.db.prepare('select * from message where id = ?').get(id) as Message | undefined

  on.read(topicList, ({ page, size }, who) => {
    const unread = unreadByChannel(ctx, who)
    const people = members(ctx, who.farm)
    const pictures = people.slice(0, 4).map(picture => shownPicture(ctx, picture))
    const channels = (ctx.db.prepare(channelRows).all(who.farm) as ChannelRow[]).sort(
      (a, b) => (b.last_id ?? 0) - (a.last_id ?? 0) || b.id - a.id,
    )
    return {
      data: {
        chartRes: pageOf(channels, page, size, 0).map(channel => {
          const last = message(channel.last_id)
          return {
            channelId: channel.id,
            contentId: channel.id,
            contactId: channel.id,
            contactType: channel.contact_type,
            channelName: channel.name,
            itemSubhead: channel.subhead,
            wxUrls: pictures,
            lastDate: last?.at ?? 0,
            chartMsg: last?.text ?? '',
            countMsg: unread.get(channel.id) ?? 0,
            countUser: people.length + 1,
          }
        }),
        participants: people.length + 1,
      },
    }
  })

  on.read(topicAndChartList, ({ contentId, page, size }, who) => {
    const channel = mustChannel(ctx, who, contentId)
    if (!page && channel.last_id)
      ctx.db
        .prepare('insert or replace into read_mark (account_id, channel_id, last_id) values (?, ?, ?)')
        .run(who.account, channel.id, channel.last_id)
    const messages = ctx.db
      .prepare('select * from message where channel_id = ? order by id desc limit ? offset ?')
      .all(channel.id, pageSize(size), rowsBefore(page, size, 0)) as Message[]
    return {
      data: {
        channelHeader: {
          itemTitle: channel.name,
          itemSubhead: channel.subhead,
          itemImgUrl: '',
          itemUrl: `/channel/${channel.id}`,
        },
        chartRes: messages.map(one => messageShown(ctx, who, one)),
      },
    }
  })

  on.ownWrite(openTopicAndChart, ({ contentId, chartMsg }, who) => {
    const channel = mustChannel(ctx, who, contentId)
    checkEncoded(chartMsg)
    const author = ctx.db
      .prepare<[number], string>('select name from farm where id = ?')
      .pluck()
      .get(who.farm)!
    return {
      data: { obj: messageShown(ctx, who, addMessage(ctx, channel.id, author, chartMsg, who.account)) },
    }
  })

  // What the channel is for: opened in a frame without any rights, so it asks for no log-in and tells of no farm.
  app.get<{ Params: { id: string } }>('/channel/:id', (request, reply) => {
    const channel = ctx.db
      .prepare<[number], ChannelRow>('select * from channel where id = ? and disease_id is null')
      .get(Number(request.params.id) || 0)
    if (!channel) return sendPage(reply.code(404), '没有找到该对话', html``)
    return sendPage(reply, channel.name, html`<p>${channel.intro}</p>`)
  })
}
