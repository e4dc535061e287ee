/*
 * Starts the app in a browser stripped of built-ins, once of ones it makes up for itself and once
 * of one whose absence must bring up a notice naming the versions it takes.
 */
import { expect, test } from './system'

test('a browser that lacks what has come since 2020 gets it from the app', async ({ phone }) => {
  // Init scripts run in each frame before its own scripts, so the app starts up without these
  // members.
  await phone.page.addInitScript(() => {
    const lacking: [object, ...string[]][] = [
      [Array.prototype, 'at', 'findLast'],
      [String.prototype, 'at'],
      [Object, 'hasOwn'],
      [AbortSignal, 'timeout'],
      [HTMLElement.prototype, 'inert'],
      [Element.prototype, 'checkVisibility'],
    ]
    for (const [owner, ...names] of lacking) for (const name of names) Reflect.deleteProperty(owner, name)
  })
  await phone.signIn('13800000001')
  await phone.on('QX_index_main/QX_index_content').getByText('总母猪数').click()
  await expect(phone.on('QX_pig_search/content').getByText('详情').first()).toBeVisible()
})

test('a browser that is too old is told so, and what it takes', async ({ page, system }) => {
  await page.addInitScript(() => Reflect.deleteProperty(window, 'BigInt64Array'))
  await page.goto(system.address)
  await expect(page.locator('body')).toHaveText(/这个浏览器太旧.*Chrome（\d+ 以上）.*iOS \d+ 以上/)
})
