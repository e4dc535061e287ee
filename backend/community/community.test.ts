/*
 * Checks posts, comments, articles and the farm's chat through requests to a test back-end, and
 * reaches into the database where a test needs a state that its requests don't set up. town sets
 * up a back-end with an author and a reader already logged in, plus helpers that write a post and
 * read the texts of the feed. The order of the calls matters, as later expectations rest on the
 * counts that earlier requests have left.
 */
import { expect, it } from 'vitest'
import { testBackend } from '../core/testing'
import { fillLibrary } from '../library'
import { services } from '../services'

const newest = '/api//bulletin/v1/get-blog-list?page=0&size=5'

function town() {
  const back = testBackend(services)
  // Encodes the text because addPost decodes it. more is spread last, so a test can replace any
  // field, even the content with a raw one.
  const write = (who: ReturnType<typeof back.login>, text: string, more = {}) =>
    who.post('/api//bulletin/v2/save-blog-content?', {
      blogTagCode: '1070003',
      content: encodeURI(text),
      urls: [],
      defaltRange: 'city',
      ...more,
    })
  const textsFor = async (who: ReturnType<typeof back.login>, tagNo: string[] = []) =>
    (await who.post(newest, { obj: { tagNo } })).data.obj.map(({ content }: { content: string }) => content)
  return { ...back, write, textsFor, author: back.login(), reader: back.login('ORG_PIG_VIEW') }
}

it('a post is read in its region, under its tag and the type above it, until its author deletes it', async () => {
  const { write, textsFor, author, reader, ctx, login } = town()
  // The percent sign must survive the round trip: it is sent as %25 and comes back as a plain %.
  await write(author, '100%怎么填 <b>?</b>')
  await write(reader, '随便说', { blogTagCode: '1060000' })
  expect(await textsFor(reader)).toEqual(['随便说', '100%怎么填 <b>?</b>'])
  // The post carries 1070003, so the type above it, 1070000, finds it, while its sibling 1070001
  // does not.
  expect(await textsFor(reader, ['1070000'])).toEqual(['100%怎么填 <b>?</b>'])
  expect(await textsFor(reader, ['1070001'])).toEqual([])

  const stranger = login()
  // Moves this farm elsewhere, so that neither its district nor its city matches the region of the
  // posts.
  ctx.db.prepare("update farm set region = '110101' where id = ?").run(stranger.farm)
  expect(await textsFor(stranger)).toEqual([])

  // The feed is newest first, so index 1 is the author's post and index 0 the reader's own.
  const blogId = (await reader.post(newest)).data.obj[1].blogId
  expect(await reader.post('/api//bulletin/v1/delete-blog?', { blogId })).toMatchObject({
    msg: '只能删除自己的信息',
  })
  await author.post('/api//bulletin/v1/delete-blog?', { blogId })
  expect(await textsFor(reader)).toEqual(['随便说'])
  expect(await reader.get(`/api//bulletin/v1/get-blog-detail?blogId=${blogId}&page=0&size=9`)).toMatchObject({
    msg: '该信息已被删除',
  })
})

// Each case spoils one field of an otherwise valid post. The lone % is sent raw, since decodeURI
// throws on an incomplete escape, and 201 characters are one more than allowed.
it.each([
  [{ content: '' }, '请填写内容'],
  [{ content: '%' }, '内容格式不正确'],
  [{ content: '长'.repeat(201) }, '帖子长度不能大于200'],
  [{ blogTagCode: '' }, '请选择标签'],
  [{ urls: ['http://elsewhere/x.png'] }, '图片不存在，请重新上传'],
])('a post with %j is refused', async (wrong, msg) => {
  const { write, author } = town()
  expect(await write(author, '好', wrong)).toMatchObject({ result: 0, msg })
})

it('the author hears of each comment of others once, and likes and views count once', async () => {
  const { write, author, reader, wait } = town()
  await write(author, '问题')
  const card = async () => (await author.post(newest)).data.obj[0]
  const { blogId } = await card()
  const comment = (who: typeof author, text: string) =>
    who.post(
      `/api//bulletin/v2/save-blog-comment?targetId=${blogId}&commentContent=${encodeURIComponent(text)}`,
    )
  // The author's own comment counts for the card, 1 + 12 = 13, but not among the 12 unread ones.
  await comment(author, '自己补充')
  for (let i = 1; i <= 12; i++) await comment(reader, `回复${i}`)
  for (const _ of [1, 2]) await reader.post('/api//bulletin/v1/save-blog-like?', { blogId })
  // Only the visit with again=0 counts, so three requests make one view.
  for (const again of [0, 1, 1])
    await reader.get(`/api//bulletin/v1/get-blog-detail?blogId=${blogId}&page=0&size=9&again=${again}`)
  expect(await card()).toMatchObject({ likeCount: 1, commentCount: 13, viewCount: 1 })

  const unread = async () => (await author.get('/api//bulletin/v1/get-unread-message-count?')).data.obj
  const { count, currentTime } = await unread()
  expect(count).toBe(12)
  // Lets time pass beyond currentTime, so that the next comment falls outside the list asked for
  // below.
  wait(1000)
  await comment(reader, '后来的')
  const page = async (page: number) =>
    (
      await author.get(
        `/api//bulletin/v1/get-unread-message-list?page=${page}&size=10&count=${count}&currentTime=${currentTime}`,
      )
    ).data.obj
  // Page 0 holds ten comments and page 1 the other two. Page 1 must still be complete although
  // fetching page 0 has marked all twelve as seen.
  const texts = [...(await page(0)).messages, ...(await page(1)).messages]
  expect(texts.map(({ replyComment }) => replyComment)).toEqual(
    Array.from({ length: 12 }, (_, i) => `回复${12 - i}`),
  )
  // Only the comment written after currentTime is still unseen.
  expect((await unread()).count).toBe(1)
})

it('articles that sell goods stand apart, and all others pass the filter of the posts', async () => {
  const { ctx, reader } = town()
  fillLibrary(ctx)
  // Filling the library a second time must add nothing, or the list lengths below would not hold.
  fillLibrary(ctx)
  const titles = ({ data }: { data: { obj: { articleTitle: string }[] } }) =>
    data.obj.map(({ articleTitle }) => articleTitle)
  const list = (tagNo: string) =>
    reader.get(`/api//bulletin/v1/get-article-list?page=0&size=5&tagNo=${tagNo}`).then(titles)
  expect(await list('')).toHaveLength(3)
  expect(await list('1010000')).toHaveLength(2)
  const shop = await reader.post('/api//bulletin/v2/get-article-list?page=0&size=10', {
    obj: { tagNo: ['2040000'] },
  })
  expect(titles(shop)).toEqual(['示例商品：本月随单有礼'])
  const { articleContent } = (
    await reader.get(`/api//bulletin/v2/get-article-detail/${shop.data.obj[0].id}?`)
  ).data.obj
  // Takes the product numbers from the article's markup and looks them up in one request, so the
  // article and the activities have to agree.
  const sns = [...articleContent.matchAll(/data-sn="(\w+)"/g)].map(([, sn]) => sn)
  const deals = (await reader.get(`/api//product/v1/find-activity/${sns.join()}?`)).data.obj
  expect(deals.map(({ fullPresent }: { fullPresent?: object }) => !!fullPresent)).toEqual([true, true])
})

it('what the farm asks its adviser is answered at the desk and counted until it is read', async () => {
  const back = testBackend(services)
  const user = back.login()
  const { data } = await user.post('/api/uic/UpdateUnits.json', {})
  expect(data).toBeUndefined()
  const channel = Number(
    back.ctx.db.prepare("insert into channel (farm, name) values (?, '丰栏客服')").run(user.farm)
      .lastInsertRowid,
  )
  const list = async () => (await user.get('/api/topic/v1/topicList?page=0&size=20')).data.chartRes
  const thread = async () =>
    (await user.get(`/api/topic/v1/topicAndChartList/${channel}?page=0&size=20`)).data.chartRes
  const sent = await user.post('/api/topic/v1/openTopicAndChart', {
    contentId: channel,
    chartMsg: encodeURI('怎么导出？'),
  })
  expect(sent.data.obj).toMatchObject({ chartUserType: 0, chartMsg: encodeURI('怎么导出？') })
  const { answerChannel } = await import('../chat')
  answerChannel(back.ctx, channel, '在报表里。')
  // The desk types plain text, yet the farm receives it URI-encoded, in the same form as its own
  // messages.
  expect(await list()).toMatchObject([{ countMsg: 1, chartMsg: encodeURI('在报表里。') }])
  expect(await thread()).toMatchObject([{ chartUserType: 1 }, { chartUserType: 0 }])
  // Reading the thread just before is what brought the count down from 1 to 0.
  expect(await list()).toMatchObject([{ countMsg: 0 }])
  expect(await back.login().get(`/api/topic/v1/topicAndChartList/${channel}?page=0&size=20`)).toMatchObject({
    msg: '没有找到该对话',
  })
})
