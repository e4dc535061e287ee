/** Confirms the to-dos of several sows with the same answer, a few at a time when they are many. */
import type { Input, Reply } from '@contract/action'
import type { eventProcess } from '@contract/herd'
import type { TodoPigRow } from '@contract/home'
import { ask } from '@/framework/requests'
import { sendInParts } from '@/parts/sendInParts'
import { bizTask } from '@/services/bizTask'

export type Done = Reply<typeof eventProcess>['stages'][number]
/** By the id of a sow whose to-do is done: the stage that she is in by it, or the text that somebody else was faster. */
export type Outcome = Map<string, Done | string>

export function confirmTodos(
  sows: TodoPigRow[],
  common: Omit<Input<typeof eventProcess>, 'obj' | 'unitId'>,
  outcome: Outcome,
  accepted: () => void,
) {
  const { confirmToDo } = new bizTask()

  async function send(part: TodoPigRow[]): Promise<Reply<typeof eventProcess>> {
    const obj = part.map(({ pigId, todoitemId: todoId }) => ({ pigId, todoId }))
    const answer = await ask(confirmToDo, { ...common, obj })
    if (answer.result === 1) {
      for (const sow of answer.stages) outcome.set(String(sow.pigId), sow)
      return answer
    }
    const done = (answer.pigList ?? '').split(',').filter(Boolean)
    if (!done.length) return answer
    for (const id of done) outcome.set(id, answer.msg ?? '')
    // The others go on without the one that is done already.
    const left = part.filter(({ pigId }) => !outcome.has(String(pigId)))
    return left.length ? send(left) : { ...answer, result: 1 }
  }
  return sendInParts(sows, { send, accepted })
}
