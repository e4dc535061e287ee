import { onOutdated } from '@phone/page'

/** Loads what a page shows: now, and again whenever its records may have changed. */
export function keepFresh(load: () => unknown) {
  onOutdated(() => void load())
  void load()
}
