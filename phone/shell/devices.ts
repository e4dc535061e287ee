/** What pages ask of the device and of other apps. */
import type { OutsideApp } from '../outside'
import type { ShownPicture } from '../pictures'
import type { PushEvent } from '../push'
import type { Call } from './calls'
import { cover } from './messages'
import OtherApp from './OtherApp.vue'
import PictureBrowser from './PictureBrowser.vue'
import { push } from './push'

const openApp = (app: OutsideApp, answer?: (button: number) => void) => cover(OtherApp, { app }, answer)

export const devices: Record<string, Call> = {
  openApp: (_from, answer, app: OutsideApp) => void openApp(app, answer),

  // The screen shows the number as given, while the address keeps only digits, +, * and #: "12-34
  // 56" becomes "tel:123456". No `answer` is handed on, so the page hears nothing of the choice.
  dial: (_from, _, number: string) =>
    void openApp({
      name: '电话',
      title: number,
      buttons: [{ text: '呼叫', address: `tel:${number.replace(/[^\d+*#]/g, '')}` }, { text: '取消' }],
    }),

  showPictures(_from, _, startIndex: number, pictures: ShownPicture[]) {
    // An empty list opens nothing, so no browser without a picture covers the phone.
    if (pictures.length) cover(PictureBrowser, { startIndex, pictures })
  },

  // Keyed by the frame: a page that listens again replaces its earlier handler.
  hearPush: (from, answer) => void push.hearers.set(from, answer as (event: PushEvent) => void),
  runPush: (_from, _, running: boolean) => void (push.running = running),
  setPushAlias(_from, answer, alias: string) {
    push.alias = alias
    answer({ result: 0 })
  },
}
