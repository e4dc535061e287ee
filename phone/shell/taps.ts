import { ref } from 'vue'
import { DOUBLE_TAP_MS } from '../link'

/**
 * The second half of a double tap is meant for what lay under the finger at the first. When something else has come
 * to lie there, a shield as wide as a finger catches it; taps beside it count.
 */
export const shield = ref<{ left: string; top: string } | null>(null)
let last = { x: 0, y: 0 }
let timer = 0

/** In px of the phone's own document. */
export const noteTap = (x: number, y: number) => void (last = { x, y })

/** Something else lies in front now, perhaps long after the tap: a slow phone makes people tap again. */
export function shieldTap() {
  shield.value = { left: `${last.x}px`, top: `${last.y}px` }
  clearTimeout(timer)
  timer = window.setTimeout(() => (shield.value = null), DOUBLE_TAP_MS)
}
