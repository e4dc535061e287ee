/** What may be typed into a field of the page. */
import { isPhone, lengthProblem, onlyEarTag, PHONE_LENGTH } from '../inputs'
import { say } from '../messages'
import { addObjType, fieldOf, removeObjType, removeType, setField } from './elements'

type Field = HTMLInputElement | string

const filter = (keep: (text: string) => string) => (field: Field) => {
  const element = fieldOf(field)
  if (element) setField(element, keep(element.value))
}
/** Leaves every decimal point in place. */
export const PUB_numInput = filter(text => text.replace(/[^\d.]/g, ''))
export const earTagInput = filter(onlyEarTag)
export const PUB_Clear = filter(() => '')

/** Empties a field that holds too much. A complete mobile number frees the button that asks for a code. */
export function checkTextLength(field: Field, limit: number) {
  const element = fieldOf(field)
  if (!element) return false
  const complete = limit === PHONE_LENGTH && element.value.length === limit
  const problem = lengthProblem(element.value, limit)
  const button = document.getElementById('btngetkey')
  if (problem) {
    say(problem)
    setField(element, '')
  } else if (button && limit === PHONE_LENGTH) button.style.background = complete ? '' : 'var(--locked)'
  return complete && !problem
}
export function checkTextLength1(field: Field, limit: number) {
  if (checkTextLength(field, limit)) removeType('btngetkey', 'disabled')
}

export function checkPhoneFormat(field: Field) {
  const element = fieldOf(field)
  if (!element || isPhone(element.value)) return
  say('请输入正确的手机号')
  setField(element, '')
}

const clearIcons = (field: Field) => fieldOf(field)?.parentElement?.querySelectorAll('span') ?? []
export const PUB_onfocusThis = (field: Field) =>
  clearIcons(field).forEach(icon => removeObjType(icon, 'uhide'))
/** Later, so that a tap on the icon still reaches it. */
export const PUB_onblurThis = (field: Field) =>
  setTimeout(() => clearIcons(field).forEach(icon => addObjType(icon, 'uhide')), 200)

export const valueSlec = (id?: string | null, field?: HTMLInputElement | null) =>
  fieldOf(id || field || null)?.select()
