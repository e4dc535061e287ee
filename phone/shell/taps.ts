import { ref } from 'vue'
import { DOUBLE_TAP_MS } from '../link'

/**
 * The second half of a double tap is meant for what lay under the finger at the first. When something else has come
 * to lie there, a shield as wide as a finger catches it; taps beside it count.
 */
export const shield = ref<{ left: string; top: string } | null>(null)
let last = { x: 0, y: 0, time: -DOUBLE_TAP_MS }
let timer = 0

/** In px of the phone's own document. */
export const noteTap = (x: number, y: number) => void (last = { x, y, time: performance.now() })

/** Something else lies in front now. */
export function shieldTap() {
  const left = last.time + DOUBLE_TAP_MS - performance.now()
  if (left <= 0) return
  shield.value = { left: `${last.x}px`, top: `${last.y}px` }
  clearTimeout(timer)
  timer = window.setTimeout(() => (shield.value = null), left)
}
