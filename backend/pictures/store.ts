/*
 * Keeps uploaded pictures as rows of the table `picture` and translates between their names and
 * their addresses. Callers run checkRoom before keepPicture, which doesn't look at the daily limit
 * itself. The name that keepPicture returns is what pictureAddress turns into an address, and
 * ownPictures leads back from addresses to names. Deleting works only for the owner and while no
 * record mentions the name.
 */
import { randomBytes } from 'node:crypto'
import type { Context } from '../core/context'
import { ownAddress } from '../core/origins'
import { refuse } from '../core/replies'
import type { Who } from '../core/sessions'

/** Records keep a picture's name. Names that end with ".svg" are drawn when asked for: "猪瘟疫苗.svg". */
export function pictureAddress(ctx: Context, name: string) {
  if (!name) return ''
  const folder = name.endsWith('.svg') ? 'drawn' : 'pic'
  return `${ownAddress(ctx)}/${folder}/${encodeURIComponent(name)}`
}

/** The names behind the addresses that a form sends: the account's own uploads, `most` at the utmost. */
export function ownPictures(ctx: Context, who: Who, addresses: string[], most: number) {
  const names = addresses.filter(Boolean).map(address => address.split(/[?#]/, 1)[0].split('/').at(-1)!)
  if (names.length > most) refuse(`最多上传${most}张图片`)
  const own = ctx.db.prepare('select 1 from picture where name = ? and account_id = ?')
  if (!names.every(name => own.get(name, who.account))) refuse('图片不存在，请重新上传')
  return names
}

/**
 * latin1 gives one character for each byte, so the patterns test byte positions. The s flag lets
 * the four bytes after RIFF include a line break.
 */
const KINDS: [ending: string, mime: string, begins: (bytes: Buffer) => boolean][] = [
  ['png', 'image/png', bytes => bytes.subarray(0, 8).equals(Buffer.from('89504e470d0a1a0a', 'hex'))],
  ['jpg', 'image/jpeg', bytes => bytes.subarray(0, 3).equals(Buffer.from('ffd8ff', 'hex'))],
  ['gif', 'image/gif', bytes => /^GIF8[79]a/.test(bytes.toString('latin1', 0, 6))],
  ['webp', 'image/webp', bytes => /^RIFF.{4}WEBP/s.test(bytes.toString('latin1', 0, 12))],
]

/** What the bytes are, whatever the file calls itself. */
const pictureKind = (bytes: Buffer) => KINDS.find(([, , begins]) => begins(bytes))

const MOST_BYTES_A_DAY = 200 * 1024 * 1024
/** A smaller one counts as much, so that there are some 2,000 a day. */
const LEAST_BYTES = 100 * 1024
/**
 * The day is the last 24 hours, not the calendar day. Stored and coming files are weighed alike,
 * so 2,048 small ones reach the limit exactly and are still accepted.
 */
export function checkRoom(ctx: Context, who: Who, files: Buffer[]) {
  // total gives 0 when there are no rows, where sum would give null.
  const lately = ctx.db
    .prepare<[number, number], number>(
      `select total(max(length(bytes), ${LEAST_BYTES})) from picture where account_id = ? and at > ?`,
    )
    .pluck()
    .get(who.account, ctx.now() - 86_400_000)!
  const coming = files.reduce((sum, bytes) => sum + Math.max(bytes.length, LEAST_BYTES), 0)
  if (lately + coming > MOST_BYTES_A_DAY) refuse('今天上传的图片太多，请明天再上传')
}

export function keepPicture(ctx: Context, who: Who, bytes: Buffer) {
  const kind = pictureKind(bytes)
  if (!kind) refuse('仅支持图片文件，且不超过10MB')
  const [ending, mime] = kind
  // The ending follows from the bytes, and the uploader's file name plays no part.
  const name = `${randomBytes(16).toString('hex')}.${ending}`
  ctx.db
    .prepare('insert into picture (name, mime, bytes, account_id, at) values (?, ?, ?, ?, ?)')
    .run(name, mime, bytes, who.account, ctx.now())
  return name
}

export function dropPicture(ctx: Context, who: Who, name: string) {
  // Checks and deletion are one statement, so nothing can come between them. The names stand
  // inside longer texts, hence instr. No changed row means unknown, someone else's or still in
  // use, and all three get the same answer.
  const { changes } = ctx.db
    .prepare(
      `delete from picture where name = @name and account_id = @account
         and not exists (select 1 from disease where instr(pictures, @name))
         and not exists (select 1 from post where instr(pictures, @name))
         and not exists (select 1 from account where instr(head_img, @name))
         and not exists (select 1 from mall_order where account_id = @account and instr(lines, @name))`,
    )
    .run({ name, account: who.account })
  if (!changes) refuse('该图片不能删除')
}
