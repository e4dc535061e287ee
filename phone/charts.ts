/** Pie and bar charts in the page, opened and closed by their numbers. */
import type { Area } from './drawn/draw'

interface Chart extends Area {
  background: string
  /** What the chart lies in and scrolls with; the page itself when left out. */
  within?: HTMLElement
}
export interface Pie extends Chart {
  slices: { title: string; value: number; color?: string }[]
  showTitles?: boolean
  /** A hole in the middle. */
  showCentre?: boolean
}
export interface Bars extends Chart {
  /** One for each bar, in their order. */
  labels: string[]
  series: { name: string; color: string; values: number[] }[]
  /** Prints each bar's value on it. */
  showValues?: boolean
  valueColor?: string
  valueSize?: number
  showLegend?: boolean
  minimum?: number
  maximum?: number
  /** Values to compare the bars with. */
  lines?: { name: string; value: number }[]
}

/** Open charts, by kind and number. Closing one that is still loading keeps it from appearing. */
const open = new Map<string, { close?: () => void }>()

async function openChart(key: string, draw: (charts: typeof import('./drawn/charts')) => () => void) {
  closeChart(key)
  const chart: { close?: () => void } = {}
  open.set(key, chart)
  try {
    const charts = await import('./drawn/charts')
    if (open.get(key) === chart) chart.close = draw(charts)
  } catch (error) {
    open.delete(key)
    throw error
  }
}
function closeChart(key: string) {
  open.get(key)?.close?.()
  open.delete(key)
}

/** Fails when charts can't be shown. A number that is open already gets the new chart. */
export const openPie = (id: number, pie: Pie) => openChart(`pie ${id}`, charts => charts.drawPie(pie))
export const openBars = (id: number, bars: Bars) => openChart(`bars ${id}`, charts => charts.drawBars(bars))
/** Numbers that aren't open are passed over. */
export const closePies = (ids: number[]) => ids.forEach(id => closeChart(`pie ${id}`))
export const closeBars = (ids: number[]) => ids.forEach(id => closeChart(`bars ${id}`))
