/*
 * Takes in uploaded pictures, serves them back, and draws a tile for any name that is asked for.
 * An upload passes through filesOf, which reads the whole form into memory, and then in one
 * database step through the room check and the inserts; the reply lists addresses in the order of
 * the files. The list `uploading` is shared by all requests and limits how many forms an account
 * sends at once.
 */
import { Readable } from 'node:stream'
import type { FastifyRequest } from 'fastify'
import { deletePicture, uploadPictures } from '@contract/pictures'
import type { Context } from '../core/context'
import { inOneStep, prepared } from '../core/database'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { drawTile } from './drawn'
import { checkRoom, dropPicture, keepPicture, pictureAddress } from './store'

const A_YEAR = 'public, max-age=31536000, immutable'
/** Forms of one account: each holds up to 40 MB, which lie in memory until all have come. */
const MOST_AT_ONCE = 2

/** A form is read to its end even when it is refused: a browser that is still sending sees no answer. */
async function filesOf(request: FastifyRequest, keep: boolean) {
  const files: Buffer[] = []
  let tooLarge = false
  try {
    // With throwFileSizeLimit off, a file over the limit arrives cut short and marked as
    // truncated, so the loop still reads the parts behind it.
    for await (const part of request.files({ throwFileSizeLimit: false })) {
      if (keep) files.push(await part.toBuffer())
      else part.file.resume()
      tooLarge ||= part.file.truncated
    }
  } catch (error) {
    const isTooMany = (error as { code?: string }).code === 'FST_FILES_LIMIT'
    refuse(isTooMany ? '最多上传4张图片' : '图片没有传完，请重新上传')
  }
  if (tooLarge) refuse('仅支持图片文件，且不超过10MB')
  return files
}

const PART = 1024 * 1024
/** As fast as its reader takes it: whole pictures for many slow readers would fill the memory. */
function* partsOf(ctx: Context, name: string, size: number) {
  const part = prepared(ctx.db, 'select substr(bytes, ?, ?) from picture where name = ?').pluck()
  for (let at = 1; at <= size; at += PART) {
    const bytes = part.get(at, PART, name)
    if (!bytes) throw new Error('deleted meanwhile')
    yield bytes
  }
}

export const pictures: Service = (on, ctx, app) => {
  const uploading: number[] = []

  on.read(uploadPictures, async (_input, who, request) => {
    if (!request.isMultipart()) refuse('请选择图片')
    // Counted before this form adds its own entry. A form that is refused takes a place too until
    // it has been read.
    const isBusy = uploading.filter(account => account === who.account).length >= MOST_AT_ONCE
    uploading.push(who.account)
    // The entry goes even when reading fails, or the account would stay busy. Entries of one
    // account are equal numbers, so it doesn't matter which of them is removed.
    const files = await filesOf(request, !isBusy).finally(() =>
      uploading.splice(uploading.indexOf(who.account), 1),
    )
    if (isBusy) refuse('图片正在上传，请等它们传完')
    if (!files.length) refuse('请选择图片')
    // Room check and inserts stand or fall together: if the third file is no picture, the first
    // two are not kept either.
    const names = inOneStep(ctx.db, () => {
      checkRoom(ctx, who, files)
      return files.map(bytes => keepPicture(ctx, who, bytes))
    })
    return { data: { upFileName: names.map(name => pictureAddress(ctx, name)) } }
  })

  on.ownWrite(deletePicture, ({ name }, who) => dropPicture(ctx, who, name))

  app.get<{ Params: { name: string } }>('/pic/:name', (request, reply) => {
    // Asks for the length alone, so the bytes stay in the database until partsOf fetches them.
    const picture = ctx.db
      .prepare<[string], { name: string; mime: string; size: number }>(
        'select name, mime, length(bytes) size from picture where name = ?',
      )
      .get(request.params.name)
    if (!picture) return reply.code(404).send()
    return reply
      .type(picture.mime)
      .header('cache-control', A_YEAR)
      .header('content-length', picture.size)
      .send(Readable.from(partsOf(ctx, picture.name, picture.size)))
  })

  app.get<{ Params: { name: string } }>('/drawn/:name', (request, reply) =>
    reply
      .type('image/svg+xml; charset=utf-8')
      .header('cache-control', A_YEAR)
      .send(drawTile(request.params.name.replace(/\.svg$/, ''))),
  )
}
