/*
 * Takes one sow along the whole road from registration through mating to farrowing, and checks
 * after each stage that the home tab, lists and profile agree. The counts are chained:
 * `expectMore` returns the state it has confirmed, and the next stage states only its difference
 * from that. A second test signs in as an observer, tries the buttons that write, and expects a
 * refusal each time and unchanged counts at the end. The helpers move between windows and leave
 * those they opened, so that the shell is in front again for the next step.
 */
import type { FrameLocator, Locator } from '@playwright/test'
import { expect, test, type Phone } from './system'

const SHELL = 'QX_index_main'
const TAG = 'ROAD1'

const home = (phone: Phone) => phone.on(`${SHELL}/QX_index_content`)
/**
 * These are both the names of the buttons and the keys of `Counts`; `as const` lets the compiler
 * reject a misspelt name in an expected difference.
 */
const COUNTED = ['总母猪数', '妊娠期', '哺乳期', '空怀期', '哺乳仔猪', '待配种', '待生产'] as const
type Counts = Record<(typeof COUNTED)[number], number>

/** What the home tab counts. A circle with nothing to do has no number. */
async function countsOf(phone: Phone) {
  const texts = COUNTED.map(name => home(phone).getByRole('button', { name }).innerText())
  // Everything but digits is dropped. A text without a number becomes empty, and `Number('')` is
  // 0, which suits a circle that shows none.
  const counts = (await Promise.all(texts)).map(text => Number(text.replace(/\D/g, '')))
  return Object.fromEntries(COUNTED.map((name, position) => [name, counts[position]])) as Counts
}
/** The home tab, in front again, counts so many more than before; gives back what it counts now. */
async function expectMore(phone: Phone, before: Counts, more: Partial<Counts>) {
  await phone.tab('首页')
  // Works on a copy, so the earlier state can be used again. Names left out of `more` must stay
  // equal, and a negative number stands for a fall.
  const now = { ...before }
  for (const name of COUNTED) now[name] += more[name] ?? 0
  await expect.poll(() => countsOf(phone)).toEqual(now)
  return now
}

async function openFromMenu(phone: Phone, entry: string) {
  await phone.tab('管理')
  await phone.on(`${SHELL}/QX_manage_content`).getByText(entry, { exact: true }).click()
}

/** Her profile, opened through the search for ear tags; `look` sees it before it is closed again. */
async function inProfile(phone: Phone, look: (profile: FrameLocator) => Promise<void>) {
  await phone.on(SHELL).getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill(TAG)
  await phone.page.keyboard.press('Enter')
  await phone.on('QX_pig_search/content').getByRole('button', { name: '详情' }).click()
  await look(phone.on('QX_pig_info/content'))
  // The windows are left from the front one backwards, in the reverse of the order in which they
  // opened.
  for (const window of ['QX_pig_info', 'QX_pig_search', 'search']) await phone.leave(window)
}

/** From the farrowing form through the weights, which stay as they are usual, to the saved litter. */
async function weigh(phone: Phone, piglets: number) {
  await phone.on('QX_pig_BornAdd/content').getByRole('button', { name: '下一步' }).click()
  await phone.on('QX_pigBornAddDetail/avgWeigtPop').getByRole('button', { name: '保存' }).click()
  const weights = phone.on('QX_pigBornAddDetail/content')
  // There is one weight for each piglet born alive, so the caller passes healthy and weak ones
  // together, without the stillborn.
  await expect(weights.getByRole('textbox')).toHaveCount(piglets)
  await weights.getByRole('button', { name: '保存' }).click()
}

test('a sow is registered, mated and farrows; the home tab, the to-dos and her profile go with her', async ({
  phone,
}) => {
  await phone.signIn('13800000002')
  await expect(home(phone).getByRole('button', { name: '总母猪数' })).toContainText(/[1-9]\d*头/)
  // Taken after the total has appeared; counts read while the tab was still loading would spoil
  // each later comparison.
  const empty = await countsOf(phone)

  await openFromMenu(phone, '添加母猪')
  const register = phone.on('QX_pig_manage/content')
  for (const [line, choice] of [
    ['种类', '长白猪'],
    ['阶段', '空怀'],
  ]) {
    await register.getByText(line).click()
    await phone.on('QX_pig_manage/QX_generalPop').getByText(choice).click()
  }
  await register.getByLabel('耳标号', { exact: true }).fill(TAG)
  await register.getByLabel('进入空怀天数').fill('120')
  await register.getByLabel('胎次').fill('2')
  await register.getByRole('button', { name: '保存' }).click()
  await phone.press('返回')
  const waiting = await expectMore(phone, empty, { 总母猪数: 1, 空怀期: 1, 待配种: 1 })

  await openFromMenu(phone, '配种记录')
  await phone.on('QX_pig_BreedList/content').getByRole('button', { name: '添加记录' }).click()
  const mating = phone.on('QX_pig_BreedAdd/content')
  await phone.pickSow('QX_pig_BreedAdd/content', TAG)
  await phone.pickHouse('QX_pig_BreedAdd', '妊娠1舍')
  // The mating is dated 114 days back, which the herd list later shows as 114天 and which also puts
  // the sow among those due to farrow. The returned date finds the row of this mating in her
  // profile.
  const mated = await phone.turnBack('QX_pig_BreedAdd', '配种日期', 114)
  await mating.getByRole('button', { name: '保存' }).click()
  await phone.press('稍后')
  await phone.leave('QX_pig_BreedList')
  const pregnant = await expectMore(phone, waiting, { 空怀期: -1, 待配种: -1, 妊娠期: 1, 待生产: 1 })
  await inProfile(phone, async profile => {
    await expect(profile.getByText('妊娠')).toBeVisible()
    await expect(profile.getByRole('row').filter({ hasText: mated })).toContainText('断奶空怀')
  })

  await home(phone).getByRole('button', { name: '总母猪数' }).click()
  const herd = phone.on('QX_pig_search/content')
  await herd.getByText('阶段').click()
  await herd.getByRole('button', { name: '妊娠' }).click()
  await expect(herd.locator('article').first()).toContainText('妊娠')
  // Another road may have brought a herd to this farm.
  const more = herd.getByText('上拉加载更多内容...')
  // `isVisible` answers at once, so with a short list nothing is tapped. One tap loads one more
  // portion, and the filter then looks for her tag in what is there.
  if (await more.isVisible()) await more.click()
  await expect(herd.locator('article').filter({ hasText: TAG })).toContainText('114天')
  await phone.leave('QX_pig_search')

  await openFromMenu(phone, '产仔记录')
  const records = phone.on('QX_pig_BornList/QX_pig_BornList_content')
  await records.getByRole('button', { name: '添加记录' }).click()
  const farrowing = phone.on('QX_pig_BornAdd/content')
  await phone.pickSow('QX_pig_BornAdd/content', TAG)
  await phone.pickHouse('QX_pig_BornAdd', '产房1舍')
  await farrowing.getByLabel('健仔').fill('10')
  await farrowing.getByLabel('弱仔').fill('2')
  await weigh(phone, 12)
  await phone.press('稍后')

  const litter = records.locator('article').filter({ hasText: TAG })
  await expect(litter).toContainText('1.15公斤')
  await litter.getByRole('button', { name: '修改' }).click()
  await phone.on('QX_pig_BornList/QX_remindPop').getByText('确定').click()
  // The two weak piglets stay as entered, so 9 and 2 make 11 alive; the stillborn one gets no
  // weight.
  await farrowing.getByLabel('健仔').fill('9')
  await farrowing.getByLabel('死胎').fill('1')
  await weigh(phone, 11)
  await expect(litter).toContainText('活11')
  await phone.leave('QX_pig_BornList')
  // The difference is counted from the state before farrowing, so the corrected litter must appear
  // as 11 and not as 12, or as 23 from both savings.
  await expectMore(phone, pregnant, { 妊娠期: -1, 待生产: -1, 哺乳期: 1, 哺乳仔猪: 11 })
  await inProfile(phone, async profile => {
    await expect(profile.getByText('哺乳')).toBeVisible()
    await profile.getByRole('tab', { name: '产仔' }).click()
    // The cells run together in the text of the row: 9 healthy, 2 weak, 1 stillborn, then a zero.
    await expect(profile.getByRole('row').last()).toContainText(/9\s*2\s*1\s*0/)
  })
})

test('an observer sees the same farm, and is refused at each step that writes', async ({ phone }) => {
  await phone.signIn('13800000003')
  await expect(home(phone).getByRole('button', { name: '总母猪数' })).toContainText(/[1-9]\d*头/)
  const before = await countsOf(phone)
  async function expectRefused(button: Locator) {
    const refusal = phone.toast('抱歉 观察员无此权限')
    // A refusal from the step before could still be in sight and would pass for the new one, so it
    // has to be gone before the tap.
    await expect(refusal).toBeHidden()
    await button.click()
    await expect(refusal).toBeVisible()
  }

  await openFromMenu(phone, '添加母猪')
  await expectRefused(phone.on('QX_pig_manage/content').getByRole('button', { name: '保存' }))
  await phone.leave('QX_pig_manage')
  for (const [entry, window, body] of [
    ['配种记录', 'QX_pig_BreedList', 'content'],
    ['产仔记录', 'QX_pig_BornList', 'QX_pig_BornList_content'],
  ]) {
    await openFromMenu(phone, entry)
    const list = phone.on(`${window}/${body}`)
    await expectRefused(list.getByRole('button', { name: '添加记录' }))
    // Some records have a disabled edit button, which couldn't be tapped; the first enabled one is
    // taken.
    await expectRefused(list.getByRole('button', { name: '修改', disabled: false }).first())
    await phone.leave(window)
  }
  await phone.tab('首页')
  await home(phone).getByRole('button', { name: '总母猪数' }).click()
  await phone.on('QX_pig_search/content').getByRole('button', { name: '详情' }).first().click()
  await expectRefused(phone.on('QX_pig_info').getByRole('button', { name: '修改' }))
  await phone.leave('QX_pig_info')
  await phone.leave('QX_pig_search')
  // An empty difference means that every count must equal the one read at the start.
  await expectMore(phone, before, {})
})
