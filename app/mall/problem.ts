import { ref } from 'vue'
import { accepted, type AnyReply } from '@/framework/requests'

/** Why a page has nothing to show: the mall's reason, or "" when no answer came; null while all is well. */
export function useProblem() {
  const problem = ref<string | null>(null)
  return {
    problem,
    /** The accepted answer, or null. */
    heard<Answer extends AnyReply>(answer: Answer) {
      const found = accepted(answer)
      problem.value = found ? null : (answer.msg ?? '')
      return found
    },
  }
}
