import { reactive, shallowReactive } from 'vue'
import type { PushEvent } from '../push'
import { cover, messages } from './messages'
import type { Frame } from './frames'
import Notice from './Notice.vue'

export const push = reactive({
  alias: '',
  running: true,
  hearers: shallowReactive(new Map<Frame, (event: PushEvent) => void>()),
})

const tell = (event: PushEvent) => push.hearers.forEach(hear => hear(event))

export function sendMessage(text: string) {
  if (push.running) tell({ kind: 'message', text })
}

/** Shown at the top of the phone; a tap on it brings the app back to the front. */
export function sendNotice(text: string) {
  if (!push.running) return
  cover(Notice, { text }, answer => {
    if (answer !== 0) return
    messages.away = ''
    tell({ kind: 'opened', text })
  })
}
