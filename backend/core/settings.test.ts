import { tmpdir } from 'node:os'
import { expect, it } from 'vitest'
import { readSettings } from './settings'

it('says which setting is wrong instead of running the farm by it', () => {
  expect(() => readSettings({ TZ: 'Asia/Shanghia' })).toThrow(/^TZ .* Asia\/Shanghia$/)
  for (const [setting, value] of [
    ['DATA_FILE', tmpdir()],
    ['SAMPLE_FARM', 'OFF'],
    ['PUBLIC_URL', 'http://farm lan:8300'],
    ['APP_ORIGINS', 'farm.lan'],
    ['APP_UPDATE', '{"file":"/gone.apk"}'],
  ])
    expect(() => readSettings({ [setting]: value })).toThrow(setting)
})
