/*
 * Tests how the server redirects and stops, and when an open page takes up a new build. The first
 * test starts and ends a System of its own, as its setting and its stop would disturb the one that
 * a worker's tests share. The second works through the shared phone fixture.
 */
import { connect } from 'node:net'
import { expect, System, test } from './system'

test('behind a proxy the own address leads to that of the phones, and a silent connection delays no stop', async () => {
  const system = new System({ PUBLIC_URL: 'https://farm.example' })
  await system.start()
  const port = Number(new URL(system.address).port)
  const ledTo = async (address: string) =>
    (await fetch(address, { redirect: 'manual' })).headers.get('location')
  expect(await ledTo(`${system.address}/?a=1`)).toBe('https://farm.example/?a=1')
  // The second port is the first plus one. Public https without a port means 443, so its
  // counterpart is 443 + 1 = 444.
  expect(await ledTo(`http://127.0.0.1:${port + 1}/QX_points.html`)).toBe(
    'https://farm.example:444/QX_points.html',
  )

  const silent = connect(port, '127.0.0.1')
  await new Promise(done => silent.once('connect', done))
  const asked = Date.now()
  await system.stop()
  expect(Date.now() - asked).toBeLessThan(5000)
  await system.end()
})

test('a phone loads a newer build when it is seen again, unless something is typed in', async ({ phone }) => {
  await phone.enter()
  const mobile = phone.on('QX_login/content').getByPlaceholder('请输入您手机号')
  await mobile.fill('138')
  await phone.page.route('**/build.txt', route => route.fulfill({ body: 'newer' }))
  const seeAgain = async () => {
    // The wait is set up before the event, or a quick answer could be missed. If none comes within
    // a second, null lets the test go on.
    const asked = phone.page.waitForResponse('**/build.txt', { timeout: 1000 }).catch(() => null)
    await phone.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    await asked
  }
  await seeAgain()
  await expect(mobile).toHaveValue('138')
  await mobile.fill('')
  await seeAgain()
  await expect(phone.on('root').getByRole('button', { name: '点击进入' })).toBeVisible()
  await expect(mobile).toHaveCount(0)
})
