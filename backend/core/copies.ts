import { closeSync, fdatasync, openSync, rmSync, statfsSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname } from 'node:path'
import type { Context } from './context'

/** Some 8 MB: nobody waits longer than for that. */
const PAGES_AT_ONCE = 2000
/** The farm goes on writing, and the copy may go to the same disk. */
const LEFT_FREE = 200_000_000

function checkRoom({ db }: Pick<Context, 'db'>, file: string) {
  const size = db
    .prepare('select page_count * page_size from pragma_page_count, pragma_page_size')
    .pluck()
    .get()
  const { bavail, bsize } = statfsSync(dirname(file))
  const missing = Number(size) + LEFT_FREE - bavail * bsize
  if (missing > 0) throw new Error(`the disk has ${Math.ceil(missing / 1e6)} MB too little room`)
}

/**
 * What is entered meanwhile over the same connection goes into the copy; over another one the copy would begin anew with
 * each entry.
 */
async function copyTo(ctx: Pick<Context, 'db'>, file: string, isWanted: () => boolean) {
  let disk = 0
  let isWritten = true
  const progress = () => {
    if (!isWanted()) throw new Error('nobody waits for the copy')
    if (!isWritten) return 0
    // Each part goes to the disk by itself: all at the end would hold everybody up.
    disk ||= openSync(file, 'r+')
    isWritten = false
    fdatasync(disk, () => (isWritten = true))
    return PAGES_AT_ONCE
  }
  try {
    checkRoom(ctx, file)
    await ctx.db.backup(file, { progress })
  } catch (error) {
    rmSync(file, { force: true })
    throw error
  } finally {
    if (disk) closeSync(disk)
  }
}

/** `npm run copy` asks for its copies at a socket beside the data file. */
export function serveCopies(ctx: Pick<Context, 'db' | 'settings'>) {
  const socket = `${ctx.settings.dataFile}.copy`
  let before = Promise.resolve()
  const server = createServer(asker => {
    asker.on('error', () => asker.destroy())
    asker.once('data', file => {
      // One after the other, however many are wanted at once.
      before = before
        .then(() => copyTo(ctx, String(file), () => !asker.destroyed))
        .then(
          () => void asker.end('copied'),
          (error: Error) => void asker.end(error.message),
        )
    })
  })
  // A crash leaves the old one.
  rmSync(socket, { force: true })
  // Some sticks take no sockets: then copies are made as if nothing ran.
  return server.on('error', error => console.warn(`${socket}: ${error.message}`)).listen(socket)
}
