/*
 * Draws pies and bars with ECharts, each in a box of its own, and hands back the function that
 * takes it away again. The two exported functions turn a plain description into an ECharts option;
 * the shared one makes the box, starts a chart in it and sets that option once. The library is
 * loaded only when openChart first imports this module.
 */
import { BarChart, PieChart } from 'echarts/charts'
import { GridComponent, LegendComponent, MarkLineComponent } from 'echarts/components'
import { init, use, type EChartsCoreOption } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import type { Bars, Pie } from '../charts'
import { newArea, type Area } from './draw'

// The core of ECharts brings no chart kinds, components or renderers: what an option uses has to
// be registered before init.
use([BarChart, PieChart, GridComponent, LegendComponent, MarkLineComponent, SVGRenderer])

function draw(area: Area & { within?: HTMLElement }, option: EChartsCoreOption) {
  const element = newArea(area, area.within)
  // The box must already lie in the page with its px size, because init measures it.
  const chart = init(element)
  const { fontFamily } = getComputedStyle(document.body)
  // Figures are there to be read, at once.
  chart.setOption({ animation: false, textStyle: { fontFamily }, ...option })
  // Disposing frees the instance, which ECharts would go on holding if only the element were
  // removed.
  return () => {
    chart.dispose()
    element.remove()
  }
}

export const drawPie = ({ slices, showTitles = true, showCentre = false, background, ...area }: Pie) =>
  draw(area, {
    backgroundColor: background,
    series: {
      type: 'pie',
      percentPrecision: 1,
      radius: [showCentre ? '35%' : 0, '56%'],
      silent: true,
      itemStyle: { borderColor: background, borderWidth: 2 },
      label: { show: showTitles, formatter: '{b}\n{d}%', fontSize: 14, lineHeight: 19, overflow: 'none' },
      labelLine: { length: 14, length2: 8 },
      data: slices.map(({ title, value, color }) => ({ name: title, value, itemStyle: { color } })),
    },
  })

/**
 * An end of the value axis that isn't given is left undefined, and ECharts then works it out from
 * the values.
 */
export const drawBars = ({ labels, series, background, ...bars }: Bars) =>
  draw(bars, {
    backgroundColor: background,
    legend: { show: bars.showLegend ?? false, right: 8, orient: 'vertical' },
    grid: { left: 12, right: 16, top: 28, bottom: 12, outerBoundsMode: 'same' },
    xAxis: {
      type: 'category',
      data: labels,
      axisTick: { show: false },
      axisLabel: { interval: 0, fontSize: 13, hideOverlap: true },
    },
    yAxis: {
      type: 'value',
      min: bars.minimum,
      max: bars.maximum,
      minInterval: 1,
      splitLine: { lineStyle: { color: '#dfe4e2' } },
    },
    series: series.map(({ name, color, values }) => ({
      type: 'bar',
      name,
      data: values,
      silent: true,
      barMaxWidth: 36,
      markLine: {
        symbol: 'none',
        silent: true,
        lineStyle: { color: '#f00', type: 'dashed', width: 4 },
        label: { position: 'insideEndTop', formatter: '{b}', color: '#f00', fontSize: 10 },
        data: bars.lines?.map(({ name, value }) => ({ name, yAxis: value })) ?? [],
      },
      itemStyle: { color, borderRadius: [6, 6, 0, 0] },
      label: {
        show: bars.showValues ?? false,
        position: 'top',
        color: bars.valueColor,
        fontSize: bars.valueSize,
      },
    })),
  })
