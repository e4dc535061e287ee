// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatMessage } from '@contract/chat'
import type { BlogItem } from '@contract/community'
import type { PageHandOff } from '@/framework/handOff'
import { read, write } from '@/framework/storage'
import { open, phone, press, runHere, said } from '@/testPage'
import { fitting } from '@/parts/messageText'
import dialogueDetails_content from './dialogueDetails_content.vue'
import QX_articleInfo_content from './QX_articleInfo_content.vue'
import QX_nearInfo_content from './QX_nearInfo_content.vue'
import QX_publish_content from './QX_publish_content.vue'
import QX_subDiscover_content from './QX_subDiscover_content.vue'

// Vitest lifts this above the imports, so the pages get the mocked phone and the tests can look at
// its calls.
vi.mock('@phone/page')

/** What the back-end has for the last words of an address; a text is a refusal. */
type Answer = (question: URLSearchParams, body: { obj?: { tagNo: string[] } }) => unknown
/**
 * Looked up at each request, so a test can change an answer while its page is open.
 */
let answers: Record<string, Answer>
let asked: string[]
beforeEach(() => {
  for (const key of ['QX_CMS_ADV', 'QX_MARK', 'QX_PigRecord2'] as const) write(key, { api: 'http://farm' })
  localStorage.setItem('mytoken', 'T')
  asked = []
  // Cuts the address down to what follows the version, such as `get-article-detail/3`, and notes
  // it before answering, so failed requests are counted too. An action without an answer, or one
  // that gives undefined, fails like a lost connection.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const { pathname, searchParams } = new URL(address)
    const action = pathname.replace(/^.*\/v\d\//, '')
    asked.push(action)
    const data = await answers[action]?.(searchParams, JSON.parse(String(body ?? '{}')))
    if (data === undefined) throw new Error('no network')
    return new Response(
      JSON.stringify(typeof data === 'string' ? { result: 0, msg: data } : { result: 1, data }),
    )
  })
})

const text = () => document.body.textContent!.replace(/\s+/g, ' ')
const sees = (words: string) => vi.waitFor(() => expect(text()).toContain(words))
const handed = (key: Parameters<typeof read>[0]) => read(key as 'sub_discover') as PageHandOff<unknown>
/**
 * Setting the value alone tells Vue nothing; the event does. The wait is for a field that isn't
 * empty, so this can't be used to clear one.
 */
async function typeIn(words: string) {
  const area = document.querySelector('textarea')!
  area.value = words
  area.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(area.value).toBeTruthy())
}

// ---- The feed

const pigs = { tagNo: '1020001', tagName: '仔猪', tagLevel: 3, parentTagCode: '1020000', tagTreeNodes: [] }
/**
 * Months count from 0, so 4 is May. The date is built in local time, which keeps the expected
 * 2026-05-08 the same in every time zone.
 */
const post = (blogId: number, content: string, more: Partial<BlogItem> = {}): BlogItem => ({
  blogId,
  content,
  tags: [pigs],
  sourceIcon: '',
  userProfile: { userName: '张三', provinceName: '湖南省', cityName: '长沙市', districtName: '' },
  createdTime: new Date(2026, 4, 8).getTime(),
  urls: [],
  viewCount: 10,
  likeCount: 20,
  commentCount: 30,
  ...more,
})
/**
 * What the feed asks for besides its posts. Tests spread it and add their own `get-blog-list`.
 */
const board = {
  'get-relative-tags': () => ({
    obj: { tagTreeNodes: [{ ...pigs, tagNo: '1020000', tagName: '卖/转让', tagTreeNodes: [pigs] }] },
  }),
  'get-unread-message-count': () => ({ obj: { count: 0, currentTime: 0 } }),
  'get-article-list': () => ({ obj: [] }),
}

it('a post is shown as it was typed, and its card follows what happens to it', async () => {
  const hostile = '<img src=x onerror=alert(1)>'
  const odd = { userProfile: null as never, urls: ['javascript:alert(1)'] }
  answers = { ...board, 'get-blog-list': () => ({ obj: [post(1, hostile, odd), post(2, '第二条')] }) }
  open(QX_subDiscover_content)
  // The page's text holds these characters only if they were escaped. Taken as markup, they would
  // become an image, which has no text.
  await sees(hostile)
  // The name falls back to 未知 because this post's profile is null.
  expect(text()).toContain('未知2026-05-08')
  // From the second post, whose district is empty.
  expect(text()).toContain('湖南省•长沙市•未知区')

  // One like and one comment for the first card turn 10, 20, 30 into 10, 21, 31; the second card
  // has to stay as it was.
  await runHere('qxDiscover.nearCbHandle', 'updateLikes', '{"index":0}')
  await runHere('qxDiscover.nearCbHandle', 'updateComments', '{"index":0}')
  // A position past the end, none at all and an empty text must neither throw nor count a view.
  for (const nobody of ['{"index":9}', '{}', ''])
    await runHere('qxDiscover.nearCbHandle', 'updateViews', nobody)
  const counts = [...document.querySelectorAll('.counts')].map(line => line.textContent)
  expect(counts).toEqual(['102131', '102030'])

  document.querySelectorAll<HTMLElement>('button.card')[1].click()
  expect(handed('sub_discover')).toMatchObject({
    cbHandle: 'nearCbHandle',
    mainObj: 'qxDiscover',
    data: { nearbyId: 2, index: 1 },
  })
})

it('an answer that comes after the filter was changed is not shown', async () => {
  // Replaced by the resolver of the unfiltered request, which stays open until the test calls it.
  let late = (_: unknown) => {}
  answers = {
    ...board,
    'get-blog-list': (_, { obj }) =>
      obj!.tagNo.length ? { obj: [post(1, '仔猪三十头')] } : new Promise(resolve => (late = resolve)),
  }
  open(QX_subDiscover_content)
  await press('筛选')
  // Tried again until it works, since the tags to choose from may not have come yet.
  await vi.waitFor(() => press('仔猪'))
  await press('确定')
  await sees('仔猪三十头')
  late({ obj: [post(2, '随便说说')] })
  // That something stays away can't be waited for with `vi.waitFor`, which would pass at once. The
  // pause gives the late answer time to do harm.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(text()).not.toContain('随便说说')
})

it('a feed without a session gets it from its window, whatever is in the name of the farm', async () => {
  localStorage.removeItem('mytoken')
  answers = { ...board, 'get-blog-list': () => ({ obj: [post(1, '第一条')] }) }
  open(QX_subDiscover_content)
  // Without a token the page turns to its window, and no request may go out before the token is
  // there.
  expect(phone.run.mock.lastCall!.slice(0, 2)).toEqual([{ window: 'QX_discover' }, 'sendToken'])
  expect(asked).toEqual([])
  // Both kinds of quotes, which would end a string early if the name were put into script text
  // unescaped.
  const pigfarm = { curPigfarmId: '7', curPigfarmName: `老'王"的场` }
  await runHere('qxDiscover.getTokenByHand', JSON.stringify({ mytoken: 'T', AppVersion: '1', pigfarm }))
  await sees('第一条')
  expect(read('pigfarm')).toEqual(pigfarm)
})

// ---- A post

it('a comment is sent once, and stays in its field until it is saved', async () => {
  const comment = { userName: '李四', headImg: '', commentContent: '多少钱?', diffDay: 3, diffHour: 5 }
  // A text first, so the first saving is refused. It is read at each request and replaced by a
  // comment further down.
  let saved: unknown = '该信息已被删除'
  // The detail answer reads this same array, so what is pushed later is there, and counted, at the
  // next load.
  const comments: object[] = [{ ...comment, updatedTime: 1 }]
  answers = {
    'get-blog-detail': () => ({
      obj: { ...post(5, '卖猪'), comments, commentCount: comments.length, userId: 8, isLiked: false },
    }),
    'save-blog-comment': () => saved,
  }
  write('sub_discover', {
    name: 'QX_discover',
    content: 'content',
    mainObj: 'qxDiscover',
    cbHandle: 'nearCbHandle',
    data: { nearbyId: 5, index: 0 },
  } as never)
  open(QX_nearInfo_content)
  await sees('李四 3天前')
  // Blank text must send nothing. The count of savings below would show it.
  await typeIn(' \n ')
  await press('发送')
  await typeIn('好猪')
  await press('发送')
  await vi.waitFor(() => expect(said()).toBe('该信息已被删除'))
  expect(document.querySelector('textarea')!.value).toBe('好猪')

  const mine = { ...comment, commentContent: '好猪', diffDay: 0, diffHour: 0, updatedTime: 2 }
  saved = { obj: mine }
  // Not awaited, so that the second press falls into the first one's sending. With the refused
  // attempt before, that makes two requests, not three.
  void press('发送')
  await press('发送')
  await sees('评论 (2条)')
  expect(text()).toContain('刚刚')
  expect(asked.filter(action => action === 'save-blog-comment')).toHaveLength(2)
  expect(phone.run.mock.lastCall).toEqual([
    { window: 'QX_discover', popover: 'content' },
    'qxDiscover.nearCbHandle',
    'updateComments',
    '{"index":0}',
  ])

  // An answer gets lost, and the post has loaded again by the time that the comment is sent once more.
  const late = { ...mine, commentContent: '还有吗', updatedTime: 3 }
  comments.push(mine, late)
  // Runs the handler that the page registered for outdated data, which loads the post again, now
  // with three comments.
  phone.onOutdated.mock.lastCall![0]()
  await sees('评论 (3条)')
  // The answer has the `updatedTime` 3 of a comment that is already in the list, so the count has
  // to stay at 3 while the field is emptied.
  saved = { obj: late }
  await typeIn('还有吗')
  await press('发送')
  await vi.waitFor(() => expect(document.querySelector('textarea')!.value).toBe(''))
  expect(text()).toContain('评论 (3条)')
  // The post was loaded twice, but its view is reported once.
  expect(phone.run.mock.calls.filter(([, , notice]) => notice === 'updateViews')).toHaveLength(1)
})

it('a new post keeps its text until it is saved, and is sent once', async () => {
  let sent: unknown
  let saved: unknown = '图片不存在，请重新上传'
  answers = {
    'get-tag': () => ({ obj: [pigs] }),
    'save-blog-content': (_, body) => {
      sent = body
      return saved
    },
  }
  write('sub_discover', { data: { tagId: '1020000' } } as never)
  open(QX_publish_content)
  await sees('仔猪')
  const publish = () => runHere('nearPublishConten.toSaveBlogContent')
  // Blank text is passed over without a message, 201 characters are one too many, and the third
  // text gets as far as the back-end, which refuses it with the text that `saved` holds here.
  for (const [typed, answer] of [
    [' \n', undefined],
    ['猪'.repeat(201), '帖子长度不能大于200'],
    ['50%+1 & #好\n价', saved],
  ]) {
    await typeIn(typed as string)
    await publish()
    await vi.waitFor(() => expect(said()).toBe(answer))
  }
  saved = {}
  // Three calls in a row and one after the success must make a single request. With the refused
  // one, that is two.
  for (const _ of [1, 2, 3]) await publish()
  await vi.waitFor(() => expect(said()).toBe('发布成功'))
  await publish()
  expect(asked.filter(action => action === 'save-blog-content')).toHaveLength(2)
  // The text travels as `encodeURI` leaves it: the percent sign becomes %25 and the line break
  // %0A, while +, & and # stay.
  expect(sent).toEqual({
    blogTagCode: '1020001',
    content: '50%25+1%20&%20#%E5%A5%BD%0A%E4%BB%B7',
    urls: [],
    defaltRange: 'city',
  })
})

it('a post waits for the tags that it can have', async () => {
  answers = { 'save-blog-content': () => ({}) }
  write('sub_discover', { data: { tagId: '1020000' } } as never)
  open(QX_publish_content)
  await vi.waitFor(() => expect(asked).toEqual(['get-tag']))
  await typeIn('卖猪')
  const publish = () => runHere('nearPublishConten.toSaveBlogContent')
  // The tags failed to load at first. The next publishing brings them but saves nothing yet; the
  // one after it saves.
  answers['get-tag'] = () => ({ obj: [pigs] })
  await publish()
  await sees('仔猪')
  expect(asked).not.toContain('save-blog-content')
  await publish()
  await vi.waitFor(() => expect(said()).toBe('发布成功'))
})

// ---- Goods in an article

it('the first of the goods decides which offers an article sells', async () => {
  // A mark with its box inside. The name starts as the bare number, so a box that was not filled
  // can be told by its text.
  const room = (sn: string) =>
    `<div class="qxmall" data-sn="${sn}"><div id="qxmall_good_${sn}"><b class="good_name">${sn}</b><i class="good_price"></i></div></div>`
  const offer = (sn: string) => ({ sn, name: `商品${sn}`, img: '' })
  const productDetail = { price: 12.5, marketPrice: 15 }
  answers = {
    'get-article-detail/3': () => ({
      obj: {
        articleTitle: '好料',
        articleContent: '<p>本月</p>' + room('W1') + room('W2') + room('W3'),
        comments: [],
      },
    }),
    'find-activity/W1,W2,W3': () => ({
      obj: [
        { wmsSku: 'W1', groupon: offer('S1'), fullPresent: offer('P1'), productDetail },
        { wmsSku: 'W2', fullPresent: offer('P2'), productDetail },
      ],
    }),
    'find-rolling-barrages': () => ({ obj: [] }),
  }
  write('choiceness_content', { data: { articleId: 3, activityType: 'bothPossible', index: 0 } } as never)
  open(QX_articleInfo_content)
  // W1 comes first and has a `groupon`, so group offers count for all. W2 has only a gift and W3
  // is not in the answer, so both keep their numbers.
  await sees('商品S112.5元W2W3')
  const tap = (sn: string) => document.querySelector<HTMLElement>(`#qxmall_good_${sn} b`)!.click()
  for (const sn of ['W2', 'W3']) {
    // Without this, the toast for W2 would also pass for that of W3.
    phone.toast.mockClear()
    tap(sn)
    expect(said()).toBe('你所在的区域此商品暂不支持销售')
  }
  tap('W1')
  expect(handed('QX_article_forQxmall').data).toEqual({
    sn: 'S1',
    activityType: 'group_on',
    activityInfo: {},
  })
})

// ---- Conversations

it('a conversation is read backwards, and no message is shown twice when one was sent meanwhile', async () => {
  // Message 41 is not encoded, and a bare percent sign makes `decodeURI` throw. It has to be shown
  // as it is.
  const message = (id: number): ChatMessage => ({
    id,
    chartUserType: 1,
    chartUserName: '客服',
    chartMsg: id === 41 ? '100%' : encodeURI(`第${id}句`),
    createdDate: Date.now(),
  })
  // Newest first, from 45 down to 1, as the pages of 20 are cut from it.
  const all = Array.from({ length: 45 }, (_, i) => message(45 - i))
  answers = {
    'topicAndChartList/4': question => {
      const from = Number(question.get('page')) * 20
      return {
        channelHeader: { itemTitle: '客服', itemUrl: '//evil.test' },
        chartRes: all.slice(from, from + 20),
      }
    },
    openTopicAndChart: () => {
      // The sent message moves all others by one place. The second page then starts with 26, which
      // the first page had already brought.
      all.unshift({ ...message(46), chartUserType: 0 })
      return { obj: all[0] }
    },
  }
  write('Channeldata', { data: { contentId: 4, countUser: 2 } } as never)
  open(dialogueDetails_content)
  const shown = () => [...document.querySelectorAll('article p')].map(line => line.textContent)
  await vi.waitFor(() => expect(shown()).toHaveLength(20))
  // The page shows the oldest on top: 45 to 26 arrived, so 26 is first and 41 stands at position
  // 15.
  expect([shown()[0], shown()[15]]).toEqual(['第26句', '100%'])
  expect(text()).not.toContain('查看详情')
  await typeIn('谢谢')
  await press('发送')
  await vi.waitFor(() => expect(shown()).toHaveLength(21))
  const pull = () => {
    scrollTo(0, 0)
    dispatchEvent(new Event('scroll'))
  }
  pull()
  // 21 were shown. The second page brings 26 to 7, of which 26 is known, so 19 are added.
  await vi.waitFor(() => expect(shown()).toHaveLength(40))
  // The same finger moves on.
  pull()
  // A scroll that follows at once must not load another page. After the pause, the next pull
  // brings the last six, 6 to 1.
  await new Promise(resolve => setTimeout(resolve, 750))
  expect(shown()).toHaveLength(40)
  pull()
  await vi.waitFor(() => expect(shown()).toHaveLength(46))
  expect(new Set(shown()).size).toBe(46)
})

// The limit holds for the encoded text, 1000 characters. 猪 takes nine, so 111 make 999 and fit. 🐖
// takes twelve, too many after 990, and must go whole. Half a surrogate pair is dropped, since
// `encodeURI` throws on it.
it.each([
  ['a'.repeat(1001), 1000],
  ['猪'.repeat(112), 111],
  [`${'a'.repeat(990)}🐖`, 990],
  ['猪\ud83d', 1],
])('a message is cut where it gets too long to be sent: %#', (typed, length) => {
  expect(fitting(typed)).toHaveLength(length)
  expect(() => encodeURI(fitting(typed))).not.toThrow()
})
