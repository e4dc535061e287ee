/** Files on the phone: download, install and upload. A path is a text such as "/sdcard/x.apk", or what the camera gave. */
import { ask } from './link'
import type { OutsideApp } from './outside'
import { stored } from './store'

const PACKAGE = 'application/vnd.android.package-archive'

export const fileExists = async (path: string) => (await stored.read(path)) !== undefined
export const deleteFile = (path: string) => stored.remove(path)

async function fileAt(path: string) {
  // Pictures from the camera or the album lie in the page's own memory.
  const file = path.startsWith('blob:') ? await (await fetch(path)).blob() : await stored.read(path)
  if (!file) throw new Error(`${path}: no such file`)
  return file
}

/** The address with which this page shows a file of the phone in an `<img>`; null when there is no such file. */
export async function addressOfFile(path: string) {
  const file = await stored.read(path)
  return file ? URL.createObjectURL(file) : null
}

/** Size of all files below a folder, as shown to people. */
export async function folderSize(folder: string) {
  const files = await stored.readFolder(folder)
  return sizeText(files.reduce((sum, file) => sum + file.size, 0))
}
export function sizeText(bytes: number) {
  const thousands = Math.ceil(bytes / 1024)
  return thousands < 1024 ? `${thousands}k` : `${(bytes / 1024 / 1024).toFixed(1)}M`
}

export interface Download {
  /** False when it failed or was cancelled: then there is no file at the path. */
  completed: Promise<boolean>
  cancel(): void
}

/** Tells of every whole per cent; a server that doesn't name the size is told of at the end alone. */
export function download(address: string, path: string, progress?: (percent: number) => void): Download {
  const stop = new AbortController()
  const load = async () => {
    const answer = await fetch(address, { signal: stop.signal })
    if (!answer.ok || !answer.body) throw new Error(`${address}: ${answer.status}`)
    const size = Number(answer.headers.get('content-length'))
    const parts: Uint8Array<ArrayBuffer>[] = []
    let received = 0
    let told = 0
    for (const reader = answer.body.getReader(); ;) {
      const { done, value } = await reader.read()
      if (done) break
      parts.push(value)
      received += value.length
      const percent = Math.floor((received / size) * 100)
      if (percent > told && percent < 100) progress?.((told = percent))
    }
    await stored.write(path, new Blob(parts, { type: answer.headers.get('content-type') ?? '' }))
    progress?.(100)
    return true
  }
  const completed = load().catch(error => {
    if (!stop.signal.aborted) console.error(error)
    return false
  })
  return { completed, cancel: () => stop.abort() }
}

/**
 * Whether the user went through with it. A browser can't install a package, so the phone says so and hands it over to
 * be saved; what runs in the browser is the newest version as it is.
 */
export async function installPackage(path: string) {
  const file = await fileAt(path)
  const address = URL.createObjectURL(new Blob([file], { type: PACKAGE }))
  const pressed = await ask<number>('openApp', {
    name: '安装应用',
    title: path.split('/').pop()!,
    text: `安装包 ${sizeText(file.size)}\n浏览器不能直接安装应用。请把安装包保存到安卓手机，再打开它完成安装。网页版不用安装，每次打开都是最新版本。`,
    buttons: [{ text: '保存安装包', address, saveAs: path.split('/').pop() }, { text: '继续使用网页版' }],
  } satisfies OutsideApp)
  // The browser may still be saving.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
  return pressed >= 0
}

export type FormPart = { name: string; text: string } | { name: string; path: string }
export interface Upload {
  address: string
  headers?: Record<string, string>
  /** Sent in this order. */
  parts: FormPart[]
  timeout?: number
  progress?: (percent: number) => void
}
/** `status` 1: the server answered with `text`. Anything else: it didn't. */
export interface UploadAnswer {
  status: number
  text: string
}

export async function upload({ address, headers = {}, parts, timeout = 300_000, progress }: Upload) {
  const form = new FormData()
  for (const part of parts)
    if ('text' in part) form.append(part.name, part.text)
    else form.append(part.name, await fileAt(part.path), fileName(part.path))

  return new Promise<UploadAnswer>(resolve => {
    const request = new XMLHttpRequest()
    request.open('POST', address)
    request.timeout = timeout
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ loaded, total }) => progress?.(Math.floor((loaded / total) * 100))
    request.onloadend = () =>
      resolve({ status: request.status >= 200 && request.status < 300 ? 1 : 0, text: request.responseText })
    request.send(form)
  })
}
/** The camera's and the album's paths carry the picture's name behind a "#". */
const fileName = (path: string) => decodeURIComponent(path.split(/[#/]/).pop()!)
