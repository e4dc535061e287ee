import { get, gives, post } from './action'
import { Id, Links, Maybe, Name, NameUpTo, Num, Packed, Rec, Text, Texts } from './fields'
import { limits } from './limits'

/** Posts of a region, articles, and what readers say of them. Times are milliseconds since the epoch. */

export interface TagItem {
  /** Seven digits. */
  tagNo: string
  tagName: string
  /** 2 a type of post, 3 below one. */
  tagLevel: number
  parentTagCode: string
  tagTreeNodes: TagItem[]
}
export const getTag = get(
  '/api/bulletin/v1/get-tag',
  { tagCode: Name },
  gives<{ data: { obj: TagItem[] } }>(),
)
export const getRelativeTags = get(
  '/api/bulletin/v1/get-relative-tags',
  { tagCode: Maybe(Name) },
  gives<{ data: { obj: TagItem } }>(),
)

export interface Region {
  provinceName: string
  cityName: string
  districtName: string
}
interface Counts {
  viewCount: number
  commentCount: number
}

// ---- Posts

export interface BlogItem extends Counts {
  blogId: number
  /** The post's own tag. */
  tags: TagItem[]
  sourceIcon: string
  userProfile: Region & { userName: string }
  createdTime: number
  content: string
  urls: string[]
  likeCount: number
}
/** Newest first. A type of post means those of its sub-tags too; no tag means all. Reads, although it is a POST. */
export const getBlogList = post(
  '/api/bulletin/v1/get-blog-list',
  { page: Id, size: Id, obj: Maybe(Rec({ tagNo: Texts })) },
  gives<{ data: { obj: BlogItem[] } }>(),
)

/** Its age in whole months, days, hours and minutes, of which one is shown. */
interface Age {
  updatedTime: number
  diffMonth: number
  diffDay: number
  diffHour: number
  diffMin: number
}
export interface Comment extends Age {
  userId: number
  userName: string
  targetUserId: ''
  targetName: ''
  commentContent: string
}
/** The commenter's picture has another spelling under articles. */
export type BlogComment = Comment & { headImg: string }
export type ArticleComment = Comment & { headimg: string }

export interface BlogDetail extends Omit<BlogItem, 'tags' | 'userProfile' | 'viewCount' | 'likeCount'> {
  userId: number
  source: string
  userProfile: Region
  isLiked: boolean
  /** The reader may delete it. */
  jurisdiction: boolean
  comments: BlogComment[]
}
/** Counts as a view, unless the reader has it open and asks `again`. */
export const getBlogDetail = get(
  '/api/bulletin/v1/get-blog-detail',
  { blogId: Id, page: Id, size: Id, again: Maybe(Id) },
  gives<{ data: { obj: BlogDetail } }>(),
)
export const getBlogComments = get(
  '/api/bulletin/v1/get-blog-comments',
  { page: Id, size: Id, blogId: Id },
  gives<{ data: { obj: BlogComment[] } }>(),
)
export const saveBlogLike = post('/api/bulletin/v1/save-blog-like', { blogId: Id })
export const deleteBlog = post('/api/bulletin/v1/delete-blog', { blogId: Id })
export const saveBlogComment = post(
  '/api/bulletin/v2/save-blog-comment',
  { targetId: Id, targetUserId: Maybe(Text), commentContent: NameUpTo(limits.comment) },
  gives<{ data: { obj: BlogComment } }>(),
)
/** `content` is URI-encoded. */
export const saveBlogContent = post('/api/bulletin/v2/save-blog-content', {
  blogTagCode: Name,
  content: Packed,
  urls: Links,
  /** "city", or "district" for the author's own district alone. */
  defaltRange: Maybe(Text),
})

// ---- Comments received

export const getUnreadMessageCount = get(
  '/api/bulletin/v1/get-unread-message-count',
  {},
  gives<{ data: { obj: { count: number; currentTime: number } } }>(),
)
export interface ReceivedComment {
  /** The post. */
  targetId: number
  replyIcon: string
  replyUserName: string
  /** YYYY-MM-DD hh:mm:ss */
  replyTime: string
  replyComment: string
  targetFirstPic: string
  userName: string
  targetSummury: string
}
/** `count` and `currentTime` as the count gave them: the pages stay the same while new comments come. */
export const getUnreadMessageList = get(
  '/api/bulletin/v1/get-unread-message-list',
  { page: Id, size: Id, count: Id, currentTime: Num },
  gives<{
    data: {
      /** `totalPage` is the index of the last page. */
      obj: { messages: ReceivedComment[]; currentPage: number; totalPage: number; totalCount: number }
    }
  }>(),
)

// ---- Articles

export interface ArticleItem extends Counts {
  id: number
  articleTitle: string
  publishTime: number
  articleSource: string
  articleSummury: string
  urls: string[]
  coverUrl: string
  articleLike: number
}
export const getArticleList = get(
  '/api/bulletin/v1/get-article-list',
  { page: Id, size: Id, tagNo: Text },
  gives<{ data: { obj: ArticleItem[] } }>(),
)
/** Those that sell goods. Reads, although it is a POST. */
export const getMallArticleList = post(
  '/api/bulletin/v2/get-article-list',
  { page: Id, size: Id, obj: Maybe(Rec({ tagNo: Maybe(Texts) })) },
  gives<{ data: { obj: ArticleItem[] } }>(),
)
export const getArticles = post(
  '/api/bulletin/v1/get-article-detail',
  { page: Id, size: Id },
  gives<{ data: { obj: ArticleItem[] } }>(),
)
export interface ArticleDetail {
  articleTitle: string
  /** YYYY-MM-DD hh:mm:ss */
  pubTime: string
  articleSource: string
  /** Markup. */
  articleContent: string
  isLike: 0 | 1
  comments: ArticleComment[]
}
/** Counts as a view, unless the reader has it open and asks `again`. */
export const getArticleDetail = get(
  '/api/bulletin/v2/get-article-detail/:articleId',
  { articleId: Id, again: Maybe(Id) },
  gives<{ data: { obj: ArticleDetail } }>(),
)
export const saveArticleLike = post('/api/bulletin/v1/save-article-like', { articleId: Id })
export const saveArticleComment = post(
  '/api/bulletin/v1/save-article-comment',
  { targetId: Id, speak: NameUpTo(limits.comment) },
  gives<{ data: { obj: ArticleComment } }>(),
)
export const shareArticle = get(
  '/api/bulletin/v1/share-article',
  { articleId: Id },
  gives<{ data: { obj: { htmlUrl: string; title: string } } }>(),
)
