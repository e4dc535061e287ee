import { createApp, h } from 'vue'
import './phone.css'
import { fetchAhead, loadNewer } from './ahead'
import { listenToPages, pressBack } from './calls'
import { refillSpares, setScreen } from './frames'
import { listenForBack } from './history'
import Layers from './Layers.vue'
import { sendLeft } from './entries/left'
import { messages } from './messages'
import { front, openWindow, START, wakeUp } from './windows'

// As high as a phone, or as the desktop's screen allows; it stays so for the whole session.
document.documentElement.style.setProperty('--height', `${Math.max(560, Math.min(844, innerHeight))}px`)

const screen = document.querySelector<HTMLElement>('#screen')!
setScreen(screen)
listenToPages()
listenForBack(pressBack)
addEventListener('keydown', event => event.key === 'Escape' && pressBack())

function comeBack() {
  if (messages.away === 'closed') location.reload()
  messages.away = ''
  front()?.focus()
  wakeUp()
}
document.addEventListener('visibilitychange', () => {
  if (document.hidden) return
  wakeUp()
  void loadNewer()
})
createApp({
  render: () => h(Layers, null, { return: () => h('button', { onClick: comeBack }, '打开应用') }),
}).mount('#layers')

openWindow(null, START, document.documentElement.dataset.start!)
refillSpares(300)

// An answer may hang while other requests get through, or there is no network.
setInterval(sendLeft, 3000)

// Once the first screen has had the network to itself.
setTimeout(fetchAhead, 3000)
