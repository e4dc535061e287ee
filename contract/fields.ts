import { Type, type StaticDecode, type TObject, type TProperties, type TSchema } from '@sinclair/typebox'

/**
 * The kinds of value that travel in requests. The app's pages send numbers as texts and leave fields out,
 * so each kind says what may be sent and what the back-end gets to see.
 */

/** A value that was sent, but can't be what its field asks for. The text is shown to the user. */
export class WrongValue extends Error {}

const Sent = (absent: string | null = null) =>
  Type.Union([Type.String(), Type.Number(), Type.Null(), Type.Boolean()], { default: absent })

const toNumber = (sent: unknown): number | null => {
  const text = String(sent ?? '').trim()
  if (text === '' || text === 'null' || text === 'undefined') return null
  const number = /^[+-]?(\d+(\.\d*)?|\.\d+)$/.test(text) ? Number(text) : NaN
  if (!Number.isFinite(number)) throw new WrongValue('请填写正确的数字')
  return number
}

const toId = (sent: unknown): number | null => {
  const number = toNumber(sent)
  if (number !== null && !Number.isSafeInteger(number)) throw new WrongValue('请填写正确的数字')
  return number
}

/** Number or numeric text; absent and empty are null. */
export const Num = Type.Transform(Sent())
  .Decode(toNumber)
  .Encode(value => value)

/** Whole number: ids given as 12 and "12" are equal. Absent and empty are null. */
export const Id = Type.Transform(Sent())
  .Decode(toId)
  .Encode(value => value)

/** An emoji is one sign. */
const toText = (text: string, signs: number) => {
  if (text.length > signs && [...text].length > signs) throw new WrongValue(`内容过长，最多${signs}个字`)
  return text
}

/** Text as sent, of so many signs at most; a number becomes its text, absent is empty. */
export const TextUpTo = (signs: number) =>
  Type.Transform(Sent(''))
    .Decode(sent => toText(String(sent ?? ''), signs))
    .Encode(value => value)
/** Without blanks at its ends. */
export const NameUpTo = (signs: number) =>
  Type.Transform(Sent(''))
    .Decode(sent => toText(String(sent ?? '').trim(), signs))
    .Encode(value => value)

/** A day, a code, a tag, a name. What may be longer, or is kept and has to be shorter, says how long: see limits.ts. */
const SHORT = 100
export const Text = TextUpTo(SHORT)
export const Name = NameUpTo(SHORT)
/** The address of a picture or a page. */
export const Link = TextUpTo(1000)
/** JSON, ids joined by ",", or URI-encoded. Its handler says how much of it is kept. */
export const Packed = TextUpTo(5000)

/** One request may not hold up everybody else: longer lists come in parts. */
export const tooMany = (most: number) => `一次最多提交${most}条，请分几次提交`

/** Ids as a list, as one number, or as a text joined by ",". */
export const IdsUpTo = (most: number) =>
  Type.Transform(
    Type.Union([Type.Array(Sent()), Type.String(), Type.Number(), Type.Null()], { default: null }),
  )
    .Decode(sent => {
      const ids = Array.isArray(sent) ? sent : String(sent ?? '').split(',')
      if (ids.length > most) throw new WrongValue(tooMany(most))
      return ids.map(toId).filter(id => id !== null)
    })
    .Encode(value => value)
/** As many as the largest farm has sows. */
export const Ids = IdsUpTo(20_000)

/** What a large farm enters at once; fewer where an entry takes long. */
const MOST_ENTRIES = 2000
export const List = <T extends TSchema>(item: T, most = MOST_ENTRIES) =>
  Type.Array(item, { default: [], maxItems: most })

export const Texts = List(Text, 100)
export const Links = List(Link, 10)

/** Whatever another request holds. */
export const Anything = Type.Unknown()

export const Rec = <P extends TProperties>(fields: P): TObject<P> => Type.Object(fields)

/**
 * A field that some pages leave out, and the back-end sees as null or empty then. It may ignore such a one, but no other:
 * see backend/fields.test.ts.
 */
export const Maybe = Type.Optional

/** Earlier corrections from the same form, of which nobody knows whether they were accepted. */
const tried = <P extends TProperties>(fields: P) => Maybe(List(Rec(fields)))
/** What a form corrects of a record, and as it was when the form was opened: only what differs is a correction. */
export const Corrected = <P extends TProperties>(fields: P) => ({
  ...fields,
  shown: Rec(fields),
  tried: tried(fields),
})
/** The same where the form may also add a new record: null as nothing was shown. */
export const CorrectedOrNew = <P extends TProperties>(fields: P) => ({
  ...fields,
  shown: Type.Union([Rec(fields), Type.Null()], { default: null }),
  tried: tried(fields),
})

/** What the back-end's handler gets: every field is there, also those that a page may leave out. */
export type Read<T extends TSchema> =
  StaticDecode<T> extends (infer Item)[] ? Item[] : Required<StaticDecode<T>>
