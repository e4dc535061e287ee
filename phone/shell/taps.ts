import { ref } from 'vue'

/**
 * The second half of a double tap is meant for what lay under the finger at the first. When something else has come
 * to lie there, a shield as wide as a finger catches it; taps beside it count.
 */
const DOUBLE_TAP_MS = 350
const FINGER = 40

export const shield = ref<{ left: string; top: string } | null>(null)
let last = { x: 0, y: 0, time: -DOUBLE_TAP_MS, changed: false }
let timer = 0

/** In px of the phone's own document; `age` is how long ago the finger was there. */
export const noteTap = (x: number, y: number, age: number) =>
  void (last = { x, y, time: performance.now() - age, changed: false })

/** Something else lies in front now. */
export function shieldTap() {
  last.changed = true
  const left = last.time + DOUBLE_TAP_MS - performance.now()
  if (left <= 0) return
  shield.value = { left: `${last.x}px`, top: `${last.y}px` }
  clearTimeout(timer)
  timer = window.setTimeout(() => (shield.value = null), left)
}

/** For taps that the shield misses, as a busy phone hears of them late. `age` is how long ago the finger was there. */
export const isSecondTap = (x: number, y: number, age: number) =>
  last.changed &&
  performance.now() - age - last.time < DOUBLE_TAP_MS &&
  Math.hypot(x - last.x, y - last.y) < FINGER
