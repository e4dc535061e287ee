/** The key-value store, which all windows and popovers share at once, and the session's records in it. */
import type { EnvData, EnvEntry, EnvKey, LoginReply } from '@contract/account'
import { APP_ID } from './settings'

export const ExStorage = {
  Set: (key: string, value: unknown) => localStorage.setItem(key, String(value ?? '')),
  /** Empty when there is nothing under the key. */
  Get: (key: string) => localStorage.getItem(key) ?? '',
  Remove: (key: string) => localStorage.removeItem(key),
  /** Names the channel or function through which the next pop-up answers. */
  SetCallbackFunction: (name: string) => ExStorage.Set('functionName', name),
  GetCallbackFunction: () => localStorage.getItem('functionName'),
}

/** A stored record; null when there is none or it can't be read. */
export function read<T>(key: string): T | null {
  try {
    return JSON.parse(ExStorage.Get(key)) as T
  } catch {
    return null
  }
}
export const write = (key: string, record: unknown) => ExStorage.Set(key, JSON.stringify(record))

/** A record that one page leaves for the next one, which reads it once. */
export function take<T>(key: string): T | null {
  const record = read<T>(key)
  ExStorage.Remove(key)
  return record
}
/** The same for a plain text, such as a date. */
export function takeText(key: string) {
  const text = ExStorage.Get(key)
  ExStorage.Remove(key)
  return text
}

/** The current farm, under `pigfarm`. */
export interface PigFarm {
  curPigfarmId: string
  curPigfarmName: string
  address: string
  provinceName: string
  cityId: string
  cityName: string
  districtName: string
  contactName: string
  countryId: string
  countryName: string
  latitude: string
  longitude: string
}
export const currentFarm = () => read<PigFarm>('pigfarm')

const noFarm: PigFarm = {
  curPigfarmId: '',
  curPigfarmName: '',
  address: '',
  provinceName: '',
  cityId: '',
  cityName: '',
  districtName: '',
  contactName: '',
  countryId: '',
  countryName: '',
  latitude: '',
  longitude: '',
}
export const keepFarm = (farm: Partial<PigFarm>) => write('pigfarm', { ...noFarm, ...farm })

/** The farm's cycle days as the log-in and the profile name them. */
export type CycleDays = Record<'weaning' | 'nonpregnant' | 'childCare' | 'fatten', string | number>
/** The same under `pigFarmConfig`; an empty record when the log-in named none. */
export interface PigFarmConfig {
  cycleConfig?: Record<
    'weaningCycle' | 'falsePregnancyCycle' | 'nurseryCycle' | 'fatteningCycle',
    string | number
  >
}
export const keepCycleDays = (days?: CycleDays) =>
  write('pigFarmConfig', {
    cycleConfig: days && {
      weaningCycle: days.weaning,
      falsePregnancyCycle: days.nonpregnant,
      nurseryCycle: days.childCare,
      fatteningCycle: days.fatten,
    },
  } satisfies PigFarmConfig)

export const environmentOf = (key: EnvKey) => read<EnvEntry>(key)

/** The environment data as the log-in (JSON text) and the start (a list or its text) bring it; null if unreadable. */
function readEnvironment(data: EnvData | string): EnvData | null {
  try {
    const list: unknown = typeof data === 'string' ? JSON.parse(data) : data
    return Array.isArray(list) ? list : null
  } catch {
    return null
  }
}

/** Keys that the data doesn't name keep their entries. False: the data could not be read and nothing is stored. */
export function saveEnvironment(data: EnvData | string) {
  const environment = readEnvironment(data)
  for (const entries of environment ?? [])
    for (const [key, entry] of Object.entries(entries)) write(key, entry)
  return environment !== null
}

/** Kept whoever uses the phone, as the addresses of the back-end are. All else tells of an account or its farm. */
const OF_THE_PHONE = [
  'platform',
  'appInfo',
  'EnvVersion',
  'timeCache',
  'guideEnable',
  'AliasTag',
  'isMaintenance',
  'downLoadSucc',
  'installedPackage',
  // Set on the log-in page, for the session that follows.
  'DebugSwitch',
  'defauImgCache',
  'cacheList',
  'screenWidth',
  'screenHeight',
  'theight',
  'fheight',
]
export function forgetAccount() {
  for (const key of Object.keys(localStorage))
    if (!OF_THE_PHONE.includes(key) && !/^QX_[A-Z]/.test(key)) ExStorage.Remove(key)
}

export const Exconfig = {
  /** Starts a session. False: the answer is incomplete, nothing is stored and the log-in has failed. */
  SaveConfigData(reply: LoginReply) {
    const environment = readEnvironment(reply.data)
    if (!environment) return false
    // An expired session leaves drafts behind, which are for the same account alone.
    if (ExStorage.Get('lastUser') !== String(reply.userId)) forgetAccount()
    ExStorage.Set('lastUser', reply.userId)
    write('totalEventData', reply)
    ExStorage.Set('mytoken', reply.token)
    ExStorage.Set('EnvVersion', reply.EnvVersion)
    ExStorage.Set('userId', reply.userId)
    keepFarm({
      curPigfarmId: String(reply.UnitId ?? ''),
      curPigfarmName: reply.UnitName ?? '',
      address: reply.Address ?? '',
      provinceName: reply.provinceName ?? '',
      cityName: reply.cityName ?? '',
      districtName: reply.districtName ?? '',
    })
    keepCycleDays(reply.maxDays)
    write('searchParam', {})
    saveEnvironment(environment)
    // Left over when the last session ended with its "expired" dialog open; this session needs its own.
    ExStorage.Remove('weaning')
    return true
  },
  SetFirstLogin: (first: boolean) => ExStorage.Set('FirstModle', first),
  SetDefaultAccount: (user: string) => write('defaultAccount', { user }),
  GetDefatulAccount: () => localStorage.getItem('defaultAccount'),
}

/** The last account's mobile number: a registration stores a record with it, a log-in the number alone. */
export const lastAccount = () =>
  read<{ user?: string }>('defaultAccount')?.user ?? ExStorage.Get('defaultAccount')

export class ExAbout {
  SetAppVersion(appVersion: string) {
    write('appInfo', { appVersion, appId: APP_ID })
  }
}
