import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Settings } from './context'

/** Settings are environment variables; the README lists them. */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  process.env.TZ = env.TZ || 'Asia/Shanghai'
  const port = Number(env.PORT || 8300)
  if (!Number.isInteger(port) || port < 1 || port > 65534)
    throw new Error('PORT must be a number from 1 to 65534.')
  const host = env.HOST || '127.0.0.1'
  if (['0.0.0.0', '::'].includes(host) && !env.PUBLIC_URL)
    throw new Error(
      `With HOST=${host}, set PUBLIC_URL to the address that phones use, such as http://farm.lan:8300`,
    )
  const publicUrl = (env.PUBLIC_URL || `http://${host}:${port}`).replace(/\/+$/, '')
  if (!/^https?:\/\/\w/.test(publicUrl))
    throw new Error('PUBLIC_URL must be a whole address, such as http://farm.lan:8300')
  return {
    port,
    host,
    dataFile: env.DATA_FILE || 'farm.db',
    publicUrl,
    appOrigins: (env.APP_ORIGINS ?? '').split(',').filter(Boolean),
    sampleFarm: env.SAMPLE_FARM !== 'off',
    samplePassword: env.SAMPLE_PASSWORD ?? '',
    appUpdate: env.APP_UPDATE ?? '',
    storePhone: env.STORE_PHONE ?? '',
    // The built server lies beside the built app.
    appFolder: resolve(env.APP_FOLDER || fileURLToPath(new URL('./app', import.meta.url))),
  }
}
