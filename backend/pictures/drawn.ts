import { html } from '../core/html'

const PER_LINE = 8
const MOST_LINES = 4

/** A plain tile with a name on it, for goods and articles that have no photograph. */
export function drawTile(name: string) {
  const signs = [...name].slice(0, PER_LINE * MOST_LINES)
  const hue = signs.reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)!) % 360, 7)
  const lines: string[] = []
  while (signs.length) lines.push(signs.splice(0, PER_LINE).join(''))
  const top = 212 - (lines.length - 1) * 28
  return html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400" width="400" height="400">
    <rect width="400" height="400" fill="hsl(${hue} 45% 88%)" />
    <g fill="hsl(${hue} 45% 28%)" font-size="40" font-family="sans-serif" text-anchor="middle">
      ${lines.map((line, i) => html`<text x="200" y="${top + i * 56}">${line}</text>`)}
    </g>
  </svg>`.text
}
