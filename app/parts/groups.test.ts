// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { open, phone, press, said } from '@/testPage'
import { useCounted } from './counted'
import GroupCard from './GroupCard.vue'
import { weanedLitter } from './groups'
import PictureTiles from './PictureTiles.vue'

vi.mock('@phone/page')
/**
 * These objects are hoisted because vi.mock is moved above the imports, and its factories need
 * them by then.
 */
const camera = vi.hoisted(() => ({ takePhoto: vi.fn(), pickPhotos: vi.fn() }))
const files = vi.hoisted(() => ({ upload: vi.fn() }))
const browser = vi.hoisted(() => ({ showPictures: vi.fn() }))
vi.mock('@phone/camera', () => camera)
vi.mock('@phone/files', () => files)
vi.mock('@phone/pictures', () => browser)

it('shows a weaned litter, and its births when they are asked for', async () => {
  const litter = weanedLitter({
    infantId: 1,
    pigId: 7,
    earTag: 'A7',
    locationName: '产房2舍',
    days: 71,
    weanningDate: '2026-12-01',
    currentNumber: 9,
    weaningQty: 0,
    weaningWeight: 0,
    subfieldQty: 2,
    birthday: '2026-11-02',
    nestDeathNum: 0,
    nestSaleNum: 0,
    nestTransOutNum: 0,
    nestTransInNum: 1,
    NormalNumber: 10,
    WeakNumber: 1,
    mummyNumber: 1,
    deathNumber: 2,
    avgBornWeight: 1.345,
  })
  open(GroupCard, { group: litter })
  const text = () => document.body.textContent!.replace(/\s/g, '')
  // With a weaningQty of 0 the mean weight is given as 0公斤 instead of being divided by zero.
  expect(text()).toContain('母猪耳标:A7产房2舍当前头数:9头断奶时间26-12-01断奶均重0公斤')
  expect(document.querySelector('.over')).not.toBeNull()
  // The moves are part of the details, which stay out of the page until they are asked for.
  expect(text()).not.toContain('寄入')
  await press('查看更多详情')
  expect(text()).toContain('寄入:1')
  // Alive are 10 healthy and 1 weak, so 11; the total adds 1 mummy and 2 stillborn, so 14.
  expect(text()).toContain('活11总14')
})

it('counts only ticked pens that were given heads', () => {
  const sick = useCounted<string>(pen => pen)
  sick.toggle('1栏')
  sick.toggle('2栏')
  // 2栏 gets its heads before 1栏, so it comes first although it was ticked second. 3栏 is ticked and
  // unticked again, which takes its 8 heads away too.
  sick.set('2栏', 3)
  sick.set('1栏', 4)
  sick.toggle('3栏', 8)
  sick.toggle('3栏')
  expect(sick.all()).toEqual([
    { row: '2栏', heads: 3 },
    { row: '1栏', heads: 4 },
  ])
  // Zero heads drop the pen from the count but leave its tick.
  sick.set('2栏', 0)
  expect([sick.all().length, sick.has('2栏')]).toEqual([1, true])
})

it('keeps pictures once the service has them, and says which ones it has not', async () => {
  const pictures = ref(['http://pic/1.jpg', 'http://pic/2.jpg'])
  open(
    defineComponent(
      () => () =>
        h(PictureTiles, {
          kind: 'disease',
          modelValue: pictures.value,
          'onUpdate:modelValue': value => (pictures.value = value),
        }),
    ),
  )
  // Answer 2 is the album, so both presses below go through pickPhotos.
  phone.confirm.mockResolvedValue(2)
  camera.pickPhotos.mockResolvedValue({ isCancelled: false, data: ['blob:a', 'blob:b'] })
  // Status 0 is a failed upload: its text isn't parsed and the held pictures stay as they were.
  files.upload.mockResolvedValueOnce({ status: 0, text: '' })
  await press('添加图片')
  await vi.waitFor(() => expect(said()).toBe('上传图片失败，请重试'))

  const stored = { result: 1, data: { upFileName: ['http://pic/3.jpg', 'http://pic/4.jpg'] } }
  files.upload.mockResolvedValueOnce({ status: 1, text: JSON.stringify(stored) })
  await press('添加图片')
  await vi.waitFor(() => expect(pictures.value).toHaveLength(4))
  // The failed try used up no room: two of four are held, so two may still be picked.
  expect(camera.pickPhotos).toHaveBeenLastCalledWith({ max: 2 })
  // Only the first two parts are compared, as the text fields follow the files.
  expect(files.upload.mock.lastCall![0].parts.slice(0, 2)).toEqual([
    { name: 'file1', path: 'blob:a' },
    { name: 'file2', path: 'blob:b' },
  ])
  // The tile leaves with the next render, so the press has to wait for it. At four pictures a
  // disease offers no further one.
  await nextTick()
  expect(() => press('添加图片')).toThrow()

  await press('图片2')
  // Positions count from zero, so the second picture is 1.
  expect(browser.showPictures.mock.lastCall![0]).toBe(1)
})
