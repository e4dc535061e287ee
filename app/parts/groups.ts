/** What a card tells of pigs that live together: a litter, or the batch of a pen. */
import { Stage } from '@contract/codes'
import { cycle, latestDay } from '@contract/cycle'
import type { NestRecord } from '@contract/herd'
import type { SubfieldRec, TodoBatchRow } from '@contract/home'

type Texts = Record<string, string | number>
export interface Group {
  /** What the name stands for. */
  badge: string
  name: string
  place?: string
  days: number
  daysLabel: string
  /** With more days the bar stands out. */
  usual: number
  heads: number
  /** What they are, where it isn't those of today. */
  headsLabel?: string
  /** Each under its label. */
  figures?: Texts
  /** Out of sight until they are asked for. */
  details?: { texts: Texts[]; figures: Texts }
}

/** 2017-05-15 as 17-05-15. */
export const shortDay = (date: string) => date.slice(2, 10)
const kilograms = (weight: number) => `${weight.toFixed(2)}公斤`

export interface Births {
  healthy: number
  weak: number
  mummies: number
  stillborn: number
  malformed?: number
  meanWeight: number
}
export const birthFigures = ({ healthy, weak, mummies, stillborn, malformed = 0, meanWeight }: Births) => ({
  健: healthy,
  弱: weak,
  木: mummies,
  死: stillborn,
  活: healthy + weak,
  总: healthy + weak + mummies + stillborn + malformed,
  窝均重: kilograms(meanWeight),
})

type Moved = Pick<NestRecord, 'nestDeathNum' | 'nestSaleNum' | 'nestTransOutNum' | 'nestTransInNum'>
const moves = (litter: Moved) => ({
  死: litter.nestDeathNum,
  售: litter.nestSaleNum,
  寄出: litter.nestTransOutNum,
  寄入: litter.nestTransInNum,
})

/** A litter that is with its sow. */
export const sucklingLitter = (
  litter: Pick<
    NestRecord,
    | 'earTag1'
    | 'location'
    | 'days'
    | 'currentNumber'
    | 'bornDate'
    | 'expectWeaningDate'
    | 'normalNumber'
    | 'weakNumber'
    | 'mummyNumber'
    | 'deathNumber'
    | 'averageWeight'
  > &
    Moved,
  noWeaningDay = '已断奶',
): Group => ({
  badge: '母猪耳标',
  name: litter.earTag1,
  place: litter.location.locationName,
  days: litter.days,
  daysLabel: '日龄',
  usual: latestDay[Stage.Lactating],
  heads: litter.currentNumber,
  details: {
    texts: [
      {
        生产日期: shortDay(litter.bornDate),
        预计断奶: litter.expectWeaningDate ? shortDay(litter.expectWeaningDate) : noWeaningDay,
      },
      moves(litter),
    ],
    figures: birthFigures({
      healthy: litter.normalNumber,
      weak: litter.weakNumber,
      mummies: litter.mummyNumber,
      stillborn: litter.deathNumber,
      meanWeight: litter.averageWeight,
    }),
  },
})

/** A litter that is weaned and waits for a pen. */
export const weanedLitter = (litter: SubfieldRec): Group => ({
  badge: '母猪耳标',
  name: litter.earTag,
  place: litter.locationName,
  days: litter.days,
  daysLabel: '日龄',
  usual: cycle.childCareDays.usual,
  heads: litter.currentNumber,
  figures: {
    断奶时间: shortDay(litter.weanningDate),
    断奶均重: litter.weaningQty ? kilograms(litter.weaningWeight / litter.weaningQty) : '0公斤',
    已保育: `${litter.subfieldQty}头`,
  },
  details: {
    texts: [{ 生产日期: litter.birthday }, moves(litter)],
    figures: birthFigures({
      healthy: litter.NormalNumber,
      weak: litter.WeakNumber,
      mummies: litter.mummyNumber,
      stillborn: litter.deathNumber,
      meanWeight: litter.avgBornWeight,
    }),
  },
})

/** The code of a batch without that of its farm. */
export const shortCode = (code: string) => code.slice(code.indexOf('-') + 1)

/** A batch that a to-do is about. */
export const batchToDo = (batch: TodoBatchRow, daysLabel: string, usual: number): Group => ({
  badge: '批次',
  name: shortCode(batch.batchCode),
  days: batch.createDays,
  daysLabel,
  usual,
  heads: batch.currNumber,
  figures: {
    日龄: `${batch.days}天`,
    初始均重: `${batch.startWeight}公斤`,
  },
})

/** The same for one that goes on from the nursery: its bar says nothing of the days. */
export const nurseryToDo = (batch: TodoBatchRow): Group => ({
  ...batchToDo(batch, '保育天数', batch.createDays * 5 || 1),
  place: `预计转育肥时间:${(batch.expectFinishDate ?? '').slice(5, 10)}`,
})
