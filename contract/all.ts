import type { Method } from './action'

/** Types alone: the code of these files belongs to the back-end. A new one gets its line here. */
type Contract =
  | typeof import('./account')
  | typeof import('./adverts')
  | typeof import('./chat')
  | typeof import('./community')
  | typeof import('./disease')
  | typeof import('./herd')
  | typeof import('./home')
  | typeof import('./housing')
  | typeof import('./immune')
  | typeof import('./mall')
  | typeof import('./payment')
  | typeof import('./pictures')
  | typeof import('./points')
  | typeof import('./prices')
  | typeof import('./store')
type Members<Area> = Area extends unknown ? Area[keyof Area] : never
export type Actions = Extract<Members<Contract>, { method: Method; path: string }>
