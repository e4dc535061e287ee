/** Which of the animals of a to-do are immunised now. All are at first. */
import { computed, shallowReactive, type Ref } from 'vue'

/** Left out of this immunisation for good, or only not today. */
export type Way = 'spared' | 'later'

interface Due {
  id: number
  house: string
}

export function useChosen<Animal extends Due>(animals: Ref<Animal[]>) {
  const others = shallowReactive(new Map<number, Way>())
  /** Those that were left out one by one are out of the way. */
  const hidden = shallowReactive(new Set<number>())
  const has = (id: number) => !others.has(id)
  const are = (way?: Way) => computed(() => animals.value.filter(({ id }) => others.get(id) === way))

  const houses = computed(() => {
    const found = new Map<string, Animal[]>()
    for (const animal of animals.value) {
      if (others.get(animal.id) === 'spared') continue
      const herd = found.get(animal.house)
      if (herd) herd.push(animal)
      else found.set(animal.house, [animal])
    }
    return found
  })
  function take({ id }: Animal) {
    others.delete(id)
    hidden.delete(id)
  }
  return {
    has,
    now: are(undefined),
    spared: are('spared'),
    later: are('later'),
    shown: computed(() => animals.value.filter(({ id }) => !hidden.has(id))),
    take,
    leave({ id }: Animal, way: Way) {
      others.set(id, way)
      hidden.add(id)
    },
    showAll: () => hidden.clear(),

    /** By their names, without the animals that are spared. */
    houses,
    /** A house waits for another day, or is taken in again. Its animals stay in sight: some may be done today. */
    toggleHouse(house: string) {
      const herd = houses.value.get(house)!
      const today = herd.filter(({ id }) => has(id))
      if (today.length) for (const { id } of today) others.set(id, 'later')
      else herd.forEach(take)
    },
  }
}
