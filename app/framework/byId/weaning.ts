/** Piglet counts of a weaning in the fields of a form. */
import { checkWeaned, leavingProblem, shareLeft } from '../weaning'
import { say } from '../messages'
import { addType, fieldOf, removeType, setField } from './elements'

type Field = HTMLInputElement | string
const textOf = (id: string) => fieldOf(id)?.value ?? ''

/** The counts depend on each other, so a change made here must not be taken for typing. */
let changing = false
function change(counts: () => void) {
  if (changing) return
  changing = true
  counts()
  changing = false
}

/** The weaned piglets were typed; `panelId` tells the form and holds the lines for the rest of the litter. */
export const babynumInput = (field: Field, panelId: 'infantInfo' | 'todoInfant') =>
  change(() => {
    const element = fieldOf(field)
    if (!element) return
    const litter = parseInt(element.getAttribute('currentinfant') ?? '')
    const { problem, text, left } = checkWeaned(
      element.value,
      Number.isNaN(litter) ? 'no sow' : litter || 'no litter',
    )
    if (problem) say(problem)
    setField(element, text)
    if (Number.isNaN(litter)) element.placeholder = '还未选择断奶母猪'
    if (!litter) return
    if (!Number(text))
      setField(fieldOf(panelId === 'infantInfo' ? 'addWean_totalWeight' : 'breakMilk_totalWeight'), 0)
    addType(panelId, 'uhide')
    if (left === 0) return
    setField(fieldOf('infantdeath'), 0)
    setField(fieldOf('infantsale'), 0)
    removeType(panelId, 'uhide')
    const all = fieldOf('infantnum')
    setField(all, litter)
    if (all) all.disabled = true
  })

/** Sold or dead piglets were typed; mode 1 is the weaning form, 2 the to-do's. */
export const infantleaveInput = (mode: 1 | 2, field: Field, otherId: string) =>
  change(() => {
    const element = fieldOf(field)
    if (!element) return
    const weaned = textOf(mode === 1 ? 'addWean_Num' : 'breakMilk_Num')
    const { problem, text, other } = shareLeft(element.value, Number(textOf('infantnum')) - Number(weaned))
    if (problem) say(problem)
    setField(element, text)
    setField(fieldOf(otherId), other)
    showDeathReason()
  })

export function showDeathReason() {
  const toggle = Number(textOf('infantdeath')) > 0 ? removeType : addType
  toggle('infantdeatreason', 'uhide')
}

/** Whether the sold and dead piglets of the page's form are complete; says what is missing. */
export function checkLeaveDatevalue() {
  const problem = leavingProblem(textOf('infantsale'), textOf('infantdeath'), textOf('weandeathreason'))
  if (problem) say(problem)
  return !problem
}
