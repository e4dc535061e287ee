/** A record that one page leaves for the next, and the way back of the answer. */
import { expose, here, run } from '@phone/page'
import { take, write } from './storage'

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
  key: string,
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

/** The opener's record, read once, and its answer. */
export function useHandOff<Data>(key: string) {
  const record = take<HandOff<Data>>(key)
  return {
    data: record?.data,
    answer(...values: unknown[]) {
      if (!record) return
      const { sourceName: window, sourcePopName: popover, sourceObj, sourceHandler } = record
      run({ window, popover }, `${sourceObj}.${sourceHandler}`, ...values)
    },
  }
}
