/** The phone as the tests of pages see it: each call is on record, nothing answers. */
import { vi } from 'vitest'

export const here = { window: '', popover: '' }
export const Middle = 5
export const openWindow = vi.fn()
export const closeWindow = vi.fn()
export const reopenPage = vi.fn()
export const openPopover = vi.fn()
export const closePopover = vi.fn()
export const leavePopover = vi.fn()
export const onBackKey = vi.fn()
export const expose = vi.fn()
export const run = vi.fn()
export const publish = vi.fn()
export const subscribe = vi.fn()
export const toast = vi.fn()
export const alert = vi.fn(async () => 0)
export const confirm = vi.fn(async () => 0)
