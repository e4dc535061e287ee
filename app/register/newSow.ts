/** What the add-sow form holds, and what must be right before it is sent. */
import { Stage } from '@contract/codes'
import { limits } from '@contract/limits'
import { firstProblem } from '@/framework/form/save'
import type { House } from '@/framework/form/HouseLine.vue'

export interface Draft {
  breed: { id: string; name: string }
  earTag1: string
  earTag2: string
  stage: { id: string; name: string }
  days: string
  parity: string
  piglets: string
  /** Their mean weight in kg. */
  weight: string
  house: House
}

/** The day on which the sow's stage began, for stages that begin with an event. */
export const stageStart: Record<string, { title: string; prompt: string } | undefined> = {
  [Stage.Pregnant]: { title: '配种日期', prompt: '选择配种日期' },
  [Stage.Lactating]: { title: '生产日期', prompt: '选择生产日期' },
  [Stage.Weaned]: { title: '断奶日期', prompt: '选择断奶日期' },
}
export const isLactating = ({ stage }: Draft) => Number(stage.id) === Stage.Lactating

export function problemOf(sow: Draft) {
  return firstProblem([
    [!sow.breed.id, '请选择母猪品种'],
    [!sow.earTag1, '请输入耳标号'],
    [!sow.stage.id, '请选择母猪当前阶段'],
    [!sow.days, '请输入母猪所属阶段天数'],
    [!sow.parity, '请输入怀胎次数'],
    [!sow.house.id, '请选择母猪栋舍'],
    ...(isLactating(sow) ? litterChecks(sow) : []),
  ])
}

/** Both figures or none. */
function litterChecks(sow: Draft): [failed: boolean, text: string][] {
  const piglets = Number(sow.piglets)
  // A lone point is no weight.
  const weight = Number(sow.weight) || 0
  return [
    [sow.piglets !== '' && piglets === 0, '仔猪数量不能为0'],
    [weight > 0 && !sow.piglets, '有窝均重,仔猪数量不能为0'],
    [piglets > 0 && weight === 0, '有仔猪,窝均重不能为0'],
    [piglets > limits.born, `仔猪数不能大于${limits.born}头`],
    [weight > 20, '窝均重不能大于20公斤'],
  ]
}
