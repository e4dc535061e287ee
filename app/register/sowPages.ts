/** Sows of the farm page by page, as the herd's service finds them. */
import type { PigListItem } from '@contract/herd'
import { withoutBlanks } from '@/framework/helpers'
import { say } from '@/framework/messages'
import { usePages } from '@/framework/paging'
import { ask } from '@/framework/requests'
import { bizPigManage } from '@/services/bizPigManage'

type Query = Parameters<bizPigManage['SearchPigData']>[0]

const pigs = new bizPigManage()

interface Options {
  size: number
  criteria?(): Omit<Query, 'pageIndex' | 'pageSize'>
  /** Hears how many there are in all. */
  found?(total: number): void
  keeps?(sow: PigListItem): boolean
}

export function useSowPages({ size, criteria, found, keeps }: Options) {
  // Set by each successful load and read by `isLast`, so the flag must be up to date before `load`
  // returns.
  let complete = false
  return usePages<PigListItem>({
    first: 0,
    size,
    keyOf: sow => sow.pigId,
    keeps,
    async load(pageIndex) {
      // The paging fields come after the criteria, so the criteria can't override them.
      const { result, msg, data, totalQty } = await ask(pigs.SearchPigData, {
        ...criteria?.(),
        pageIndex,
        pageSize: size,
      })
      if (result !== 1) {
        say(msg)
        return null
      }
      // Counted before blanks are taken out, since `totalQty` counts rows too. With size 20, page
      // 1 and 5 rows, 20 + 5 reaches a total of 25. An empty page ends the list whatever the total
      // says.
      complete = !data.length || pageIndex * size + data.length >= totalQty
      found?.(totalQty)
      return withoutBlanks(data)
    },
    isLast: () => complete,
  })
}
