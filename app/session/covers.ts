/** Cover pictures of the start page. The one on show was chosen and fetched during an earlier start. */
import { addressOfFile } from '@phone/files'
import { cachePictures, clearPictureCache } from '@phone/pictures'
import type { EnvEntry } from '@contract/account'
import type { Reply } from '@contract/action'
import type { dynamicCover } from '@contract/adverts'
import { connectFail, say } from '@/framework/messages'
import { parsed } from '@/framework/requests'
import { plainRequest } from '@/framework/requests/plain'
import { APP_ID } from '@/framework/settings'
import { environmentOf, ExStorage, read, write } from '@/framework/storage'

/**
 * Shows at one start what an earlier one has fetched. refreshCovers asks the server, keep stores
 * the chosen address and the list of cached files, and coverOfLastStart later joins the two
 * without asking the server.
 */
interface Choice {
  defauImg: string
  curVersion: string
}
export interface CachedPicture {
  picUrl: string
  cacheUrl: string
}

export async function coverOfLastStart() {
  const chosen = read<Choice>('defauImgCache')?.defauImg
  // Nothing is found when the chosen picture was never cached; the caller then gets null.
  const cached = read<CachedPicture[]>('cacheList')?.find(({ picUrl }) => picUrl === chosen)
  return cached ? addressOfFile(cached.cacheUrl) : null
}

/** The first and the last picture come half as often as the others. */
const anyOf = (pictures: { url: string }[]) =>
  pictures[Math.round(Math.random() * (pictures.length - 1))]?.url

async function keep(answer: Reply<typeof dynamicCover>) {
  if (!answer.success) return say(answer.msg)
  const { version, imgs, showUrl } = answer.result.data
  const known = read<Choice>('defauImgCache')?.curVersion
  // The cache is emptied only when both versions are known and differ: '1.0' after '0.9' clears
  // it, a missing version or a first start does not.
  if (version && known && version !== known) {
    await clearPictureCache()
    ExStorage.Remove('cacheList')
  }
  const chosen = showUrl || anyOf(imgs)
  if (chosen) write('defauImgCache', { defauImg: chosen, curVersion: version || '0.0' } satisfies Choice)

  const arrived: CachedPicture[] = []
  await cachePictures(
    imgs.map(({ url }) => url),
    {
      arrived(cacheUrl, picUrl) {
        arrived.push({ picUrl, cacheUrl })
        // Stored after every arrival, so a download that breaks off keeps what has come; the first
        // arrival replaces the older list.
        write('cacheList', arrived)
      },
    },
  )
}

export function refreshCovers() {
  // Earlier versions kept the address alone.
  const entry = environmentOf('QX_CMS_ADV') as EnvEntry | string | null
  const base = typeof entry === 'string' ? entry : entry?.api
  // A missing or empty address ends the refresh before any request.
  if (!base) return
  plainRequest<Reply<typeof dynamicCover>>(
    { address: `${base}/api/adv/get-dynamic-cover/`, headers: { appId: APP_ID }, timeout: 10_000 },
    answer => void keep(parsed(answer)),
    () => void connectFail('获取封面信息失败'),
  )
}
