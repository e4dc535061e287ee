import { LitterStage } from '@contract/codes'
import { answerOrNull } from '@/framework/requests'
import { bizPigRec } from '@/services/bizPigRec'
import type { Value } from '@/services/operations'

/**
 * For a form that asks for some of them: how many piglets are at the side of a sow by now, or in the latest litter of
 * hers that waits for a pen. Undefined when there are none, or when it can't be known.
 */
export async function pigletsNow(pigId: Value, stage: number = LitterStage.Suckling) {
  const answer = await answerOrNull(new bizPigRec().getBornDetail_v2, {
    pageIndex: 1,
    pageSize: 1,
    year_month: '',
    pigid: String(pigId),
    infantmileSton: stage,
  })
  return answer?.result === 1 ? answer.data.result.at(0)?.currentNumber : undefined
}
