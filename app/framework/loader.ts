/** The overlay that covers a page while it waits, and the count of open requests that decides when it goes. */
import './loader.css'
import { ExStorage } from './storage'

const overlay = () => document.getElementById('Loader')
const count = () => parseInt(ExStorage.Get('RequestCount')) || 0
/** Asked to go while other requests were open; it goes when those have ended. */
let leaving = false
function show(shown: boolean) {
  leaving = false
  removeEventListener('storage', ExLoader.Hide)
  overlay()?.classList.toggle('uhide', !shown)
}

function draw(text: string) {
  const element = document.createElement('div')
  element.id = 'Loader'
  const spinner = Array.from({ length: 12 }, (_, segment) => `<i style="--segment: ${segment}"></i>`).join('')
  element.innerHTML = `<div class="center_box"><div id="loadBox" class="onload_box">${spinner}</div>
    <div class="msg"><span id="msg" class="uhide"></span></div></div>`
  document.body.prepend(element)
  setText(text)
}
function setText(text: string) {
  const message = overlay()?.querySelector('#msg')
  if (message) message.textContent = text
}

/** Requests of this page alone. All windows share the count, so a page that closes takes its own ones off. */
let ours = 0
function settle() {
  ExStorage.Set('RequestCount', Math.max(0, count() - ours))
  ours = 0
}

export const ExLoader = {
  Create(text = '') {
    ExLoader.ClearCount()
    if (overlay()) show(true)
    else draw(text || '正在加载中...')
  },
  Show(text?: string) {
    if (overlay()) show(true)
    else ExLoader.Create()
    if (text !== undefined) setText(text)
  },
  /** The overlay stays while two or more requests are open, in whatever window. */
  Hide() {
    if (count() <= 1) return show(false)
    leaving = true
    addEventListener('storage', ExLoader.Hide)
  },
  forcesHide: () => void show(false),
  IncCount() {
    ExStorage.Set('RequestCount', count() + 1)
    if (ours++ === 0) addEventListener('pagehide', settle, { once: true })
  },
  DecCount() {
    ExStorage.Set('RequestCount', Math.max(0, count() - 1))
    ours = Math.max(0, ours - 1)
    if (ours === 0) removeEventListener('pagehide', settle)
    // Changes of one's own are no storage events.
    if (leaving) ExLoader.Hide()
  },
  ClearCount() {
    ExStorage.Remove('RequestCount')
    ours = 0
    removeEventListener('pagehide', settle)
  },
}
