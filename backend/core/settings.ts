import { networkInterfaces } from 'node:os'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { AppUpdate, Settings } from './context'

function readUpdate(text: string): AppUpdate {
  try {
    return { version: '', must: 0, description: '', file: '', ...JSON.parse(text) }
  } catch {
    throw new Error('APP_UPDATE must be JSON, such as {"version":"00.15.0000","file":"farm.apk"}')
  }
}

/** Where others find a system that listens on every address of this machine. */
function reachedAt(host: string) {
  if (!['0.0.0.0', '::'].includes(host)) return host
  const own = Object.values(networkInterfaces())
    .flat()
    .find(net => net?.family === 'IPv4' && !net.internal)
  // Phones would be sent to themselves.
  if (!own)
    throw new Error('This machine is in no network yet. Without one, leave out HOST or set PUBLIC_URL.')
  return own.address
}

function zoneOf(name: string) {
  try {
    new Intl.DateTimeFormat('en', { timeZone: name })
    return name
  } catch {
    throw new Error(`TZ must be the name of a time zone, such as Asia/Shanghai, not ${name}`)
  }
}

/** Settings are environment variables; the README lists them. */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  process.env.TZ = zoneOf(env.TZ || 'Asia/Shanghai')
  const port = Number(env.PORT || 8300)
  if (!Number.isInteger(port) || port < 1 || port > 65534)
    throw new Error('PORT must be a number from 1 to 65534.')
  const host = env.HOST || '127.0.0.1'
  const publicUrl = (env.PUBLIC_URL || `http://${reachedAt(host)}:${port}`).replace(/\/+$/, '')
  if (!/^https?:\/\/\w/.test(publicUrl))
    throw new Error('PUBLIC_URL must be a whole address, such as http://farm.lan:8300')
  return {
    port,
    host,
    dataFile: resolve(env.DATA_FILE || 'farm.db'),
    publicUrl,
    appOrigins: (env.APP_ORIGINS ?? '').split(',').filter(Boolean),
    sampleFarm: env.SAMPLE_FARM !== 'off',
    samplePassword: env.SAMPLE_PASSWORD ?? '',
    appUpdate: env.APP_UPDATE ? readUpdate(env.APP_UPDATE) : null,
    storePhone: env.STORE_PHONE ?? '',
    // The built server lies beside the built app.
    appFolder: resolve(env.APP_FOLDER || fileURLToPath(new URL('./app', import.meta.url))),
  }
}
