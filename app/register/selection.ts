import { run } from '@phone/page'
import { shallowReactive } from 'vue'
import type { PigListItem } from '@contract/herd'
import { ExStorage, write } from '@/framework/storage'
import type { ChosenSow } from './picker'

/** The ticked sows, in the order of ticking. Other pages read them from the store, the window's title counts them. */
export function useSelection() {
  const sows = shallowReactive(new Map<number, PigListItem>())

  const count = () => run({ window: 'QX_pig_search' }, 'showSlectNum', String(sows.size))
  function keep() {
    write(
      'SelectPigList',
      Array.from(sows.values(), (sow): ChosenSow => ({
        pigId: sow.pigId,
        earTag1: sow.earTag1,
        mileStoneName: sow.milestoneName,
        pigObj: sow,
      })),
    )
    count()
  }
  return {
    sows,
    toggle(sow: PigListItem) {
      if (!sows.delete(sow.pigId)) sows.set(sow.pigId, sow)
      keep()
    },
    leaveOut(pigId: number) {
      sows.delete(pigId)
      keep()
    },
    add(more: PigListItem[]) {
      for (const sow of more) sows.set(sow.pigId, sow)
      keep()
    },
    /** As the list shows them by now, without those that it has let go. */
    refresh(shown: PigListItem[]) {
      const known = new Map(shown.map(sow => [sow.pigId, sow]))
      for (const id of sows.keys())
        if (known.has(id)) sows.set(id, known.get(id)!)
        else sows.delete(id)
      keep()
    },
    clear() {
      sows.clear()
      ExStorage.Remove('SelectPigList')
      count()
    },
  }
}
