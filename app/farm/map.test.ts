// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import type { MapEvents, MapPoint } from '@phone/map'
import { read } from '@/framework/storage'
import QX_BaiduMap_content from './pages/QX_BaiduMap_content.vue'

vi.mock('@phone/page')
/**
 * The handlers the page gives to openMap, kept so that the test can fire them as the map would.
 */
let events: Required<MapEvents>
/**
 * One mock for both directions: true is a start, false a stop.
 */
const locating = vi.fn()
// The factory is lifted above the two variables; that works because they are touched only when
// openMap runs.
vi.mock('@phone/map', () => ({
  openMap: async (_element: unknown, _centre: unknown, heard: typeof events) => {
    events = heard
    const ignore = () => {}
    return {
      startLocating: () => locating(true),
      stopLocating: () => locating(false),
      follow: ignore,
      showPosition: ignore,
      centreOn: ignore,
      removeMarkers: ignore,
      hideBubbles: ignore,
      addMarkers: ignore,
    }
  },
}))

it('takes the spot that was tapped last, however slowly the address of the phone arrives', async () => {
  const answers: (() => void)[] = []
  vi.stubGlobal('fetch', (address: string) => {
    // Any other request stays open for good and can't interfere.
    if (!address.includes('regeo')) return new Promise(() => {})
    const latitude = address.match(/latitude=(\d+)/)![1]
    const addressComponent = { province: '湖南省', city: '长沙市', district: `第${latitude}区`, street: '' }
    const data = { addressComponent, formatted_address: `第${latitude}区`, sematic_description: '' }
    // Each question for an address waits until the test calls its entry in answers.
    return new Promise(resolve =>
      answers.push(() => resolve(new Response(JSON.stringify({ result: 1, data })))),
    )
  })
  const at = (latitude: number): MapPoint => ({ longitude: 113, latitude })
  createApp(QX_BaiduMap_content).mount(document.body)
  await vi.waitFor(() => expect(locating).toHaveBeenLastCalledWith(true))

  // The first question leaves at once, for latitude 1. The taps on 2 and 3 come while it is open,
  // and only 3 is asked for afterwards.
  events.located(at(1))
  events.tapped(at(2))
  events.tapped(at(3))
  expect(locating).toHaveBeenLastCalledWith(false)
  answers[0]()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]()
  await vi.waitFor(() => expect(read('userLocation')).toMatchObject({ addr: '第3区', ...at(3) }))
  // Still two questions: the spot tapped in between was passed over.
  expect(answers).toHaveLength(2)
})
