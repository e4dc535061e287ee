/** Pop-ups: popovers of their own name that a window opens over itself. */
import { openPopover, run } from '@phone/page'

/** Opens the pop-up, or brings it to the front. Its page has the same name unless another address is given. */
export const openPop = (name: string, page = name) => openPopover(name, page)
export const openThePop = openPop

/** Lets another window open the pop-up over itself. */
export const openPopWay = (name: string, window: string) => run({ window }, 'openThePop', name)
