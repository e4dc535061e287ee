/** Gathers what was typed in for the preview, and sends it from there. */
import { closeWindow, confirm, openWindow, openWindowAfresh, toast } from '@phone/page'
import { ExStorage, write } from '@/framework/storage'
import { commit, hearOut, pens, sows, together, type Failures, type Outcome } from './commit'
import { readDraft } from './draft'
import { isOf, isPen, sowKinds, type Entry, type GuidePen, type GuideSow } from './kinds'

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

  /** False while something is left to be sent again from the preview. */
  async commit(shown: Entry[]) {
    const [ofPens, ofSows] = [shown.filter(isPen), shown.filter(entry => !isPen(entry))]
    const breed = ExStorage.Get('sowKindType')
    return end(await Promise.all([commit(sows, breed, ofSows), commit(pens, '', ofPens)])) === 'shown'
  },

  /** Entries whose answer was lost may have been booked, and would be typed in once more. */
  hearOut: async () => end(await Promise.all([hearOut(sows), hearOut(pens)])),
}

/** Opens the page with the result. "open": a request was refused as a whole, or nothing was answered. */
function end(answers: (Outcome | null)[]): 'nothing' | 'open' | 'shown' {
  const outcomes = answers.filter(answer => answer !== null)
  if (!outcomes.length) return 'nothing'
  const accepted = outcomes.filter(({ came }) => came === 'accepted')
  if (!accepted.length || outcomes.some(({ came }) => came === 'refused')) return 'open'
  const { count, refused } = together(accepted)
  const isWhole = Object.values(refused).every(list => !list.length)
  if (!isWhole) write('addFailData', { ...refused, reqDataCount: count } satisfies FailData)
  openWindow(isWhole ? 'addSucc' : 'addFailure')
  return 'shown'
}
