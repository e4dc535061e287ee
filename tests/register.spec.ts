/*
 * Follows the register of sows from entry to renaming. Two sows are entered in a row through one
 * form, counted on the home tab, found again by search, and one of them is given a new ear tag.
 * The steps build on each other: the search expects exactly the two tags entered before, and the
 * refused renaming needs the first tag to be taken already.
 */
import { expect, test } from './system'

test('sows are entered one after the other, found among the others and renamed', async ({ phone }) => {
  await phone.signIn('13800000001')
  const total = phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '总母猪数' })
  await expect(total).toContainText(/[1-9]\d*头/)
  // The figure is read only after a number above zero has appeared, since it is the base for the
  // two sows added later.
  const before = parseInt((await total.textContent())!.replace(/\D/g, ''))

  await phone.openWindow('QX_pig_manage')
  const form = phone.on('QX_pig_manage/content')
  const choose = async (line: string, choice: string) => {
    await form.getByText(line).click()
    await phone.on('QX_pig_manage/QX_generalPop').getByText(choice).click()
  }
  await choose('种类', '长白猪')
  await choose('阶段', '妊娠')
  await form.getByLabel('进入妊娠天数').fill('30')
  await form.getByLabel('胎次').fill('2')
  await form.getByLabel('耳标号', { exact: true }).fill('REG1')
  const screen = phone.page.viewportSize()!
  // The low viewport stands in for an open keyboard. The width is kept, and the full size comes
  // back before saving.
  await phone.page.setViewportSize({ ...screen, height: 400 })
  const save = form.getByRole('button', { name: '保存' })
  // The layout may need a moment to follow, so both boxes are measured anew on each try: the lower
  // edge of the field has to be above the upper edge of the button.
  await expect(async () => {
    const field = (await form.getByLabel('耳标号', { exact: true }).boundingBox())!
    expect(field.y + field.height).toBeLessThan((await save.boundingBox())!.y)
  }, 'the field stays in sight above the keyboard and the button').toPass({ timeout: 10_000 })
  await phone.page.setViewportSize(screen)
  await form.getByRole('button', { name: '保存' }).click()
  await phone.press('继续')
  // Typing goes to whatever has the focus, so the focus is checked first. Only the tag is entered
  // for the second sow; the other fields aren't filled again.
  await expect(form.getByLabel('耳标号', { exact: true })).toBeFocused()
  await phone.page.keyboard.type('REG2')
  await form.getByRole('button', { name: '保存' }).click()
  await phone.press('返回')
  await expect(total).toContainText(`${before + 2}头`)

  await phone.on('QX_index_main').getByRole('button', { name: '搜索' }).click()
  await phone.on('search').getByRole('searchbox').fill('reg')
  await phone.page.keyboard.press('Enter')
  const list = phone.on('QX_pig_search')
  await expect(list.getByText('2/2条')).toBeVisible()
  await list.getByText('全选').click()
  await expect(list.getByText('已选择2条')).toBeVisible()

  await phone.on('QX_pig_search/content').getByText('REG2').click()
  const profile = phone.on('QX_pig_info/content')
  await expect(profile.getByLabel('胎次')).toHaveValue('2')
  await phone.doubleTap(phone.on('QX_pig_info').getByRole('button', { name: '修改' }))
  await expect(profile.getByLabel('耳标号', { exact: true })).toBeFocused()
  await phone.page.keyboard.type('REG1')
  await phone.on('QX_pig_info').getByRole('button', { name: '保存' }).click()
  await expect(phone.toast('REG2 耳标号REG1已存在')).toBeVisible()
  await phone.on('QX_pig_info').getByRole('button', { name: '修改' }).click()
  await profile.getByLabel('耳标号', { exact: true }).fill('REG3')
  await phone.on('QX_pig_info').getByRole('button', { name: '保存' }).click()
  await expect(phone.toast('母猪信息修改成功')).toBeVisible()
  await phone.leave('QX_pig_info')
  // The list underneath has to show the new tag without another search.
  await expect(phone.on('QX_pig_search/content').getByText('REG3')).toBeVisible()
})
