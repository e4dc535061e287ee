/** Luck that repeats itself: the same seed plays the same farm. */
export function chances(seed: number) {
  let state = seed
  /** From 0 to 1, by the mulberry32 generator. */
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const between = (least: number, most: number) => least + Math.floor(next() * (most - least + 1))
  return {
    of: (probability: number) => next() < probability,
    /** A whole number. */
    between,
    /** A weight in kg with two decimals. */
    weight: (least: number, most: number) => between(least * 100, most * 100) / 100,
    one: <T>(list: readonly T[]): T => list[between(0, list.length - 1)],
  }
}
export type Chance = ReturnType<typeof chances>
