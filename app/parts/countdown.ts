/** The wait after a code was sent, shown on the button that sends it: one step a second. */
import { onScopeDispose, ref } from 'vue'

interface Wait {
  idle: string
  from: number
  label(left: number): string
}

export function useCountdown({ idle, from, label }: Wait) {
  const text = ref(idle)
  /** From the tap on; the first label comes with the first step. */
  const waiting = ref(false)
  const counting = ref(false)
  const lastStep = ref(false)
  let timer: ReturnType<typeof setInterval> | undefined

  function stop() {
    clearInterval(timer)
    waiting.value = counting.value = lastStep.value = false
    text.value = idle
  }
  function start() {
    stop()
    let left = from
    waiting.value = true
    timer = setInterval(() => {
      if (left === 0) return stop()
      counting.value = true
      lastStep.value = left === 1
      text.value = label(left--)
    }, 1000)
  }
  onScopeDispose(() => clearInterval(timer))
  return { text, waiting, counting, lastStep, start, stop }
}
