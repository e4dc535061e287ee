/** A farrowing on its way through two windows: the litter's counts, then a weight for each piglet that lives. */
import { closeWindow, publish, run, toast } from '@phone/page'
import type { Input } from '@contract/action'
import type { changePigBirthData, NestRecord } from '@contract/herd'
import { ask } from '@/framework/requests'
import { ExStorage, takeText } from '@/framework/storage'
import { bizPigRec } from '@/services/bizPigRec'
import { another, backTo, opener } from './eventForm'

/**
 * `addBornData`: what the first step leaves for the second. Counts as they were typed. Once it is sent it is gone, unless
 * it was refused.
 */
export interface Farrowing {
  Pigid: string | number
  bornDate: string
  healthNum: string
  weakNum: string
  deathNum: string
  mumNum: string
  locationId: string | number
  /** "1": the litter waits for fostering. */
  waitflag: '0' | '1'
  /** Changes the litter `recordId` instead of adding one. */
  upDataFlag: boolean
  recordId: string | number
  /** What the piglets of that litter weigh, joined by commas; empty when their counts have changed. */
  weights: string
  /** That litter as the form found it; null for a new one. */
  shown: Input<typeof changePigBirthData>['shown'] | null
}
export const titleOf = (isChanged: unknown) => (isChanged ? '修改产仔记录' : '添加产仔记录')
export const alive = ({ healthNum, weakNum }: Farrowing) => Number(healthNum) + Number(weakNum)

/** `needBornData`: a sow for whom another page opens the form. */
export interface ExpectedSow {
  bornEarTag: string
  bornPigId: string | number
  /** How many days ago she farrowed. */
  stoneDays: string | number
  pageFrom: 'QX_gestation' | 'QX_TaskConfirm'
}

/** `revirseBornData`: a record that is to be changed. */
export type ChangedFarrowing = ReturnType<typeof toChange>
export const birthTypes = ['顺产', '难产']
export const birthType = (code: number) => birthTypes[code === 1 ? 1 : 0]
export const toChange = (litter: NestRecord) => ({
  Pigid: litter.pigId,
  earTag: litter.earTag1,
  bornDate: litter.bornDate,
  healthNum: litter.normalNumber,
  weakNum: litter.weakNumber,
  deathNum: litter.deathNumber,
  mumNum: litter.mummyNumber,
  locationId: litter.location.locationId,
  locationName: litter.location.locationName,
  bornType: birthType(litter.bornType),
  waitflag: false,
  recordId: litter.nestId,
  weights: litter.childrenWeight,
  shown: {
    birthTypeId: litter.bornType,
    bornDate: litter.bornDate,
    normalNumber: litter.normalNumber,
    weakNumber: litter.weakNumber,
    deathNumber: litter.deathNumber,
    mummyNumber: litter.mummyNumber,
    childrenWeight: litter.childrenWeight,
  },
})

export function sendFarrowing(farrowing: Farrowing, type: string, weights: string[]) {
  const { addBorn, upBorn } = new bizPigRec()
  const total = weights.reduce((sum, weight) => sum + Number(weight), 0)
  const fields = [
    farrowing.locationId,
    Number(type),
    0,
    farrowing.Pigid,
    farrowing.bornDate,
    farrowing.healthNum,
    farrowing.weakNum,
    farrowing.deathNum,
    farrowing.mumNum,
    total.toFixed(2),
    weights.join(),
    0,
    farrowing.waitflag,
  ] as const
  const { recordId, shown } = farrowing
  return shown ? ask(upBorn, recordId, shown, ...fields) : ask(addBorn, ...fields)
}

/** Its form is left. */
export function leaveFarrowing() {
  publish('BornListRefresh')
  closeWindow('QX_pig_BornAdd')
  // The to-do form asked for this farrowing with a switch, which is off again without one.
  run({ window: 'QX_TaskConfirm', popover: 'content' }, 'closeswitch')
}

function close() {
  closeWindow('QX_pig_BornAdd')
  closeWindow('QX_pigBornAddDetail')
}

/** After the back-end has accepted: back to where the form was opened, or on to the next litter. */
export async function farrowingSaved(farrowing: Farrowing, question: string) {
  ExStorage.Remove('bornBabyNum')
  ExStorage.Remove('addBornData')
  const reloadList = () => publish('BornListRefresh')
  if (farrowing.upDataFlag) {
    toast('修改成功')
    close()
    return reloadList()
  }

  const from = takeText('pigBornFrom')
  const list = opener()
  if (from === 'QX_gestation' && list) return backTo(list, '添加产仔记录成功，返回妊娠期列表', { close })
  if (from === 'QX_TaskConfirm') {
    const form = { window: 'QX_TaskConfirm', popover: 'content' }
    const piglets = alive(farrowing)
    run(form, 'changeBornState', piglets)
    if (piglets) run(form, 'prodtcallBack')
    else toast('新增产仔明细成功')
    return close()
  }

  if (!(await another(question, { reloadList, close }))) return
  run({ window: 'QX_pig_BornAdd', popover: 'content' }, 'emptyContent')
  closeWindow('QX_pigBornAddDetail')
}
