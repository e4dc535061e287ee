/** The way every form saves: once at a time, never by an observer, and with all entries kept when it is refused. */
import { ref } from 'vue'
import { onReturn } from '@phone/page'
import { hasMissedChange } from '../http'
import { ExLoader } from '../loader'
import { zqOpenToastMsg } from '../messages'
import { accepted, type AnyReply } from '../requests'
import { OBSERVER_REFUSED, PUB_isCharge } from '../roles'
import { ExStorage, ifRoom } from '../storage'

/** The text of the first check that fails. */
export const firstProblem = (checks: [failed: unknown, text: string][]) =>
  checks.find(([failed]) => failed)?.[1]

const UNSURE = 'unsureSave'
/** Most forms tell their list themselves, at the latest as they close. */
const TOLD_MS = 100

/** Loads a page's records again when it is seen after the farm was changed above it, or may have been unheard. */
export function reloadWhenUnsure(reload: () => void) {
  let known = ExStorage.Get(UNSURE)
  function look() {
    const last = ExStorage.Get(UNSURE)
    if (last && last !== known) reload()
    else if (hasMissedChange()) setTimeout(() => hasMissedChange() && reload(), TOLD_MS)
    known = last
  }
  onReturn(look)
  // Below a pop-up the page stays in sight, but has the focus again only afterwards.
  addEventListener('focus', look)
}

export function useSave({ observerText = OBSERVER_REFUSED, everyone = false } = {}) {
  const saving = ref(false)

  /** Whether the form can go on; `problem` is what its checks found. */
  function passes(problem: () => string | undefined) {
    if (saving.value) return false
    const found = everyone || PUB_isCharge() ? problem() : observerText
    if (found) zqOpenToastMsg(5, found, 2000)
    return !found
  }

  /**
   * The answer comes back when the back-end has accepted; otherwise the user has been told, and null comes back.
   * `failure` is the form's own text for a request without an answer.
   */
  async function save<A extends AnyReply>(
    problem: () => string | undefined,
    send: () => Promise<A>,
    failure?: string,
  ) {
    if (!passes(problem)) return null
    saving.value = true
    ExLoader.Create()
    ifRoom(() => ExStorage.Set(UNSURE, Date.now()))
    try {
      const answer = accepted(await send(), failure)
      if (answer) ExStorage.Remove(UNSURE)
      return answer
    } finally {
      saving.value = false
      ExLoader.forcesHide()
    }
  }
  return { saving, passes, save }
}
