/** The time that is left until something ends, such as an offer or the right to pay. */
import { onScopeDispose, ref, watch } from 'vue'

interface Steps {
  /** ms from one look at the clock to the next. */
  step?: 1000 | 500
  over?(): void
}

/** Whole seconds until `end` (ms); null while that isn't known. It may change, also after it was reached. */
export function useTimeLeft(end: () => number | null | undefined, { step = 1000, over }: Steps = {}) {
  const left = ref<number | null>(null)
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)

  function look() {
    const at = end()
    left.value = at == null ? null : Math.max(0, Math.floor((at - Date.now()) / 1000))
  }
  function next() {
    look()
    // The last second reads 0 already.
    if (left.value !== 0 || Date.now() < end()!) return
    stop()
    over?.()
  }
  watch(
    end,
    at => {
      stop()
      look()
      if (at != null) timer = setInterval(next, step)
    },
    { immediate: true },
  )
  onScopeDispose(stop)
  return left
}

const two = (value: number) => String(value).padStart(2, '0')
export const timeParts = (seconds: number) => ({
  days: Math.floor(seconds / 86_400),
  hours: two(Math.floor(seconds / 3600) % 24),
  minutes: two(Math.floor(seconds / 60) % 60),
  seconds: two(seconds % 60),
})
/** Days are named when there are any, or always. */
export function timeText(left: number, { allDays = false } = {}) {
  if (left <= 0) return '0天0小时0分0秒'
  const { days, hours, minutes, seconds } = timeParts(left)
  return `${days || allDays ? `${days}天` : ''}${hours}小时${minutes}分${seconds}秒`
}
