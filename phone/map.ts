/** A map that fills an element of the page. It ends with the page, and so does locating. */
import type MapView from './drawn/MapView.vue'

export interface MapPoint {
  longitude: number
  latitude: number
}
export interface MapMarker extends MapPoint {
  id: string
  /** Shown in its bubble. */
  title?: string
}
export interface MapEvents {
  /** Each position of the phone while it is located. */
  located?(point: MapPoint): void
  tapped?(point: MapPoint): void
  /** The map shows the marker's bubble by itself. */
  markerTapped?(id: string): void
}
export type PhoneMap = InstanceType<typeof MapView> & { close(): void }

export async function openMap(
  element: HTMLElement,
  centre: MapPoint,
  events: MapEvents = {},
): Promise<PhoneMap> {
  const [{ show }, { default: view }] = await Promise.all([
    import('./drawn/draw'),
    import('./drawn/MapView.vue'),
  ])
  const inner = element.appendChild(document.createElement('div'))
  inner.style.cssText = 'position: relative; height: 100%'
  const { shown, close } = show(view, { start: centre, events }, inner)
  return Object.assign(shown as InstanceType<typeof MapView>, { close })
}
