/*
 * Sets up a farm and moves another one, with the address taken from the phone's position in the
 * first case and chosen by hand in the second. Position and permission are given to the whole
 * file, and the second test takes the permission back. Refusals on the way must leave what has
 * been typed, and the result is read from the form or from a fresh login.
 */
import { expect, test } from './system'

// These coordinates are what the expected address 湖南省长沙市长沙县 goes back to, so the two change
// together.
test.use({ geolocation: { latitude: 28.25, longitude: 113.08 }, permissions: ['geolocation'] })

// The hook and the test body get the same phone, so what is declined here holds when the test
// signs in.
test.beforeEach(({ phone }) => phone.declineImport())

test('an account without a farm sets one up, and a refused cycle day costs it nothing', async ({
  phone,
  system,
}) => {
  await phone.enter()
  await phone.logIn('13800000004')
  const form = phone.on('QX_pigfarm_manage/content')
  const save = form.getByRole('button', { name: '保存' })
  await form.getByLabel('猪场名称').fill('青山猪场')
  await form.getByLabel('猪场联系人').fill('李四')
  await form.getByLabel('详细地址').fill('龙泉村3组')
  // A tap marks the old figure, so that typing replaces it.
  await form.getByLabel('断奶天数').click()
  await phone.page.keyboard.type('20')
  await save.click()
  await expect(phone.toast('断奶天数不能少于21天!')).toBeVisible()
  await expect(form.getByLabel('断奶天数')).toBeFocused()
  await expect(form.getByLabel('猪场名称')).toHaveValue('青山猪场')
  await form.getByLabel('断奶天数').fill('28')

  await save.click()
  // The cycle day is valid now, and the save stops at the next gap: the region has not been set
  // from the map.
  await expect(phone.toast('无法定位您的位置,请点击地址栏重新定位!')).toBeVisible()
  await form.getByLabel('猪场区域').click()
  await expect(phone.on('QX_BaiduMap/content').getByRole('textbox')).toHaveValue('湖南省长沙市长沙县')
  await phone.on('QX_BaiduMap').getByRole('button', { name: '保存' }).click()
  await expect(form.getByLabel('猪场区域')).toHaveValue('湖南省长沙市长沙县')
  // Taking the region from the map must not overwrite the detailed address typed before.
  await expect(form.getByLabel('详细地址')).toHaveValue('龙泉村3组')

  await save.click()
  await expect(phone.page.getByText('成功保存您的猪场基本资料!')).toBeVisible()
  await phone.press('知道了')
  await expect(phone.page.locator('iframe[data-page="QX_pigfarm_manage"]')).toHaveCount(0)
  // A new login shows what the server has stored, not what the form displayed. Fields not named
  // here are ignored.
  expect(await system.login('13800000004')).toMatchObject({
    UnitName: '青山猪场',
    Address: '龙泉村3组',
    districtName: '长沙县',
    maxDays: { weaning: 28 },
  })
})

test('where the phone finds no address, the farm moves to one that is chosen and typed', async ({
  phone,
  context,
}) => {
  // Done before signing in, so that the app has no position from the start.
  await context.clearPermissions()
  await phone.signIn('13800000001')
  await phone.openWindow('QX_pigfarm_manage')
  const form = phone.on('QX_pigfarm_manage/content')
  await expect(form.getByLabel('猪场区域')).toHaveValue('湖南省长沙市长沙县')
  await form.getByLabel('猪场区域').click()
  await phone.on('QX_BaiduMap').getByRole('button', { name: '保存' }).click()
  await phone.on('QX_BaiduMap/QX_electMapPOP').getByText('确定').click()

  const manual = phone.on('QX_ManualAddress')
  await manual.getByText('市/区(县)', { exact: true }).click()
  await expect(manual.getByText('确认')).toBeVisible()
  // Going back closes the picker alone. The address window stays, as the picker is opened from it
  // again.
  await phone.page.goBack()
  await expect(manual.getByText('确认')).toBeHidden()
  await manual.getByText('市/区(县)', { exact: true }).click()
  // Confirmed without turning the picker, so the region expected below is the one it offers at
  // first.
  await manual.getByText('确认').click()
  await manual.getByLabel('详细地址').fill('二组')
  await manual.getByRole('button', { name: '确定' }).click()
  await expect(form.getByLabel('猪场区域')).toHaveValue('河北省秦皇岛市北戴河区')
  await expect(form.getByLabel('详细地址')).toHaveValue('二组')
})
