/*
 * Works the pop-ups of the app as a finger would: the date wheel, the house list, a question with
 * two answers and a filter panel. In the first three tests the page and its pop-up are separate
 * frames, so one locator fills the form and another taps the pop-up. The range of the wheel and
 * the target of the house list are handed over through `localStorage`, which has to be written
 * before the pop-up opens. Results are read from the page underneath.
 */
import { expect, test, type Phone } from './system'

/**
 * The records are passed as an argument because the callback runs in the browser and can't reach
 * variables of the test. Keys that aren't named keep their value.
 */
const store = (phone: Phone, records: Record<string, string>) =>
  phone.page.evaluate(records => Object.assign(localStorage, records), records)

test('the date wheel offers the days that its opener allows, beginning with the one in the form', async ({
  phone,
}) => {
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_BreedAdd')
  const day = phone.on('QX_pig_BreedAdd/content').getByLabel('配种日期')
  const wheel = phone.on('QX_pig_BreedAdd/QX_DatePicker')
  const today = await day.inputValue()

  await store(phone, { chooseBeginDate: '2024-2-28', endDate: '2024-03-02' })
  await day.click()
  // From 28 February to 2 March 2024 the wheel shows March first, with two days; February, in a
  // leap year, leaves the 28th and 29th.
  await expect(wheel.getByRole('button', { name: /日$/ })).toHaveText(['01日', '02日'])
  await wheel.getByRole('button', { name: '02月' }).click()
  await expect(wheel.getByRole('button', { name: /日$/ })).toHaveText(['28日', '29日'])
  await wheel.getByRole('button', { name: '29日' }).click()
  await wheel.getByText('确定').click()
  await expect(day).toHaveValue('2024-02-29')

  await day.click()
  await wheel.getByText('取消').click()
  await expect(wheel.getByText('取消')).toBeHidden()
  await expect(day).toHaveValue('2024-02-29')
  await day.click()
  // Confirming without turning the wheel gives back its starting day, so a wheel that began with
  // today would fail here.
  await wheel.getByText('确定').click()
  await expect(day, 'the wheel begins with the day of the form').toHaveValue('2024-02-29')
  await day.click()
  await wheel.getByText('今天').click()
  await wheel.getByText('确定').click()
  await expect(day).toHaveValue(today)
})

test('a house is picked by its name, whatever marks people put into it', async ({ phone, system }) => {
  // The double backslash is a single one in the name, next to both quotes and a tag that must
  // appear as plain text.
  const name = `李'"<i>1\\舍`
  const { token } = await system.login('13800000001')
  const house = { locType: 2, roomId: name, colsQty: 1 }
  expect(await system.request('/api/pigrecord/addLocColumns.json', token, house)).toMatchObject({ result: 1 })

  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_BreedAdd')
  const form = phone.on('QX_pig_BreedAdd/content')
  const list = phone.on('QX_pig_BreedAdd/QX_readWritePop')
  await form.getByLabel('转入栋舍').click()
  await list.getByText(name).click()
  await expect(form.getByLabel('转入栋舍')).toHaveValue(name)
  await expect(list.getByText(name)).toBeHidden()

  // If the page names a field by its id, the pop-up writes the house into it.
  const field = form.getByLabel('公猪耳标')
  await store(phone, {
    PopName: JSON.stringify({
      popName: 'location',
      callName: 'QX_pig_BreedAdd',
      locatInputId: await field.getAttribute('id'),
    }),
  })
  await phone.run('QX_pig_BreedAdd', 'openPop', 'QX_readWritePop')
  await list.getByText('妊娠1舍').click()
  await expect(field).toHaveValue('妊娠1舍')
})

test('a question takes one answer, however fast the fingers are', async ({ phone }) => {
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pig_BreedList')
  const matings = phone.on('QX_pig_BreedList/content').locator('article')
  const mating = matings.filter({ has: phone.page.locator('button:enabled') }).first()
  const tag = await mating.locator('b').first().textContent()
  await mating.getByRole('button', { name: '修改' }).click()
  const question = phone.on('QX_pig_BreedList/QX_remindPop')
  await question.getByRole('button', { name: '确定' }).waitFor()
  // The three clicks happen in one go inside the frame, so nothing waits between them as it would
  // with separate Playwright clicks.
  await question.locator('body').evaluate(body => {
    for (const answer of ['确定', '取消', '确定'])
      [...body.querySelectorAll('button')].find(button => button.textContent === answer)!.click()
  })
  await expect(phone.on('QX_pig_BreedAdd/content').getByLabel('母猪耳标')).toHaveValue(tag!)
  await expect(question.getByRole('button', { name: '确定' })).toHaveCount(0)
})

test('back closes what lies open over a page before the page itself', async ({ phone }) => {
  await phone.signIn('13800000001')
  await phone.openWindow('QX_illnessRecord')
  const records = phone.on('QX_illnessRecord/content')
  const kinds = records.locator('.van-popup')
  await phone.on('QX_illnessRecord').getByRole('button', { name: '筛选' }).click()
  await expect(kinds).toBeVisible()
  await phone.page.goBack()
  await expect(kinds).toBeHidden()
  await expect(records.getByRole('button', { name: '添加疾病' })).toBeVisible()
  await phone.page.goBack()
  await expect(phone.page.locator('iframe[data-page="QX_illnessRecord"]')).toHaveCount(0)
})
