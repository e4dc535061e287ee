/** What a piglet weighs at birth unless someone says otherwise, and the pop-up that asks for it. */
import { openPop } from '@/framework/popups'
import { ExStorage } from '@/framework/storage'

/** `defaultWeight`, in kg with two decimals. */
export interface PigletWeight {
  healthweight: string
  weakWeight: string
}

/** `pigPageType`: the page whose piglets get the weights, and its window. */
export const weighingPages = { '0': 'QX_pigBornAddDetail', '1': 'QX_TaskConfirm' }
export type WeighingPage = keyof typeof weighingPages

/** `weightType`: kinds of which the litter has none are not asked for. */
export const Litter = { Mixed: '0', NoWeak: '1', NoHealthy: '2' } as const

export function askForWeight(page: WeighingPage, healthy: number, weak: number) {
  ExStorage.Set('pigPageType', page)
  ExStorage.Set('weightType', !weak ? Litter.NoWeak : !healthy ? Litter.NoHealthy : Litter.Mixed)
  openPop('avgWeigtPop')
}
