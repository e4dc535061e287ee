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

/** Far above what any form takes: such a text would burden everybody whose lists show it. */
const MOST_SIGNS = 20_000
const toText = (sent: unknown) => {
  const text = String(sent ?? '')
  if (text.length > MOST_SIGNS) throw new WrongValue('内容过长')
  return text
}

/** Number or numeric text; absent and empty are null. */
export const Num = Type.Transform(Sent())
  .Decode(toNumber)
  .Encode(value => value)

/** Whole number: ids given as 12 and "12" are equal. Absent and empty are null. */
export const Id = Type.Transform(Sent())
  .Decode(toId)
  .Encode(value => value)

/** Text as sent; a number becomes its text, absent is empty. */
export const Text = Type.Transform(Sent(''))
  .Decode(toText)
  .Encode(value => value)

/** Name, tag or other short text, without blanks at its ends, as long as its form allows. */
export const NameUpTo = (signs: number) =>
  Type.Transform(Sent(''))
    .Decode(sent => {
      const text = toText(sent).trim()
      if (text.length > signs) throw new WrongValue('内容过长')
      return text
    })
    .Encode(value => value)
export const Name = NameUpTo(MOST_SIGNS)

/** More than any farm has sows. */
const MOST_ENTRIES = 20_000

/** Ids as a list, as one number, or as a text joined by ",". */
export const Ids = Type.Transform(
  Type.Union([Type.Array(Sent()), Type.String(), Type.Number(), Type.Null()], { default: null }),
)
  .Decode(sent => {
    const ids = Array.isArray(sent) ? sent : String(sent ?? '').split(',')
    if (ids.length > MOST_ENTRIES) throw new WrongValue('请求内容不正确')
    return ids.map(toId).filter(id => id !== null)
  })
  .Encode(value => value)

export const List = <T extends TSchema>(item: T) => Type.Array(item, { default: [], maxItems: MOST_ENTRIES })

/** Texts as they were sent, such as addresses of pictures. */
export const Texts = List(Text)

export const Rec = <P extends TProperties>(fields: P): TObject<P> => Type.Object(fields)

/** A field that some pages leave out. The back-end sees it as null or empty all the same. */
export const Maybe = Type.Optional

/** What the back-end's handler gets: every field is there, also those that a page may leave out. */
export type Read<T extends TSchema> =
  StaticDecode<T> extends (infer Item)[] ? Item[] : Required<StaticDecode<T>>
