/*
 * Turns environment variables into one checked `Settings` object and throws at the first value
 * that fails its check. The helpers each check one kind of value and hand it back, so
 * `readSettings` can use them in place. An empty variable counts as unset. Reading also sets the
 * time zone of the whole process.
 */
import { Type } from '@sinclair/typebox'
import { Value } from '@sinclair/typebox/value'
import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { AppUpdate, Settings } from './context'

const at = (path: string) => statSync(path, { throwIfNoEntry: false })

const Update = Type.Object({
  version: Type.String({ pattern: '^[\\d.]+$' }),
  must: Type.Union([Type.Literal(0), Type.Literal(1)]),
  description: Type.String(),
  file: Type.String(),
})

function readUpdate(text: string): AppUpdate {
  let update: unknown
  try {
    // Defaults come first so that the JSON overrides them: {"version":"1.2","file":"a.apk"} gets
    // must 0 and an empty description. Text that isn't JSON leaves `update` undefined, which fails
    // the check below.
    update = { must: 0, description: '', ...JSON.parse(text) }
  } catch {
    // Not JSON at all.
  }
  if (!Value.Check(Update, update))
    throw new Error(
      'APP_UPDATE must be JSON, such as {"version":"00.15.0000","must":1,"description":"","file":"farm.apk"}',
    )
  if (!at(update.file)?.isFile()) throw new Error(`APP_UPDATE names a file that is not there: ${update.file}`)
  return update
}

function dataFileAt(name: string) {
  const file = resolve(name)
  if (at(file)?.isDirectory())
    throw new Error(`DATA_FILE must name a file, such as ${join(file, 'farm.db')}, not a folder`)
  return file
}

function address(setting: string, text: string) {
  // The pattern is needed beside `canParse`, which also accepts "http:farm.lan" and
  // "farm.lan:8300".
  if (!/^https?:\/\/[^/]/.test(text) || !URL.canParse(text))
    throw new Error(`${setting} must be a whole address, such as http://farm.lan:8300, not ${text}`)
  return text
}

function zoneOf(name: string) {
  try {
    // Made only because the constructor throws on an unknown zone.
    new Intl.DateTimeFormat('en', { timeZone: name })
    return name
  } catch {
    throw new Error(`TZ must be the name of a time zone, such as Asia/Shanghai, not ${name}`)
  }
}

/** Settings are environment variables; the README lists them. */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  // Node applies this at once, so local dates worked out afterwards follow it.
  process.env.TZ = zoneOf(env.TZ || 'Asia/Shanghai')
  const port = Number(env.PORT || 8300)
  // Text such as "abc" becomes NaN, which `isInteger` turns down.
  if (!Number.isInteger(port) || port < 1 || port > 65534)
    throw new Error('PORT must be a number from 1 to 65534.')
  const publicUrl = env.PUBLIC_URL ? address('PUBLIC_URL', env.PUBLIC_URL) : ''
  const sampleFarm = env.SAMPLE_FARM || 'on'
  if (!['on', 'off'].includes(sampleFarm)) throw new Error(`SAMPLE_FARM must be on or off, not ${sampleFarm}`)
  return {
    port,
    host: env.HOST || '127.0.0.1',
    dataFile: dataFileAt(env.DATA_FILE || 'farm.db'),
    publicUrl: publicUrl.replace(/\/+$/, ''),
    appOrigins: (env.APP_ORIGINS || '')
      .split(',')
      .filter(Boolean)
      .map(text => new URL(address('APP_ORIGINS', text.trim())).origin),
    sampleFarm: sampleFarm === 'on',
    samplePassword: env.SAMPLE_PASSWORD ?? '',
    appUpdate: env.APP_UPDATE ? readUpdate(env.APP_UPDATE) : null,
    storePhone: env.STORE_PHONE ?? '',
    // The built server lies beside the built app.
    appFolder: resolve(env.APP_FOLDER || fileURLToPath(new URL('./app', import.meta.url))),
  }
}
