/** To-dos that were chosen together and are worked off one by one. */
import { computed, ref, shallowRef } from 'vue'
import { beginEntry, changedUnderTap } from '@phone/page'
import { ExStorage, write } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

/** Under `key` stands what is left, for the list that the entries came from; it is gone with the last one. */
export function useQueue<Entry>(entries: Entry[], key: StoredKey) {
  const left = shallowRef(entries)
  const handled = ref(0)
  return {
    left,
    handled,
    /** The last one stays in sight until its form has closed. */
    current: computed<Entry | undefined>(last => left.value.at(0) ?? last),
    isLast: computed(() => left.value.length === 1),
    /** For the line "已处理". */
    progress: computed(() => `${handled.value}/${entries.length}`),
    /** The current entry is done, or those that were sent along with it. False: nothing is left. */
    next(done: (entry: Entry) => boolean = entry => entry === left.value[0]) {
      changedUnderTap()
      beginEntry()
      handled.value++
      left.value = left.value.filter(entry => !done(entry))
      if (left.value.length) write(key, left.value)
      else ExStorage.Remove(key)
      return left.value.length > 0
    },
  }
}
