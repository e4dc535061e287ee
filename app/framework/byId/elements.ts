/** Elements that a caller knows by their id alone. Pages with a state of their own don't need these. */
import { run } from '@phone/page'
import { today } from '../dates'
import { PUB_checkNull } from '../helpers'
import { say } from '../messages'
import { PUB_isCharge } from '../roles'
import { write } from '../storage'

export const addObjType = (element: Element | null, name: string) => element?.classList.add(name)
export const removeObjType = (element: Element | null, name: string) => element?.classList.remove(name)
export const addType = (id: string, name: string) => addObjType(document.getElementById(id), name)
export const removeType = (id: string, name: string) => removeObjType(document.getElementById(id), name)
export const removeAttr = removeType

/** Unlocks a save button, which is locked by the class `donot` while its request is open. */
export function backButtonState(id?: string) {
  if (!id) return say('没有找到需要处理的ID')
  const button = document.getElementById(id)
  if (!button?.classList.contains('donot')) return
  button.classList.remove('donot')
  button.style.background = ''
}

/** Whether the user may change records; for those who may not, the save button of that id stops working. */
export function PUB_BTNSAVE_ENABLE(id = '') {
  const allowed = PUB_isCharge()
  const button = document.getElementById(id)
  if (!allowed && button) {
    button.inert = true
    button.classList.add('btn_disenable')
  }
  return allowed
}

/** Writes a text into a field so that whatever listens to typing hears of it. */
export function setField(field: HTMLInputElement | null, text: string | number) {
  if (!field || field.value === String(text)) return
  field.value = String(text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
export const fieldOf = (field: HTMLInputElement | string | null) =>
  typeof field === 'string' ? (document.getElementById(field) as HTMLInputElement | null) : field

/** The picked house; its id stays with the field as `locationId`. */
export function setLocatValue(id: string, name: string, houseId?: string | number) {
  const field = fieldOf(id)
  setField(field, name)
  if (!PUB_checkNull(houseId)) field?.setAttribute('locationId', String(houseId))
}

/** Asks for a house: the pop-up fills the field through `setLocatValue` in the window's body. */
export function chooseLocation(window: string, fieldId: string) {
  write('PopName', {
    popName: 'location',
    callFunc: 'SetBuildValue',
    callName: window,
    locatInputId: fieldId,
  })
  run({ window }, 'openPop', 'QX_readWritePop')
}

/** Writes today into a field, or gives it back: mode 1 without a field, mode 2 with one. */
export function timeDefault(id?: string, mode?: number | string) {
  if (id) setField(fieldOf(id), today())
  return Number(mode) === (id ? 2 : 1) ? today() : undefined
}
