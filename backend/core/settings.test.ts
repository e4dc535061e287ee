import { networkInterfaces, tmpdir } from 'node:os'
import { expect, it, vi } from 'vitest'
import { readSettings } from './settings'

vi.mock('node:os', () => ({ networkInterfaces: vi.fn(() => ({})), tmpdir: () => '/tmp' }))

it.each([
  { settings: {}, address: 'http://127.0.0.1:8300' },
  { settings: { HOST: '::1' }, address: 'http://[::1]:8300' },
  { settings: { HOST: '0.0.0.0', PORT: '80' }, address: 'http://192.168.1.5:80' },
  { settings: { HOST: '0.0.0.0', PUBLIC_URL: 'https://farm.lan/' }, address: 'https://farm.lan' },
])('phones use $address with $settings', ({ settings, address }) => {
  vi.mocked(networkInterfaces).mockReturnValue({
    lo: [{ family: 'IPv4', internal: true, address: '127.0.0.1' }],
    wlan: [
      { family: 'IPv6', internal: false, address: 'fe80::1' },
      { family: 'IPv4', internal: false, address: '192.168.1.5' },
    ],
  } as never)
  expect(readSettings(settings).publicUrl).toBe(address)
})

it('says which setting is wrong instead of running the farm by it', () => {
  vi.mocked(networkInterfaces).mockReturnValue({})
  expect(() => readSettings({ TZ: 'Asia/Shanghia' })).toThrow(/^TZ .* Asia\/Shanghia$/)
  for (const [setting, value] of [
    ['DATA_FILE', tmpdir()],
    ['SAMPLE_FARM', 'OFF'],
    ['PUBLIC_URL', 'http://farm lan:8300'],
    ['APP_ORIGINS', 'farm.lan'],
    ['APP_UPDATE', '{"file":"/gone.apk"}'],
  ])
    expect(() => readSettings({ [setting]: value })).toThrow(setting)
  // A machine that starts before its router would send phones to themselves.
  expect(() => readSettings({ HOST: '0.0.0.0' })).toThrow('in no network yet')
})
