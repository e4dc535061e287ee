/** Camera and photo album. Pictures come as paths that an `<img>`, the picture browser and an upload take alike. */
import { confirm, toast } from './page'

const LONGEST_SIDE = 1920

/** Browsers open the camera or the album only right after a tap; when that was too long ago the phone asks for one. */
async function mayOpen(what: string) {
  if (navigator.userActivation?.isActive ?? true) return true
  return (await confirm('', what, ['打开', '取消'])) === 0
}

const choose = (attribute?: 'capture' | 'multiple') =>
  new Promise<File[]>(resolve => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = 'image/*'
    input.hidden = true
    if (attribute) input.setAttribute(attribute, '')
    const end = () => {
      input.remove()
      resolve([...(input.files ?? [])])
    }
    input.onchange = end
    input.oncancel = end
    document.body.append(input)
    input.click()
  })

/** The picture within usual measures, and without the place where it was taken. */
async function compressed(file: File, quality: number): Promise<File> {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  const context = canvas.getContext('2d')!
  // What was transparent would turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const result = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', quality))
  return new File([result!], file.name.replace(/\.\w+$/, '') + '.jpg', { type: 'image/jpeg' })
}

/** Files that aren't pictures have no path. */
async function pathsOf(files: File[], quality: number) {
  const pictures = await Promise.all(files.map(file => compressed(file, quality).catch(() => null)))
  return pictures
    .filter(picture => picture !== null)
    .map(picture => `${URL.createObjectURL(picture)}#${encodeURIComponent(picture.name)}`)
}

/** Quality from 1 to 100. Null when no picture was taken. */
export async function takePhoto(quality = 35): Promise<string | null> {
  if (!(await mayOpen('打开相机拍照'))) return null
  const files = await choose('capture')
  return (await pathsOf(files, quality / 100))[0] ?? null
}

export interface Picked {
  isCancelled: boolean
  data: string[]
}
/** From `min` to `max` pictures, quality from 0 to 1. Null when what was picked can't be read. */
export async function pickPhotos({ min = 1, max = 1, quality = 0.5 } = {}): Promise<Picked | null> {
  const cancelled = { isCancelled: true, data: [] }
  if (!(await mayOpen('打开手机相册'))) return cancelled
  const files = await choose(max > 1 ? 'multiple' : undefined)
  if (!files.length) return cancelled
  if (files.length < min) {
    toast(`请至少选择${min}张图片`)
    return cancelled
  }
  if (files.length > max) toast(`最多选择${max}张，已保留前${max}张`)
  const data = await pathsOf(files.slice(0, max), quality)
  return data.length ? { isCancelled: false, data } : null
}
