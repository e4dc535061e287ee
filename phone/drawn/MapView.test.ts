// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { openMap, type MapPoint } from '../map'

const farm = { longitude: 113.041, latitude: 28.246 }

it('a tap names the point under it, a drag moves the map and is no tap', async () => {
  const taps: MapPoint[] = []
  const element = document.body.appendChild(document.createElement('div'))
  const map = await openMap(element, farm, { tapped: point => taps.push(point) })
  const ground = element.querySelector<HTMLElement>('.map')!
  ground.setPointerCapture = () => {}
  const touch = (kind: string, x: number, y: number) =>
    ground.dispatchEvent(new PointerEvent(kind, { clientX: x, clientY: y, pointerId: 1 }))
  const finger = (from: [number, number], to: [number, number]) => {
    touch('pointerdown', ...from)
    touch('pointermove', ...to)
    touch('pointerup', ...to)
    ground.dispatchEvent(new MouseEvent('click', { clientX: to[0], clientY: to[1] }))
  }

  // The element has no size here, so its middle is its corner.
  finger([0, 0], [3, 2])
  expect(taps[0].longitude).toBeCloseTo(farm.longitude, 1)
  finger([0, 0], [100, 50])
  expect(taps).toHaveLength(1)
  finger([100, 50], [100, 50])
  expect(taps[1]).toEqual(farm)

  map.zoomIn()
  map.centreOn(farm)
  finger([0, 0], [0, 0])
  expect(taps[2]).toEqual(farm)
  map.close()
  expect(element.childElementCount).toBe(0)
})
