/*
 * Builds the calls for posts, articles, comments and likes on top of one shared `bulletin`
 * service. Each field pairs an address with, where needed, a function that turns the page's
 * arguments into the names and shape that the back-end expects. The calls are made along with the
 * instance and hold no state of their own here. Lists share one question, which is sent in two
 * shapes: tags nested for some addresses, joined into a text for another.
 */
import { ExCommunication_v2 } from '@/framework/requests/ExCommunication_v2'
import { service } from './operations'

/** Above all types of posts. */
const ROOT = '1000000'

/** The one address here that has an ending; the back-end knows it without. */
const WITH_ENDING = 'v1/share-article.json' as 'v1/share-article'

interface ListQuestion {
  tagNo: string[]
  page: number
  size: number
}
interface NewPost {
  tag: string
  /** URI-encoded. */
  content: string
  picUrl: string[]
  defaltRange: 'city' | 'district'
}
/**
 * Tags go under `obj` while the paging stays beside it: page 1, size 10 and tag 'a' become { page:
 * 1, size: 10, obj: { tagNo: ['a'] } }.
 */
const byTags = ({ page, size, tagNo }: ListQuestion) => ({ page, size, obj: { tagNo } })

/** Posts of the region and articles, with their comments and likes. */
export class bizDiscoverArticle {
  /**
   * Must stay the first field: initialisers run from top to bottom, and the others use it.
   */
  private bulletin = service('QX_CMS_ADV', 'bulletin', ExCommunication_v2)

  getTag = this.bulletin.get('v1/get-tag')
  getRelativeTags = this.bulletin.get('v1/get-relative-tags', () => ({ tagCode: ROOT }))

  getNearbyList = this.bulletin.post('v1/get-blog-list', byTags, ['page', 'size'])
  getNearbyDetail = this.bulletin.get('v1/get-blog-detail')
  getBlogComments = this.bulletin.get('v1/get-blog-comments')
  saveBlogLike = this.bulletin.post('v1/save-blog-like')
  /**
   * The user id always travels as text: 5 becomes '5', and '' stays empty when no user is given.
   */
  saveBlogComment = this.bulletin.post(
    'v2/save-blog-comment',
    (comment: { blogId: number; targetUserId: number | ''; commentContent: string }) => ({
      targetId: comment.blogId,
      targetUserId: String(comment.targetUserId),
      commentContent: comment.commentContent,
    }),
    ['targetId', 'targetUserId', 'commentContent'],
  )
  deleteBlog = this.bulletin.post('v1/delete-blog')
  saveBlogContent = this.bulletin.post(
    'v2/save-blog-content',
    ({ tag, content, picUrl, defaltRange }: NewPost) => ({
      blogTagCode: tag,
      content,
      urls: picUrl,
      defaltRange,
    }),
  )

  getUnreadMessageCount = this.bulletin.get('v1/get-unread-message-count')
  getUnreadMessageList = this.bulletin.get('v1/get-unread-message-list')

  /**
   * This address takes the tags as one text: ['a', 'b'] becomes 'a,b', and no tags become ''.
   */
  getArticleList = this.bulletin.get('v1/get-article-list', ({ page, size, tagNo }: ListQuestion) => ({
    page,
    size,
    tagNo: tagNo.join(),
  }))
  getMallArticleList = this.bulletin.post('v2/get-article-list', byTags, ['page', 'size'])
  getArticleDetail = this.bulletin.post('v1/get-article-detail')
  getArticleDetail_1 = this.bulletin.get('v2/get-article-detail/:articleId', (articleId: number) => ({
    articleId,
  }))
  /**
   * Same address as `getArticleDetail_1`; only the added `again` tells the two requests apart.
   */
  getArticleAgain = this.bulletin.get('v2/get-article-detail/:articleId', (articleId: number) => ({
    articleId,
    again: 1,
  }))
  supportArtDet = this.bulletin.post('v1/save-article-like', (articleId: number) => ({ articleId }), [
    'articleId',
  ])
  commArtDet = this.bulletin.post(
    'v1/save-article-comment',
    (targetId: number, speak: string) => ({ targetId, speak }),
    ['targetId', 'speak'],
  )
  getArtiShareLink = this.bulletin.get(WITH_ENDING, (articleId: number) => ({ articleId }))
}
