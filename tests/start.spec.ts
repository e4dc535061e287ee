/*
 * Follows accounts through registration, log-in, log-out and loss of the password, and helpers
 * through invitation and removal. The pages are worked through Phone, while System supplies the
 * text-message codes from the server's output and asks the back-end directly whether a token,
 * password or role really holds. Tests that change an account use a number of their own, since the
 * sample accounts serve other tests of the same worker. What stays in the browser's storage
 * between two log-ins matters in many of them.
 */
import { expect, test, type Phone } from './system'

// Setting up a farm picks its region on a map, which is filled in from the phone's position;
// without this permission the region would stay open.
test.use({ geolocation: { latitude: 28.25, longitude: 113.08 }, permissions: ['geolocation'] })

/**
 * Storage keys that belong to the account; a log-out has to remove each of them.
 */
const ACCOUNT_KEYS = [
  'mytoken',
  'pigfarm',
  'UserInfo',
  'userInfo',
  'defaultAccount',
  'totalEventData',
  'userId',
]
/**
 * The spread turns the storage into a plain object, which can be handed from the page to the test.
 * It is a snapshot: later changes need another call.
 */
const stored = (phone: Phone) => phone.page.evaluate(() => ({ ...localStorage }))

const home = (phone: Phone) => phone.on('QX_index_main').getByText('首页').first()

// The handler stays for the whole test, as the import question may cover a button at any step.
// Each test has a new page and so needs it again.
test.beforeEach(({ phone }) => phone.declineImport())

test('a new user registers with a code from a text message, sets the farm up and comes home', async ({
  phone,
  system,
}) => {
  const mobile = '13900000001'
  await phone.enter()
  await phone.on('QX_login/content').getByText('注册新用户').click()
  const form = phone.on('QX_register/content')
  await form.getByPlaceholder('请输入您手机号').fill(mobile)
  // The field drops the hyphen but keeps the underscore: pig-farm_123 becomes pigfarm_123, and
  // that is what has to be repeated below.
  await form.getByPlaceholder('请设置您的密码').fill('pig-farm_123')
  await expect(form.getByPlaceholder('请设置您的密码')).toHaveValue('pigfarm_123')
  await form.getByPlaceholder('请确认您的密码').fill('pigfarm')
  await form.getByText('获取验证码').click()
  await expect(form.getByText(/重新发送\(\d+\)/)).toBeVisible()
  await form.getByPlaceholder('请输入短信验证码').fill(await system.codeFor(mobile))
  await form.getByRole('button', { name: '注册' }).click()
  await expect(phone.toast('两次密码不一致')).toBeVisible()
  await form.getByPlaceholder('请确认您的密码').fill('pigfarm_123')
  await form.getByPlaceholder('请确认您的密码').press('Enter')

  await phone.setUpFarm()
  // A new farm is led to the import of its herd, and may leave it for later.
  await phone.on('addpig').getByRole('button', { name: '关闭' }).click()
  await expect(home(phone)).toBeVisible()
  await expect(phone.page.locator('iframe[data-page="QX_register"]')).toHaveCount(0)
})

test('a session lasts until the log-out, which leaves nothing of the account', async ({ phone, system }) => {
  await phone.enter()
  await phone.logIn('13800000001')
  await expect(home(phone)).toBeVisible()
  // Loads the app anew in the same browser storage; the home tab must follow without another
  // log-in.
  await phone.enter()
  await expect(home(phone)).toBeVisible()

  // Read before the log-out, which removes it from the storage; it is needed afterwards to ask the
  // back-end about the ended session.
  const { mytoken } = await stored(phone)
  await phone.openWindow('QX_userset')
  await phone.on('QX_userset').getByText('注销').click()
  await phone.press('确定')
  await expect(phone.on('QX_login/content').getByPlaceholder('请输入您手机号')).toHaveValue('')
  // The log-in form may show before the back-end has ended the session, hence the polling. Result
  // 0 means that the old token is no longer accepted.
  await expect.poll(async () => (await system.request('/api/uic/UserLogin.json', mytoken, {})).result).toBe(0)
  await expect(phone.page.locator('iframe[data-page="QX_index_main"]')).toHaveCount(0)
  const left = await stored(phone)
  expect(ACCOUNT_KEYS.filter(key => key in left)).toEqual([])
  expect(JSON.stringify(left)).not.toContain('13800000001')
  await phone.enter()
  await expect(phone.on('QX_login/content').getByText('注册新用户')).toBeVisible()
})

test('what was not saved before the log-out is sent once its person is back, and never by another one', async ({
  phone,
}) => {
  // While this is true the message can't get through. The route reads it at each request, so one
  // route serves both the cut and the restored connection.
  let isCut = true
  const sent: string[] = []
  await phone.page.route('**/openTopicAndChart*', route => {
    if (isCut) return route.abort()
    const { token } = route.request().headers()
    // Keeps under whose token each request went out, which is what the last line compares.
    if (token) sent.push(token)
    return route.continue()
  })
  await phone.enter()
  await phone.logIn('13800000001')
  await phone.on('QX_index_main').getByRole('button', { name: '消息' }).click()
  await phone.on('dialogue/content').getByText('丰栏客服信息').click()
  const talk = phone.on('dialogueDetails/content')
  await talk.getByPlaceholder('说点什么...').fill('母猪不吃料')
  await talk.getByRole('button', { name: '发送' }).click()
  await expect(phone.toast('发送失败')).toBeVisible()

  // Logs out, logs in as the given account and gives back the question asked at the log-out, which
  // tells how many entries are unsaved.
  const change = async (mobile: string) => {
    await phone.openWindow('QX_userset')
    await phone.on('QX_userset').getByText('注销').click()
    const question = await phone.page.locator('.dialog p').innerText()
    await phone.press('确定')
    // Only after the log-out is confirmed, so that the message is still unsent when the account
    // changes.
    isCut = false
    await phone.logIn(mobile)
    await expect(home(phone)).toBeVisible()
    return question
  }
  expect(await change('13800000002')).toMatch('还有1条没有保存')
  // The waiting message belongs to the first account, so the second one is asked the plain
  // question without a count.
  expect(await change('13800000001')).toBe('您确认注销吗?')
  // Exactly one request, under the token of the first account's new session: nothing went out
  // while the second account was logged in, and nothing went twice.
  await expect.poll(() => sent).toEqual([(await stored(phone)).mytoken])
})

test('whoever logs in after an expired session finds nothing of the last account', async ({ phone }) => {
  // Names the open windows without their popovers: QX_userset/content counts as QX_userset. The
  // Set below then merges the repeats.
  const windows = () =>
    phone.page
      .locator('iframe[data-page]')
      .evaluateAll(frames => frames.map(frame => frame.getAttribute('data-page')!.split('/')[0]))
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pigfarm_manage')
  await expect(phone.on('QX_pigfarm_manage/content').getByLabel('猪场名称')).not.toHaveValue('')
  // A token the back-end doesn't know stands for an expired session; the next window that asks for
  // data runs into it.
  await phone.page.evaluate(() => localStorage.setItem('mytoken', 'expired'))
  await phone.openWindow('QX_SubAcct')
  await phone.press('好的')

  await phone.logIn('13800000003')
  await expect(home(phone)).toBeVisible()
  await expect.poll(async () => new Set(await windows())).toEqual(new Set(['root', 'QX_index_main']))
  await phone.openWindow('QX_userset')
  await phone.on('QX_userset').getByText('注销').click()
  await phone.press('确定')
  await expect(phone.on('QX_login/content').getByPlaceholder('请输入您的密码')).toHaveValue('')
})

test('who forgets the password is led to a new one by the fourth wrong try', async ({ phone, system }) => {
  const mobile = '13900000002'
  await system.register(mobile)
  await phone.enter()
  const reset = phone.on('QX_user_retrieve/content')
  // Before each of the four tries the reset form must be absent, so three wrong ones don't open
  // it: it may appear only after the fourth.
  for (let wrong = 1; wrong <= 4; wrong++) {
    await expect(reset.getByText('提交')).toHaveCount(0)
    await phone.logIn(mobile, `wrong${wrong}`)
    await expect(phone.toast('密码不正确')).toBeVisible()
    // Without this wait the next round could take the old toast for its own.
    await expect(phone.toast('密码不正确')).toBeHidden()
  }
  await expect(reset.getByPlaceholder('请输入您的手机号')).toHaveValue(mobile)
  await reset.getByPlaceholder('输入短信验证码').fill(await system.codeFor(mobile))
  // Nine characters with spaces and Chinese signs; the log-in at the end shows that they were
  // stored as typed.
  await reset.getByPlaceholder('请设置8-20位新密码').fill('neu 密码 12')
  await reset.getByRole('button', { name: '提交' }).click()
  await phone.press('知道了')
  await expect(phone.on('QX_login/content').getByPlaceholder('请输入您的密码')).toHaveValue('')
  expect((await system.login(mobile, 'neu 密码 12')).result).toBe(1)
})

test("the messenger's user gives a number once and is known from then on", async ({ phone, system }) => {
  const mobile = '13900000003'
  await phone.enter()
  const entry = phone.on('QX_login/content').getByLabel('微信登录')
  await entry.click()
  await phone.page.getByRole('button', { name: '允许' }).click()
  const form = phone.on('QX_bindingphone/content')
  await form.getByPlaceholder('请输入您的手机号').fill(mobile)
  await form.getByText('获取验证码').click()
  await expect(form.getByText(/\d+秒后重新获取/)).toBeVisible()
  await form.getByPlaceholder('输入短信验证码').fill(await system.codeFor(mobile))
  await form.getByRole('button', { name: '绑定手机号' }).click()
  await expect.poll(async () => (await stored(phone)).defaultAccount).toBe(mobile)

  // The phone forgets everything, so only the back-end can still know which number belongs to the
  // messenger's user. The form for the number is passed over this time, and the account is stored
  // again.
  await phone.page.evaluate(() => localStorage.clear())
  await phone.enter()
  await entry.click()
  await phone.page.getByRole('button', { name: '允许' }).click()
  await expect(phone.on('QX_pigfarm_manage/content').getByLabel('猪场名称')).toBeVisible()
  expect((await stored(phone)).defaultAccount).toBe(mobile)

  // After a log-out the phone may be in other hands.
  await phone.openWindow('QX_userset')
  await phone.on('QX_userset').getByText('注销').click()
  await phone.press('确定')
  await entry.click()
  await phone.page.getByRole('button', { name: '允许' }).click()
  await expect(form.getByPlaceholder('请输入您的手机号')).toHaveValue('')
})

test('the owner invites a helper, gives another role and ends the help', async ({ phone, system }) => {
  const mobile = '13900000004'
  await phone.signIn('13800000001')
  await phone.on('QX_index_main').getByText('我的').click()
  await phone.on('QX_index_main/QX_me_content').getByText('子账号管理').click()
  const list = phone.on('QX_SubAcct/content')
  await list.getByText('添加账号').click()
  const form = phone.on('QX_SubAcctAdd/content')
  await form.getByPlaceholder('被邀请人手机号').fill(mobile)
  await form.getByText('发送邀请码').click()
  await form.getByPlaceholder('请输入短信邀请码').fill(await system.codeFor(mobile))
  await form.getByText('观察员', { exact: true }).click()
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await phone.press('知道了')

  const helper = list.locator('.van-cell', { hasText: mobile })
  // The helper's first password is sent by text message, so it is read from the server's output.
  // The dot doesn't match a line break, which keeps the match within one message.
  const password = system.output.match(new RegExp(`to ${mobile}: .*登录密码是 (\\w+)`))![1]
  // Logs in anew at each call, so it reports the role that the back-end holds and not the one that
  // the list shows.
  const role = async () => (await system.login(mobile, password)).Role[0].role_code
  expect(await role()).toBe('ORG_PIG_VIEW')
  await helper.getByText('观察员').click()
  await list.getByRole('menuitem', { name: '操作员' }).click()
  await expect(helper.getByText('操作员')).toBeVisible()
  expect(await role()).toBe('ORG_PIG_OPR')

  await helper.getByLabel('删除').click()
  await phone.press('确定')
  await expect(helper.getByText('已移除')).toBeVisible()
  expect((await system.login(mobile, password)).UnitId).toBe('')
})
