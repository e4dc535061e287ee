import { watch, type WatchSource } from 'vue'
import { onBackKey } from '@phone/page'

/** The back key closes what lies open over a page before it closes the window; of several, what came last. */
export const useBackKey = (open: WatchSource<unknown>, close: () => void) =>
  watch(open, (isOpen, _, onCleanup) => isOpen && onCleanup(onBackKey(close)), { immediate: true })
