/** Gathers what was typed in for the preview, and sends it from there. */
import { closeWindow, confirm, openWindow, openWindowAfresh, toast } from '@phone/page'
import { ExStorage, write } from '@/framework/storage'
import { commit, listOf, pens, sows, type Failures } from './commit'
import { readDraft } from './draft'
import { isOf, sowKinds, type GuidePen, type GuideSow, type Kind } from './kinds'

/** What the preview is opened with, under `toCommitData`. */
export interface Gathered {
  sowData: { sowType: string; sowCount: number; sowList: GuideSow[] } | null
  otherData: GuidePen[]
}
/** What `addFailure` shows, under `addFailData`. */
export interface FailData {
  reqDataCount: number
  failInfant?: Failures
  failSowPig?: Failures
  failOtherPig?: Failures
}

/** Pages below the preview, in which its entries were typed. */
const ASKING = [
  'fattenPig',
  'childcarePig',
  'sow_reservenew',
  'sow_feedingnew',
  'sow_bornnew',
  'sow_weannew',
  'sowpig',
]

function gatherSows(stages: number[]): Gathered['sowData'] {
  const given = readDraft<GuideSow>('sowPigData').filter(({ sowType }) => sowType)
  if (!given.length) return null
  const sowType = ExStorage.Get('sowKindType')
  if (!sowType) {
    toast('获取母猪类型错误')
    return null
  }
  const chosen = sowKinds.filter(({ code }) => stages.includes(code))
  const sowList = given.filter(sow => chosen.some(kind => isOf(kind)(sow)))
  return { sowType, sowCount: sowList.length, sowList }
}

export const ALL_STAGES = sowKinds.map(({ code }) => code)

export const bizDataHandle = {
  /** Opens the preview with the sows of these stages, and with the pens that are asked for. */
  async commitPre(stages: number[], withNursery = false, withFattening = false) {
    const sowData = gatherSows(stages)
    const otherData = [
      ...(withNursery ? readDraft<GuidePen>('childCareData') : []),
      ...(withFattening ? readDraft<GuidePen>('fattenData') : []),
    ]
    if (sowData || otherData.length) {
      write('toCommitData', { sowData, otherData } satisfies Gathered)
      return openWindowAfresh('datacommit')
    }
    const text = '本次没有录入新数据,是否继续?'
    const pressed = await confirm('提示', text, ['返回添猪向导', '返回主界面'])
    if (pressed === 1) {
      openWindow('QX_index_main')
      closeWindow('addpig')
    }
    bizDataHandle.closeAll()
  },

  closeAll() {
    for (const window of ASKING) closeWindow(window)
  },

  /** Opens the page with the result. False: a request was refused as a whole, or nothing was answered. */
  async commit(kinds: Kind[]) {
    const outcomes = await Promise.all([commit(sows, kinds), commit(pens, kinds)])
    const [ofSows, ofPens] = outcomes.map(outcome => (outcome?.came === 'accepted' ? outcome : undefined))
    if ((!ofSows && !ofPens) || outcomes.some(outcome => outcome?.came === 'refused')) return false
    const refused = {
      failInfant: listOf(ofSows?.result.failInfant),
      failSowPig: listOf(ofSows?.result.failPig),
      failOtherPig: listOf(ofPens?.result.failobj),
    }
    const isWhole = Object.values(refused).every(list => !list.length)
    const reqDataCount = (ofSows?.count ?? 0) + (ofPens?.count ?? 0)
    if (!isWhole) write('addFailData', { ...refused, reqDataCount } satisfies FailData)
    openWindow(isWhole ? 'addSucc' : 'addFailure')
    return true
  },
}
