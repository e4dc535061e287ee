/** Sending many entries: a few at a time, one request after the other, under a bar that shows how far it is. */
import { closePopover, here, run } from '@phone/page'
import { openPop } from '@/framework/popups'
import type { AnyReply } from '@/framework/requests'

/** Up to so many go in one request. */
export const AT_ONCE = 10
const sizeOf = (all: number) => (all <= AT_ONCE ? AT_ONCE : all < 30 ? 2 : Math.min(Math.floor(all / 10), 10))

interface Sending<Entry, Answer> {
  send(part: Entry[]): Promise<Answer>
  /** After each part: what is accepted stays so when a later part fails. */
  accepted?(part: Entry[], answer: Answer): void
  /** Whether an earlier try has done it. A part that got no answer is sent again unchanged, to be booked once. */
  isDone?(entry: Entry): boolean
}

/** The last answer, with the `data` of all: the list of those that were refused. It ends with a part that fails. */
export async function sendInParts<Entry, Answer extends AnyReply & { data?: unknown }>(
  entries: Entry[],
  { send, accepted, isDone = () => false }: Sending<Entry, Answer>,
): Promise<Answer> {
  const size = sizeOf(entries.length)
  const bar = entries.length > size ? 'QX_progressPOP' : ''
  if (bar) openPop(bar)
  const refused: unknown[] = []
  let answer!: Answer
  try {
    for (let at = 0; at < entries.length; at += size) {
      const part = entries.slice(at, at + size).filter(entry => !isDone(entry))
      if (!part.length) continue
      if (at)
        run({ window: here.window, popover: bar }, 'setProgress', Math.floor((at / entries.length) * 100))
      answer = await send(part)
      if (answer.result !== 1) return answer
      accepted?.(part, answer)
      if (Array.isArray(answer.data)) refused.push(...(answer.data as unknown[]))
    }
    return Array.isArray(answer.data) ? { ...answer, data: refused } : answer
  } finally {
    if (bar) closePopover(bar)
  }
}
