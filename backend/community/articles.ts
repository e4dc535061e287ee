/*
 * Serves the articles: lists for reading and for the shop, the detail with its comments, likes,
 * new comments and a page for sharing. They all start from articleRows, which adds the like and
 * comment totals, and mustArticle refuses an unknown id before a like or comment is written.
 * Pictures are kept as names and become addresses only on the way out, in the lists as well as
 * inside the markup.
 */
import * as asked from '@contract/community'
import type { ArticleItem } from '@contract/community'
import type { Context } from '../core/context'
import { localMoment } from '../core/dates'
import { html, Markup, sendPage } from '../core/html'
import { ownAddress } from '../core/origins'
import { pageOf } from '../core/paging'
import { Refusal, refuse } from '../core/replies'
import type { Service } from '../core/server'
import { pictureAddress } from '../pictures/store'
import { addRemark, counts, isLiked, like, remarks } from './remarks'
import { SHOP_TAG, withSubTags } from './tags'

interface ArticleRow {
  id: number
  title: string
  source: string
  summary: string
  /**
   * A JSON array of picture names, in the order shown.
   */
  pictures: string
  cover: string
  /**
   * A JSON array of tag codes as strings; it may be empty.
   */
  tags: string
  /** The back-end's own markup. */
  html: string
  at: number
  views: number
  /**
   * This and remarks are no columns of the table: the subqueries of counts supply them.
   */
  likes: number
  remarks: number
}
const articleRows = `select article.*, ${counts('article')} from article`

const mustArticle = (ctx: Context, id: number | null) =>
  (ctx.db.prepare(`${articleRows} where id = ?`).get(id) as ArticleRow | undefined) ??
  refuse('没有找到该文章')

const tagsOf = (article: ArticleRow) => JSON.parse(article.tags) as string[]
const item = (ctx: Context, article: ArticleRow): ArticleItem => ({
  id: article.id,
  articleTitle: article.title,
  publishTime: article.at,
  articleSource: article.source,
  articleSummury: article.summary,
  urls: (JSON.parse(article.pictures) as string[]).map(name => pictureAddress(ctx, name)),
  coverUrl: pictureAddress(ctx, article.cover),
  viewCount: article.views,
  commentCount: article.remarks,
  articleLike: article.likes,
})

/** Newest first. The editors tag few articles: one without a tag passes every filter. */
function articles(ctx: Context, sells: boolean, codes: string[], page: number | null, size: number | null) {
  const wanted = withSubTags(codes)
  // Filtering comes before paging, since a page cut first could lose rows to the filter and come
  // out short.
  const found = (ctx.db.prepare(`${articleRows} order by at desc, id desc`).all() as ArticleRow[]).filter(
    article => {
      const tags = tagsOf(article)
      // The shop tag splits the articles in two: each list drops those of the other kind. Past
      // this line a selling article is taken whatever codes were asked for.
      if (sells !== tags.includes(SHOP_TAG)) return false
      return sells || !wanted.length || !tags.length || tags.some(tag => wanted.includes(tag))
    },
  )
  return { data: { obj: pageOf(found, page, size, 0).map(article => item(ctx, article)) } }
}

export const library: Service = (on, ctx, app) => {
  // Splitting an empty tagNo gives one empty code; dropping it makes an empty tagNo mean no
  // filter.
  on.read(asked.getArticleList, ({ page, size, tagNo }) =>
    articles(ctx, false, tagNo.split(',').filter(Boolean), page, size),
  )
  on.read(asked.getArticles, ({ page, size }) => articles(ctx, false, [], page, size))
  on.read(asked.getMallArticleList, ({ page, size }) => articles(ctx, true, [], page, size))

  on.read(asked.getArticleDetail, ({ articleId, again }, who) => {
    const article = mustArticle(ctx, articleId)
    // A request with again set does not count as another view.
    if (!again) ctx.db.prepare('update article set views = views + 1 where id = ?').run(article.id)
    return {
      data: {
        obj: {
          articleTitle: article.title,
          pubTime: localMoment(article.at),
          articleSource: article.source,
          articleContent: withPictures(ctx, article.html),
          isLike: isLiked(ctx, who, 'article', article.id) ? 1 : (0 as 0 | 1),
          comments: remarks(ctx, 'article', article.id, 0, null).map(({ picture, ...comment }) => ({
            ...comment,
            headimg: picture,
          })),
        },
      },
    }
  })
  on.ownWrite(asked.saveArticleLike, ({ articleId }, who) => {
    // The article is looked up first, so an unknown id leaves no like behind.
    like(ctx, who, 'article', mustArticle(ctx, articleId).id)
  })
  on.ownWrite(asked.saveArticleComment, ({ targetId, speak }, who) => {
    // The shared helper says picture, while comments on articles are sent with headimg and those
    // on posts with headImg.
    const { picture, ...comment } = addRemark(ctx, who, 'article', mustArticle(ctx, targetId).id, speak)
    return { data: { obj: { ...comment, headimg: picture } } }
  })

  on.read(asked.shareArticle, ({ articleId }) => {
    const { id, title } = mustArticle(ctx, articleId)
    return { data: { obj: { htmlUrl: `${ownAddress(ctx)}/share/article/${id}`, title } } }
  })
  app.get<{ Params: { id: string } }>('/share/article/:id', (request, reply) => {
    try {
      const article = mustArticle(ctx, Number(request.params.id) || 0)
      const about = html`<p class="note">${article.source} ${localMoment(article.at).slice(0, 16)}</p>`
      return sendPage(reply, article.title, html`${about}${new Markup(withPictures(ctx, article.html))}`)
    } catch (error) {
      // This route sends a page, so a refusal is turned into a 404 page with its message here;
      // other errors are passed on.
      if (!(error instanceof Refusal)) throw error
      return sendPage(reply.code(404), error.message, html``)
    }
  })
}

/** Articles name drawn pictures as `drawn:NAME`, since the back-end's own address may change. */
const withPictures = (ctx: Context, markup: string) =>
  markup.replace(/drawn:([^"]+)/g, (_, name: string) => pictureAddress(ctx, `${name}.svg`))
