/*
 * Enters matings and litters through their forms and checks the lists that show them. Sows are put
 * in through the system before the phone signs in, and each test has ear tags of its own to find
 * its records by. The mating test also drops answers of the server, to show that a record is
 * neither lost nor doubled by that. The litter test follows the weights from the first entry
 * through a later change.
 */
import { expect, test, type Phone } from './system'

async function openRecords(phone: Phone, name: string) {
  await phone.signIn('13800000001')
  await phone.tab('管理')
  await phone.on('QX_index_main/QX_manage_content').getByText(name).click()
}

test('two sows are mated one after the other, and one mating is changed afterwards', async ({
  phone,
  system,
}) => {
  await system.addSow('EV1', 6, 5)
  await system.addSow('EV2', 6, 5)
  await openRecords(phone, '配种记录')
  const list = phone.on('QX_pig_BreedList/content')
  await list.getByRole('button', { name: '添加记录' }).click()

  const form = phone.on('QX_pig_BreedAdd/content')
  const save = form.getByRole('button', { name: '保存' })
  // The form names one missing entry at a time, the sow before the pen, so each save here gets one
  // step further.
  await save.click()
  await expect(phone.toast('请选择母猪后再继续!')).toBeVisible()
  await phone.pickSow('QX_pig_BreedAdd/content', 'EV1')
  await save.click()
  await expect(phone.toast('请选择舍栏后再继续!')).toBeVisible()
  await phone.pickHouse('QX_pig_BreedAdd', '妊娠1舍')
  // The space is dropped by the form, which reads B7 after the save.
  await form.getByLabel('公猪耳标').fill('B 7')

  await phone.loseAnswer('addBreedRec')
  await save.click()
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  await expect(form.getByLabel('公猪耳标')).toHaveValue('B7')
  // The same mating is sent a second time, as a user would do after the message about the slow
  // network.
  await save.click()
  await phone.press('是')

  await expect(form.getByLabel('公猪耳标')).toHaveValue('')
  await phone.pickSow('QX_pig_BreedAdd/content', 'EV2')
  // This time nothing is sent again and the form is just left. EV2 is in the list all the same, so
  // the record was kept although its answer was lost.
  await phone.loseAnswer('addBreedRec')
  await save.click()
  await expect(phone.toast('亲,有点卡呢~')).toBeVisible()
  await phone.leave('QX_pig_BreedAdd')

  const mating = (tag: string) => list.locator('article').filter({ hasText: tag })
  // An assertion on a locator that matches two articles fails, so this also shows that saving EV1
  // twice made one record only.
  await expect(mating('EV1')).toContainText('公猪耳标:B7')
  await expect(mating('EV2')).toContainText('无公猪记录')
  await mating('EV2').getByRole('button', { name: '修改' }).click()
  await phone.on('QX_pig_BreedList/QX_remindPop').getByText('确定').click()
  await form.getByLabel('公猪耳标').fill('B8')
  await save.click()
  await phone.press('知道了')
  await expect(mating('EV2')).toContainText('公猪耳标:B8')
})

test('a litter is weighed piglet by piglet, and keeps its weights when a stillborn one is added', async ({
  phone,
  system,
}) => {
  await system.addSow('EV3', 3, 114)
  await openRecords(phone, '产仔记录')
  const list = phone.on('QX_pig_BornList/QX_pig_BornList_content')
  await list.getByRole('button', { name: '添加记录' }).click()

  const form = phone.on('QX_pig_BornAdd/content')
  const next = form.getByRole('button', { name: '下一步' })
  await phone.pickSow('QX_pig_BornAdd/content', 'EV3')
  await phone.pickHouse('QX_pig_BornAdd', '产房1舍')
  // Three healthy piglets and one weak one make four weights to enter.
  await form.getByLabel('健仔').fill('3')
  await form.getByLabel('弱仔').fill('1')
  await next.click()

  const weights = phone.on('QX_pigBornAddDetail/content')
  const usual = phone.on('QX_pigBornAddDetail/avgWeigtPop')
  await usual.locator('.van-popup__close-icon').click()
  await weights.getByLabel('健仔2').click()
  // Saving the usual weights fills the fields and gives the focus back to the one that was tapped,
  // so the typing below lands in 健仔2.
  await usual.getByRole('button', { name: '保存' }).click()
  await expect(weights.getByLabel('弱仔1')).toHaveValue('0.90')
  await expect(weights.getByLabel('健仔2')).toBeFocused()
  await phone.page.keyboard.type('1.8')
  await weights.getByRole('button', { name: '保存' }).click()
  await phone.press('稍后')

  const litter = list.locator('article').filter({ hasText: 'EV3-1' })
  // The mean of four: 1.27 times 4 is about 5.1, of which 1.8 and 0.90 are known, leaving about
  // 1.2 for each of the other two.
  await expect(litter).toContainText('1.27公斤')
  await litter.getByRole('button', { name: '修改' }).click()
  await phone.on('QX_pig_BornList/QX_remindPop').getByText('确定').click()
  await form.getByLabel('死胎').fill('1')
  await next.click()
  // Closed without saving, so the weights in the fields are those kept from the first entry.
  await usual.locator('.van-popup__close-icon').click()
  await weights.getByRole('button', { name: '保存' }).click()
  await expect(phone.toast('修改成功')).toBeVisible()
  // The stillborn piglet is counted but not weighed. Divided by five instead of four, the mean
  // would fall to about 1.02.
  await expect(litter.locator('.figures')).toContainText(/死1.*1\.27公斤/)
})
