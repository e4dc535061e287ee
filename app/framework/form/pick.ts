/** Asks one of the shared lists; the choice comes back to this page by name. */
import { expose, here } from '@phone/page'
import { openPop } from '../popups'
import { write } from '../storage'

export interface Choice {
  type: string
  content: string
  id: string | number
}

/** `handler` is the name by which the list gives its answer; `more` is what some lists need besides. */
export function usePick(handler: string, heard: (choice: Choice) => void) {
  expose({ [handler]: (text: string) => heard(JSON.parse(text) as Choice) })
  return (popName: string, more: Record<string, unknown> = {}) => {
    write('PopName', { popName, callFunc: handler, callName: here.window, ...more })
    openPop(popName === 'location' ? 'QX_readWritePop' : 'QX_generalPop')
  }
}
