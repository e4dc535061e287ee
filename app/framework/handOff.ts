/** A record that one page leaves for the next, and the way back of the answer. */
import { closeWindow, expose, here, openWindow, reopenPage, run } from '@phone/page'
import { ExStorage, read, write } from './storage'
import type { StoredKey } from './stored'

export interface HandOff<Data> {
  /** Whose function hears the answer: window, popover ("" for the window itself), object and function. */
  sourceName: string
  sourcePopName: string
  sourceObj: string
  sourceHandler: string
  data: Data
}

/** `heard` becomes the function `object.handler` of this page. */
export function handOver<Data>(
  key: StoredKey,
  data: Data,
  [sourceObj, sourceHandler]: [object: string, handler: string],
  heard?: (...answer: never[]) => void,
) {
  if (heard) expose({ [sourceObj]: { [sourceHandler]: heard } })
  write(key, {
    sourceName: here.window,
    sourcePopName: here.popover,
    sourceObj,
    sourceHandler,
    data,
  } satisfies HandOff<Data>)
}

/** The same as the pages of the community, the mall and the diseases write it. */
export interface PageHandOff<Data> {
  name: string
  content: string
  /** The disease pages end it with a dot. */
  mainObj: string
  /** Empty when no answer is wanted. */
  cbHandle: string
  data: Data
  /** The window that it is meant for, and when it was left. */
  to?: string
  at?: number
}

interface Opening extends Partial<Pick<PageHandOff<unknown>, 'name' | 'content' | 'mainObj' | 'cbHandle'>> {
  /** When the window's page has another name. */
  page?: string
}
/** Leaves a record and opens the window that reads it. The answer comes to this page unless another is named. */
export function openWith<Data>(
  window: string,
  key: StoredKey,
  data: Data,
  { page = window, name = here.window, content = here.popover, mainObj = '', cbHandle = '' }: Opening = {},
) {
  const record = { name, content, mainObj, cbHandle, data, to: window, at: Date.now() }
  write(key, record satisfies PageHandOff<Data>)
  if (window === here.window) return reopenPage()
  // An open window would only come to the front, and go on showing its old record.
  closeWindow(window)
  openWindow(window, page)
}

type Left<Data> = HandOff<Data> | PageHandOff<Data>
const meantForHere = (record: Left<unknown>) => !('to' in record) || record.to === here.window
const leftAt = (record: Left<unknown>) => ('at' in record && record.at) || 0

function answerTo(record: Left<unknown>, values: unknown[]) {
  if ('sourceName' in record) {
    const { sourceName: window, sourcePopName: popover, sourceObj, sourceHandler } = record
    run({ window, popover }, `${sourceObj}.${sourceHandler}`, ...values)
  } else if (record.cbHandle) {
    const { name: window, content: popover, mainObj, cbHandle } = record
    run({ window, popover }, `${mainObj.replace(/\.$/, '')}.${cbHandle}`, ...values)
  }
}

/**
 * The opener's record and its answer. A page with several openers names all their keys: all are removed, since one may
 * be left over from a window that never read it, and the newest record for this window counts.
 * `keep` is for the window's own page, whose body reads the record after it.
 */
export function useHandOff<Data>(keys: StoredKey | StoredKey[], { keep = false } = {}) {
  const found = [keys].flat().flatMap(key => {
    const record = read(key) as Left<Data> | null
    if (!keep) ExStorage.Remove(key)
    return record && meantForHere(record) ? { key, record } : []
  })
  const newest = found.sort((a, b) => leftAt(b.record) - leftAt(a.record))[0]
  return {
    key: newest?.key,
    data: newest?.record.data,
    answer(...values: unknown[]) {
      if (newest) answerTo(newest.record, values)
    },
  }
}
