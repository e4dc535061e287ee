import type { Context } from '../core/context'

/** How others see an account: by the name it gave itself, else by its number, masked. */
export const shownName = ({ name, mobile }: { name: string; mobile: string }) => name || maskedNumber(mobile)
export const maskedNumber = (mobile: string) => mobile.replace(/^(\d{3})\d*(\d{4})$/, '$1****$2')

/** A picture's address came from a phone: others are shown only what lies on this back-end. */
export const shownPicture = (ctx: Context, address: string) =>
  address.startsWith(`${ctx.settings.publicUrl}/`) ? address : ''
