/*
 * Compares the report of the farm with the list it leads to, and follows the price window through
 * its chart, filter, loss of network and sharing. Figures and periods are read from the page at
 * run time rather than fixed, so the tests depend on agreement between views and not on certain
 * amounts. In the second test the order matters, because the filter chosen early is looked for
 * again at the end.
 */
import { expect, test } from './system'

const OWNER = '13800000001'

test('a count of the report is that of the list behind it, and earlier half years are a tap away', async ({
  phone,
}) => {
  await phone.signIn(OWNER)
  await phone.openWindow('QX_market')
  const report = phone.on('QX_market/content')
  await expect(report.locator('.chart svg')).toBeVisible()
  const empty = report.getByRole('button', { name: '空怀' })
  await expect(empty).toContainText(/\d+头/)
  // If the button reads 12头, the list behind it must say 12/12条: as many sows found, and all of
  // them loaded.
  const sows = /\d+/.exec(await empty.innerText())![0]
  await empty.click()
  await expect(phone.on('QX_pig_search').getByText(`${sows}/${sows}条`)).toBeVisible()
  await phone.on('QX_pig_search').getByRole('button', { name: '返回' }).click()

  await report.getByRole('tab', { name: '生产' }).click()
  const rates = report.locator('td:last-child')
  await expect(rates.first()).toHaveText(/^\d+(\.\d)?%$/)
  await expect(report.locator('.chart svg')).toBeVisible()
  // Read once the chart is there, as the later check only asks that the period differs from this
  // one.
  const latest = await report.locator('.range').innerText()
  await report.getByRole('button', { name: '前六个月' }).click()
  await expect(report.locator('.range')).not.toHaveText(latest)
})

test('a chosen price chart is kept for its user, and the price list can be shared', async ({ phone }) => {
  await phone.signIn(OWNER)
  await phone.on('QX_index_main/QX_index_content').getByRole('button', { name: '更多' }).last().click()
  const window = phone.on('QX_moreprice')
  const prices = phone.on('QX_moreprice/QX_price')
  await window.getByRole('tab', { name: '走势图' }).click()
  await expect(prices.getByText('近六个月走势')).toBeVisible()
  // A web page gets nothing of the app, although it comes from the same address.
  await expect(prices.locator('body').evaluate(() => parent.document.title)).rejects.toThrow()
  const filter = phone.on('QX_screenchart')
  await expect(async () => {
    // Refused for a moment after a chart has opened.
    const isOpen = await filter.getByText('选择区域').isVisible()
    // The button is tapped only while the filter is out of sight, and the short timeouts give a
    // refused tap another try soon.
    if (!isOpen) await window.getByRole('button', { name: '筛选' }).click({ timeout: 500 })
    await expect(filter.getByText('选择区域')).toBeVisible({ timeout: 500 })
  }).toPass()
  await filter.getByRole('button', { name: '玉米' }).click()
  await filter.getByRole('button', { name: '近一周' }).click()
  await filter.getByRole('button', { name: '确定' }).click()
  await expect(prices.getByText('近一周走势')).toBeVisible()
  await expect(prices.getByText('外三元')).toBeHidden()

  // The tab is changed while offline, so the list can't load and its own error page appears; the
  // retry button has to recover without leaving the window.
  await phone.page.context().setOffline(true)
  await window.getByRole('tab', { name: '猪价信息' }).click()
  await expect(prices.getByText('页面没有加载出来，请检查网络')).toBeVisible()
  await phone.page.context().setOffline(false)
  await prices.getByRole('button', { name: '重试' }).click()
  await expect(prices.getByText('外三元').first()).toBeVisible()

  await window.getByRole('button', { name: '分享' }).click()
  await phone.on('QX_moreprice/QX_sharePop').getByText('微信好友').click()
  await phone.page.getByRole('button', { name: '已发送' }).click()
  await expect(phone.toast('分享成功！')).toBeVisible()

  await window.getByRole('button', { name: '返回' }).click()
  // The window was closed in between, so the one-week chart must come from a stored choice and not
  // from the page that was open.
  await phone.openWindow('QX_moreprice')
  await window.getByRole('tab', { name: '走势图' }).click()
  await expect(prices.getByText('近一周走势')).toBeVisible()
})
