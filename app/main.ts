import { createApp, h, type Component } from 'vue'
import 'vant/lib/index.css'
import './framework/theme.css'
import { serveFrame } from '@phone/frame'
import { closeWindow, expose } from '@phone/page'
import BrokenPage from './framework/BrokenPage.vue'
import { backButtonState, setLocatValue } from './framework/byId/elements'
import { clearLocalStorage } from './framework/messages'
import { openPop, openThePop } from './framework/popups'
import SampleScreen from './framework/SampleScreen.vue'
import { ExStorage } from './framework/storage'
import { findPage, pages } from './pages'

// What pages run in each other without knowing which page is there.
expose({
  openPop,
  openThePop,
  backButtonState,
  setLocatValue,
  clearLocalStorage,
  closeSelf: () => closeWindow(),
})

function mount(page: Component) {
  const app = createApp({ render: () => h(page) })
  let starting = true
  let broken = false
  app.config.errorHandler = error => {
    console.error(error)
    broken ||= starting
  }
  app.mount('#app')
  starting = false
  if (!broken) return
  app.unmount()
  createApp(BrokenPage).mount('#app')
}

serveFrame({
  async load(page, from) {
    // The phone shows web pages by itself, and leaves those to the app that it can't reach.
    if (/^https?:/.test(page)) return { page, start: () => mount(() => h(BrokenPage, { missing: true })) }
    const name = findPage(page, from)
    if (name === null) return null
    const component = await pages.get(name)!().then(
      module => module.default,
      error => {
        console.error(error)
        return () => h(BrokenPage, { missing: true })
      },
    )
    return { page: name, start: () => mount(component) }
  },
  warmUp() {
    const sample = createApp(SampleScreen)
    sample.mount('#app')
    sample.unmount()
    // Who isn't logged in yet goes on to the home tab: its code has been read when the answer to the log-in comes.
    if (!ExStorage.Get('mytoken'))
      for (const page of ['QX_index_main', 'QX_index_content', 'QX_me_content']) void pages.get(page)!()
  },
})
