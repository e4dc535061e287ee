import { onOutdated } from '@phone/page'
import { ExStorage } from './storage'

/** Nobody has asked for it, so no overlay keeps anyone from going on. */
export async function quietly(load: () => unknown) {
  document.body.classList.add('renewing')
  // The same question may have been asked a moment ago. This time it is no second tap.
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
