/** The key-value store, which all windows and popovers share at once, and the session's records in it. */
import type { EnvData, EnvKey, LoginReply } from '@contract/account'
import { APP_ID } from './settings'
import { keys, type Lifetime, type OwnKey, type Stored, type StoredKey } from './stored'

export const ExStorage = {
  Set: (key: StoredKey, value: unknown) => localStorage.setItem(key, String(value ?? '')),
  /** Empty when there is nothing under the key. */
  Get: (key: StoredKey) => localStorage.getItem(key) ?? '',
  Remove: (...keys: StoredKey[]) => keys.forEach(key => localStorage.removeItem(key)),
  /** Names the channel or function through which the next pop-up answers. */
  SetCallbackFunction: (name: string) => ExStorage.Set('functionName', name),
  GetCallbackFunction: () => localStorage.getItem('functionName'),
}

/** For records without which the work can go on: a full store refuses them. */
export function ifRoom<T>(work: () => T) {
  try {
    return work()
  } catch {
    return undefined
  }
}

/** A stored record; null when there is none or it can't be read. */
export function read<K extends StoredKey>(key: K): Stored[K] | null
export function read<T>(key: OwnKey): T | null
export function read(key: StoredKey) {
  try {
    return JSON.parse(ExStorage.Get(key))
  } catch {
    return null
  }
}
export const write = <K extends StoredKey>(key: K, record: Partial<Stored[K]> | null) =>
  ExStorage.Set(key, JSON.stringify(record))

/** A record that one page leaves for the next one, which reads it once. */
export function take<K extends StoredKey>(key: K): Stored[K] | null
export function take<T>(key: OwnKey): T | null
export function take(key: StoredKey) {
  const record = read(key)
  ExStorage.Remove(key)
  return record
}
/** The same for a plain text, such as a date. */
export function takeText(key: StoredKey) {
  const text = ExStorage.Get(key)
  ExStorage.Remove(key)
  return text
}

/** Removes all that lives no longer than this. What an older version of the app has left ends with the session. */
export function forget(...ended: Lifetime[]) {
  for (const key of Object.keys(localStorage))
    if (ended.includes(key in keys ? keys[key as StoredKey].until : 'session')) localStorage.removeItem(key)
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
export const currentFarm = () => read('pigfarm')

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
export const keepCycleDays = (days?: CycleDays | null) =>
  write(
    'pigFarmConfig',
    days
      ? {
          cycleConfig: {
            weaningCycle: days.weaning,
            falsePregnancyCycle: days.nonpregnant,
            nurseryCycle: days.childCare,
            fatteningCycle: days.fatten,
          },
        }
      : {},
  )

export const environmentOf = (key: EnvKey) => read(key)

/** The environment data as the log-in (JSON text) and the start (a list or its text) bring it; null if unreadable. */
function readEnvironment(data: EnvData | string): EnvData | null {
  try {
    const list: unknown = typeof data === 'string' ? JSON.parse(data) : data
    return Array.isArray(list) && !list.includes(null) ? list : null
  } catch {
    return null
  }
}

/** Keys that the data doesn't name keep their entries. False: the data could not be read and nothing is stored. */
export function saveEnvironment(data: EnvData | string) {
  const environment = readEnvironment(data)
  for (const entries of environment ?? [])
    for (const [key, entry] of Object.entries(entries)) write(key as EnvKey, entry)
  return environment !== null
}

export const Exconfig = {
  /** Starts a session. False: the answer is incomplete, nothing is stored and the log-in has failed. */
  SaveConfigData(reply: LoginReply) {
    const environment = readEnvironment(reply.data)
    if (!environment) return false
    if (ExStorage.Get('lastUser') !== String(reply.userId)) forget('account', 'session', 'handOver')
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
