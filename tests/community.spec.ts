/*
 * Plays through the feed, the articles and the adviser's thread as a user would, by tapping
 * windows and reading what they show. The feed test needs two people at once, so a second phone
 * with its own browser context joins the first, and each sees what the other has done. Answers to
 * the adviser's thread come from the desk, through a shared helper. Locators are kept in constants
 * and looked up afresh at each use, so one of them serves a window that is closed and opened
 * again.
 */
import type { Browser } from '@playwright/test'
import { answerAtDesk, expect, Phone, test, type System } from './system'

const OWNER = '13800000001'
const OPERATOR = '13800000002'

/** Another person with a phone of their own. */
async function neighbour(browser: Browser, system: System) {
  // A new context shares no cookies or storage with the first phone, so both accounts stay signed
  // in side by side. Whoever asks for a neighbour closes this context at the end.
  const page = await (await browser.newContext()).newPage()
  // Makes navigator.onLine read true in this page, whatever the browser reports. Init scripts act
  // on later page loads only, so this comes before signIn.
  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: true }))
  const phone = new Phone(page, system.address)
  await phone.signIn(OPERATOR)
  return phone
}
const openFeed = (phone: Phone) => phone.on('QX_index_main').getByRole('tab', { name: '发现' }).click()

/** A small red picture. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
)

test('a post with three pictures is liked and commented by a neighbour, until its author deletes it', async ({
  phone,
  browser,
  system,
}) => {
  // The angle brackets and the ampersand must come back as plain characters. Were the tags taken
  // for markup, the text of the card would lack "<b>" and the filters on TEXT would find nothing.
  const TEXT = '出售仔猪 <b>30</b> 头 & 母猪'
  await phone.signIn(OWNER)
  await openFeed(phone)
  const feed = phone.on('QX_discover/content')
  await feed.getByRole('button', { name: '发布' }).click()
  await feed.getByRole('button', { name: '卖/转让' }).click()

  const form = phone.on('QX_publish/content')
  await form.getByLabel('内容').fill(TEXT)
  // Not awaited here: the wait has to be in place before the tap that opens the chooser, and
  // awaiting it now would block that tap.
  const chooser = phone.page.waitForEvent('filechooser')
  await form.getByRole('button', { name: '添加图片' }).click()
  await phone.press('相册文件')
  const files = ['a', 'b', 'c'].map(name => ({ name: `${name}.png`, mimeType: 'image/png', buffer: PICTURE }))
  // Holds each upload back for a second and a half, so that the pictures are still under way when
  // the first tap on 发布 is made and refused.
  await phone.page.route('**/img-upload*', async route => {
    await new Promise(done => setTimeout(done, 1500))
    await route.continue()
  })
  await (await chooser).setFiles(files)
  await phone.on('QX_publish').getByRole('button', { name: '发布' }).click()
  await expect(phone.toast('图片还没有处理完，请稍候')).toBeVisible()
  // Anchored at the start, so that the button 添加图片 is not counted along with the three pictures.
  await expect(form.getByRole('button', { name: /^图片/ })).toHaveCount(3)
  await form.getByRole('button', { name: '肥猪' }).click()
  await phone.on('QX_publish').getByRole('button', { name: '发布' }).click()
  await expect(phone.toast('发布成功')).toBeVisible()
  const card = feed.getByRole('button').filter({ hasText: TEXT })
  await expect(card.locator('[loading=lazy]')).toHaveCount(3)
  await expect(card.getByText('肥猪')).toBeVisible()

  const other = await neighbour(browser, system)
  await openFeed(other)
  const theirs = other.on('QX_discover/content').getByRole('button').filter({ hasText: TEXT })
  await theirs.click()
  const post = other.on('QX_nearInfo/content')
  await post.getByRole('button', { name: '点赞' }).click()
  // The line break and the signs %, +, = and # have a meaning of their own in encoded requests.
  // The second line is looked for unchanged below, so a plus turned into a space, for example,
  // would fail the test.
  await post.getByPlaceholder('说点什么…').fill('多少钱一斤？\n50%+1=好#')
  await post.getByRole('button', { name: '发送' }).click()
  await expect(post.getByText('评论 (1条)')).toBeVisible()
  await expect(post.getByText('50%+1=好#')).toBeVisible()
  // The neighbour did not write the post and gets no 更多 button, which is the one the author later
  // deletes it through.
  await expect(other.on('QX_nearInfo').getByRole('button', { name: '更多' })).toHaveCount(0)
  await other.leave('QX_nearInfo')
  await expect(theirs.getByLabel('点赞')).toHaveText('1')
  await expect(theirs.getByLabel('评论')).toHaveText('1')

  // The author's feed was opened before the comment came in, so it is left and opened again before
  // the notice of new comments is looked for.
  await phone.leave('QX_discover')
  await openFeed(phone)
  await feed.getByRole('button', { name: /收到\d+条评论/ }).click()
  const received = phone.on('QX_discoverMsgList/content')
  await received.getByText('多少钱一斤？').click()
  await expect(phone.on('QX_nearInfo/content').getByText('评论 (1条)')).toBeVisible()
  await phone.leave('QX_nearInfo')
  await phone.leave('QX_discoverMsgList')
  // Reading the list of received comments uses up the notice, so it must be gone once that window
  // is closed.
  await expect(feed.getByText(/收到\d+条评论/)).toHaveCount(0)

  await card.click()
  await phone.on('QX_nearInfo').getByRole('button', { name: '更多' }).click()
  await phone.on('QX_nearInfo/content').getByRole('button', { name: '删除' }).click()
  await phone.press('删除')
  await expect(phone.toast('删除成功')).toBeVisible()
  // Waits for another post first. A feed that is still empty would also have no such card, and the
  // count of zero would prove nothing.
  await expect(feed.getByRole('button').filter({ hasText: '今天降温' })).toBeVisible()
  await expect(card).toHaveCount(0)
  // The neighbour's feed was not loaded again and still shows the card, so the tap leads to a post
  // that no longer exists.
  await theirs.click()
  await expect(other.toast('该信息已被删除')).toBeVisible()
  // This context was made by neighbour and not by the test's own fixtures, so it is closed by
  // hand.
  await other.page.context().close()
})

test('an article is read, commented and shared, and the goods of another one lead on', async ({ phone }) => {
  await phone.signIn(OWNER)
  await openFeed(phone)
  const feed = phone.on('QX_discover/content')
  await feed.getByRole('tab', { name: '专题 文章' }).click()
  await feed.getByText('每天三分钟，把猪场记录记全').click()
  const article = phone.on('QX_articleInfo/content')
  await article.getByPlaceholder('说点什么...').fill('有用')
  await article.getByRole('button', { name: '发送' }).click()
  await expect(article.getByText('评论 (1条)')).toBeVisible()
  await phone.on('QX_articleInfo').getByRole('button', { name: '更多' }).click()
  await article.getByRole('button', { name: '文章分享' }).click()
  await expect(phone.on('QX_articleInfo/QX_sharePop').getByText('微信好友')).toBeVisible()
  await phone.on('QX_articleInfo/QX_sharePop').getByRole('button', { name: '关闭' }).click()
  await phone.leave('QX_articleInfo')

  await phone.page.evaluate(() => localStorage.setItem('indexFor_QX_mall', '{"data":{}}'))
  await phone.openWindow('choiceness', 'QX_choiceness')
  const curated = phone.on('choiceness/content')
  await curated.getByText('示例商品：本月随单有礼').click()
  // The first article was closed above. The same locator now finds the one that the curated goods
  // have opened in the window of that name.
  await article.getByRole('heading', { name: '示例哺乳母猪料' }).click()
  await expect(phone.on('good_detail/content').getByText('示例哺乳母猪料').first()).toBeVisible()
})

test('a question to the adviser is answered at the desk, and the home shell counts the answer until it is read', async ({
  phone,
  system,
}) => {
  await phone.signIn(OWNER)
  const shell = phone.on('QX_index_main')
  await shell.getByRole('button', { name: '消息' }).click()
  const list = phone.on('dialogue/content')
  await list.getByText('丰栏客服信息').click()
  const thread = phone.on('dialogueDetails/content')
  await thread.getByPlaceholder('说点什么...').fill('仔猪"拉稀"怎么办？')
  await thread.getByRole('button', { name: '发送' }).click()
  // Double quotes that are typed show up as single ones in the thread.
  await expect(thread.getByText("仔猪'拉稀'怎么办？")).toBeVisible()
  await thread.getByText('查看详情').click()
  await phone.leave('dialogueIntro')
  await phone.leave('dialogueDetails')

  // The thread is closed before the desk answers, so the answer arrives unread and the badge has
  // one to count.
  await answerAtDesk(phone, system, 'channel', '先补液，再联系兽医。')
  await phone.leave('dialogue')
  const badge = shell.getByRole('button', { name: '消息' }).getByText('1')
  await expect(badge).toBeVisible()
  await shell.getByRole('button', { name: '消息' }).click()
  await expect(list.getByText('先补液，再联系兽医。')).toBeVisible()
  await list.getByText('丰栏客服信息').click()
  await expect(thread.getByText('先补液，再联系兽医。')).toBeVisible()
  await phone.leave('dialogueDetails')
  await phone.leave('dialogue')
  // The shell must be drawn before the badge is found missing, since a shell not yet there has no
  // badge either.
  await expect(shell.getByText('首页').first()).toBeVisible()
  await expect(badge).toHaveCount(0)
})
