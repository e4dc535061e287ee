// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { openMap, type MapPoint } from '../map'

const farm = { longitude: 113.041, latitude: 28.246 }
/** In degrees, at the scale that the map begins with. */
const PIXEL = 360 / (256 * 2 ** 9)
const distance = (one: MapPoint, other: MapPoint) =>
  Math.hypot(one.longitude - other.longitude, one.latitude - other.latitude)

it('a tap names the point under it, a drag moves the map and is no tap', async () => {
  const taps: MapPoint[] = []
  const element = document.body.appendChild(document.createElement('div'))
  const map = await openMap(element, farm, { tapped: point => taps.push(point) })
  const ground = element.querySelector<HTMLElement>('.map')!
  const mouse = (kind: string, clientX: number, clientY: number) =>
    ground.dispatchEvent(
      Object.assign(new MouseEvent(kind, { clientX, clientY, bubbles: true }), { which: 1 }),
    )
  // Each gesture ends in a click, even one that moved, as a browser sends it; telling a tap from a
  // drag is left to the map.
  const finger = (from: [number, number], to: [number, number]) => {
    mouse('mousedown', ...from)
    mouse('mousemove', ...to)
    mouse('mouseup', ...to)
    mouse('click', ...to)
  }

  // The element has no size here, so its middle is its corner.
  finger([0, 0], [3, 2])
  // Three pixels at this scale are about 0.008 degrees, well within the 0.05 that one decimal
  // place allows.
  expect(taps[0].longitude).toBeCloseTo(farm.longitude, 1)
  finger([0, 0], [100, 50])
  expect(taps).toHaveLength(1)
  // The drag carried the farm from (0, 0) to (100, 50), so a tap there has to name it again.
  finger([100, 50], [100, 50])
  expect(distance(taps[1], farm)).toBeLessThan(PIXEL)

  map.zoomIn()
  // Centred again, the farm lies under the corner at the new scale too.
  map.centreOn(farm)
  finger([0, 0], [0, 0])
  expect(distance(taps[2], farm)).toBeLessThan(PIXEL)
  map.close()
  expect(element.childElementCount).toBe(0)
})
