import type { Context } from '../core/context'
import { ownAddress } from '../core/origins'

/** How others see an account: by the name it gave itself, else by its number, masked. */
export const shownName = ({ name, mobile }: { name: string; mobile: string }) => name || maskedNumber(mobile)
export const maskedNumber = (mobile: string) => mobile.replace(/^(\d{3})\d*(\d{4})$/, '$1****$2')

/**
 * A picture's address came from a phone: others are shown only what lies on this back-end, wherever it was reached then.
 */
export function shownPicture(ctx: Context, address: string) {
  const [, path] = /^https?:\/\/[^/]+(\/(?:icon-192|pic\/\w+)\.\w+)$/.exec(address) ?? []
  return path ? ownAddress(ctx) + path : ''
}
