/** Small helpers of the pages. Those that take an element's id serve callers in other pages, which know only the id. */
import { alert, run } from '@phone/page'
import { say } from './messages'
import { ExStorage, write } from './storage'

// ---- Style classes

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

// ---- Emptiness, as forms and answers mean it

/** Nothing, an empty text or list, 0 and false; the text "0" is something. */
export const PUB_checkNull = (value: unknown) => !value || (Array.isArray(value) && value.length === 0)
/** The same and the text "null", which old records hold in place of nothing. */
export const IsNull = (value: unknown) => PUB_checkNull(value) || value === 'null'
export const isEmptyObject = (value: unknown) => Object.keys(value ?? {}).length === 0

// ---- Fields and records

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

/** A sow, litter or batch in a stored selection; -1 when it isn't there. */
export const PUB_PigIdindexOfArray = (
  id: number | string,
  list: { pigId?: unknown; infantId?: unknown; batchId?: unknown }[],
) =>
  list.findIndex(({ pigId, infantId, batchId }) =>
    [pigId, infantId, batchId].some(known => !IsNull(known) && String(known) === String(id)),
  )

// ---- Taps

let tapped = false
/** Runs the action unless this page ran one a moment ago. */
export function noRepeatClick<T>(action: (value: T) => void, value: T, delay: number, message?: string) {
  if (tapped) return say(message || '请勿重复点击')
  tapped = true
  setTimeout(() => (tapped = false), delay)
  action(value)
}

// ---- Session

/** Forgets which overdue pigs and selections were on their way from page to page. */
export function PUB_clearAbnormalData() {
  ExStorage.Remove(
    'abnormalStatus',
    'todoPiglsObj',
    'event_msg',
    'SelectPigList',
    'abnormalMsg',
    'searchParam',
  )
  ExStorage.Set('onSelectFunc', '')
}

/** Whether the account still has no farm. */
export const checkFirstRun = () => !['', 'false'].includes(ExStorage.Get('FirstModle'))

// ---- Points pages

export const ExPubFunction = {
  /** A value of the page's own address, in the old encoding that knows %uXXXX and leaves "+" alone. */
  GetQueryString(name: string, query = location.search) {
    const pair = query
      .replace(/^\?/, '')
      .split('&')
      .find(pair => pair.startsWith(`${name}=`))
    return pair === undefined
      ? null
      : pair
          .slice(name.length + 1)
          .replace(/%u([\da-f]{4})|%([\da-f]{2})/gi, (_, wide, narrow) =>
            String.fromCharCode(parseInt(wide ?? narrow, 16)),
          )
  },
}

/** For pages that run outside the phone, where nobody has stored a platform. */
export function showAlert(description: string, value: unknown) {
  if (!ExStorage.Get('platform')) void alert('提示', `${description}==>${value}`)
}
export const showLog = showAlert
