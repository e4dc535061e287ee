import { connect } from 'node:net'
import { expect, System, test } from './system'

test('behind a proxy the own address leads to that of the phones, and a silent connection delays no stop', async () => {
  const system = new System({ PUBLIC_URL: 'https://farm.example' })
  await system.start()
  const port = Number(new URL(system.address).port)
  const ledTo = async (address: string) =>
    (await fetch(address, { redirect: 'manual' })).headers.get('location')
  expect(await ledTo(`${system.address}/?a=1`)).toBe('https://farm.example/?a=1')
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
