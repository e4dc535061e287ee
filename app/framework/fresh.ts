import { onOutdated } from '@phone/page'
import { ExStorage } from './storage'

/** Loads without the overlay that covers a waiting page: nobody has asked for this load, and people go on working. */
export async function quietly(load: () => unknown) {
  document.body.classList.add('renewing')
  // A request that repeats the last one within a moment is dropped as a double tap. This one isn't a tap.
  ExStorage.Remove('lastUrlInfo')
  try {
    await load()
  } finally {
    document.body.classList.remove('renewing')
  }
}

/** Loads again whenever records may have changed. */
export const renew = (load: () => unknown) => onOutdated(() => quietly(load))

/** Loads what a page shows: now, and again whenever its records may have changed. */
export function keepFresh(load: () => unknown) {
  renew(load)
  void load()
}
