/** The reports of a half year, month by month. */
import type { ReportFigures, ReportMonthRow } from '@contract/home'

export interface Production<Figure = keyof ReportMonthRow> {
  name: string
  title: string
  /** What the bars show, and how they are called. */
  figure: Figure
  bars: string
  unit: '%' | '头'
  /** Of the table below the chart, after the month. */
  columns: [string, Figure][]
}
export const productions: {
  7: Production<keyof ReportFigures[1]>
  8: Production<keyof ReportFigures[2]>
  9: Production<keyof ReportFigures[3]>
} = {
  7: {
    name: '配种率',
    title: '配种成功率',
    figure: 'breed_succ_rate',
    bars: '配种率',
    unit: '%',
    columns: [
      ['配种次数', 'breed_times'],
      ['配种成功数', 'breed_succ_times'],
      ['成功率', 'breed_succ_rate'],
    ],
  },
  8: {
    name: '妊娠中断数',
    title: '妊娠中断数',
    figure: 'break_preg_pig_num',
    bars: '中断数',
    unit: '头',
    columns: [],
  },
  9: {
    name: '健仔率',
    title: '产仔健仔率',
    figure: 'health_piglet_rate',
    bars: '健仔率',
    unit: '%',
    columns: [
      ['健仔数', 'health_piglet_num'],
      ['总仔数', 'child_num'],
      ['健仔率', 'health_piglet_rate'],
    ],
  },
}
