/** Pictures that belong to a record or a post: taken or chosen, and kept by the picture service at once. */
import { computed, ref } from 'vue'
import { pickPhotos, takePhoto } from '@phone/camera'
import { upload, type FormPart } from '@phone/files'
import { busyToast, closeToast, confirm, Middle } from '@phone/page'
import { showPictures } from '@phone/pictures'
import type { Reply } from '@contract/action'
import { limits } from '@contract/limits'
import type { uploadPictures } from '@contract/pictures'
import { ExLoader } from '@/framework/loader'
import { zqOpenToastMsg } from '@/framework/messages'
import { parsed, type AnyReply } from '@/framework/requests'
import { query } from '@/framework/requests/addresses'
import { simpelPost } from '@/framework/requests/plain'
import { APP_ID } from '@/framework/settings'
import { currentFarm, environmentOf, ExStorage, lastAccount, read } from '@/framework/storage'

/**
 * `system` goes along with an upload and `access` with a deletion; `most` limits how many pictures
 * are held at once.
 */
const kinds = {
  disease: { most: limits.diseasePictures, system: 'vorlig', access: 'private', caption: '疾病图片-' },
  post: { most: limits.postPictures, system: 'cms', access: 'public', caption: '图-' },
}
export type PictureKind = keyof typeof kinds

const address = (action: string) => `${environmentOf('QX_PIC')?.api ?? ''}/api/qiniu/${action}`
const say = (text: string) => zqOpenToastMsg(Middle, text, 2000)

/** The addresses of the pictures, or what to tell the user. */
async function send(files: FormPart[], system: string) {
  // The service takes these as text parts of the same form, behind the files.
  const texts = {
    upType: 'stream',
    auth: 'public',
    enableSizeLimit: 'false',
    enableTypeLimit: 'false',
    sysDomain: system,
    mobile: lastAccount(),
  }
  const { status, text } = await upload({
    address: address('img-upload'),
    headers: {
      token: `uic.token.${ExStorage.Get('mytoken')}`,
      AppVersion: read('appInfo')?.appVersion ?? '',
      unitId: encodeURI(currentFarm()?.curPigfarmId ?? ''),
      appId: APP_ID,
    },
    parts: [...files, ...Object.entries(texts).map(([name, text]) => ({ name, text }))],
  })
  // Each way to fail gives a string, while success gives an array; `add` tells them apart by that
  // type.
  if (status !== 1) return '上传图片失败，请重试'
  if (!text) return '上传图片失败,error:data is empty'
  const { result, msg, data } = parsed<Reply<typeof uploadPictures>>(text)
  return result === 1 ? data.upFileName : msg || '上传图片失败，请重试'
}

/** Null when nothing was taken or chosen. */
async function choose(free: number): Promise<FormPart[] | null> {
  // The answer is the position of the button: 1 takes a photo, 2 opens the album, and anything
  // else ends without files.
  const way = await confirm('图片上传', '', ['取消', '拍照', '相册文件'], 1)
  if (way === 1) {
    const path = await takePhoto()
    return path ? [{ name: 'file', path }] : null
  }
  if (way !== 2) return null
  const picked = await pickPhotos({ max: free })
  if (!picked) say('获取图片出错,请重试')
  else if (picked.isCancelled) say('您取消选择了图片')
  // Files are numbered from 1, so two pictures become file1 and file2. An empty choice turns into
  // null, and nothing is uploaded.
  return picked?.data.length ? picked.data.map((path, at) => ({ name: `file${at + 1}`, path })) : null
}

/**
 * `first` counts from zero, and so do the numbers in the captions.
 */
export const viewPictures = (kind: PictureKind, pictures: string[], first: number) =>
  showPictures(
    first,
    pictures.map((src, position) => ({ src, desc: `${kinds[kind].caption}${position}` })),
  )

/**
 * `held` belongs to the caller. Its array is replaced and never changed in place, so a setter or a
 * ref notices each change.
 */
export function usePictures(kind: PictureKind, held: { value: string[] }) {
  const { most, system, access } = kinds[kind]
  const busy = ref(false)

  // Adding and removing share `busy`, so neither starts while the other is at work. The `finally`
  // frees both and hides the loader even when the work throws.
  async function whileBusy(work: () => Promise<unknown>) {
    busy.value = true
    ExLoader.Create()
    try {
      await work()
    } finally {
      busy.value = false
      ExLoader.forcesHide()
    }
  }

  async function add() {
    if (busy.value) return
    // With two pictures held of at most four, two more may be chosen.
    const free = most - held.value.length
    // A full post gets here, because its tile stays and has to explain itself.
    if (free <= 0) return say(`抱歉，暂只能选取${most}张以内的照片`)
    const files = await choose(free)
    if (!files) return
    await whileBusy(async () => {
      busyToast('正在上传中,请稍候')
      // A rejected upload becomes a message like the other failures, so the toast below is closed
      // in that case too.
      const kept = await send(files, system).catch(() => '上传图片失败，请重试')
      closeToast()
      if (typeof kept === 'string') say(kept)
      else held.value = [...held.value, ...kept]
    })
  }

  async function remove(url: string) {
    if (busy.value) return
    // The name is what follows the last slash: an address ending in /1.jpg gives 1.jpg.
    const name = url.slice(url.lastIndexOf('/') + 1)
    // Either the address or the body is read, by which service it is.
    const picture = { auth: access, url, name }
    await whileBusy(async () => {
      // Both callbacks resolve the promise; null means that the request itself failed.
      const answer = await new Promise<AnyReply | null>(give =>
        simpelPost<AnyReply>(
          address('img-delete') + query([picture]),
          picture,
          text => give(parsed(text)),
          () => give(null),
        ),
      )
      // A record lets go of its picture even when the service keeps the file.
      const isGone = answer?.result === 1 || (answer && kind === 'disease')
      // Without an answer the picture stays for both kinds. After a refusal a disease picture
      // still goes, but that of a post stays and the reason is shown.
      if (isGone) held.value = held.value.filter(one => one !== url)
      else say(answer?.msg || '删除图片失败，请重试')
    })
  }
  /** A full post still has its tile, which says so. */
  const offers = computed(() => held.value.length < most || kind === 'post')
  return { busy, offers, add, remove }
}
