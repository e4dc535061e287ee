/** Which animals of a to-do are immunised now: at first all that were due when the form was opened. */
import { computed, shallowReactive, watch, type Ref } from 'vue'

/** Left out of this immunisation for good, or only not today; `new` are those that fall due while the form is open. */
export type Way = 'now' | 'spared' | 'later' | 'new'

interface Due {
  id: number
  house: string
}

export function useChosen<Animal extends Due>(animals: Ref<Animal[]>) {
  const ways = shallowReactive(new Map<number, Way>())
  /** Animals that were left out one by one: the list doesn't show them. */
  const hidden = shallowReactive(new Set<number>())
  const has = (id: number) => ways.get(id) === 'now'
  const are = (way: Way) => computed(() => animals.value.filter(({ id }) => ways.get(id) === way))

  let unseen: Way = 'now'
  watch(
    animals,
    listed => {
      for (const { id } of listed) if (!ways.has(id)) ways.set(id, unseen)
      unseen = 'new'
    },
    { flush: 'sync' },
  )

  const houses = computed(() => {
    const found = new Map<string, Animal[]>()
    for (const animal of animals.value) {
      if (ways.get(animal.id) === 'spared') continue
      const herd = found.get(animal.house)
      if (herd) herd.push(animal)
      else found.set(animal.house, [animal])
    }
    return found
  })
  function take({ id }: Animal) {
    ways.set(id, 'now')
    hidden.delete(id)
  }
  return {
    has,
    now: are('now'),
    spared: are('spared'),
    later: are('later'),
    unseen: are('new'),
    shown: computed(() => animals.value.filter(({ id }) => !hidden.has(id))),
    take,
    leave({ id }: Animal, way: Way) {
      ways.set(id, way)
      hidden.add(id)
    },
    showAll: () => hidden.clear(),
    /** The farm has refused them. */
    forget: (ids: number[]) => ids.forEach(id => ways.delete(id)),

    /** By their names, without the animals that are spared. */
    houses,
    /** A house waits for another day, or is taken in again. Its animals stay in sight: some may be done today. */
    toggleHouse(house: string) {
      const herd = houses.value.get(house)!
      const today = herd.filter(({ id }) => has(id))
      if (today.length) for (const { id } of today) ways.set(id, 'later')
      else herd.forEach(take)
    },
  }
}
