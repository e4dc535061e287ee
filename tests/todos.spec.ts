/*
 * Works the to-do list from the home tab: sows are ticked in one window and confirmed one after
 * another in a form. The helpers below cover the way there and the commit, and each test fills in
 * what its kind of to-do asks for. Sows are added first with a stage and days that make them due.
 * As other tests of the worker may leave to-dos in the same farm, rows are found by ear tag and
 * counts are compared with an earlier reading.
 */
import { expect, test, type Phone } from './system'

const LIST = 'QX_TaskDetail'
const FORM = 'QX_TaskConfirm'

/** From the home tab to the form with these sows. */
async function openTodo(phone: Phone, kind: string, ...earTags: string[]) {
  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: kind }).click()
  await tick(phone, ...earTags)
}
/**
 * Needs at least one tag. The form starts with the first sow ticked, and waiting for her tag makes
 * sure that a commit meets a loaded form.
 */
async function tick(phone: Phone, ...earTags: string[]) {
  for (const tag of earTags) await phone.on(`${LIST}/content`).getByRole('checkbox', { name: tag }).click()
  await phone.on(LIST).getByRole('button', { name: '正常处理' }).click()
  await expect(phone.on(FORM).getByText(`耳标号:${earTags[0]}`)).toBeVisible()
}
const commit = (phone: Phone) => phone.on(`${FORM}/content`).getByRole('button', { name: '提交处理' }).click()

test('a sow goes from one mating to the next by way of the to-dos', async ({ phone, system }) => {
  // With 160 days in her stage there is room for the whole cycle in the past: mated 150 days ago,
  // farrowed 36 days ago (114 days later) and weaned 12 days ago (24 days later).
  await system.addSow('TODO1', 6, 160)
  await phone.signIn('13800000002')
  const form = phone.on(`${FORM}/content`)

  await openTodo(phone, '待配种', 'TODO1')
  await phone.turnBack(FORM, '确认日期', 150)
  await form.getByLabel('公猪耳标').fill('B7')
  await commit(phone)
  await phone.press('知道了')

  await openTodo(phone, '待生产', 'TODO1')
  await phone.turnBack(FORM, '确认日期', 36)
  // The numbers have to agree later on: 10 healthy and 1 weak make 11 piglets, of which 10 are
  // weaned and 1 has died.
  await form.getByLabel('健仔').fill('10')
  await form.getByLabel('弱仔').fill('1')
  // This first commit only opens the popover for the average weights. Saving that fills in the
  // single weights, and the second commit sends the form.
  await commit(phone)
  await phone.on(`${FORM}/avgWeigtPop`).getByRole('button', { name: '保存' }).click()
  await expect(form.getByLabel('弱仔1')).toHaveValue('0.90')
  await commit(phone)
  await phone.press('知道了')

  await openTodo(phone, '待断奶', 'TODO1')
  await phone.turnBack(FORM, '确认日期', 12)
  await form.getByLabel('断奶头数').fill('10')
  await form.getByText('死亡数').click()
  // Goes to whatever has the focus, so the tap on the line's text must have put it into the field.
  await phone.page.keyboard.type('1')
  await form.getByText('死亡原因').click()
  await phone.on(`${FORM}/QX_generalPop`).getByText('压死').click()
  await form.getByLabel('断奶窝总重').fill('72')
  await commit(phone)
  await phone.press('知道了')

  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '待配种' }).click()
  const row = phone.on(`${LIST}/content`).locator('article').filter({ hasText: 'TODO1' })
  await expect(row).toContainText('断奶空怀')
  await tick(phone, 'TODO1')
  await commit(phone)
  await phone.press('知道了')
})

test("an operator works a day's list off, though an answer is lost and a colleague was faster with one sow", async ({
  phone,
  system,
}) => {
  const tags = ['DAY1', 'DAY2', 'DAY3']
  for (const tag of tags) await system.addSow(tag, 6, 8)
  await phone.signIn('13800000002')
  await phone.on('QX_index_main/QX_index_content').getByText('更多').first().click()
  const circle = phone.on('QX_MsgList/content').getByRole('button', { name: '待配种' }).first()
  await expect(circle).toContainText(/\d/)
  // parseInt reads the leading digits, so the line above first waits until a number is there.
  const due = parseInt(await circle.innerText())
  await circle.click()
  await tick(phone, ...tags)

  // The colleague acts through the API while the phone's form is already open, so the phone still
  // takes DAY2 for due.
  const { token } = await system.login('13800000001')
  const { data } = await system.request('/api/ep/getToDoItemDetail_v2.json', token, {
    date: '',
    fixEventId: 30,
  })
  const sow = data.pigList.find(({ earTag1 }: { earTag1: string }) => earTag1 === 'DAY2')
  const mated = {
    pigfixeventId: 30,
    obj: [{ pigId: sow.pigId, todoId: sow.todoitemId }],
    confirmPropResult: '{"malepigid":"B9"}',
    eventOccurDate: new Date().toLocaleDateString('sv'),
    locationId: 3,
  }
  expect(await system.request('/api/ep/eventProcess.json', token, mated)).toMatchObject({ result: 1 })

  // The farm books DAY1, but the phone sees a failure and keeps her in the form.
  await phone.loseAnswer('eventProcess')
  await commit(phone)
  await expect(phone.toast('访问服务器失败,请稍后再试.')).toBeVisible()
  // The entry now differs from the one already booked, so the repeated commit leads to a question
  // instead of simply going on to DAY2.
  await phone.on(`${FORM}/content`).getByLabel('公猪耳标').fill('B8')
  // The second tap isn't meant for the next sow, who stands there by then.
  await phone.doubleTap(phone.on(`${FORM}/content`).getByRole('button', { name: '提交处理' }))
  await phone.press('不提交')
  await expect(phone.toast(/这次的没有提交/)).toBeVisible()
  await expect(phone.on(FORM).getByText('耳标号:DAY2')).toBeVisible()
  // DAY2 is already mated: the farm refuses her, the toast names her present stage, and the form
  // moves on to DAY3.
  await commit(phone)
  await expect(phone.toast(/^DAY2 现为妊娠/)).toBeVisible()
  await expect(phone.on(FORM).getByText('耳标号:DAY3')).toBeVisible()
  await commit(phone)
  await phone.press('知道了')
  // All three are off the list, though only two were booked from this phone: with 8 due before, 5
  // remain.
  await expect(circle).toContainText(`${due - 3}`)
})

test('an observer reads the to-dos, and why he can confirm none', async ({ phone, system }) => {
  await system.addSow('SEEN1', 6, 8)
  await phone.signIn('13800000003')
  await openTodo(phone, '待配种', 'SEEN1')
  const form = phone.on(`${FORM}/content`)
  await expect(form.getByRole('button', { name: '提交处理' })).toBeDisabled()
  await expect(form.getByText('抱歉 观察员无此权限')).toBeVisible()
  await phone.leave(FORM)
  await expect(phone.on(`${LIST}/content`).getByRole('checkbox', { name: 'SEEN1' })).not.toBeChecked()
})
