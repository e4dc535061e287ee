/*
 * Serves the posts: their tags, the feed of a region, the detail, likes and comments, writing and
 * deleting, and the comments others left on one's own posts. A deleted post stays in the table
 * with gone set, and mustPost refuses it, so routes that take a blogId look the post up there
 * before doing anything else. The unread count hands out a number and a moment, which the list of
 * received comments takes back to keep its pages stable while new comments arrive.
 */
import type { Taken } from '@contract/action'
import * as asked from '@contract/community'
import type { BlogItem, ReceivedComment, Region } from '@contract/community'
import { limits } from '@contract/limits'
import { cityByCode, placeByCode } from '@contract/regions'
import { farmOf } from '../account/farm'
import type { Context } from '../core/context'
import { prepared } from '../core/database'
import { localMoment } from '../core/dates'
import { pageOf, pageSize, rowsBefore } from '../core/paging'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'
import { ownPictures, pictureAddress } from '../pictures/store'
import { shownName, shownPicture } from './people'
import { addRemark, counts, isLiked, like, remarks } from './remarks'
import { tagByCode, tagTree, withSubTags } from './tags'

const GONE = '该信息已被删除'

interface PostRow {
  id: number
  account_id: number
  tag: number
  content: string
  /**
   * A JSON array of picture names; urlsOf turns them into addresses.
   */
  pictures: string
  /** District of the author's farm when he wrote. */
  place: string
  at: number
  views: number
  name: string
  mobile: string
  head_img: string
  /**
   * Counted by subqueries, as is remarks; neither is a column of the table.
   */
  likes: number
  remarks: number
}
const postRows = `select post.*, name, mobile, head_img, ${counts('post')}
  from post join account on account.id = account_id`

function mustPost(ctx: Context, id: number | null) {
  // A deleted post is refused in the same way as an id that never existed.
  const post = prepared(ctx.db, `${postRows} where post.id = ? and gone = 0`).get(id) as PostRow | undefined
  return post ?? refuse(GONE)
}

function regionOf(place: string): Region {
  // A place that is not known gives three empty strings instead of a failure.
  const { province = '', city = '', name = '' } = placeByCode(place) ?? {}
  return { provinceName: province, cityName: city, districtName: name }
}
const urlsOf = (ctx: Context, post: Pick<PostRow, 'pictures'>) =>
  (JSON.parse(post.pictures) as string[]).map(name => pictureAddress(ctx, name))

/**
 * A tag code that tagByCode does not know leaves tags empty, so no undefined entry reaches the
 * reply.
 */
const card = (ctx: Context, post: PostRow): BlogItem => ({
  blogId: post.id,
  tags: [tagByCode(String(post.tag))].filter(tag => tag !== undefined),
  sourceIcon: shownPicture(ctx, post.head_img),
  userProfile: { userName: shownName(post), ...regionOf(post.place) },
  createdTime: post.at,
  content: post.content,
  urls: urlsOf(ctx, post),
  viewCount: post.views,
  likeCount: post.likes,
  commentCount: post.remarks,
})

/** Posts for the farm's city or district; without a farm all of them. */
function feed(ctx: Context, who: Who, codes: string[], page: number | null, size: number | null) {
  const region = farmOf(ctx, who.farm)?.region
  // A post is stored with either a district or a city as its region, so a farm has to look for
  // both of its own. A farm without a region gets no such filter.
  const regions = region ? [region, cityByCode(region)!.code] : []
  const tags = withSubTags(codes).map(Number).filter(Number.isInteger)
  // An empty list must add no condition at all, since an empty "in ()" would match nothing. Two
  // tags give "and tag in (?,?)", and the values are bound below in the order of their conditions.
  const within = (column: string, values: unknown[]) =>
    values.length ? `and ${column} in (${values.map(() => '?').join()})` : ''
  // Fetches just the ids of one page first; the join and the counting subqueries then run only for
  // those posts.
  const ids = ctx.db
    .prepare<unknown[], number>(
      `select id from post where gone = 0 ${within('region', regions)} ${within('tag', tags)}
       order by at desc, id desc limit ? offset ?`,
    )
    .pluck()
    .all(...regions, ...tags, pageSize(size), rowsBefore(page, size, 0))
  return ids.map(id => card(ctx, mustPost(ctx, id)))
}

/**
 * A malformed escape, such as a lone %, makes decodeURI throw and becomes a refusal.
 */
function decoded(content: string) {
  try {
    return decodeURI(content).trim()
  } catch {
    return refuse('内容格式不正确')
  }
}

/**
 * Returns the id of the new post. The picture names are stored as given, so the caller must have
 * checked them, as the route does with ownPictures. Every check comes before the insert, so a
 * refused post leaves no row.
 */
export function addPost(
  ctx: Context,
  who: Who,
  sent: Omit<Taken<typeof asked.saveBlogContent>, 'urls'>,
  names: string[],
) {
  const farm = farmOf(ctx, who.farm) ?? refuse('请先填写猪场信息')
  const content = decoded(sent.content)
  if (!content) refuse('请填写内容')
  // Measured after decoding and trimming, so neither escapes nor outer blanks use up the limit.
  if (content.length > limits.post) refuse(`帖子长度不能大于${limits.post}`)
  const tag = tagByCode(sent.blogTagCode) ?? refuse('请选择标签')
  // region decides whose feed the post enters, while place stays the author's district for
  // display. Any range other than "district" means the whole city, whose code feed adds for each
  // farm in it.
  const region = sent.defaltRange === 'district' ? farm.region : cityByCode(farm.region)!.code
  return Number(
    ctx.db
      .prepare(
        `insert into post (account_id, region, place, tag, content, pictures, at)
         values (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(who.account, region, farm.region, Number(tag.tagNo), content, JSON.stringify(names), ctx.now())
      .lastInsertRowid,
  )
}

// Comments are looked for by post: there are many of others.
const received = `from post cross join remark on target = 'post' and target_id = post.id
  where post.account_id = @account and remark.account_id <> @account and gone = 0`

interface ReceivedRow {
  post: number
  content: string
  pictures: string
  text: string
  at: number
  name: string
  mobile: string
  head_img: string
}

/** Comments of others on one's own posts up to a moment: the latest `count`, whether seen or not. */
function receivedComments(ctx: Context, who: Who, sent: Taken<typeof asked.getUnreadMessageList>) {
  // count and currentTime fix the set across pages: asked for 12 up to that moment, a later
  // comment does not shift them. Seen ones must stay in, since page 0 marks them and page 1 would
  // otherwise lose its rows. A negative count is raised to 0, because SQLite takes a negative
  // limit as none.
  const latest = ctx.db
    .prepare<object, number>(
      `select remark.id ${received} and remark.at <= @until order by remark.id desc limit @total`,
    )
    .pluck()
    .all({
      account: who.account,
      until: sent.currentTime ?? ctx.now(),
      total: Math.max(sent.count ?? 0, 0),
    })
  // The first page marks the whole set as seen, not just its own rows. The ids travel as one JSON
  // text, so a single placeholder serves any number of them.
  if (!sent.page)
    ctx.db
      .prepare('update remark set seen = 1 where seen = 0 and id in (select value from json_each(?))')
      .run(JSON.stringify(latest))
  const size = pageSize(sent.size)
  // The order is stated again because "in" does not keep the order of the ids.
  const rows = ctx.db
    .prepare(
      `select post.id post, content, pictures, text, remark.at, name, mobile, head_img
         from remark join post on post.id = target_id join account on account.id = remark.account_id
         where remark.id in (select value from json_each(?)) order by remark.id desc`,
    )
    .all(JSON.stringify(pageOf(latest, sent.page, size, 0))) as ReceivedRow[]
  const own = ctx.db.prepare('select name, mobile from account where id = ?').get(who.account)
  const userName = shownName(own as { name: string; mobile: string })
  // totalPage is the index of the last page, counted from 0: 12 comments at 10 a page give 2 - 1 =
  // 1, and no comments give 0.
  return {
    messages: rows.map((row): ReceivedComment => ({
      targetId: row.post,
      replyIcon: shownPicture(ctx, row.head_img),
      replyUserName: shownName(row),
      replyTime: localMoment(row.at),
      replyComment: row.text,
      targetFirstPic: urlsOf(ctx, row)[0] ?? '',
      userName,
      targetSummury: row.content.slice(0, 50),
    })),
    currentPage: sent.page ?? 0,
    totalPage: Math.max(Math.ceil(latest.length / size) - 1, 0),
    totalCount: latest.length,
  }
}

export const posts: Service = (on, ctx) => {
  on.read(asked.getTag, ({ tagCode }) => ({ data: { obj: tagByCode(tagCode)?.tagTreeNodes ?? [] } }))
  on.read(asked.getRelativeTags, () => ({ data: { obj: tagTree } }))

  on.read(asked.getBlogList, ({ page, size, obj }, who) => ({
    data: { obj: feed(ctx, who, obj?.tagNo ?? [], page, size) },
  }))
  on.read(asked.getBlogDetail, ({ blogId, page, size, again }, who) => {
    const post = mustPost(ctx, blogId)
    // As with articles, a request with again set adds no view.
    if (!again) ctx.db.prepare('update post set views = views + 1 where id = ?').run(post.id)
    // jurisdiction is true for the author alone, the same condition that deleteBlog checks for
    // itself.
    return {
      data: {
        obj: {
          blogId: post.id,
          userId: post.account_id,
          source: shownName(post),
          sourceIcon: shownPicture(ctx, post.head_img),
          content: post.content,
          urls: urlsOf(ctx, post),
          isLiked: isLiked(ctx, who, 'post', post.id),
          jurisdiction: post.account_id === who.account,
          commentCount: post.remarks,
          comments: comments(post.id, page, size),
          userProfile: regionOf(post.place),
          createdTime: post.at,
        },
      },
    }
  })
  // The handler above may use this constant although it is defined later, because it runs only
  // when a request arrives.
  const comments = (post: number, page: number | null, size: number | null) =>
    remarks(ctx, 'post', post, page, size).map(({ picture, ...comment }) => ({
      ...comment,
      headImg: picture,
    }))
  on.read(asked.getBlogComments, ({ blogId, page, size }) => ({
    data: { obj: comments(mustPost(ctx, blogId).id, page, size) },
  }))

  on.ownWrite(asked.saveBlogLike, ({ blogId }, who) => {
    like(ctx, who, 'post', mustPost(ctx, blogId).id)
  })
  on.ownWrite(asked.saveBlogComment, ({ targetId, commentContent }, who) => {
    const { picture, ...comment } = addRemark(ctx, who, 'post', mustPost(ctx, targetId).id, commentContent)
    return { data: { obj: { ...comment, headImg: picture } } }
  })
  on.ownWrite(asked.deleteBlog, ({ blogId }, who) => {
    const post = mustPost(ctx, blogId)
    if (post.account_id !== who.account) refuse('只能删除自己的信息')
    // The row and its comments stay; the test for gone keeps them out of the feed, the detail and
    // the received comments.
    ctx.db.prepare('update post set gone = 1 where id = ?').run(post.id)
  })
  // The pictures are checked while the arguments are evaluated, so a refused one stops the request
  // before a post is written.
  on.ownWrite(asked.saveBlogContent, ({ urls, ...sent }, who) => {
    addPost(ctx, who, sent, ownPictures(ctx, who, urls, limits.postPictures))
  })

  // A count yields a row even when nothing matches, hence the assertion that a value is there.
  on.read(asked.getUnreadMessageCount, (_input, { account }) => ({
    data: {
      obj: {
        count: ctx.db
          .prepare<[{ account: number }], number>(`select count(*) ${received} and seen = 0`)
          .pluck()
          .get({ account })!,
        currentTime: ctx.now(),
      },
    },
  }))
  on.read(asked.getUnreadMessageList, (sent, who) => ({ data: { obj: receivedComments(ctx, who, sent) } }))
}
