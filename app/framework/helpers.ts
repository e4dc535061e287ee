/** Small helpers of the pages. */
import { alert } from '@phone/page'
import { say } from './messages'
import { ExStorage } from './storage'

// ---- Emptiness, as forms and answers mean it

/** Nothing, an empty text or list, 0 and false; the text "0" is something. */
export const PUB_checkNull = (value: unknown) => !value || (Array.isArray(value) && value.length === 0)
/** The same and the text "null", which old records hold in place of nothing. */
export const IsNull = (value: unknown) => PUB_checkNull(value) || value === 'null'
export const isEmptyObject = (value: unknown) => Object.keys(value ?? {}).length === 0

// ---- Records

/** A sow, litter or batch in a stored selection; -1 when it isn't there. */
export const PUB_PigIdindexOfArray = (
  id: number | string,
  list: { pigId?: unknown; infantId?: unknown; batchId?: unknown }[],
) =>
  list.findIndex(({ pigId, infantId, batchId }) =>
    [pigId, infantId, batchId].some(known => !IsNull(known) && String(known) === String(id)),
  )

/** Scanned tags and imported houses bring blanks that nobody means. */
export const withoutBlanks = <T>(record: T) =>
  JSON.parse(JSON.stringify(record), (_, value) =>
    typeof value === 'string' ? value.replace(/\s/g, '') : value,
  ) as T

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
