import type { Database } from 'better-sqlite3'
import { localDay } from './dates'

export interface AppUpdate {
  version: string
  must: number
  description: string
  /** Path of its package. */
  file: string
}

export interface Settings {
  port: number
  host: string
  dataFile: string
  /** Where phones find the system, if that has a name; otherwise each is told the address that it has used itself. */
  publicUrl: string
  appOrigins: string[]
  sampleFarm: boolean
  samplePassword: string
  /** A newer app to offer. */
  appUpdate: AppUpdate | null
  /** Of the store that sells the mall's goods; empty when nobody answers. */
  storePhone: string
  /** Folder of the built app; empty in tests that need no pages. */
  appFolder: string
}

/** What every rule works with. Tests and the played sample farm set the clock. */
export interface Context {
  db: Database
  settings: Settings
  startedAt: number
  now(): number
  today(): string
  /** A line for the person at the machine, such as a code that a text message would carry. */
  tell(line: string): void
}

export function makeContext(db: Database, settings: Settings, now = Date.now): Context {
  return {
    db,
    settings,
    startedAt: now(),
    now,
    today: () => localDay(now()),
    tell: line => console.log(line),
  }
}
