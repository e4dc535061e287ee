/** When an item of the plan falls due and how much is given, as forms hold it. */
import { run } from '@phone/page'
import { PlanType } from '@contract/codes'
import type { PlanItem } from '@contract/immune'
import { firstProblem } from '@/framework/form/save'

export interface Timing {
  /** Days, or the day of a yearly item. */
  value: string
  dose: string
  /** For so many days the to-do stays open. */
  validDays: string
}
export const newTiming = (): Timing => ({ value: '', dose: '1', validDays: '10' })
export const timingOf = ({ type, days, specialDate, dose, validDays }: PlanItem): Timing => ({
  value: type === PlanType.Yearly ? specialDate.slice(0, 10) : String(days),
  dose: String(dose),
  validDays: String(validDays),
})

/** How the messages name what an item counts from. */
const words: Record<number, string> = {
  [PlanType.Age]: '日龄',
  [PlanType.Yearly]: '普免',
  [PlanType.Pregnancy]: '胎前',
  [PlanType.Farrowing]: '胎后',
}
export function timingProblem(type: number, { value, dose, validDays }: Timing) {
  const word = words[type]
  const isYearly = type === PlanType.Yearly
  return firstProblem([
    [!value, isYearly ? '请选择免疫日期' : `请填写${word}天数`],
    [!dose, `请填写${word}剂量`],
    [!validDays, type === PlanType.Age ? '请填写到期时间' : '请填写有效天数'],
    [!isYearly && !(Number(value) > 0), `${word}天数必须大于0`],
    [!(Number(dose) > 0), isYearly ? '剂量必须大于0' : `${word}剂量必须大于0`],
  ])
}

/** The plan list below a form shows what the form has changed. */
export const reloadPlan = () => run({ window: 'QX_imImList', popover: 'content' }, 'refreshImmuneSetList')
