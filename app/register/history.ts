/** What has happened to one sow: a table for each kind of record, the newest hundred lines. */
import { say } from '@/framework/messages'
import { ask, type AnyReply } from '@/framework/requests'
import { bizPigRec } from '@/services/bizPigRec'

/**
 * Missing values are allowed, so that a table can pass on what the record holds.
 */
type Cell = string | number | null | undefined
interface Table {
  title: string
  heads: string[]
  /** null when they could not be had; the user has been told why. */
  lines(pigId: string): Promise<Cell[][] | null>
}

const SIZE = 100
const records = new bizPigRec()
/**
 * A missing weight leaves the bare unit, while 0 is kept and gives 0公斤.
 */
const kilos = (weight: Cell) => `${weight ?? ''}公斤`

/**
 * Any result but 1 tells the user the message and gives null, so a failure can be told from a sow
 * without records, whose list is empty.
 */
function linesOf<Data>(answer: AnyReply & { data: Data }, lines: (data: Data) => Cell[][]) {
  if (answer.result === 1) return lines(answer.data)
  say(answer.msg)
  return null
}

export const history: Table[] = [
  {
    title: '配种',
    heads: ['公猪耳标', '配种时间', '配种前状态'],
    // The cells must follow the order of the heads, as nothing else ties them together. An empty
    // ear tag reads 未填写, just as a missing one does.
    lines: async pigId =>
      linesOf(await ask(records.getPigBreedRec, pigId, 1, SIZE), matings =>
        matings.map(mating => [mating.malepigid || '未填写', mating.breedDate, mating.statusBeforeBreed]),
      ),
  },
  {
    title: '产仔',
    heads: ['分娩时间', '健', '弱', '死', '木', '窝均重'],
    lines: async pigId =>
      linesOf(await ask(records.getPigBornRec, pigId, 1, SIZE), births =>
        births.map(birth => [
          birth.bornDate,
          birth.normalNumber,
          birth.weakNumber,
          birth.deathNumber,
          birth.mummyNumber,
          kilos(birth.averageWeight),
        ]),
      ),
  },
  {
    title: '断奶',
    heads: ['时间', '断奶仔猪数量', '断奶仔猪窝重'],
    lines: async pigId =>
      linesOf(await ask(records.getPigWeaningRec, pigId, 1, SIZE), weanings =>
        weanings.map(weaning => [weaning.weaningDate, weaning.count, kilos(weaning.totalWeight)]),
      ),
  },
  {
    title: '其他',
    heads: ['时间', '原繁育期', '新繁育期', '操作人'],
    // This answer holds its rows one level deeper, under result. The first ten characters of the
    // time are the date: '2026-12-01 08:30' gives '2026-12-01'.
    lines: async pigId =>
      linesOf(await ask(records.getStageChangeList, pigId, 1, SIZE), ({ result }) =>
        result.map(change => [
          change.changeTime.slice(0, 10),
          change.from,
          change.to,
          change.opr || '未填写',
        ]),
      ),
  },
]
