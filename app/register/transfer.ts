/** The ticked sows go to the house that was chosen for them. */
import { usePick } from '@/framework/form/pick'
import { useSave } from '@/framework/form/save'
import { say } from '@/framework/messages'
import { ask } from '@/framework/requests'
import { bizPigManage } from '@/services/bizPigManage'
import { chosenSows } from './picker'

/** `left` hears of a sow who isn't in the herd any more. */
export function useTransfer(moved: () => unknown, left: (pigId: number) => unknown) {
  const { save } = useSave()
  usePick('TranstoBuildValue', async ({ id }) => {
    const sows = chosenSows().map(({ pigId }) => ({ id: pigId }))
    const problem = () => (sows.length ? undefined : '您还未选择需要转舍的猪')
    const send = async () => {
      const answer = await ask(new bizPigManage().UpdateBuildId, JSON.stringify(sows), id)
      answer.present?.forEach(sow => left(sow.id))
      return answer
    }
    if (!(await save(problem, send))) return
    say('转舍成功')
    moved()
  })
}
