import type { FastifyReply } from 'fastify'

/** Text that may go into a page as it is. Everything else is escaped. */
export class Markup {
  constructor(readonly text: string) {}
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

function asMarkup(value: unknown): string {
  if (value instanceof Markup) return value.text
  if (Array.isArray(value)) return value.map(asMarkup).join('')
  return String(value ?? '').replace(/[&<>"']/g, sign => SIGNS[sign])
}

/** html`<li>${name}</li>`: values are shown as text, lists one after another. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]) =>
  new Markup(parts.reduce((text, part, i) => text + asMarkup(values[i - 1]) + part))

const LOOKS =
  new Markup(`body { margin: 0 auto; max-width: 640px; padding: 16px; color: #333; background: #fff;
  font: 16px/1.6 system-ui, "PingFang SC", "Microsoft YaHei", sans-serif; }
h1 { font-size: 20px; } h2 { font-size: 16px; } img { max-width: 100%; } .note { color: #616c67; font-size: 14px; }
table { width: 100%; border-collapse: collapse; } td, th { padding: 6px 4px; border-bottom: 1px solid #eee; text-align: left; }
button, input, select, textarea { padding: 4px 8px; font: inherit; } textarea { width: 100%; box-sizing: border-box; }`)

/** A page outside the app, for whoever holds its address. */
export function sendPage(reply: FastifyReply, title: string, body: Markup) {
  return (
    reply
      .type('text/html; charset=utf-8')
      .header('cache-control', 'no-store')
      // Stricter, and the forms of such a page would no longer say where they come from.
      .header('referrer-policy', 'same-origin')
      .send(
        html`<!doctype html>
          <html lang="zh-CN">
            <head>
              <meta charset="utf-8" />
              <meta name="viewport" content="width=device-width, initial-scale=1" />
              <title>${title}</title>
              <style>
                ${LOOKS}
              </style>
            </head>
            <body>
              <h1>${title}</h1>
              ${body}
            </body>
          </html>`.text,
      )
  )
}
