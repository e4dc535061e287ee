/** Pens and the pigs in them, as the pages about them show them and hand them on. */
import { closeWindow, here, openWindowAfresh, run } from '@phone/page'
import { BatchStage, HouseType, batchStageName, houseTypeNames, typedName } from '@contract/codes'
import { cycle } from '@contract/cycle'
import type { EmptyPen, Pen, PenWithBatch } from '@contract/housing'
import { handOver } from '@/framework/handOff'
import { ExLoader } from '@/framework/loader'
import { openPop } from '@/framework/popups'
import { accepted, ask, type AnyReply } from '@/framework/requests'
import { mayChange } from '@/framework/roles'
import { ExStorage, read } from '@/framework/storage'
import { shortCode, shortDay } from '@/parts/groups'
import { bizHouseManager } from '@/services/bizHouseManager'
import type { Value } from '@/services/operations'

export const OBSERVER = '抱歉，观察员无此权限'
export const mayChangePens = () => mayChange(OBSERVER)

/** The accepted answer, or null when the user has been told why there is none. */
export async function load<A extends AnyReply>(asked: Promise<A>, failure?: string) {
  ExLoader.Show()
  const answer = accepted(await asked, failure)
  ExLoader.forcesHide()
  return answer
}

/** The ages at which the farm ends nursery and fattening. */
export function endAges() {
  const { nurseryCycle, fatteningCycle } = read('pigFarmConfig')?.cycleConfig ?? {}
  return {
    nursery: parseInt(String(nurseryCycle)) || cycle.childCareDays.usual,
    fattening: parseInt(String(fatteningCycle)) || cycle.fattenDays.most,
  }
}

/** Fattening pigs in a growing house are named after the house. */
const stageIn = (houseType: number, stage: number) =>
  houseType === HouseType.Growing && stage === BatchStage.Fattening
    ? houseTypeNames[houseType]
    : batchStageName(stage)
const dayOf = (date?: string) => (date ? shortDay(date) : '未知')

type Shown<P> = P & { locType: string }
export type PenInUse = Shown<PenWithBatch> & {
  /** The whole day; `createDate` is a short one. */
  openedOn: string
}
export type ShownPen = Shown<EmptyPen> | PenInUse

/** Names and days as cards show them. */
export function shownPen(pen: Pen): ShownPen {
  const house = {
    locType: houseTypeNames[pen.locTypeId],
    locName: typedName(pen.locTypeId, pen.locFullName),
  }
  if (pen.isNewBatch) return { ...pen, ...house }
  return {
    ...pen,
    ...house,
    openedOn: pen.createDate.slice(0, 10),
    createDate: dayOf(pen.createDate),
    expEndDate: dayOf(pen.expEndDate),
    milstoneName: stageIn(pen.locTypeId, pen.milstoneId),
  }
}

/** Nursery pigs that have to leave their pen within days. */
export const isDue = ({ milstoneId, endRemainDay }: PenWithBatch) =>
  milstoneId === BatchStage.Nursery && endRemainDay < 4

/** A pen and its pigs, as the page of a pen hands them to the forms under `houseColManObj`. */
export interface PenPigs {
  _deathOrSale: '' | 'death' | 'sale'
  _colId: number
  _locId: number
  _colName: string
  _locFullName: string
  /** 4, 5 or 7; a form for deaths and sales gets 5 in place of 7. */
  _locType: number
  _batchId: number
  _batchCode: string
  _curQty: number
  _avgAge: number
  _avgWeight: number
  _weightMean: number
  _milstoneId: number
  /** The whole day on which they came, or the first of them. */
  _createDate: string
  _expEndDate: string
  _endRemainDay: number
}

/** For a form about the pigs of a pen: how they are by now. Others that have come in their place don't count. */
export async function pigsNow(colId: Value, batchId: Value) {
  const { data } = await ask(new bizHouseManager().getColumnDetail, colId)
  return data && !data.isNewBatch && data.batchId === Number(batchId) ? data : undefined
}

/** How `addBatchByType` takes pigs, and what the pop-up for it is opened for. */
export const Entry = { Bought: 1, Counted: 2 } as const
export type Entry = (typeof Entry)[keyof typeof Entry]

/** What the pen chooser answers. */
export interface ColChoice {
  _colId: string
  _colName: string
  _locFullName: string
  _locType: string
  /** Empty for an empty pen, as is the weight. */
  _batchId: string
  /** Only when pigs were asked for, not a place for them. */
  _batchCode?: string
  _avgAge: string
  _curQty: string
  _milstoneId: string
  _weightMean: string
}
/** What is asked of the chooser, under `houseColListObj`. */
export interface PenQuestion {
  /** The pen and the house that the pigs are in. */
  columnId?: Value
  locId?: Value
  /** Types of house that are offered. */
  locType?: number[]
  /** Stage of the pigs that are asked for. */
  batLocType?: number
  /** Stage of pigs that can't join those of another one. */
  milestoneId?: number
}
/** By this name the chooser knows what it is asked for. */
export type PenAsker = 'houseColEditObj' | 'houseColCreBatObj' | 'houseColFiniBat' | 'pigLeaveBatchHandel'

/** Lets the user choose a pen, or pigs by their pen. */
export const usePenChooser =
  (asker: PenAsker, heard: (choice: ColChoice) => void) => (question: PenQuestion) => {
    handOver(
      'houseColListObj',
      { columnId: '', locId: '', ...question },
      [asker, 'cbChooseCol'],
      (text: string) => {
        if (text) heard(JSON.parse(text) as ColChoice)
      },
    )
    openWindowAfresh('QX_houseCol_columnlist')
  }

/** The form below the chooser may hold a typed weight: every way out of the chooser has to give it back. */
export function leaveChooser() {
  if (ExStorage.Get('endBatWeightdata'))
    run(
      { window: 'QX_houseCol_finishBatch', popover: 'QX_houseCol_finishBatch_content' },
      'houseColFiniBat.newendBatWeight',
      '',
    )
  closeWindow()
}

/** The house's page and the list of houses load again. */
export const reloadHouse = () =>
  run({ window: 'QX_houseManage', popover: 'QX_houseManage_content' }, 'houseManageObj.refreshView')
/** The same and the pen's own page. */
export const reloadPen = () =>
  run(
    { window: 'QX_houseCol_colmanage', popover: 'QX_houseCol_colmanage_content' },
    'houseColManageObj.refreshView',
    'confirm',
  )

/**
 * After an answer with `isClear` 1: the last pigs have left a pen. The user is told, then its page closes together
 * with the form. `owner` is the form's name among the functions that others may run.
 */
export const tellEmptied = (owner: string, { _batchCode = '', _locFullName }: Partial<PenPigs>) =>
  tellCodeEmptied(owner, shortCode(_batchCode), _locFullName)

/** The same for pigs of which only the code is known, as pages show it. */
export function tellCodeEmptied(owner: string, _batchCode: string, _locFullName = '') {
  handOver('houseColClearBat', { _batchCode, _locFullName }, [owner, 'cbAutoClearBatch'], () => {
    reloadHouse()
    closeWindow('QX_houseCol_colmanage')
    closeWindow(here.window)
  })
  openPop('QX_houseCol_clearBat')
}
