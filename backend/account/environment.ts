/*
 * Answers what the app asks before a log-in: where the services are, how far its clock is off,
 * whether a newer version exists and whether maintenance is going on. `environment` is also used
 * for the log-in reply. The update check and the download both go through `newest`, so a version
 * is offered only while its package can be fetched.
 */
import { createReadStream, statSync } from 'node:fs'
import type { EnvData, EnvEntry, EnvKey } from '@contract/account'
import { checkAPPDateTime, checkUpdate, getAppQRcodeURL, getEnvData } from '@contract/account'
import type { Context } from '../core/context'
import { localMoment } from '../core/dates'
import { ownAddress, secondAddress } from '../core/origins'
import type { Service } from '../core/server'
import { headerText } from '../core/sessions'
import { isUnderMaintenance } from './maintenance'

export const ENV_VERSION = 'v1'

const DOMAINS: Record<EnvKey, string> = {
  QX_UIC: 'uic',
  QX_SSO: 'uic',
  QX_PigRecord: 'pigrecord',
  QX_PigRecord2: 'pigrecord',
  QX_Store: 'store',
  QX_EP: 'ep',
  QX_Dealer: 'uic',
  QX_CMS_ADV: 'bulletin',
  QX_PIC: 'pic',
  QX_SUB_MOD: 'uic',
  QX_POINTS: 'points',
  QX_MARK: 'mall',
}
/**
 * These entries also get a `moduleurl`, on the second address.
 */
const WITH_PAGES: EnvKey[] = ['QX_POINTS', 'QX_MARK']

export function environment(ctx: Context): EnvData {
  const address = ownAddress(ctx)
  // Yields a list of objects with one key each, not a single object with twelve.
  return (Object.keys(DOMAINS) as EnvKey[]).map(key => {
    const entry: EnvEntry = {
      api: address,
      domain: DOMAINS[key],
      version: ENV_VERSION,
      git: '',
      createTime: localMoment(ctx.startedAt),
    }
    if (WITH_PAGES.includes(key)) entry.moduleurl = secondAddress(address)
    return { [key]: entry }
  })
}

/** "+0530" in minutes. */
function offsetOf(zone: string) {
  const parts = /^([+-]?)(\d{2}):?(\d{2})$/.exec(zone.trim())
  // "-0930" gives -(9 × 60 + 30) = -570. Text of another form gives null, not zero, so the caller
  // can tell it from UTC.
  return parts ? (parts[1] === '-' ? -1 : 1) * (Number(parts[2]) * 60 + Number(parts[3])) : null
}

/**
 * Numeric comparison puts 1.10 after 1.9, which plain text order would not.
 */
const isNewer = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0

/** Null while its package is missing: nobody could install it, and a mandatory version lets nobody in without. */
function newest({ settings: { appUpdate } }: Context) {
  // `throwIfNoEntry: false` turns a missing file into undefined, and `isFile` rules out a folder
  // of that name.
  return appUpdate && statSync(appUpdate.file, { throwIfNoEntry: false })?.isFile() ? appUpdate : null
}

/** What the app asks before anyone has logged in. */
export const start: Service = (on, ctx, app) => {
  on.open(getEnvData, () => ({ data: environment(ctx) }))

  // The forms of the app take "today" from the device, whose wall clock is thereby set to that of the farms.
  on.open(checkAPPDateTime, ({ appZone, appDatetime }) => {
    // `getTimezoneOffset` is negative east of Greenwich, hence the minus: -480 becomes 480 for
    // +0800.
    const here = -new Date(ctx.now()).getTimezoneOffset()
    const there = offsetOf(appZone) ?? here
    // The first part corrects a wrong clock, the second a different zone. A phone ten minutes slow
    // at +0800 gets 600,000 + 0; a correct one at -0930 gets 0 + (480 + 570) × 60,000. Without
    // `appDatetime` the first part is zero.
    return { data: { diffDateTime: ctx.now() - (appDatetime ?? ctx.now()) + (here - there) * 60_000 } }
  })

  on.open(checkUpdate, (_input, _who, request) => {
    const update = newest(ctx)
    // An app that sends no version counts as 0 and is therefore offered the update.
    if (!update || !isNewer(update.version, headerText(request.headers.appversion) || '0')) return {}
    const { version, must, description } = update
    return {
      result: -9,
      data: { version, must, description, downloadUrl: `${ownAddress(ctx)}/download/app.apk` },
    }
  })
  app.get('/download/app.apk', (_request, reply) => {
    // Checked again at the download, since the package may have gone since the update was offered.
    const update = newest(ctx)
    if (!update) return reply.code(404).send()
    return reply.type('application/vnd.android.package-archive').send(createReadStream(update.file))
  })
  on.open(getAppQRcodeURL, () => ({ data: { url: ownAddress(ctx), version: ENV_VERSION } }))

  // The file's mere presence says that the system is being worked on.
  app.get('/flgjmaintain.txt', (_request, reply) => {
    // A stored answer would go on announcing maintenance after its end, or hide its beginning.
    reply.header('cache-control', 'no-store')
    return isUnderMaintenance(ctx) ? reply.type('text/plain').send('maintenance') : reply.code(404).send()
  })
  app.get('/module-api/all-api-url/:application', async () => [])
}
