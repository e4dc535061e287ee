import type { Context } from './core/context'

/** What a new data file holds before the first log-in. */
export function prepareData(_ctx: Context) {}
