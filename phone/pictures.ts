/** The picture browser, which covers the whole phone, and the cache of downloaded pictures. */
import { download } from './files'
import { tell } from './link'
import { stored } from './store'

export interface ShownPicture {
  src: string
  desc?: string
}
export const showPictures = (startIndex: number, pictures: ShownPicture[]) =>
  tell('showPictures', startIndex, pictures)

const FOLDER = '/storage/icache'
const AT_ONCE = 3

export interface PictureCacheEvents {
  /** `path` is for `addressOfFile` and `folderSize`. */
  arrived(path: string, url: string): void
  failed?(url: string): void
  progress?(url: string, percent: number): void
}

/** Each address is fetched once, three at a time; a picture that is kept already arrives at once. */
export async function cachePictures(addresses: string[], { arrived, failed, progress }: PictureCacheEvents) {
  const waiting = [...new Set(addresses)]
  async function work() {
    for (let url = waiting.shift(); url !== undefined; url = waiting.shift()) {
      const address = url
      const path = `${FOLDER}/${encodeURIComponent(address)}`
      const isThere = async () => (await stored.read(path))?.type.startsWith('image/')
      const load = () => download(address, path, percent => progress?.(address, percent)).completed
      if ((await isThere()) || ((await load()) && (await isThere()))) arrived(path, address)
      else {
        // What came in a picture's place, such as a network's log-in page.
        await stored.remove(path)
        failed?.(address)
      }
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
}
export const clearPictureCache = () => stored.removeFolder(FOLDER)
