/** Asks one of the shared lists; the choice comes back to this page by name. */
import { expose, here } from '@phone/page'
import type { ListName, Question } from '@/services/pickLists'
import { openPop } from '../popups'
import { write } from '../storage'

export interface Choice {
  type: string
  content: string
  id: string | number
}

/** `handler` is the name by which the list gives its answer; `more` is what some lists need besides. */
export function usePick(handler: string, heard: (choice: Choice) => void) {
  // The stage adjustment gets the record itself.
  expose({
    [handler]: (answer: string | Choice) => heard(typeof answer === 'string' ? JSON.parse(answer) : answer),
  })
  return (popName: ListName, more: Partial<Question> = {}) => {
    const asker = { callName: here.window, callPopover: here.popover, callFunc: handler }
    write('PopName', { popName, ...asker, ...more })
    openPop(popName === 'location' ? 'QX_readWritePop' : 'QX_generalPop')
  }
}
