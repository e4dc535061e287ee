/** The phone as the tests of pages see it: each call is on record, and questions are answered by the first button. */
import { vi } from 'vitest'

export const here = { window: '', popover: '' }
export const openWindow = vi.fn()
export const openWindowAfresh = vi.fn()
export const closeWindow = vi.fn()
export const closeOtherWindows = vi.fn()
export const openPopover = vi.fn()
export const openRemotePage = vi.fn()
export const placePopover = vi.fn()
export const closePopover = vi.fn()
export const leavePopover = vi.fn()
export const onReturn = vi.fn()
export const onOutdated = vi.fn()
export const beginEntry = vi.fn()
export const changedUnderTap = vi.fn()
export const reopenPage = vi.fn()
export const openBodies = vi.fn()
export const selectBody = vi.fn()

export const run = vi.fn()
export const expose = vi.fn()
export const subscribe = vi.fn()
/** Heard by the pages of the test, as by all others. */
export const publish = vi.fn((channel: string, message: unknown = '') => {
  for (const [name, heard] of subscribe.mock.calls) if (name === channel) heard(message)
})

export const Middle = 5
export const toast = vi.fn()
export const busyToast = vi.fn()
export const closeToast = vi.fn()
export const alert = vi.fn(async () => 0)
export const confirm = vi.fn(async () => 0)
export const onBackKey = vi.fn((_close: () => void): (() => void) => vi.fn())

export const exitApp = vi.fn()
export const restartApp = vi.fn()
export const moveToBack = vi.fn()
export const platform = () => '1'
export const appVersion = async () => ({ version: '1.0.0' })
export const networkState = vi.fn(async () => '1')
export const dial = vi.fn()
export const openInBrowser = vi.fn()
