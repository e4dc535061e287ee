import { Middle } from '@phone/page'
import { ExLoader } from '@/framework/loader'
import { zqOpenToastMsg } from '@/framework/messages'
import type { AnyReply } from '@/framework/requests'

/** The answer when it was accepted, else null. These screens show every reason that the service gives. */
export function accepted<A extends AnyReply>(answer: A) {
  if (answer.result === 1) return answer
  zqOpenToastMsg(Middle, answer.msg, 2000)
  return null
}

/** Loads more of a list, of which what is there can be read on meanwhile. */
export async function readOn(more: () => Promise<void>) {
  const loaded = more()
  ExLoader.forcesHide()
  await loaded
}
