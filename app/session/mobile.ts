import { computed, ref, watch } from 'vue'
import { isPhone, lengthProblem } from '@/framework/inputs'
import { say } from '@/framework/messages'

const LENGTH = 11

/** A mobile number as it is typed: a text that can't become one empties the field and says why. */
export function useMobile(tooLong = lengthProblem('0'.repeat(LENGTH + 1), LENGTH)) {
  const mobile = ref('')
  // After the field has taken the text over; it would not notice a change back to what it held before.
  watch(
    mobile,
    text => {
      const problem = text.length > LENGTH ? tooLong : lengthProblem(text, LENGTH)
      if (!problem) return
      say(problem)
      mobile.value = ''
    },
    { flush: 'post' },
  )
  return { mobile, isComplete: computed(() => mobile.value.length === LENGTH && isPhone(mobile.value)) }
}
