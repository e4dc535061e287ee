/** The way every form saves: once at a time, never by an observer, and with all entries kept when it is refused. */
import { ref } from 'vue'
import { onForm } from '@phone/http'
import { Middle } from '@phone/page'
import { ExLoader } from '../loader'
import { zqOpenToastMsg } from '../messages'
import { accepted, type AnyReply } from '../requests'
import { OBSERVER_REFUSED, PUB_isCharge } from '../roles'

/** The text of the first check that fails. */
export const firstProblem = (checks: [failed: unknown, text: string][]) =>
  checks.find(([failed]) => failed)?.[1]

let forms = 0
/** How many entries of this page were refused: what it shows of the farm may be out of date then. */
export const refusals = ref(0)

export function useSave({ observerText = OBSERVER_REFUSED, everyone = false } = {}) {
  const saving = ref(false)
  /** What is sent on it until somebody hears that it was accepted is one entry. */
  const form = `form ${++forms}`
  /**
   * The latest try has had no answer, and may have been accepted all the same. What the form shows has to stay, so that
   * the same entry can be sent again.
   */
  const unanswered = ref(false)

  /** Whether the form can go on; `problem` is what its checks found. */
  function passes(problem: () => string | undefined) {
    if (saving.value) return false
    const found = everyone || PUB_isCharge() ? problem() : observerText
    if (found) zqOpenToastMsg(Middle, found, 2000)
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
    try {
      const answer = await onForm(form, send)
      unanswered.value = answer.result !== 1 && !answer.msg
      if (answer.result !== 1 && answer.msg) refusals.value++
      return accepted(answer, failure)
    } finally {
      saving.value = false
      ExLoader.forcesHide()
    }
  }
  return { saving, unanswered, passes, save }
}
