import { createApp, type Component } from 'vue'

/** Where something lies in the page, in px. It scrolls along with what it lies in. */
export interface Area {
  left: number
  top: number
  width: number
  height: number
}

export function newArea({ left, top, width, height }: Area, within: HTMLElement = document.body) {
  const element = document.createElement('div')
  Object.assign(element.style, {
    position: 'absolute',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
  within.append(element)
  return element
}

/** Shows a component of the phone in the calling page until the returned function is called. */
export function show(component: Component, properties: Record<string, unknown>, element: HTMLElement) {
  const app = createApp(component, properties)
  const shown = app.mount(element)
  return {
    shown,
    close() {
      app.unmount()
      element.remove()
    },
  }
}
