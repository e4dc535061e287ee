/*
 * Serves the conversations between a farm and its staff channels: the list with unread counts, one
 * thread, a new message from the farm and a plain page about a channel. For a thread or a new
 * message, mustChannel first resolves the requested id together with the caller's farm. The list
 * takes its counts from unread without clearing them, while opening a thread does clear them.
 * Answers go the other way through answerChannel, which is called directly and not through a
 * route.
 */
import { openTopicAndChart, topicAndChartList, topicList, type ChatMessage } from '@contract/chat'
import { limits } from '@contract/limits'
import { shownPicture } from '../community/people'
import type { Context } from '../core/context'
import { html, sendPage } from '../core/html'
import { pageOf, pageSize, rowsBefore } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import {
  answer,
  channels,
  countUnread,
  decoded,
  mustChannel,
  readMessages,
  say,
  unread,
  type Channel,
  type Message,
} from './channels'

export const unreadMessages = (ctx: Context, who: Who) => countUnread(unread(ctx, who, 'staff'))

/** What the other party of a channel says, typed in at the desk. */
export function answerChannel(ctx: Context, channel: number, typed: string) {
  // Channels with a disease_id are left out, so an answer to one of them is refused like one to an
  // unknown id.
  const name = ctx.db
    .prepare<[number], string>('select name from channel where id = ? and disease_id is null')
    .pluck()
    .get(channel)
  answer(ctx, channel, name ?? refuse('没有找到该对话'), typed)
}

// ---- Conversations of a farm, as its people see them

const members = (ctx: Context, farm: number) =>
  ctx.db
    .prepare<[number], string>(
      'select head_img from member join account on account.id = account_id where farm_id = ?',
    )
    .pluck()
    .all(farm)

/**
 * Sides are relative to the reader: only the caller's own account gives type 0, so a colleague's
 * message appears as type 1, just like one from the desk.
 */
function messageShown(ctx: Context, who: Who, message: Message): ChatMessage {
  const isOwn = message.account_id === who.account
  // account_id may be null. Comparing with null matches no row, so the picture ends up as an empty
  // string.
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

export const chat: Service = (on, ctx, app) => {
  // A channel without messages has a null last_id, which finds nothing; the list then shows time 0
  // and an empty text.
  const message = (id: number | null) =>
    ctx.db.prepare('select * from message where id = ?').get(id) as Message | undefined

  on.read(topicList, ({ page, size }, who) => {
    const counts = new Map(unread(ctx, who, 'staff').map(({ id, count }) => [id, count]))
    const people = members(ctx, who.farm)
    const pictures = people.slice(0, 4).map(picture => shownPicture(ctx, picture))
    // Ordered by the id of the last message. Channels without one count as 0 and come last, the
    // higher channel id first: last ids null, 7 and 12 are listed as 12, 7, null.
    const newestFirst = channels(ctx, who.farm, 'staff').sort(
      (a, b) => (b.last_id ?? 0) - (a.last_id ?? 0) || b.id - a.id,
    )
    return {
      data: {
        chartRes: pageOf(newestFirst, page, size, 0).map(channel => {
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
            countMsg: counts.get(channel.id) ?? 0,
            countUser: people.length + 1,
          }
        }),
        participants: people.length + 1,
      },
    }
  })

  on.read(topicAndChartList, ({ contentId, page, size }, who) => {
    const channel = mustChannel(ctx, who.farm, 'staff', contentId)
    const messages = readMessages(ctx, who, channel.id, rowsBefore(page, size, 0), pageSize(size))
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
    const channel = mustChannel(ctx, who.farm, 'staff', contentId)
    // The limit counts the text as it was sent, still URI-encoded.
    if (chartMsg.length > limits.message) refuse('聊天内容过长')
    // Decoded only to find blank messages: %20%20 becomes two spaces, is trimmed to nothing and
    // refused. The encoded text is what goes on to say.
    if (!decoded(chartMsg).trim()) refuse('请输入聊天内容')
    return { data: { obj: messageShown(ctx, who, say(ctx, who, channel.id, chartMsg)) } }
  })

  // What the channel is for: opened in a frame without any rights, so it asks for no log-in and tells of no farm.
  app.get<{ Params: { id: string } }>('/channel/:id', (request, reply) => {
    // An id that is not a number becomes 0 before the lookup.
    const channel = ctx.db
      .prepare<[number], Channel>('select * from channel where id = ? and disease_id is null')
      .get(Number(request.params.id) || 0)
    if (!channel) return sendPage(reply.code(404), '没有找到该对话', html``)
    return sendPage(reply, channel.name, html`<p>${channel.intro}</p>`)
  })
}
