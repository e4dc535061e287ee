/** What the start page brings up to date behind its cover. */
import type { bizUser } from '@/services/bizUser'
import { fix } from '@/framework/inputs'
import { connectFail, ExApp, say } from '@/framework/messages'
import { ask, parsed } from '@/framework/requests'
import { ExStorage, saveEnvironment } from '@/framework/storage'

/** The reports lay out their charts by the size of the first start. */
export function keepScreenSize() {
  const { clientWidth, clientHeight } = document.documentElement
  if (!ExStorage.Get('screenWidth')) ExStorage.Set('screenWidth', clientWidth)
  if (!ExStorage.Get('screenHeight')) ExStorage.Set('screenHeight', clientHeight)
}

export const underMaintenance = () =>
  new Promise<boolean>(answer => {
    void ExApp.checkIsMaintenance(
      () => answer(true),
      () => answer(false),
    )
  })

export function loadEnvironment(user: bizUser) {
  user.getEventData(
    answer => {
      if (saveEnvironment(parsed(answer).data)) void setClock(user)
    },
    () => void connectFail(),
  )
}

/** "+0530" for a clock that is ahead of UTC by so much; UTC itself is "-0000". */
export function zoneText(minutesBehind: number) {
  const minutes = Math.abs(minutesBehind)
  return (minutesBehind < 0 ? '+' : '-') + fix(Math.floor(minutes / 60), 2) + fix(minutes % 60, 2)
}

export async function setClock(user: bizUser) {
  const now = new Date()
  const answer = await ask(user.timeCheck, zoneText(now.getTimezoneOffset()), now.getTime())
  if (answer.result === 1) ExStorage.Set('timeCache', answer.data.diffDateTime)
  if (answer.result !== 0) return
  if (!ExStorage.Get('timeCache')) ExStorage.Set('timeCache', 0)
  say(answer.msg)
}
