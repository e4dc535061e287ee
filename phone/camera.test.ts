// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { pickPhotos, takePhoto } from './camera'

// A bare `confirm` yields undefined, not 0, so a pick that had to ask for a tap first would count
// as refused.
vi.mock('./page', () => ({ confirm: vi.fn(), toast: vi.fn() }))

/** What the user picks when the browser shows its album; nothing: the album is closed again. */
let picked: string[] = []
beforeEach(() => {
  // `choose` sets its handlers before it clicks, so an event sent from within the click still
  // reaches them.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    Object.defineProperty(this, 'files', { value: picked.map(name => new File(['x'], name)) })
    this.dispatchEvent(new Event(picked.length ? 'change' : 'cancel'))
  })
  // Names ending in ".png" alone can be decoded; the rejection for "letter.doc" makes `pathsOf`
  // drop it. At 4000 by 3000 the scale is 1920 / 4000 = 0.48, a canvas of 1920 by 1440.
  vi.stubGlobal('createImageBitmap', async ({ name }: File) => {
    if (!name.endsWith('.png')) throw new Error('no picture')
    return { width: 4000, height: 3000 }
  })
  const canvas = HTMLCanvasElement.prototype
  vi.spyOn(canvas, 'getContext').mockReturnValue({ fillRect() {}, drawImage() {} } as never)
  vi.spyOn(canvas, 'toBlob').mockImplementation(done => done(new Blob(['small'])))
})
/**
 * Blob addresses differ from run to run, so just the file name behind the "#" is compared.
 */
const names = (paths?: string[]) => paths?.map(path => path.split('#')[1])

it.each([
  { files: ['1.png', '2.png'], max: 4, answer: { isCancelled: false, data: ['1.jpg', '2.jpg'] } },
  { files: ['1.png', '2.png', '3.png'], max: 2, answer: { isCancelled: false, data: ['1.jpg', '2.jpg'] } },
  { files: ['1.png', 'letter.doc'], max: 4, answer: { isCancelled: false, data: ['1.jpg'] } },
  { files: ['letter.doc'], max: 4, answer: null },
  { files: [], max: 4, answer: { isCancelled: true, data: [] } },
])('of $files the album hands over at most $max pictures', async ({ files, max, answer }) => {
  picked = files
  const photos = await pickPhotos({ max })
  // Null has to stay null here: it means unreadable files, unlike a cancelled pick.
  expect(photos && { ...photos, data: names(photos.data) }).toEqual(answer)
})

it('the camera gives one picture or none', async () => {
  picked = ['sow.png']
  expect(await takePhoto()).toMatch(/^blob:.*#sow\.jpg$/)
  picked = []
  expect(await takePhoto()).toBeNull()
})
