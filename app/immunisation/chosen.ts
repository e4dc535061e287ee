/** Which of the animals of a to-do are immunised now. All are at first; each other one goes out of sight. */
import { computed, shallowReactive, type Ref } from 'vue'

/** Left out of this immunisation for good, or only not today. */
export type Way = 'spared' | 'later'

export function useChosen<Animal>(animals: Ref<Animal[]>, keyOf: (animal: Animal) => number) {
  const others = shallowReactive(new Map<number, Way>())
  const hidden = shallowReactive(new Set<number>())
  const are = (way?: Way) => computed(() => animals.value.filter(animal => others.get(keyOf(animal)) === way))
  return {
    has: (key: number) => !others.has(key),
    now: are(undefined),
    spared: are('spared'),
    later: are('later'),
    shown: computed(() => animals.value.filter(animal => !hidden.has(keyOf(animal)))),
    take: (animal: Animal) => void others.delete(keyOf(animal)),
    leave(animal: Animal, way: Way) {
      others.set(keyOf(animal), way)
      hidden.add(keyOf(animal))
    },
    showAll: () => hidden.clear(),
  }
}
