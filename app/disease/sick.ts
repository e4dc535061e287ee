/** Litters or pens with their sick pigs. The window around the list reads them from the store. */
import { watch } from 'vue'
import { ExStorage, write } from '@/framework/storage'
import { useCounted } from '@/parts/counted'
import type { DisObj } from './kinds'

interface Source<Row> {
  key: 'selectInfant' | 'selectCol'
  objectOf(row: Row): Omit<DisObj, 'disObjQty'>
  /** Without it they stand in the order in which they were counted. */
  placeOf?(row: Row): number
}

export function useSick<Row>({ key, objectOf, placeOf = () => 0 }: Source<Row>) {
  const counted = useCounted<Row>(row => objectOf(row).disObjId)
  ExStorage.Remove(key)
  watch(counted.all, sick => {
    if (!sick.length) return ExStorage.Remove(key)
    const ordered = sick.sort((a, b) => placeOf(a.row) - placeOf(b.row))
    write(
      key,
      ordered.map(({ row, heads }): DisObj => ({ ...objectOf(row), disObjQty: heads })),
    )
  })
  return counted
}
