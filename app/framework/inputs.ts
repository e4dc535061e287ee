/**
 * What may be typed into a field. The first functions work on a text, for pages that keep their own state; those
 * further down work on a field of the page.
 */
import { addObjType, fieldOf, removeObjType, removeType, setField } from './helpers'
import { say } from './messages'
import { ExStorage } from './storage'

export const fix = (number: number | string, width = 0) => String(number).padStart(width, '0')
export const PUB_trim = (text: string) => text.trim()
export const replace_tags = (text: string, pattern: string, replacement: string) =>
  text.replace(new RegExp(pattern, 'g'), replacement)

export const onlyNumber = (text: string) => text.replace(/[^\d.]/g, '')
export const onlyDigits = (text: string) => text.replace(/\D/g, '')
export const onlyEarTag = (text: string) => text.replace(/[^\w\u4e00-\u9fa5-]/g, '')

export const isPhone = (text: string) =>
  /^(0|86|17951)?(13\d|14[57]|15[0-35-9]|17[0-36-8]|18\d)\d{8}$/.test(text)

/** Emoji and keycaps anywhere; other signs only when they are the whole text. */
export const isEmojiCharacter = (text: string) =>
  /[\u{1D000}-\u{1F77F}]|[^]\u20e3/u.test(text) ||
  /^[\u2100-\u27ff\u2b05-\u2b07\u2934\u2935\u3297-\u3299\u00a9\u00ae\u303d\u3030\u2b55\u2b1c\u2b1b\u2b50]$/.test(
    text,
  )

const PHONE_LENGTH = 11
/** What is wrong with a text of at most so many characters; 11 stands for a mobile number. */
export function lengthProblem(text: string, limit: number) {
  if (text.length > limit) return `输入的长度必须小于${limit + 1}位`
  return limit === PHONE_LENGTH && text.length === limit && !isPhone(text) ? '输入的电话号码格式错误' : ''
}

// ---- The same for fields of the page

type Field = HTMLInputElement | string

const filter = (keep: (text: string) => string) => (field: Field) => {
  const element = fieldOf(field)
  if (element) setField(element, keep(element.value))
}
export const PUB_numInput = filter(onlyNumber)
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

/** Forgets the parity by which the pig list was last narrowed. */
export const PUB_clearTaiCi = () => ExStorage.Remove('taici')
