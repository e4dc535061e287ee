/*
 * Walks through the app in WebKit, against a farm of its own. The `safari` fixture starts the
 * back-end, then the browser, and ends them in reverse order after the test. The test goes back
 * window by window, enters a mating and compares the home tab's figure before and after it.
 */
import { findWebKit, WEBKIT_NEEDED } from '../scripts/webkit.mjs'
import { PASSWORD, System, test as base } from './system'
import { WebKit } from './webkit'

const test = base.extend<{ safari: WebKit }>({
  // eslint-disable-next-line no-empty-pattern
  safari: async ({}, use, info) => {
    // The figures of its farm are its own.
    const system = new System()
    await system.start()
    const safari = await WebKit.start()
    await safari.open(system.address)
    await use(safari)
    // The picture needs the living session, so it is taken before `end`.
    if (info.error) await info.attach('Safari', { body: await safari.picture(), contentType: 'image/png' })
    await safari.end()
    await system.end()
  },
})
test.skip(!findWebKit(), WEBKIT_NEEDED)

test('Safari: back closes one window at a time, and the home tab counts a mating that was just entered', async ({
  safari,
}) => {
  test.slow()
  await safari.tap('root', '点击进入')
  await safari.type('QX_login/content', '请输入您手机号', '13800000001')
  await safari.type('QX_login/content', '请输入您的密码', PASSWORD)
  await safari.tap('QX_login/content', '登录')

  const home = 'QX_index_main/QX_index_content'
  await safari.find(home, '46头妊娠期')
  await safari.tap(home, '总母猪数')
  await safari.tap('QX_pig_search/content', '详情')
  await safari.find('QX_pig_info/content', '耳标号')
  await safari.back()
  // The list must still be there: one step back has closed the details alone.
  await safari.find('QX_pig_search/content', '详情')
  await safari.back()

  await safari.tap('QX_index_main', '管理')
  await safari.tap('QX_index_main/QX_manage_content', '配种记录')
  await safari.tap('QX_pig_BreedList/content', '添加记录')
  const form = 'QX_pig_BreedAdd/content'
  await safari.tap(form, '母猪耳标')
  await safari.tap('QX_pig_search/content', '选中')
  await safari.tap(form, '转入栋舍')
  await safari.tap('QX_pig_BreedAdd/QX_readWritePop', '妊娠1舍')
  await safari.type(form, '公猪耳标', 'B7')
  await safari.tap(form, '保存')
  // This dialog is in the outer document, not in a frame.
  await safari.tap('', '稍后')
  await safari.find('QX_pig_BreedList/content', 'B7')
  await safari.back()
  await safari.tap('QX_index_main', '首页')
  // One more than the 46 at the start, without the app being opened anew.
  await safari.find(home, '47头妊娠期')
})
