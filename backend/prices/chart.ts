/*
 * Draws price histories as SVG with a legend above each drawing. priceChart fetches one series of
 * days for each kind, and groups that share a drawing also share its scale. Days whose price is a
 * sample are dashed, and a note explains this when there are some.
 */
import { priceKinds, PRICES_OF_ALL_KINDS } from '@contract/prices'
import type { Context } from '../core/context'
import { addDays } from '../core/dates'
import { html, type Markup } from '../core/html'
import { prices, type Price } from './book'

const COLOURS: Record<number, string> = {
  1: '#e4572e',
  2: '#17807e',
  3: '#7a5195',
  4: '#c98a00',
  5: '#3a6ea5',
}
const PIGS = [1, 2, 3]
const FEED = [4, 5]

/**
 * Measures in units of the viewBox. Inside the borders 312 by 168 remain for the lines.
 */
const WIDTH = 360
const HEIGHT = 200
const LEFT = 40
const RIGHT = 8
const TOP = 10
const BOTTOM = 22

interface Line {
  kind: number
  days: Price[]
}

function drawing(lines: Line[]) {
  const all = lines.flatMap(line => line.days.map(price => price.yuan))
  // The minimum of 0.05 keeps the scale from collapsing when all prices are equal, as y would then
  // divide by zero. Prices from 15 to 17 get a margin of 0.2 and a scale from 14.8 to 17.2.
  const margin = Math.max((Math.max(...all) - Math.min(...all)) * 0.1, 0.05)
  const least = Math.min(...all) - margin
  const most = Math.max(...all) + margin
  // The lines of a drawing cover the same days, so the first one serves for all.
  const { days } = lines[0]
  const x = (i: number) => LEFT + (i / Math.max(days.length - 1, 1)) * (WIDTH - LEFT - RIGHT)
  const y = (yuan: number) => TOP + ((most - yuan) / (most - least)) * (HEIGHT - TOP - BOTTOM)

  /** A line is drawn in pieces, as its samples are dashed. */
  const pieces = ({ kind, days }: Line): Markup[] => {
    // A piece begins on the first day and wherever entered prices and samples change over; a new
    // entry after an older one starts none. Two sample days followed by two entered ones give
    // starts 0 and 2.
    const starts = days.flatMap((price, i) => (i === 0 || !price.entered !== !days[i - 1].entered ? [i] : []))
    return starts.map((start, i) => {
      // Each piece runs on to the first point of the next, or a gap would show between them. That
      // joint has the style of the earlier piece.
      const end = starts[i + 1] ?? days.length - 1
      const points = days
        .slice(start, end + 1)
        .map((price, j) => `${x(start + j).toFixed(1)},${y(price.yuan).toFixed(1)}`)
      return html`<polyline
        points="${points.join(' ')}"
        fill="none"
        stroke="${COLOURS[kind]}"
        stroke-width="1.8"
        stroke-dasharray="${days[start].entered ? 'none' : '4 3'}"
      />`
    })
  }
  // Four grid lines, half a margin inside the scale: for 14.8 to 17.2 they run from 14.9 to 17.1.
  const levels = [0, 1, 2, 3].map(step => least + margin / 2 + (step / 3) * (most - least - margin))
  // First, middle and last day, as 0, 3 and 6 of seven; the set drops repeats when there are too
  // few days.
  const marks = [...new Set([0, Math.floor((days.length - 1) / 2), days.length - 1])]

  return html`<svg viewBox="0 0 ${WIDTH} ${HEIGHT}" role="img" font-size="11" fill="#666">
    ${levels.map(
      level =>
        html`<line x1="${LEFT}" x2="${WIDTH - RIGHT}" y1="${y(level)}" y2="${y(level)}" stroke="#eee" />
          <text x="${LEFT - 5}" y="${y(level) + 4}" text-anchor="end">${level.toFixed(2)}</text>`,
    )}
    ${marks.map(
      (i, n) =>
        html`<text x="${x(i)}" y="${HEIGHT - 6}" text-anchor="${['start', 'middle', 'end'][n]}">
          ${days[i].day.slice(5)}
        </text>`,
    )}
    ${lines.map(pieces)}
  </svg>`
}

const legend = (lines: Line[]) =>
  html`<p>
    ${lines.map(
      ({ kind, days }) =>
        html`<span style="white-space:nowrap;margin-right:10px">
          <span style="color:${COLOURS[kind]}">●</span> ${priceKinds[kind]} ${days.at(-1)!.yuan.toFixed(2)}
        </span> `,
    )}
  </p>`

/** Pigs and feed have a drawing each, since their prices lie far apart. */
export function priceChart(ctx: Context, region: string, kind: number, days: number) {
  const today = ctx.today()
  const chosen = kind === PRICES_OF_ALL_KINDS ? [PIGS, FEED] : [[kind]]
  // Both ends count: 7 days run from six days ago to today.
  const groups = chosen.map(kinds =>
    kinds.map(kind => ({ kind, days: prices(ctx, region, kind, addDays(today, 1 - days), today) })),
  )
  const hasSamples = groups.flat().some(line => line.days.some(price => !price.entered))
  return html`${groups.map(lines => [legend(lines), drawing(lines)])}
    <p class="note">单位：元/公斤${hasSamples ? '。虚线部分为示例数据，不是真实行情。' : ''}</p>`
}
