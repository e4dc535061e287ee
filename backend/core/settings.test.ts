/*
 * Checks that `readSettings` throws on a wrong value with a message that tells what is wrong. Each
 * row sets a single variable, so the others take their defaults.
 */
import { tmpdir } from 'node:os'
import { expect, it } from 'vitest'
import { readSettings } from './settings'

it.each([
  ['TZ', 'Asia/Shanghia', 'TZ must'],
  ['DATA_FILE', tmpdir(), 'DATA_FILE must'],
  ['SAMPLE_FARM', 'OFF', 'SAMPLE_FARM must'],
  ['PUBLIC_URL', 'http://farm lan:8300', 'PUBLIC_URL must'],
  ['APP_ORIGINS', 'farm.lan', 'APP_ORIGINS must'],
  ['APP_UPDATE', '{"version":"00.15.0000","file":"/gone.apk"}', 'not there: /gone.apk'],
  // Phones would fail to check, or let everybody go on.
  ['APP_UPDATE', '{"version":15,"file":"package.json"}', 'APP_UPDATE must'],
  ['APP_UPDATE', '{"version":"00.15.0000","must":true,"file":"package.json"}', 'APP_UPDATE must'],
])('%s=%s is refused by name instead of running the farm by it', (setting, value, words) => {
  // A text given to `toThrow` need only be part of the message.
  expect(() => readSettings({ [setting]: value })).toThrow(words)
})
