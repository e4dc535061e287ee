/** Asks for a day, `YYYY-MM-DD`, on the phone's date wheel; it comes back to this page by name. */
import { expose, here, subscribe } from '@phone/page'
import { openPop } from '../popups'
import { ExStorage, write } from '../storage'

/** To whom the date wheel answers, under `datePickerSet`. */
export interface ReturnAddress {
  windowName: string
  /** 1: the function is in the window's body, 0: in the window itself. */
  windowType: number | string
  /** The body's name, unless it is "content". */
  contentName?: string
  callFunc: string
}

interface Wishes {
  day?: string
  earliest?: string
  latest?: string
}

/** Each question of a page needs a `handler` of its own. */
export function useDay(handler: string, heard: (day: string) => void) {
  expose({ [handler]: heard })
  if (handler === 'setCommitDate') subscribe('setCommitDate', heard)
  return ({ day, earliest, latest }: Wishes = {}) => {
    write('datePickerSet', {
      windowName: here.window,
      windowType: here.popover ? 1 : 0,
      contentName: here.popover,
      callFunc: handler,
    })
    if (earliest) ExStorage.Set('chooseBeginDate', earliest)
    if (latest) ExStorage.Set('endDate', latest)
    if (day) ExStorage.Set('defaultDate', day)
    openPop('QX_DatePicker')
  }
}
