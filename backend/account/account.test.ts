/*
 * Sends injected HTTP requests to an in-memory style of back-end and checks the answers, the texts
 * sent and now and then the database rows. `phone()` supplies the usual helpers: a code is asked
 * for, `texted()` cuts it out of the last entry in `back.told`, and the next request hands it in.
 * Sessions travel in the `token` header. `back.wait` lets time pass without real waiting, which is
 * how limits and expiries are tested. A test builds its own back-end, so state is shared only
 * between the steps of one test, and their order matters.
 */
import { expect, it } from 'vitest'
import { PigKind } from '@contract/codes'
import { testBackend } from '../core/testing'
import { herd } from '../herd'
import { account } from '.'

/** A back-end and a phone on which nobody is logged in. */
function phone() {
  // Only the account service is mounted here. The test that needs pigs builds its own back-end
  // with `herd` as well.
  const back = testBackend([account])
  // Gives back just the parsed body, so the tests judge an answer by its `result` and `msg`, not
  // by its HTTP status.
  const post = async (url: string, payload: object, headers = {}) =>
    (await back.app.inject({ method: 'POST', url: `/api/uic/${url}.json`, payload, headers })).json()
  const get = async (url: string) => (await back.app.inject(url)).json()
  /** The latest text message with digits or letters that somebody has to type in. */
  const texted = () => /\w{6,}$|\d{6,}(?=，)/.exec(back.told.at(-1)!)![0]
  // Registers in two steps, since a number must first be sent a code of type 1. `texted()` reads
  // the latest message, so nothing else may be texted between the two requests.
  async function register(mobile: string, password = 'barn_door1') {
    await get(`/api/uic/SendCode.json?mobile=${mobile}&type=1`)
    return post('UserRegister', { mobile, password, key: texted() })
  }
  return { back, post, get, texted, register }
}

/**
 * The form of a farm that does not exist yet, hence the empty `unitId`. The longitude is a string
 * while the latitude is a number, so both ways of sending a coordinate are tried.
 */
const farm = {
  unitName: '青山猪场',
  provinceName: '湖南省',
  cityName: '长沙市',
  districtName: '浏阳市',
  address: '大瑶镇1号',
  latitude: 28.1,
  longitude: '113.6',
  contactName: '李四',
  unitId: '',
}

it('logs in by password or by a live session, and says why it does not', async () => {
  const { back, post, register } = phone()
  const { token } = await register('13700000001')
  const right = { mobile: '13700000001', password: 'barn_door1' }
  // With both fields empty the log-in rests on the `token` header alone.
  const byToken = { mobile: '', password: '' }

  expect(await post('UserLogin', right)).toMatchObject({ result: 1, mobile: '13700000001', UnitId: '' })
  // The same token comes back: the session is carried on, not replaced by a new one.
  expect(await post('UserLogin', byToken, { token })).toMatchObject({ result: 1, token })
  expect(await post('UserLogin', { ...right, mobile: '13700000002' })).toEqual({
    result: 0,
    msg: '该手机号尚未注册',
  })
  // Without a token the empty form is answered as an expired session, not as a number that is
  // unknown.
  expect(await post('UserLogin', byToken)).toEqual({ result: 0, msg: '登录已过期，请重新登录' })
  // Sixty days without use, after which the token that worked above is refused.
  back.wait(60 * 86_400_000)
  expect(await post('UserLogin', byToken, { token })).toMatchObject({ result: 0 })
})

/** Where the proxy of this machine is asked. */
const HOME = '127.0.0.1:8300'

// Each row names the senders that must be counted as one, and the host they ask for. The three
// IPv6 addresses share their first three groups, 2001:db8:0, because `::` in the last stands for a
// single zero group. The address used further down, 2001:db8:1::1, differs in the third group and
// so counts as somebody else. In the last row the addresses have nothing in common but the foreign
// host.
it.each([
  ['one address', ['10.0.0.1'], HOME],
  ['one customer', ['2001:db8:0:1::1', '2001:db8:0:2:abcd::', '2001:db8::1:2:3:4:5'], HOME],
  ['one address written in two ways', ['10.0.0.1', '::ffff:10.0.0.1'], HOME],
  ['a page of another site, whomever it names', ['10.0.0.1', '10.0.0.2', '10.0.0.3'], 'evil.test:8300'],
])('stops who guesses passwords from %s, but locks nobody out from elsewhere', async (_, senders, host) => {
  const { back, register } = phone()
  const [first, second] = ['13700000001', '13700000002']
  await register(first)
  await register(second)
  const logIn = async (sender: string, mobile: string, password = 'barn_door1', host = HOME) => {
    const answer = await back.app.inject({
      method: 'POST',
      url: '/api/uic/UserLogin.json',
      payload: { mobile, password },
      // A proxy on this machine names the sender behind what he has claimed himself.
      headers: { host, 'x-forwarded-for': `1.2.3.4, ${sender}` },
    })
    // An empty `msg` means that the log-in succeeded.
    return answer.json().msg
  }
  const stopped = '尝试次数过多，请15分钟后再登录'

  // The guesses go round the senders in turn. With three senders they make 4, 3 and 3 guesses, so
  // a count kept for single addresses would not reach ten and the next expectation would fail.
  for (let guess = 0; guess < 10; guess++)
    expect(await logIn(senders[guess % senders.length], first, `guess${guess}`, host)).toBe('密码不正确')
  // `undefined` selects the default, which is the right password: once stopped, even that is
  // refused.
  expect(await logIn(senders[0], first, undefined, host)).toBe(stopped)
  // The stop holds for this sender together with this number. The same sender still gets into the
  // second account, and another sender still gets into the first.
  expect([await logIn(senders[0], second, undefined, host), await logIn('2001:db8:1::1', first)]).toEqual([
    '',
    '',
  ])
  // One millisecond past the quarter of an hour, so the test does not depend on how the exact
  // boundary is treated.
  back.wait(15 * 60_000 + 1)
  expect(await logIn(senders[0], first, undefined, host)).toBe('')
})

// These requests come from one address, as from a shared connection. Together they make 30 wrong
// attempts, far more than the ten that stop a sender above, but only six for one number. A limit
// on the address alone would shut out the later people.
it('five people of a farm get in who all mistype their passwords six times', async () => {
  const { post, register } = phone()
  for (const mobile of [1, 2, 3, 4, 5].map(number => `1370000000${number}`)) {
    await register(mobile)
    const logIn = (password: string) => post('UserLogin', { mobile, password })
    for (let times = 0; times < 6; times++) expect(await logIn('barn door')).toMatchObject({ result: -2 })
    expect(await logIn('barn_door1')).toMatchObject({ result: 1 })
  }
})

it('whoever logs in many times at once holds up nobody', async () => {
  const { post, register } = phone()
  const [busy, other] = ['13700000001', '13700000002']
  await register(busy)
  await register(other)
  // Filled as the answers arrive, so it holds the order of finishing, not that of sending.
  const order: string[] = []
  const logIn = async (mobile: string) => {
    expect(await post('UserLogin', { mobile, password: 'barn_door1' })).toMatchObject({ result: 1 })
    order.push(mobile)
  }
  // The other number is sent last, behind twelve log-ins of the busy one, and must still finish
  // among the first three. Serving the requests strictly in order of arrival would put it at index
  // 12.
  await Promise.all([...Array(12).fill(busy), other].map(logIn))
  expect(order.indexOf(other)).toBeLessThan(3)
})

it('a number that is tried out does not tell for long whether it has an account', async () => {
  const { back, post, get, register } = phone()
  await register('13700000001')
  const logIn = async (mobile: number | string) =>
    (await post('UserLogin', { mobile: String(mobile), password: 'guess' })).msg
  const reset = async (mobile: string) => (await get(`/api/uic/SendCode?mobile=${mobile}&type=2`)).msg
  // Nineteen different numbers without an account: the factor 10,000 changes the middle digits, as
  // in 13800000001, 13800010001 and so on. The request for a reset code after the loop makes the
  // twentieth disclosure.
  for (let number = 0; number < 19; number++)
    expect(await logIn(13_800_000_001 + number * 10_000)).toBe('该手机号尚未注册')
  expect(await reset('13800000001')).toBe('该手机号尚未注册')
  // From now on the unknown number gets the same answer as the registered one, so the wording no
  // longer tells them apart.
  expect([await logIn('13800000001'), await logIn('13700000001')]).toEqual(['密码不正确', '密码不正确'])
  back.wait(60_000)
  // Asking for a reset code has to look alike for both numbers too, although one of them has no
  // account.
  expect([await reset('13800000001'), await reset('13700000001')]).toEqual(['', ''])

  const [owner, other] = [back.login(), back.login()]
  // Puts a second person on the other farm. An owner who is alone on an empty farm could be
  // invited, and the refusal expected below would not come.
  back.login('ORG_PIG_OPR', other.farm)
  const invite = async () => (await owner.get(`/api/uic/SendCodeNew?mobile=${other.mobile}`)).msg
  // A hundred refusals still give the reason. The 101st request meets the daily limit, which hides
  // it.
  for (let times = 0; times < 100; times++) expect(await invite()).toContain('该手机号已属于其他猪场')
  expect(await invite()).toBe('获取验证码次数过多，请明天再试')
})

it('a log-out ends its session and no other', async () => {
  const { post, register } = phone()
  const mobile = '13700000001'
  const { token } = await register(mobile)
  // A second session of the same account, open beside the first, to show that the log-out is not
  // applied to the account as a whole.
  const other = (await post('UserLogin', { mobile, password: 'barn_door1' })).token
  expect(await post('UserLogout', {}, { token })).toMatchObject({ result: 1 })
  expect(await post('UserLogin', {}, { token })).toMatchObject({ result: 0 })
  expect(await post('UserLogin', {}, { token: other })).toMatchObject({ result: 1 })
})

it('takes a new user from the code to a farm with houses, and makes that farm once', async () => {
  const { back, register } = phone()
  const { token } = await register('13700000001')
  // Posts when there is a payload and otherwise gets, with the session of the new user either way.
  const send = async (url: string, payload?: object) =>
    (await back.app.inject({ method: payload ? 'POST' : 'GET', url, payload, headers: { token } })).json()

  // The trailing `&` and the empty `unitId` are part of the test: such a query must still be read,
  // and a user without a farm gets an empty list, not an error.
  expect((await send('/api/pigrecord/ListUnits.json?unitId=&')).data).toEqual([])
  const first = await send('/api/pigrecord/UpdateUnits.json', farm)
  // Sent again with an empty `unitId`, as after a lost answer. It must change the contact of the
  // farm just made and return the same id.
  const again = await send('/api/pigrecord/UpdateUnits.json', { ...farm, contactName: '王五' })
  expect([first.result, again.data]).toEqual([1, first.data])
  expect((await send('/api/pigrecord/ListUnits.json')).data).toMatchObject([
    { unitName: '青山猪场', contactName: '王五', stateName: '湖南省' },
  ])
  expect(await send('/api/uic/UserLogin.json', {})).toMatchObject({
    UnitId: first.data,
    Address: '大瑶镇1号',
    maxDays: { weaning: 21 },
  })
  // Counts a table's rows. Since the creation was sent twice, a second farm would show here as
  // doubled numbers, such as 12 houses in place of 6.
  const rows = (table: string) => back.ctx.db.prepare(`select count(*) from ${table}`).pluck().get()
  expect(['farm', 'house', 'pen', 'reminder', 'vaccine', 'message'].map(rows)).toEqual([1, 6, 20, 8, 10, 1])
  // The form sends no code for the district; this one is worked out on the server from the place.
  expect(back.ctx.db.prepare('select region from farm').pluck().get()).toBe('430181')
})

it('keeps the cycle days within what a sow can do, and names the fields at fault', async () => {
  const owner = testBackend([account]).login()
  const days = {
    lactationDays: 28,
    daysAfterLactation: 5,
    childCareDays: 70,
    fattenDays: 160,
    estrusBreedingDays: 200,
    pregnantDays: 114,
  }
  // Differs from `days` in two fields. With it as `shown`, the first form below counts as a change
  // from 21 to 28 and from 160 to 200, and the other fields as untouched.
  const usual = { ...days, lactationDays: 21, estrusBreedingDays: 160 }
  const set = (change: object, shown = days) =>
    owner.post('/api/pigrecord/updateUnitsBreedingTemp.json', { ...days, ...change, shown })
  expect(await set({}, usual)).toMatchObject({ result: 1, data: owner.farm })
  // Both values are out of range, and both fields are named, so the form can mark them together.
  expect(await set({ lactationDays: 20, fattenDays: 171 })).toMatchObject({
    result: 0,
    data: [{ errField: 'lactationDays' }, { errField: 'fattenDays' }],
  })
  // The form cannot mark this field, so the refusal comes with an empty list and only its message
  // tells the fault.
  expect(await set({ pregnantDays: 120 })).toMatchObject({ result: 0, data: [] })
  const [{ unitDays }] = (await owner.get('/api/pigrecord/ListUnits.json')).data
  // Still 28 from the first form: the refused ones have written nothing. Point 90 carries the days
  // until weaning.
  expect(unitDays).toContainEqual({ point_id: 90, interval_start_days: 28 })
})

it('an invited helper works on the farm until the owner removes him', async () => {
  const { back, post, texted } = phone()
  const owner = back.login()
  const mobile = '13700000009'
  const invite = { subAccount: mobile, roleCode: 'ORG_PIG_OPR' }

  await owner.get(`/api/uic/SendCodeNew.json?mobile=${mobile}&type=1&oldMobile=${owner.mobile}`)
  // Kept at once, because the next successful step texts the helper a password and `texted()`
  // would then return that.
  const inviteCode = texted()
  expect(await owner.post('/api/uic/subAccountRegister.json', { ...invite, inviteCode: 'x' })).toEqual({
    result: 0,
    msg: '邀请码不正确',
  })
  expect(await owner.post('/api/uic/subAccountRegister.json', { ...invite, inviteCode })).toMatchObject({
    result: 1,
  })
  // The account is made for the helper, who learns his password from this message. It stands at
  // the end of the text, which is the first of the two patterns in `texted`.
  const password = texted()
  const helper = await post('UserLogin', { mobile, password })
  expect(helper).toMatchObject({ UnitId: owner.farm, Role: [{ role_code: 'ORG_PIG_OPR' }] })
  // Takes whoever invites as an argument, since the refusal differs between the helper's own farm
  // and a stranger's.
  const inviteAgain = (from: { get: typeof owner.get }) => from.get(`/api/uic/SendCodeNew?mobile=${mobile}`)
  expect([(await inviteAgain(owner)).msg, (await inviteAgain(back.login())).msg]).toEqual([
    '该手机号已在您的猪场',
    '该手机号已属于其他猪场，请先由该猪场的管理员删除这个子账号',
  ])
  // A helper must not be able to remove the owner.
  expect(await post('subAccountDel', { subAccount: owner.mobile }, { token: helper.token })).toMatchObject({
    result: 0,
  })

  await owner.post('/api/uic/subAccountUpdate.json', { subAccount: mobile, newRoleCode: 'ORG_PIG_VIEW' })
  expect((await owner.post('/api/uic/subAccountList.json', { pageIndex: 1, pageSize: 100 })).data).toEqual({
    result: [{ subAccount: mobile, roleCode: 'ORG_PIG_VIEW', roleName: '观察员' }],
  })
  await owner.post('/api/uic/subAccountDel.json', { subAccount: mobile })
  // The session he opened before his removal is no longer accepted.
  expect(await post('VerifyPassword', { password: '' }, { token: helper.token })).toMatchObject({
    result: -1,
  })
  // The history names the role he had last, not the one he was invited with.
  expect((await owner.post('/api/uic/oprHistoryList.json')).historyList).toEqual([
    { description: `${mobile} 观察员` },
  ])

  // He is told so, and may come back, though he has founded a farm by mistake.
  const { token, msg } = await post('UserLogin', { mobile, password })
  expect(msg).toContain('您已不在猪场')
  const headers = { token }
  await back.app.inject({ method: 'POST', url: '/api/pigrecord/UpdateUnits.json', payload: farm, headers })
  // He now has a farm of his own, so the log-in leads there.
  expect((await post('UserLogin', { mobile, password })).UnitId).not.toBe(owner.farm)
  // A minute has to pass before another code is asked for the same number.
  back.wait(60_000)
  expect(await inviteAgain(owner)).toMatchObject({ result: 1 })
  await owner.post('/api/uic/subAccountRegister.json', { ...invite, inviteCode: texted() })
  // The old password still holds after his return, and the notice is gone because it is given only
  // to somebody without a farm.
  expect(await post('UserLogin', { mobile, password })).toMatchObject({ UnitId: owner.farm, msg: '' })
})

it('who has tried the app alone joins the family as soon as no pig and nobody else is on his own farm', async () => {
  const back = testBackend([account, herd])
  const [family, alone, friend] = [back.login(), back.login(), back.login('ORG_PIG_OPR', 0)]
  // Returns the code when the invitation succeeds and the reason when it does not, so a test can
  // compare either. It lets a minute pass first, to keep the wait between codes from being the
  // reason.
  const invite = async () => {
    back.wait(60_000)
    const { result, msg } = await family.get(`/api/uic/SendCodeNew?mobile=${alone.mobile}`)
    return result === 1 ? /\d{6}(?=，)/.exec(back.told.at(-1)!)![0] : msg
  }
  const pigsFirst = '该手机号已属于其他猪场，请对方先把那里的猪全部记入“离场记录”'

  // A sow with nine piglets at her side. Both she and they have to leave before the farm counts as
  // empty.
  const sow = { earTag1: 'A1', pigVarieties: 1, cycleId: 4, days: 25, pregnancyNum: 1, childQty: 9 }
  await alone.post('/api/pigrecord/PigReg', { ...sow, bornAvgWeight: 1.5 })
  expect(await invite()).toBe(pigsFirst)
  const pigId = back.ctx.db.prepare('select id from sow').pluck().get()
  const today = back.ctx.today()
  // Weaning makes the nine piglets a group that can be sold apart from the sow.
  await alone.post('/api/ep/addWeaningRec', { pigId, weaningDate: today, count: 9, totalWeight: 60 })
  const leave = (pigtype: number, count: number) =>
    alone.post('/api/ep/addSowSaleRec', { pigtype, pigId, count, saleDate: today, amount: 1 })
  await leave(PigKind.Sow, 1)
  // Her piglets are still there.
  expect(await invite()).toBe(pigsFirst)
  await leave(PigKind.Piglet, 9)

  const member = back.ctx.db.prepare('insert into member values (?, ?, ?)')
  // Written straight into the table, because the friend needs to be on the farm without going
  // through an invitation.
  member.run(friend.account, alone.farm, 'ORG_PIG_OPR')
  expect(await invite()).toBe('该手机号已属于其他猪场，请对方先删除那里的子账号')
  await alone.post('/api/uic/subAccountDel', { subAccount: friend.mobile })

  const inviteCode = await invite()
  // The text warns him that by joining he gives up his own farm, which it names.
  expect(back.told.at(-1)).toContain('不再使用自己的猪场“测试猪场”')
  const join = () =>
    family.post('/api/uic/subAccountRegister', {
      subAccount: alone.mobile,
      inviteCode,
      roleCode: 'ORG_PIG_OPR',
    })
  // He has gone on with his own farm meanwhile.
  const pen = { type: 3, colName: '保育1栏', count: '20', avgdays: '40', avgWeight: '12' }
  await alone.post('/api/pigrecord/addBatchGuide', { batchPigs: [pen] })
  // The code was given while the farm was empty, but the condition is checked again on joining.
  // Otherwise these twenty pigs would be left on a farm without anybody.
  expect(await join()).toEqual({ result: 0, msg: pigsFirst })
  const batchId = back.ctx.db.prepare('select id from batch').pluck().get()
  const sale = { batchId, count: 20, saleDate: today, saleWeight: 12, pigtype: PigKind.Nursery, amount: 1 }
  await alone.post('/api/ep/addSaleRec', sale)
  // The refused attempt has not used up the code: the same one works once the pigs are sold.
  expect(await join()).toMatchObject({ result: 1 })
  // His session from the old farm ends with the move.
  expect(await alone.get('/api/pigrecord/ListUnits')).toMatchObject({ result: -1 })
})

it('the farm form changes only what its person has changed', async () => {
  const back = testBackend([account])
  const owner = back.login()
  const days = { lactationDays: 21, daysAfterLactation: 7, childCareDays: 70, fattenDays: 160 }
  const shown = { ...days, estrusBreedingDays: 160, pregnantDays: 114 }
  // Sends the same `shown` each time, like a form that was opened once and never refreshed.
  const setDays = (change: object) =>
    owner.post('/api/pigrecord/updateUnitsBreedingTemp.json', { ...shown, ...change, shown })
  await setDays({ lactationDays: 28 })
  // This form still carries 21 weaning days. As that equals what was shown, it is no change, and
  // the stored 28 must survive.
  await setDays({ daysAfterLactation: 5 })
  // Here 25 differs from the shown 21, and the stored 28 differs from it as well. Two people seem
  // to have changed the same field, so the later one is refused.
  expect((await setDays({ lactationDays: 25 })).msg).toBe('断奶天数已改为28天，请重新打开后再修改')
  // The same person hadn't heard that his 28 days were accepted, and puts the old ones back.
  const tried = [{ ...shown, lactationDays: 28 }]
  // With `tried` holding 28, a stored 28 counts as his own doing. So 21 is taken as a change back
  // although it equals `shown`, then 28 is set again, and finally 25 passes, which was refused
  // above.
  for (const lactationDays of [21, 28, 25]) {
    expect(await setDays({ lactationDays, tried })).toMatchObject({ result: 1 })
    const [{ unitDays }] = (await owner.get('/api/pigrecord/ListUnits.json')).data
    expect(unitDays).toContainEqual({ point_id: 90, interval_start_days: lactationDays })
  }

  const form = { ...farm, unitId: owner.farm }
  const setFarm = (change: object) =>
    owner.post('/api/pigrecord/UpdateUnits.json', { ...form, ...change, shown: form })
  // An empty `unitId` writes the form without comparing it, which brings the stored farm in line
  // with `form` before the changes begin.
  await owner.post('/api/pigrecord/UpdateUnits.json', { ...form, unitId: '' })
  await setFarm({ provinceName: '江西省', cityName: '萍乡市', districtName: '上栗县', longitude: 113.8 })
  // Carries the old longitude and the old names of the region along with the new contact. None of
  // these may undo the move made one step before.
  await setFarm({ contactName: '王五' })
  const [now] = (await owner.get('/api/pigrecord/ListUnits.json')).data
  expect(now).toMatchObject({ contactName: '王五', districtName: '上栗县', longitude: 113.8 })
  // The days set earlier are untouched by the changes to the address and the contact.
  expect(now.unitDays).toContainEqual({ point_id: 90, interval_start_days: 25 })
  expect(now.unitDays).toContainEqual({ point_id: 30, interval_start_days: 5 })
})

it('a new password needs the code of that number, once, and ends other sessions', async () => {
  const { back, post, get, texted, register } = phone()
  const mobile = '13700000001'
  const { token } = await register(mobile)
  const ask = () => get(`/api/uic/SendCode.json?mobile=${mobile}&type=2`)
  // The default password mixes Chinese characters with a space, which must be accepted and must
  // work at log-in.
  const reset = (key: string, newPwd = '新的 password') => post('ResetPwd', { mobile, key, newPwd })

  await ask()
  expect(await ask()).toMatchObject({ result: 0, msg: '验证码已发送，请一分钟后再试' })
  const code = texted()
  // One wrong key does not spoil the code, which is accepted right after.
  expect(await reset('no')).toEqual({ result: 0, msg: '验证码不正确' })
  expect(await reset(code)).toMatchObject({ result: 1 })
  // The new password differs, so this is not a repetition of the request that succeeded but a
  // second use of the code.
  expect(await reset(code, 'another one')).toMatchObject({ result: 0 })
  expect(await post('UserLogin', {}, { token })).toMatchObject({ result: 0 })
  expect(await post('UserLogin', { mobile, password: '新的 password' })).toMatchObject({ result: 1 })

  back.wait(60_000)
  await ask()
  expect(texted()).not.toBe(code)
})

it('a log-in that runs while its password is changed opens nothing', async () => {
  const { post, get, texted, register } = phone()
  const mobile = '13700000001'
  await register(mobile)
  await get(`/api/uic/SendCode.json?mobile=${mobile}&type=2`)
  // Both requests are under way together, so the old password may still be the stored one when the
  // log-in begins. It must be refused all the same, or a session would outlive the change.
  const [, stranger] = await Promise.all([
    post('ResetPwd', { mobile, key: texted(), newPwd: 'password2' }),
    post('UserLogin', { mobile, password: 'barn_door1' }),
  ])
  expect(stranger).toEqual({ result: -2, msg: '密码不正确' })
})

it('many who guess at the codes of a number, or ask for them, keep nobody from using his own', async () => {
  const { back, texted, register } = phone()
  const mobile = '13700000001'
  await register(mobile)
  // Acts as one sender by naming his address in the forwarded header, so that limits on senders
  // and limits on the number can be told apart.
  const from = (sender: string) => {
    const headers = { host: HOME, 'x-forwarded-for': sender }
    return {
      ask: () => back.app.inject({ url: `/api/uic/SendCode.json?mobile=${mobile}&type=2`, headers }),
      async reset(key: string) {
        const payload = { mobile, key, newPwd: 'password2' }
        return (await back.app.inject({ method: 'POST', url: '/api/uic/ResetPwd', payload, headers })).json()
          .msg
      },
    }
  }
  const [owner, stranger] = [from('10.0.0.1'), from('10.0.0.2')]

  await owner.ask()
  const code = texted()
  for (let minute = 0; minute < 15; minute++) {
    back.wait(60_000)
    await stranger.ask()
    // A repeated request sends the same code again. If it made a new one, the stranger could void
    // the owner's code minute by minute.
    expect(texted()).toBe(code)
  }
  // Twenty senders with one guess each, so no sender reaches a limit of his own. The wrong guesses
  // add up for the number, and after them even the right code is void.
  for (let guess = 0; guess < 20; guess++)
    expect(await from(`10.0.1.${guess}`).reset('no')).toBe('验证码不正确')
  expect(await owner.reset(code)).toBe('验证码已失效，请重新获取')
  // Now the code is one that nobody can guess, and stays the same.
  back.wait(60_000)
  await stranger.ask()
  expect(texted()).toMatch(/^\d{12}$/)
  // Ten times as many guesses as before leave the long code valid, so nobody can keep the owner
  // out by guessing.
  for (let guess = 0; guess < 200; guess++)
    expect(await from(`10.0.2.${guess}`).reset('no')).toBe('验证码不正确')
  expect(await owner.reset(texted())).toBe('')

  back.wait(86_400_000)
  await owner.ask()
  // After a day the number is back to a short code, which is easier to type.
  expect(texted()).toMatch(/^\d{6}$/)
  // Whoever mistypes it a few times still gets in.
  for (let guess = 0; guess < 6; guess++) await owner.reset('no')
  expect(await owner.reset(texted())).toBe('')
})

it('one sender gets 20 codes an hour, whatever numbers he names', async () => {
  const { back, get } = phone()
  const ask = async (number: number) =>
    (await get(`/api/uic/SendCode.json?mobile=${13_700_000_000 + number}&type=1`)).msg
  // The numbers differ from request to request, so what is counted is the sender.
  for (let number = 0; number < 20; number++) expect(await ask(number)).toBe('')
  expect(await ask(20)).toBe('获取验证码次数过多，请一小时后再试')
  back.wait(3_600_000)
  expect(await ask(20)).toBe('')
})

it('what was done before its answer got lost is told when it is sent again', async () => {
  const { post, get, texted } = phone()
  const { openid } = (await get('/wechat/identity')).data
  const ask = (mobile: string, type: number) => get(`/api/uic/SendCode.json?mobile=${mobile}&type=${type}`)
  // Sends the identical request twice and expects success both times, as when the first answer
  // never reached the phone.
  const twice = async (action: string, request: object) => {
    for (let times = 0; times < 2; times++) expect(await post(action, request)).toMatchObject({ result: 1 })
  }
  const mobile = '13700000001'
  await ask(mobile, 1)
  const registration = { mobile, password: 'password1', key: texted() }
  await twice('UserRegister', registration)
  // The same number and code with another password is no repetition and is refused.
  expect(await post('UserRegister', { ...registration, password: 'password2' })).toMatchObject({ result: 0 })
  await ask(mobile, 2)
  await twice('ResetPwd', { mobile, key: texted(), newPwd: 'password3' })
  await ask('13700000002', 1)
  await twice('bindMobile', { mobile: '13700000002', code: texted(), userInfo: { openId: openid } })
})

it('only a messenger identity that was issued here can be bound and logs in', async () => {
  const { post, get, texted } = phone()
  const { openid } = (await get('/wechat/identity')).data
  // An identity issued here is handed back unchanged, while the foreign one below is replaced by a
  // new one.
  expect((await get(`/wechat/identity?openid=${openid}`)).data).toEqual({ openid })
  expect((await get('/wechat/identity?openid=foreign-one')).data.openid).not.toBe('foreign-one')
  const check = (id: string) => get(`/api/uic/checkOpenId/${id}.json?type=WX`)
  expect(await check(`${openid.slice(0, -1)}x`)).toMatchObject({ result: 0 })
  // Known but bound to no account: the answer is a success without a token, unlike the refusal
  // above.
  expect(await check(openid)).toEqual({ result: 1, msg: '' })

  await get('/api/uic/SendCode.json?mobile=13700000001&type=1')
  const binding = { mobile: '13700000001', code: texted(), userInfo: { openId: openid, nickname: '小李' } }
  expect(await post('bindMobile', binding)).toMatchObject({ result: 1, mobile: '13700000001' })
  expect(await check(openid)).toMatchObject({ result: 1, mobile: '13700000001', token: expect.any(String) })

  // Whoever sets a new password may have lost the phone.
  await get('/api/uic/SendCode.json?mobile=13700000001&type=2')
  await post('ResetPwd', { mobile: '13700000001', key: texted(), newPwd: 'password2' })
  // The reset has undone the binding, so the identity opens no session any more.
  expect(await check(openid)).toEqual({ result: 1, msg: '' })
})

it('an address and its point lead back to each other', async () => {
  const { back, get } = phone()
  // The pairs cover a city directly under the state, typed once or twice, and a city without
  // districts, whose name is typed twice but shown once.
  for (const [typed, shown] of [
    ['湖南省长沙市长沙县', '湖南省长沙市长沙县'],
    ['重庆市城口县', '重庆市城口县'],
    ['重庆市重庆市城口县', '重庆市城口县'],
    ['河南省济源市济源市', '河南省济源市'],
  ]) {
    // The street is only sent along; the way back from the point yields the region alone.
    const address = encodeURIComponent(`${typed}幸福路3号`)
    const { location } = (await get(`/api/geocode/geo.json?city=&address=${address}`)).data
    const back = await get(`/api/geocode/regeo.json?latitude=${location.lat}&longitude=${location.lng}`)
    expect(back.data.formatted_address).toBe(shown)
  }
  const script = (await back.app.inject('/geocoder/v2/?ak=x&callback=renderReverse&location=28.2,113&pois=1'))
    .body
  // The answer is a script that calls the named function. Cutting from the first brace and
  // dropping the final character leaves the JSON inside the call.
  expect(JSON.parse(script.slice(script.indexOf('{'), -1)).result.pois).toHaveLength(5)
})

// The expected values are milliseconds to add to the phone's clock. A slow phone gets its 600,000
// back. For -0930 the distance to +0800 is 9.5 + 8 = 17.5 hours. The rows hold only when the
// server itself runs at +0800.
it.each([
  ['a phone that is right', '+0800', 0, 0],
  ['a phone ten minutes slow', '+0800', -600_000, 600_000],
  ['a phone in another zone', '-0930', 0, 17.5 * 3_600_000],
])('%s is given the wall clock of the farms', async (_phone, zone, off, expected) => {
  const { back, get } = phone()
  const url = `/api/uic/checkAPPDateTime.json?appZone=${zone}&appDatetime=${back.ctx.now() + off}`
  expect((await get(url)).data.diffDateTime).toBe(expected)
})
