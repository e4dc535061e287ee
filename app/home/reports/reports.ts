/** The reports: which one is on the screen, its chart, and the figures below it. One is asked for at a time. */
import { computed, ref, shallowRef } from 'vue'
import type { Bars, Pie } from '@phone/charts'
import type { HerdFigures } from '@contract/herd'
import { say } from '@/framework/messages'
import { ask } from '@/framework/requests'
import { ExStorage } from '@/framework/storage'
import {
  barsOf,
  limitLines,
  monthsOf,
  parityCounts,
  slicesOf,
  type EventCount,
  type HalfYear,
} from './figures'
import { pigMarket, pigMarketNew } from './pigMarket'
import { productions } from './productions'

export const Stock = 1
export const Parity = 4
/**
 * 7, 8 and 9, the keys of `productions`; a new report there needs a type number on the back-end
 * that is 6 lower.
 */
export type ProductionReport = keyof typeof productions
/** Each report's number is that of its chart too. */
type Report = typeof Stock | typeof Parity | ProductionReport

type Placed = 'left' | 'top' | 'width' | 'height' | 'within'
/**
 * Exactly one of `pie` and `bars` is set, so a check of either tells which kind it is. The five
 * `Placed` properties are not known here and have to be added before a chart can open.
 */
export type Drawing = { id: Report } & (
  { pie: Omit<Pie, Placed>; bars?: undefined } | { bars: Omit<Bars, Placed>; pie?: undefined }
)

const barLooks = {
  background: '#f5f5f5',
  valueColor: '#000000',
  valueSize: 15,
  minimum: 0,
}
const BAR_COLOR = '#84f5d9'

/**
 * `show` resets the state and calls `draw`, which picks one of three functions by the chosen
 * report. That function asks, fills the figures for the boxes or the table, and sets `drawing`
 * last; failing that, it leaves a notice or a toast.
 */
export function useReports() {
  const market = new pigMarket()
  const marketNew = new pigMarketNew()

  const chosen = ref<Report>(Stock)
  /** The chosen report has been answered: there is nothing to gain from asking again. */
  const answered = ref(false)
  // Set and checked by `show` alone; `renew` and `showYear` send their requests regardless of it.
  const busy = ref(false)
  /** Why there is no chart. */
  const notice = ref('')
  // Shallow, like the figures below: a change is noticed only when the whole value is replaced.
  const drawing = shallowRef<Drawing | null>(null)

  const herd = shallowRef<HerdFigures>()
  // Eight zeros before the first answer, so the boxes can be drawn at once.
  const parities = shallowRef(parityCounts([]))
  const half = shallowRef<HalfYear>()
  /** 1 is the latest half year, 2 the one before. */
  const page = ref(1)
  // Nothing sets it back, so the lines stay on for each rate that is drawn afterwards.
  const limitsShown = ref(false)
  const year = shallowRef<EventCount[]>()

  const production = computed(() =>
    chosen.value === Stock || chosen.value === Parity ? null : productions[chosen.value],
  )

  // For an answer without content: the toast passes, the notice stays where the chart would be. A
  // failed request only gets the toast.
  function miss(text: string) {
    notice.value = text
    say(text)
  }

  async function drawStock(isShown: () => boolean) {
    const { result, msg, data } = await ask(market.getPigExistInfo)
    // The choice may have changed during the request, for instance when `renew` was under way. A
    // late answer must then touch nothing, not even with its error message.
    if (!isShown()) return
    // `answered` keeps its value here. After `show` that is false, which lets the user tap the
    // same report again; after `renew` the old chart simply stays.
    if (result !== 1) return say(msg)
    if (!data) return miss('还没有母猪存栏信息')
    answered.value = true
    herd.value = data
    // The iPhone's pie takes hundredths.
    const unit = ExStorage.Get('platform') === '0' ? 100 : 1
    // Only the slices are divided, so 5 sows become 0.05 in the pie while `herd` keeps 5 for the
    // boxes.
    const slices = slicesOf(data).map(slice => ({ ...slice, value: slice.value / unit }))
    if (slices.length) drawing.value = { id: Stock, pie: { background: '#f0f0f0', slices } }
    else miss('还没有图形数据')
  }

  async function drawParities(isShown: () => boolean) {
    const { result, msg, data } = await ask(market.getTaiLingInfo)
    if (!isShown()) return
    if (result !== 1) return say(msg)
    if (!data?.length) return miss('还没有胎龄信息')
    answered.value = true
    parities.value = parityCounts(data)
    // One bar per row, in the order of the answer: parities 7 and 8 have a bar each, though
    // `parityCounts` puts them into one box. Labels and values come from the same rows and so stay
    // in step.
    const labels = data.map(({ fetus }) => `${fetus}胎`)
    const series = [{ name: '胎龄', color: BAR_COLOR, values: data.map(({ count }) => count) }]
    drawing.value = { id: Parity, bars: { ...barLooks, labels, series } }
  }

  async function drawProduction(report: ProductionReport, isShown: () => boolean) {
    // Reports 7, 8 and 9 are types 1, 2 and 3 for the back-end.
    const { result, msg, data } = await ask(marketNew.getPigReport, report - 6, page.value)
    if (!isShown()) return
    if (result !== 1) return say(msg)
    answered.value = true
    // Taken over before the check for rows, so that an empty half year still shows its range and
    // counts as answered.
    half.value = data
    const { name, figure, bars, unit } = productions[report]
    if (!data.repOfMonth?.length) return miss(`还没有${name}信息`)
    const labels = monthsOf(data).map(month => `${month}月`)
    const series = [{ name: bars, color: BAR_COLOR, values: barsOf(data, figure) }]
    // Rates always stand on the same scale, so that half years can be compared.
    const lines = limitsShown.value ? limitLines(data) : []
    // A number of pigs has no natural upper end, so it gets its values written on the bars instead
    // of a fixed maximum and lines.
    const scale = unit === '%' ? { maximum: 100, lines } : { showValues: true }
    drawing.value = { id: report, bars: { ...barLooks, ...scale, labels, series } }
  }

  async function draw() {
    // Both are noted before the request. If page 2 was asked for and page 1 is on the screen when
    // the answer comes, `isShown` is false and the answer is dropped.
    const [report, halfYear] = [chosen.value, page.value]
    const isShown = () => report === chosen.value && halfYear === page.value
    if (report === Stock) await drawStock(isShown)
    else if (report === Parity) await drawParities(isShown)
    else await drawProduction(report, isShown)
  }

  async function show(report: Report, halfYear = 1) {
    // Refused, not queued, and checked before any state changes, so the report that is loading
    // stays chosen.
    if (busy.value) return say('正在请求数据,请稍候')
    busy.value = true
    answered.value = false
    notice.value = ''
    drawing.value = null
    chosen.value = report
    page.value = halfYear
    try {
      await draw()
    } finally {
      // Also after an error in drawing; otherwise every later tap would be turned away.
      busy.value = false
    }
  }

  return {
    chosen,
    answered,
    busy,
    notice,
    drawing,
    herd,
    parities,
    half,
    year,
    production,
    choose(report: Report) {
      // A tap on the open report does nothing once it is answered. Any other choice starts at the
      // latest half year, as `show` is called without a page.
      if (report !== chosen.value || !answered.value) void show(report)
    },
    again: () => show(chosen.value, page.value),
    renew: draw,
    /** Six months back (1) or forward (-1). */
    turn(step: 1 | -1) {
      // Only page 1 with step -1 gives 0. There is no such limit towards the past, where an empty
      // answer leads to a notice.
      if (page.value + step === 0) return say('不能请求更多数据了')
      void show(chosen.value, page.value + step)
    },
    showLimits() {
      limitsShown.value = true
      // The limits came with the last answer, but the chart is built in `drawProduction`, so the
      // same half year is asked for once more.
      void show(chosen.value, page.value)
    },
    // Separate from the chart: neither `drawing` nor `busy` changes, and after a failure the rows
    // of an earlier answer remain.
    async showYear() {
      const { result, msg, data } = await ask(market.getMonthBornInfo)
      if (result === 1) year.value = data
      else say(msg)
    },
  }
}
