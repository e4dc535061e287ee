/** Words of an address, for services with versions. */
export interface ActionWords {
  version?: string
  eventWord?: string
  postfix?: string
  applicationName?: string
  moduelName?: string
}
type Pairs = Record<string, unknown>

/** What a service object asks for. */
export interface Indata {
  action?: string | ActionWords
  /** Query pairs; for the older addresses of `QX_PigRecord2` the values that follow in the path. */
  params?: Pairs | unknown[]
  reqData?: unknown
  /** Form of the address, 1 to 6; 1 when left out. */
  urlType?: number
  domain?: string
  version?: string
}

/** As `encodeURI`, which leaves the four marks that would end or change a value. */
const encodeValue = (value: unknown) =>
  encodeURI(String(value ?? '').replace(/\p{Surrogate}/gu, '')).replace(/[&#+=]/g, encodeURIComponent)

/** Whatever isn't a letter, a digit or one of -_.~ */
export const encodeWhole = (value: unknown) =>
  encodeURIComponent(String(value ?? '').replace(/\p{Surrogate}/gu, '')).replace(
    /[!'()*]/g,
    mark => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`,
  )

const pairsOf = (params: Indata['params']) =>
  (Array.isArray(params) ? params : [params]).flatMap(record => Object.entries((record ?? {}) as Pairs))
export const query = (params: Indata['params'], encode = encodeValue) =>
  params
    ? `?${pairsOf(params)
        .map(([name, value]) => `${name}=${encode(value)}&`)
        .join('')}`
    : ''
export const plainQuery = (params: Indata['params']) =>
  `?${pairsOf(params)
    .map(([name, value]) => `${name}=${value}&`)
    .join('')}`

export const withoutLast = (address: string, mark: string) =>
  address.includes(mark) ? address.slice(0, -1) : address
export const wordsOf = (action: Indata['action']): ActionWords => (typeof action === 'object' ? action : {})

/** Addresses of services with versions: a word that is left out leaves its slash out too. */
export function versionedAddress(base: string, { action, params }: Indata, encode?: typeof encodeValue) {
  const { version, eventWord, postfix } = wordsOf(action)
  const path = [version && `/${version}`, eventWord ? `/${eventWord}` : action, postfix && `/${postfix}`]
  return withoutLast(
    base + path.filter(part => typeof part === 'string').join('') + query(params, encode),
    '&',
  )
}

/** The first "qx_" of an address never reaches the back-end. Behind the "?" stands what users have typed. */
export const withoutMark = (address: string | null) => address && address.replace(/^([^?]*?)qx_/, '$1')
