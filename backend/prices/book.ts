import { cityByCode } from '@contract/regions'
import type { Context } from '../core/context'
import { addDays, dayNumber } from '../core/dates'

export interface Price {
  day: string
  yuan: number
  /** The day this price was entered for; null = nobody entered one, it is a sample. */
  entered: string | null
}

/** An entered price stands until the next one, but no longer than this. */
const STANDS_DAYS = 14

const SAMPLES: Record<number, number> = { 1: 15.2, 2: 14.6, 3: 13.8, 4: 2.4, 5: 3.6 }

/** The same for every reader: it depends on kind, region and day alone. */
function sample(kind: number, region: string, day: string) {
  const at = dayNumber(day)
  const place = (Number(region) % 97) / 97
  const season = 0.04 * Math.sin(at / 29 + kind) + 0.015 * Math.sin(at / 5 + place * 6)
  return Math.round(SAMPLES[kind] * (1 + season + 0.03 * (place - 0.5)) * 100) / 100
}

/** One price for each day. Districts take over what was entered for their city. */
export function prices(ctx: Context, region: string, kind: number, from: string, to: string): Price[] {
  const entered = ctx.db
    .prepare<[string, number, string, string], { day: string; yuan: number }>(
      'select day, yuan from price where region = ? and kind = ? and day between ? and ? order by day',
    )
    .all(cityByCode(region)?.code ?? region, kind, addDays(from, -STANDS_DAYS), to)
  const days: Price[] = []
  let next = 0
  for (let day = from; day <= to; day = addDays(day, 1)) {
    while (entered[next]?.day <= day) next++
    const latest = entered[next - 1]
    const stands = latest && latest.day >= addDays(day, -STANDS_DAYS)
    days.push(
      stands
        ? { day, yuan: latest.yuan, entered: latest.day }
        : { day, yuan: sample(kind, region, day), entered: null },
    )
  }
  return days
}

export const priceToday = (ctx: Context, region: string, kind: number) =>
  prices(ctx, region, kind, ctx.today(), ctx.today())[0]

/** Typed in at the desk for a whole city; a second entry of the day takes the place of the first. */
export function enterPrice(ctx: Context, city: string, kind: number, yuan: number) {
  ctx.db
    .prepare('insert or replace into price (region, kind, day, yuan) values (?, ?, ?, ?)')
    .run(city, kind, ctx.today(), yuan)
}
