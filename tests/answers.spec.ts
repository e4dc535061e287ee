/*
 * Plays people who enter sales, matings and new sows on the phone while requests or answers are
 * late, lost or refused, and checks that each entry ends up booked as often as it was meant. Most
 * tests hold back or drop calls to addSaleRec by a route, and compare this month's heads in the
 * sales list with the number read at the start, since earlier sales may be in it. The helpers
 * build on each other: openSales leads to the list, from which openForm opens the form that fillIn
 * and save work on. Booking goes on after a form is closed, so results are mostly polled.
 */
import type { Route } from '@playwright/test'
import { expect, test, type Phone } from './system'

/** All heads of this month, as the list comes page by page. Without any, the list begins with an earlier month. */
async function sold(phone: Phone) {
  const list = phone.on('QX_pig_LeaveList/content').locator('body')
  await expect(list).toContainText('本月出售')
  // The Swedish locale writes year, month and day in that order with dashes, so seven characters
  // are the year and month as the list shows them.
  const month = new Date().toLocaleDateString('sv').slice(0, 7)
  // Reads the text once without waiting for news, so callers poll. No line for this month gives 0.
  return Number(RegExp(`${month}\\s*本月出售:\\s*(\\d+)`).exec(await list.innerText())?.[1] ?? 0)
}
const form = (phone: Phone) => phone.on('QX_pig_LeaveAdd/content')
const save = (phone: Phone) => form(phone).getByRole('button', { name: '保存' }).click()

async function openSales(phone: Phone) {
  await phone.signIn('13800000001')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('离场记录').click()
  // Called for its waiting; the number is dropped.
  await sold(phone)
}
const openForm = (phone: Phone) =>
  phone.on('QX_pig_LeaveList/content').getByRole('button', { name: '添加记录' }).click()
const passing = (phone: Phone) => phone.page.locator('.passing')
const isStuck = (phone: Phone) => expect(phone.toast(/亲,有点卡呢/)).toBeVisible()
async function fillIn(phone: Phone, heads = 1) {
  await form(phone).getByText('类型选择').click()
  await phone.on('QX_pig_LeaveAdd/QX_generalPop').getByText('育肥猪', { exact: true }).click()
  await form(phone).getByText('舍栏选择').click()
  const pens = phone.on('QX_houseCol_columnlist/QX_houseCol_columnlist_content')
  await pens.getByRole('button').first().click()
  await pens.getByRole('radio').first().click()
  // The weight comes by itself after a pen is chosen; going on before that could save the form
  // without it.
  await expect(form(phone).getByLabel('出售均重')).not.toHaveValue('')
  await form(phone).getByLabel('数量').fill(String(heads))
}
async function sell(phone: Phone, heads?: number) {
  await openForm(phone)
  await fillIn(phone, heads)
  await save(phone)
}
const openAgain = async (phone: Phone) => {
  await phone.leave('QX_pig_LeaveAdd')
  await openForm(phone)
  // The unchosen type shows that this is a fresh form and not the one just left.
  await expect(form(phone).getByText('类型选择')).toBeVisible()
}

test('an entry whose form was left before its answer is seen as soon as it is booked; for an equal one its person is asked', async ({
  phone,
}) => {
  await openSales(phone)
  const before = await sold(phone)
  // A promise runs its function at once, so `arrive` is the real release before anybody can call
  // it.
  let arrive = () => {}
  const arrived = new Promise<void>(done => (arrive = done))
  const late = async (route: Route) => {
    await arrived
    await route.continue()
  }
  await phone.page.route('**/addSaleRec*', late, { times: 1 })
  await sell(phone)
  await openAgain(phone)
  await fillIn(phone)
  // Listening has to begin before the request is let go, or a quick answer would be missed.
  const booked = phone.page.waitForResponse('**/addSaleRec*')
  arrive()
  await booked
  // He had seen nothing of it in the list.
  await save(phone)
  // Declines the second, equal entry. That is why the list grows by one head and not by two.
  await phone.press('不用了')
  await phone.press('稍后')
  await expect.poll(() => sold(phone)).toBe(before + 1)

  // The server gets the request and books it, but the page never hears an answer: the route is
  // left open.
  const hang = async (route: Route) => void (await route.fetch())
  await phone.page.route('**/addSaleRec*', hang, { times: 1 })
  await sell(phone)
  await phone.leave('QX_pig_LeaveAdd')
  await expect(passing(phone)).toContainText(/离场.* ..:.. 已保存/)
  await expect.poll(() => sold(phone)).toBe(before + 2)
  // He has read it.
  await expect(passing(phone)).toBeHidden()
  // Equal to the one before, yet no question is expected now, since the notice about that one has
  // been seen.
  await sell(phone)
  await phone.press('稍后')
  await expect.poll(() => sold(phone)).toBe(before + 3)
})

test('three sales are booked, though each hangs as the next is begun', async ({ phone }) => {
  await openSales(phone)
  const before = await sold(phone)
  // One release for each request held back, in the order they came in.
  const waiting: (() => void)[] = []
  const all = '**/addSaleRec*'
  const hang = async (route: Route) => {
    await new Promise<void>(done => waiting.push(done))
    // The page behind a request may be gone by now, and continuing it would then throw.
    await route.continue().catch(() => {})
  }
  await phone.page.route(all, hang)
  for (const heads of [1, 2, 3]) {
    await sell(phone, heads)
    // Leaving the form before its request has reached the route would test something else than a
    // hanging one.
    await expect.poll(() => waiting.length).toBeGreaterThanOrEqual(heads)
    await phone.leave('QX_pig_LeaveAdd')
  }
  // Taken off before the release, so that whatever is sent from here on goes straight through. The
  // heads add up to 1 + 2 + 3 = 6.
  await phone.page.unroute(all, hang)
  for (const arrive of waiting) arrive()
  await expect.poll(() => sold(phone)).toBe(before + 6)
})

test('an entry whose answer was lost is booked once, also when the app was closed meanwhile', async ({
  phone,
}) => {
  await openSales(phone)
  const before = await sold(phone)
  // Three saves of one sale follow, two of them without an answer, and the list may grow by one
  // head only.
  await phone.loseAnswer('addSaleRec', 2)
  await sell(phone)
  await isStuck(phone)
  await save(phone)
  await isStuck(phone)
  await save(phone)
  await phone.press('稍后')
  await expect.poll(() => sold(phone)).toBe(before + 1)

  // This time nothing reached the server, so after the app is entered again it has to send the
  // sale by itself.
  await phone.loseRequest('addSaleRec')
  await sell(phone)
  await isStuck(phone)
  await phone.enter()
  await expect(passing(phone)).toContainText(/离场.* 已保存/)
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('离场记录').click()
  await expect.poll(() => sold(phone)).toBe(before + 2)
})

test('ten sows are mated on one form, though each second answer is lost, by somebody who presses what is highlighted', async ({
  phone,
  system,
}) => {
  const tags = Array.from({ length: 10 }, (_, number) => `ROW${number}`)
  for (const tag of tags) await system.addSow(tag, 6, 8)
  await phone.signIn('13800000001')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('配种记录').click()
  await phone.on('QX_pig_BreedList/content').getByRole('button', { name: '添加记录' }).click()
  const form = phone.on('QX_pig_BreedAdd/content')
  await phone.pickHouse('QX_pig_BreedAdd', '妊娠1舍')

  let tries = 0
  await phone.page.route('**/addBreedRec*', async route => {
    // Even tries go through. Tries 1, 5 and 9 are booked but their answer is lost; 3 and 7 never
    // reach the server. Both kinds look alike on the phone.
    tries++
    if (tries % 2 === 0) return route.continue()
    if (tries % 4 === 1) await route.fetch()
    return route.abort()
  })
  for (const tag of tags) {
    await phone.pickSow('QX_pig_BreedAdd/content', tag)
    await form.getByRole('button', { name: '保存' }).click()
    const question = phone.page.locator('.dialog .main')
    // Either a question or the toast ends the wait, depending on that try's fate.
    await expect(question.or(phone.toast(/亲,有点卡呢/)).first()).toBeVisible()
    // Answering one question may bring up the next, so the highlighted button is pressed until
    // none is left.
    while (await question.count()) await question.click()
  }
  await phone.leave('QX_pig_BreedAdd')
  const { token } = await system.login('13800000001')
  const mated = async () => {
    const yearMonth = new Date().toLocaleDateString('sv').slice(0, 7)
    const page = { pageIndex: 1, pageSize: 100, yearMonth }
    const { data } = await system.request('/api/ep/getBreedRecDetail.json', token, page)
    // Each occurrence is matched, so a sow that was mated twice would be there twice and differ
    // from `tags`. Sorting makes the order of booking irrelevant.
    return JSON.stringify(data).match(/ROW\d/g)?.sort()
  }
  await expect.poll(mated).toEqual(tags)
})

test('what is corrected after its answer got lost is booked once, and its person knows which', async ({
  phone,
}) => {
  await openSales(phone)
  const before = await sold(phone)
  // One head is booked without the phone knowing. The correction to 2 must not be added to it, so
  // both attempts are turned down and the list ends at one more.
  await phone.loseAnswer('addSaleRec')
  await sell(phone)
  await isStuck(phone)
  await form(phone).getByLabel('数量').fill('2')
  for (const _ of [1, 2]) {
    await save(phone)
    await phone.press('不提交')
    await expect(phone.toast(/这次的没有提交。请返回核对..:..的记录/)).toBeVisible()
  }
  await phone.leave('QX_pig_LeaveAdd')
  await expect.poll(() => sold(phone)).toBe(before + 1)

  // Here the 3 heads never arrived, so the corrected 2 are booked in their place: 1 + 2 makes 3
  // more than at the start.
  await phone.loseRequest('addSaleRec')
  await sell(phone, 3)
  await isStuck(phone)
  await form(phone).getByLabel('数量').fill('2')
  await save(phone)
  await expect(phone.page.locator('.dialog')).toContainText('之前提交的没有保存，这次的已保存')
  await phone.press('知道了')
  await phone.press('稍后')
  await expect.poll(() => sold(phone)).toBe(before + 3)

  await phone.leave('QX_pig_LeaveList')
  await phone.openWindow('QX_pig_manage')
  const sow = phone.on('QX_pig_manage/content')
  for (const [line, choice] of [
    ['种类', '长白猪'],
    ['阶段', '妊娠'],
  ]) {
    await sow.getByText(line).click()
    await phone.on('QX_pig_manage/QX_generalPop').getByText(choice).click()
  }
  await sow.getByLabel('进入妊娠天数').fill('30')
  await sow.getByLabel('胎次').fill('2')
  const enter = async (earTag: string) => {
    await sow.getByLabel('耳标号', { exact: true }).fill(earTag)
    await sow.getByRole('button', { name: '保存' }).click()
  }
  // LOST1 gets lost and is then corrected to LOST2, so it must not turn up. LOST2 gets lost as
  // well, but LOST3 is declared another sow, so both of these have to be registered.
  await phone.loseRequest('PigReg')
  await enter('LOST1')
  await isStuck(phone)
  await phone.loseRequest('PigReg')
  await enter('LOST2')
  await phone.press('只是改耳标')
  await isStuck(phone)
  await enter('LOST3')
  await phone.press('是另外一头')
  await phone.press('返回')
  await phone.tab('首页')
  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill('lost')
  await phone.page.keyboard.press('Enter')
  // A list of patterns also checks the number of results, so LOST1 would make this fail.
  await expect(phone.on('QX_pig_search/content').locator('article')).toHaveText([/LOST2/, /LOST3/])
})

test('an entry that is refused after its form was left is told until somebody has read it, and a lost one is sent again', async ({
  phone,
}) => {
  await openSales(phone)
  const before = await sold(phone)
  // A refusal by the server is final and has to be told with its reason; a 502 says nothing about
  // the entry, so that one is to be sent again.
  for (const outcome of [{ json: { result: 0, msg: '数量大于当前存活数' } }, { status: 502 }]) {
    let leave = () => {}
    // Holds the answer until the form's frame is really gone, so that the form itself can't show
    // it.
    const left = new Promise<void>(done => (leave = done))
    const answer = (route: Route) => left.then(() => route.fulfill(outcome))
    await phone.page.route('**/addSaleRec*', answer)
    // No other road sells as many: what the phone sends late may not be the same as another sale.
    await sell(phone, 4)
    await phone.leave('QX_pig_LeaveAdd')
    await expect(phone.page.locator('iframe[data-page="QX_pig_LeaveAdd"]')).toHaveCount(0)
    leave()
    if ('json' in outcome) {
      await expect(phone.page.locator('.dialog')).toContainText(/离场.* ..:..\s*没有保存：数量大于当前存活数/)
      await phone.press('知道了')
    } else await expect(passing(phone)).toContainText('还没有保存，有网络后自动提交')
    // Until here repeated requests get the same outcome. Without this, the entry to be sent again
    // would go on failing.
    await phone.page.unroute('**/addSaleRec*', answer)
  }
  await phone.lookAgain()
  // The refused 4 heads stay out and the lost 4 are booked once.
  await expect.poll(() => sold(phone)).toBe(before + 4)
})

/** Always the same numbers, so that a fault shows again. */
function chance(seed: number) {
  // The state stays between 1 and 2147483646, so results lie strictly between 0 and 1; a seed of 0
  // would give 0 forever. Products stay far below 2 to the 53rd and are exact. Seed 2 starts with
  // 2 * 7919 = 15838, and its first number is about 0.356.
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}

/** Requests and answers that are late, hang or are lost. */
async function badNetwork(route: Route, next: () => number) {
  const late = () => new Promise(done => setTimeout(done, next() * 4000))
  // One number picks the fate: 35% pass at once, 15% reach the server late and 15% never. The rest
  // are handled by the server, but 15% of the answers come late and 15% are lost.
  const fate = next()
  if (fate > 0.65) return route.continue()
  if (fate > 0.5) return late().then(() => route.continue())
  if (fate > 0.35) return route.abort()
  const response = await route.fetch()
  if (fate > 0.2) return late().then(() => route.fulfill({ response }))
  // Below 0.05 the route is left open, so the request hangs although the server has answered it.
  if (fate > 0.05) return route.abort()
}

for (const seed of [2, 3])
  test(`who sells pig after pig over a bad network, and gives up waiting, has sold as many as were meant (${seed})`, async ({
    phone,
  }) => {
    test.setTimeout(180_000)
    const next = chance(seed * 7919)
    await openSales(phone)
    const before = await sold(phone)
    const sales = /addSaleRec/
    const all = /addSaleRec|getSaleRec|getDepartureSummary/
    // Looked up anew at each request, so the test can mend the network for the lists alone or for
    // everything without touching the route.
    let bad: RegExp | undefined = all
    await phone.page.route(all, route =>
      // A page that closes takes its lists along.
      bad?.test(route.request().url()) ? badNetwork(route, next).catch(() => {}) : route.continue(),
    )

    const story: string[] = []
    const question = phone.page.locator('.dialog')
    const answer = async (button: string) => {
      // Doesn't wait: a button that isn't there now gives false, which lets the loops below try
      // several answers in turn.
      if (!(await question.getByRole('button', { name: button, exact: true }).count())) return false
      story.push(button)
      await phone.press(button)
      return true
    }
    for (let meant = 1; meant <= 4; meant++)
      for (let isFirst = true, isBooked = false; !isBooked; isFirst = false) {
        // What is asked and told late is read before anything new is begun.
        while (await question.count()) await answer('知道了')
        await openForm(phone)
        // Or while the form is filled in.
        const news = question.getByRole('button', { name: '知道了' })
        // A late notice would cover the form and block filling it in. The handler goes again
        // afterwards, so that `answer` deals with the notices and notes them in the story.
        await phone.page.addLocatorHandler(news, () => news.click())
        await fillIn(phone)
        await phone.page.removeLocatorHandler(news)
        // Gives one to three taps: 2.4 allows three, 0.9 just one. A told success ends them early.
        for (let patience = next() * 3; patience > 0 && !isBooked; patience--) {
          // An earlier tap may still wait for its answer.
          const tap = form(phone).getByRole('button', { name: '保存' }).click({ timeout: 1000 })
          // A dialog may come before the tap gets through. The race also takes care of the tap's
          // later failure, which would otherwise be an unhandled rejection.
          await Promise.race([tap, question.waitFor()]).catch(() => {})
          // Waits between 1.5 and 3.5 seconds, and again after each answered question, since
          // another may follow.
          do await question.waitFor({ timeout: 1500 + next() * 2000 }).catch(() => {})
          while ((await answer('知道了')) || (await answer(isFirst ? '再添加一条' : '不用了')))
          isBooked = await answer('稍后')
        }
        // An answer may come just as he leaves.
        const back = phone.on('QX_pig_LeaveAdd').getByRole('button', { name: '返回', exact: true })
        // Repeated until a round goes through: a dialog that comes up in between blocks the tap on
        // the back button, which then throws and is answered in the next round.
        await expect(async () => {
          await answer('知道了')
          await answer(isFirst ? '再添加一条' : '不用了')
          isBooked ||= await answer('稍后')
          // A tap may count although it was given up.
          if (!isBooked && (await back.count())) await back.click({ timeout: 500 })
        }).toPass()
        // Who wasn't told at once looks at the list until it is new.
        bad = sales
        // Lists load well now while sales still suffer. Running out of time isn't a fault here; it
        // leads to another round.
        await expect
          .poll(() => sold(phone), { timeout: 7000 })
          .toBeGreaterThanOrEqual(before + meant)
          .catch(() => {})
        bad = all
        const seen = (await sold(phone)) - before
        story.push(`${meant} meant, ${seen} seen`)
        // Word of success is enough in the first round. Later it might concern an earlier attempt,
        // so the list has to show as many heads as were meant.
        isBooked = (isBooked && isFirst) || seen >= meant
      }
    bad = undefined
    // On a sound network, whatever is still under way arrives. Four sales of one head must give
    // four; the story of answers and counts is printed if they don't.
    await expect.poll(async () => (await sold(phone)) - before, story.join()).toBe(4)
  })
