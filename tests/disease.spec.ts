/*
 * Follows illness records from the form to their closing, with the vet's answers coming from the
 * desk in between. The helpers take a phone through the steps that the tests share: open the
 * records, choose animals, choose symptoms, save. They pass nothing on but the state of the
 * windows, so they must be called in the order in which a user would reach those windows. Smaller
 * viewports stand in for the on-screen keyboard and for a narrow phone.
 */
import { answerAtDesk, expect, test, type Phone } from './system'

const records = 'QX_illnessRecord/content'
const form = 'QX_illnessAdd/content'
const details = 'QX_illnessDetails/content'

/**
 * Signs in as well, so a test calls it once, at the start. The default account may change records,
 * while the observer's number is passed in where a refusal is wanted.
 */
async function openRecords(phone: Phone, mobile = '13800000001') {
  await phone.signIn(mobile)
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText('疾病管理').click()
}
/**
 * The button is looked up in the window itself, not in its content, where the list of animals is.
 */
const confirmAnimals = (phone: Phone) =>
  phone.on('QX_illnessDisObj').getByRole('button', { name: '确定' }).click()
async function pickSymptoms(phone: Phone, ...names: string[]) {
  await phone.on(form).getByText('症状选择').click()
  const catalogue = phone.on('QX_illnessSymptom/content')
  // Without exact, a name would also match any longer symptom that contains it, and the click
  // would fail on two hits.
  for (const name of names) await catalogue.getByRole('button', { name, exact: true }).click()
  await phone.on('QX_illnessSymptom').getByRole('button', { name: '保存' }).click()
}
const save = (phone: Phone) => phone.on(form).getByRole('button', { name: '保存' }).click()

test('a sick sow: from the first picture, over the vet, to her recovery', async ({ phone, system }) => {
  await openRecords(phone)
  await phone.on(records).getByRole('button', { name: '添加疾病' }).click()
  await phone.on(form).getByText('猪对象').click()
  const herd = phone.on('QX_illnessDisObj/content')
  await herd.getByRole('checkbox', { name: 'A002' }).click()
  await confirmAnimals(phone)
  await expect(phone.on(form).getByLabel('猪对象')).toHaveValue('A002')
  await pickSymptoms(phone, '腹泻', '发热')
  // The taps came as 腹泻, then 发热, yet the field shows them the other way round: its order is not
  // that of the taps.
  await expect(phone.on(form).getByLabel('症状选择')).toHaveValue('发热,腹泻')
  const description = phone.on(form).getByPlaceholder('请详细描述')
  await description.click()
  const screen = phone.page.viewportSize()!
  // Only the height shrinks, as it does when a keyboard covers the lower part of the screen.
  await phone.page.setViewportSize({ ...screen, height: 400 })
  await phone.page.keyboard.insertText('不吃料\n'.repeat(16))
  await phone.page.keyboard.type('发抖')
  // Both boxes are measured again at each try, since the layout may still be moving. The lower
  // edge of the text must not pass the upper edge of the button: a field at 100 with a height of
  // 150 ends at 250, so the button has to start at 250 or below.
  await expect(async () => {
    const { y, height } = (await description.boundingBox())!
    const button = phone.on(form).getByRole('button', { name: '保存' })
    expect(y + height).toBeLessThanOrEqual((await button.boundingBox())!.y)
  }, 'what is typed stays in sight above the keyboard and the button').toPass({ timeout: 10_000 })
  await phone.page.setViewportSize(screen)

  // The wait for the chooser starts before the taps that open it. The path of the picture is
  // relative to the directory the tests are run from.
  const takePicture = async () => {
    const chooser = phone.page.waitForEvent('filechooser')
    await phone.on(form).getByRole('button', { name: '添加图片' }).click()
    await phone.press('拍照')
    await (await chooser).setFiles('public/icon-192.png')
  }
  // The loss hits the first upload only: the second goes through with nothing undone in between,
  // and the form is still usable after the failure.
  await phone.loseRequest('img-upload')
  await takePicture()
  await expect(phone.toast('上传图片失败，请重试')).toBeVisible()
  await takePicture()
  await expect(phone.on(form).getByRole('button', { name: '图片1' })).toBeVisible()
  await save(phone)

  const record = phone.on(records).getByRole('button').filter({ hasText: '不吃料' })
  await expect(record).toContainText(/母猪：1头.*发热 腹泻/)
  // The answer is long on purpose of the width check further down, and its percent sign must
  // survive the way to the home tab.
  await answerAtDesk(phone, system, 'disease', '量体温，100% 隔离，每天早晚各一次，把数字记在栏门口的卡片上')
  await phone.leave('QX_illnessRecord')
  await phone.tab('首页')
  await phone.on('QX_index_main/QX_index_content').getByText('疾病记录').click()
  const reply = phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '疾病回复' })
  await expect(reply).toContainText('量体温，100% 隔离')
  await reply.click()
  // This locator was made for the records window that has since been closed. It is looked up
  // afresh in the one that the reply on the home tab opens.
  await expect(record).toContainText('回复 1')
  await record.click()

  const widthOf = (selector: string) =>
    phone
      .on(details)
      .locator(selector)
      .evaluate(box => box.scrollWidth)
  // The html element exists before the content does, so the width is measured only once the vet's
  // entry is there.
  await phone.on(details).getByRole('button', { name: '值班兽医' }).waitFor()
  // A scroll width above that of the viewport would mean that the vet's long answer pushes the
  // page sideways.
  expect(await widthOf('html')).toBe(phone.page.viewportSize()!.width)
  await phone.on(details).getByRole('button', { name: '值班兽医' }).click()
  const talk = phone.on('QX_illnessdialogue/content')
  await expect(talk.getByText('量体温，100% 隔离')).toBeVisible()
  await talk.getByPlaceholder('说点什么...').fill('39.5度，"要用药"吗？')
  await talk.getByRole('button', { name: '发送' }).click()
  await expect(talk.getByText('39.5度')).toBeVisible()
  await phone.page.setViewportSize({ ...screen, height: 200 })
  // A ratio of 1 asks for the whole message to be in view, not just an edge of it.
  await expect(talk.getByText('39.5度'), 'the latest words stay above the keyboard').toBeInViewport({
    ratio: 1,
  })
  await phone.page.setViewportSize(screen)
  await phone.leave('QX_illnessdialogue')
  // The entry now shows the latest message, the owner's own. Only the words between the quotation
  // marks are compared, so the form of the marks does not matter.
  await expect(phone.on(details).getByRole('button', { name: '值班兽医' })).toContainText('要用药')
  await phone.on(details).getByRole('button', { name: '总头数' }).click()
  await phone.on(details).getByRole('button', { name: '恢复' }).click()
  await expect(phone.on(details).getByText('已关闭')).toBeVisible()
  await phone.leave('QX_illnessDetails')
  await expect(record).toContainText('已关闭')
  // Checked after 已关闭 has appeared, so that it looks at the refreshed record and not at the old
  // one, which still read 回复 1.
  await expect(record).not.toContainText('回复')
})

test('piglets that wait for a pen fall ill, and so does a pen', async ({ phone, system }) => {
  const { token } = await system.login('13800000001')
  const waiting = { pageIndex: 1, pageSize: 1, milstoneIds: [115], current: true }
  // One litter is fetched from the server, because its ear tag finds the card and its head count
  // is what the form must arrive at.
  const [litter] = (await system.request('/api/ep/getPigBornDetail_v2.json', token, waiting)).data.result
  await phone.page.setViewportSize({ width: 320, height: 640 })
  await openRecords(phone)
  await phone.on(records).getByRole('button', { name: '添加疾病' }).click()

  const animals = phone.on('QX_illnessDisObj/content')
  await phone.on(form).getByRole('tab', { name: '仔猪' }).click()
  await phone.on(form).getByText('猪对象').click()
  await animals.getByRole('button', { name: '上拉加载' }).click()
  const card = animals.locator('article').filter({ hasText: litter.earTag1 })
  await card.getByRole('checkbox').click()
  await confirmAnimals(phone)
  // The card is ticked but has no number of heads yet, which counts as nothing chosen.
  await expect(phone.toast('您还未选择生病猪只')).toBeVisible()
  // More than the litter has. The field is cut to its current number, so a litter 7 with 10
  // piglets would read 窝7/10头.
  await card.getByRole('spinbutton').fill('99')
  await confirmAnimals(phone)
  const all = litter.currentNumber
  await expect(phone.on(form).getByLabel('猪对象')).toHaveValue(`窝${litter.nestCode}/${all}头`)
  await pickSymptoms(phone, '腹泻')
  await save(phone)
  await expect(phone.on(records).getByText(`窝：1窝/总数量：${all}头`)).toBeVisible()

  await phone.on('QX_illnessRecord').getByRole('button', { name: '筛选' }).click()
  await phone.on(records).getByRole('button', { name: '育肥猪', exact: true }).click()
  // No fattening pigs have been recorded as ill yet, so this filter leaves the list empty. Saving
  // a new record later sets the heading back to 全部.
  await expect(phone.toast('此分类下暂无记录')).toBeVisible()
  await phone.on(records).getByRole('button', { name: '添加疾病' }).click()
  await phone.on(form).getByText('猪对象').click()
  await animals.getByRole('button', { name: '育肥1舍' }).click()
  await animals.getByRole('checkbox').first().click()
  // Ticking a pen leaves its number at zero, so two taps on plus make the 2头 expected in the
  // record.
  await animals.locator('.van-stepper__plus').click()
  await animals.locator('.van-stepper__plus').click()
  await confirmAnimals(phone)
  await pickSymptoms(phone, '咳嗽')
  await save(phone)
  await expect(phone.on(records).getByText('栏：1栏/总数量：2头')).toBeVisible()
  await expect(phone.on('QX_illnessRecord').getByRole('heading', { name: '全部' })).toBeVisible()
})

test('an observer reads the records, and is told why none is taken from him', async ({ phone }) => {
  await openRecords(phone, '13800000003')
  await phone.on(records).getByText('夜间咳嗽').click()
  await phone.on(details).getByRole('button', { name: '恢复' }).click()
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  await phone.leave('QX_illnessDetails')
  await phone.on(records).getByRole('button', { name: '添加疾病' }).click()
  // For the whole herd no animals are chosen, and the test goes straight on to the symptoms.
  await phone.on(form).getByRole('tab', { name: '全群' }).click()
  await pickSymptoms(phone, '咳嗽')
  await save(phone)
  await expect(phone.toast('抱歉 观察员无此权限')).toBeVisible()
  // A refused save leaves the form open with its entries in place.
  await expect(phone.on(form).getByLabel('症状选择')).toHaveValue('咳嗽')
})
