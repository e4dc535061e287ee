/** What may be typed into a field. */
import { MOBILE } from '@contract/rules'
import { ExStorage } from './storage'

export const fix = (number: number | string, width = 0) => String(number).padStart(width, '0')
export const PUB_trim = (text: string) => text.trim()
export const replace_tags = (text: string, pattern: string, replacement: string) =>
  text.replace(new RegExp(pattern, 'g'), replacement)

/** Digits with one decimal point at most. */
export const onlyNumber = (text: string) =>
  text
    .replace(/[^\d.]/g, '')
    .replace(/\./g, (point, at, all: string) => (all.indexOf('.') === at ? point : ''))
export const onlyDigits = (text: string) => text.replace(/\D/g, '')
/** A whole number from `least`, lowered to `most`. Any other text, such as 007, leaves the field empty. */
export const whole =
  (least: 0 | 1, most = Infinity) =>
  (text: string) =>
    /^(0|[1-9]\d*)$/.test(text) && Number(text) >= least ? String(Math.min(Number(text), most)) : ''
/** What a grown pig weighs. Whatever doesn't begin such a number leaves the field empty, a 0 too. */
export const onlyPigWeight = (text: string) =>
  text.match(/^[1-9]\d*$|^[1-9]\d*\.\d*|0\.\d*[1-9]\d*$/)?.[0] ?? ''
export const onlyEarTag = (text: string) => text.replace(/[^\w\u4e00-\u9fa5-]/g, '')

/** A mobile number, perhaps with what was once dialled before it. */
export const isPhone = (text: string) => MOBILE.test(text.replace(/^(0|86|17951)(?=1\d{10}$)/, ''))

/** Emoji and keycaps anywhere; other signs only when they are the whole text. */
export const isEmojiCharacter = (text: string) =>
  /[\u{1D000}-\u{1F77F}]|[^]\u20e3/u.test(text) ||
  /^[\u2100-\u27ff\u2b05-\u2b07\u2934\u2935\u3297-\u3299\u00a9\u00ae\u303d\u3030\u2b55\u2b1c\u2b1b\u2b50]$/.test(
    text,
  )

export const PHONE_LENGTH = 11
/** What is wrong with a text of at most so many characters; 11 stands for a mobile number. */
export function lengthProblem(text: string, limit: number) {
  if (text.length > limit) return `输入的长度必须小于${limit + 1}位`
  return limit === PHONE_LENGTH && text.length === limit && !isPhone(text) ? '输入的电话号码格式错误' : ''
}

/** Forgets the parity by which the pig list was last narrowed. */
export const PUB_clearTaiCi = () => ExStorage.Remove('taici')
