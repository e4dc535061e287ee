/** Push messages, which only the start page receives: it is open as long as the app is. */
import { publish } from '@phone/page'
import { onPush, resumePush, setPushAlias, stopPush } from '@phone/push'
import { ExStorage } from '@/framework/storage'

let listening = false

/** The platform is known from the second start on. */
export function setUpPush() {
  if (ExStorage.Get('platform') !== '1') return
  listening = true
  onPush({ message: () => publish('newDiscoverMsg'), opened: () => publish('openToMsg') })
  stopPush()
  resumePush()
}

/** Messages reach the phone under the account's mobile number, and no longer under any with an empty one. */
export async function setAlias(alias: string) {
  const { result } = await setPushAlias(alias)
  if (listening && result === 0) ExStorage.Set('AliasTag', 1)
}
