/** The reasons of one of the farm's dictionaries, as a form offers them. */
import { ref, shallowRef } from 'vue'
import type { Reason } from '@contract/codes'
import { say } from '@/framework/messages'
import { wanted } from '@/framework/requests'
import { bizPigRec } from '@/services/bizPigRec'

/** `none` is said when the dictionary is empty. */
export function useReasons(keyId: number, none = '') {
  const reasons = shallowRef<Reason[]>([])
  const failed = ref(false)
  async function load() {
    const answer = await wanted(new bizPigRec().searchDiction, keyId)
    failed.value = !answer
    if (!answer) return
    reasons.value = answer.data.reason
    if (!reasons.value.length) say(none)
  }
  void load()
  return { reasons, failed, load }
}
