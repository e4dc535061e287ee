import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Context } from './context'

/** Proof that a text was issued by the owner of this data file, whose key it is made with. */
export function signatureOf(ctx: Context, text: string) {
  const stored = () =>
    ctx.db.prepare<[], string>("select value from setting where key = 'signing'").pluck().get()
  if (!stored())
    ctx.db
      .prepare("insert into setting (key, value) values ('signing', ?)")
      .run(randomBytes(32).toString('hex'))
  return createHmac('sha256', stored()!).update(text).digest('hex')
}

export function isSigned(ctx: Context, text: string, signature: string) {
  const right = Buffer.from(signatureOf(ctx, text))
  const sent = Buffer.from(signature)
  return right.length === sent.length && timingSafeEqual(right, sent)
}
