/** What the forms of a sow's events share: whom, when and where to, and how a form ends once it is saved. */
import { ref } from 'vue'
import { closeWindow, confirm, run } from '@phone/page'
import { today } from '@/framework/dates'
import type { House } from '@/framework/form/HouseLine.vue'
import { useSave } from '@/framework/form/save'
import { inform } from '@/framework/messages'
import { ExStorage, read } from '@/framework/storage'

export interface Sow {
  id: string | number
  earTag: string
}
export const noSow: Sow = { id: '', earTag: '' }

export const useEventForm = () => ({
  sow: ref(noSow),
  day: ref(today()),
  house: ref<House>({ id: '', name: '' }),
  ...useSave(),
})

/** `communitDatatWnd`: a list that opened a form for one of its sows. */
export interface Opener {
  sourceName: string
  sourcePageName: ''
  sourceObj: ''
  /** The function that lets it load again. */
  reFreshFunc: string
  /** Her stage as the list showed it and since when, her age where it is known, and the name of her house. */
  data: {
    postData: {
      pigId: number
      earTag1: string
      milestoneId: number
      since: string
      bornDay?: number | null
      buildingMsg: string
    }[]
  }
}
export const opener = () => read('communitDatatWnd')

interface Ending {
  /** Lets the list of the form's own records load again; without an open list nothing happens. */
  reloadList?(): void
  title?: string
  close?(): void
}

/** Whether the user goes on with another record; else the form closes. */
export async function another(text: string, { reloadList, title = '', close = closeWindow }: Ending) {
  const more = (await confirm(title, text, ['是', '稍后'])) === 0
  reloadList?.()
  if (!more) close()
  return more
}

/** After a change of a record. */
export async function changed(text: string, { reloadList }: Ending) {
  reloadList?.()
  await inform(text)
  closeWindow()
}

/** Back to the list that opened the form. */
export async function backTo(opener: Opener, text: string, { close = closeWindow }: Ending = {}) {
  run({ window: opener.sourceName, popover: 'content' }, opener.reFreshFunc)
  ExStorage.Remove('communitDatatWnd')
  await inform(text)
  close()
}
