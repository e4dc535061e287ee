import { get, gives, post } from './action'
import { Id, Maybe, Packed, Text } from './fields'

/** Conversations of a farm with those who help it. Message texts travel URI-encoded, both ways. */

export interface Channel {
  channelId: number
  /** The same id, under the names that the pages hand on. */
  contentId: number
  contactId: number
  /** 1 a person, 2 a farm, 3 a dealer, 4 others. */
  contactType: number
  channelName: string
  itemSubhead: string
  /** Up to four pictures of those who take part; "" where there is none. */
  wxUrls: string[]
  lastDate: number
  chartMsg: string
  /** Unread. */
  countMsg: number
  countUser: number
}
export const topicList = get(
  '/api/topic/v1/topicList',
  { page: Id, size: Id },
  gives<{ data: { chartRes: Channel[]; participants: number } }>(),
)

export interface ChatMessage {
  id: number
  /** 0 this account, 1 somebody else. */
  chartUserType: 0 | 1
  chartUserName: string
  /** One's own picture, and that of others. */
  chartUserImg?: string
  wxIconUrl?: string
  chartMsg: string
  createdDate: number
}
/** Newest first; the first page marks the conversation as read. */
export const topicAndChartList = get(
  '/api/topic/v1/topicAndChartList/:contentId?',
  { contentId: Id, page: Id, size: Id },
  gives<{
    data: {
      /** `itemUrl` is the path of a page that introduces the channel. */
      channelHeader: { itemTitle: string; itemSubhead: string; itemImgUrl: string; itemUrl: string }
      chartRes: ChatMessage[]
    }
  }>(),
)
export const openTopicAndChart = post(
  '/api/topic/v1/openTopicAndChart',
  {
    contentId: Id,
    contactId: Maybe(Id),
    contactType: Maybe(Id),
    chartMsg: Packed,
    /** The farm's own name is shown, whatever is sent. */
    chartUserName: Maybe(Text),
  },
  gives<{ data: { obj: ChatMessage } }>(),
)
