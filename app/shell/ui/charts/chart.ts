import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  DoughnutController,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
  type ChartConfiguration,
  type Plugin,
} from 'chart.js'
import { readDocumentZoom, toPageUnits } from '@/core/page/zoom'
import { themeTokens } from '../../theme/tokens'
import type { ChartFacts } from './facts'

Chart.register(BarController, BarElement, LineController, LineElement, PointElement, Filler)
Chart.register(DoughnutController, ArcElement, CategoryScale, LinearScale, Legend, Tooltip)
// Axes read their font only from here.
Chart.defaults.font.family = themeTokens.fontFamily

/** Colours of series and segments, by index. */
const CHART_PALETTE = [
  ...['#0f4c5c', '#fb8b24', '#10b981', '#6366f1', '#ef4444', '#3b82f6', '#d97706', '#8b5cf6'],
  ...['#0d9488', '#ec4899', '#84cc16', '#64748b', '#a16207', '#06b6d4', '#be123c', '#4d7c0f'],
]

/** The library treats window pixels as page pixels, which differ on a zoomed page. */
const inPageUnits: Plugin = {
  id: 'page-units',
  beforeEvent(chart, args) {
    if (args.replay) return
    args.event.x = toPageUnits(args.event.x ?? 0)
    args.event.y = toPageUnits(args.event.y ?? 0)
    args.inChartArea = chart.isPointInArea(args.event as { x: number; y: number })
  },
}

const number = (value: number) => value.toLocaleString('ko-KR')
/** Longest name beside a bar, in characters; the tooltip shows all of it. */
const LONGEST = 22
const cut = (name: string) => (name.length > LONGEST ? `${name.slice(0, LONGEST - 1)}…` : name)

function configuration(facts: ChartFacts): ChartConfiguration {
  const { kind, labels, series, tip, axis = number } = facts
  const round = kind === 'doughnut'
  const isHorizontal = kind === 'rows'
  // A single series has a colour for each bar and no legend.
  const single = series.length === 1 && kind !== 'line'
  const colourOf = (place: number) => CHART_PALETTE[place % CHART_PALETTE.length]
  const values = {
    beginAtZero: true,
    border: { display: false },
    grid: { color: themeTokens.border },
    ticks: { callback: (value: string | number) => axis(Number(value)), precision: 0 },
  }
  const names = {
    grid: { display: false },
    border: { color: themeTokens.border },
    ticks: isHorizontal ? { callback: (_: unknown, place: number) => cut(labels[place]) } : {},
  }
  return {
    plugins: [inPageUnits],
    type: kind === 'rows' || kind === 'bars' ? 'bar' : kind,
    data: {
      labels: [...labels],
      datasets: series.map(({ label, values, colour, area }, place) => {
        const own = colour ?? colourOf(place)
        const colours = single && !colour ? labels.map((_, place) => colourOf(place)) : own
        const look = { label, data: [...values], backgroundColor: colours }
        if (round) return { ...look, borderColor: themeTokens.white, borderWidth: 2 }
        if (kind !== 'line')
          // Limits the width of a single bar, as in January.
          return {
            ...look,
            borderRadius: 6,
            borderSkipped: false,
            categoryPercentage: 0.7,
            maxBarThickness: 40,
          }
        return {
          ...look,
          borderColor: own,
          backgroundColor: area ? `color-mix(in srgb, ${own} 10%, transparent)` : own,
          fill: area,
          tension: 0.4,
          pointRadius: 4,
          pointHoverRadius: 6,
          pointBackgroundColor: own,
        }
      }),
    },
    options: {
      animation: false,
      // `fit` sets the size: the library would measure window pixels, and the page is zoomed.
      responsive: false,
      maintainAspectRatio: false,
      indexAxis: isHorizontal ? 'y' : 'x',
      color: themeTokens.text.body,
      interaction: { mode: 'nearest', axis: isHorizontal ? 'y' : 'x', intersect: round },
      scales: round ? {} : isHorizontal ? { x: values, y: names } : { x: names, y: values },
      plugins: {
        legend: {
          display: !single || round,
          position: round ? 'bottom' : 'top',
          labels: { usePointStyle: true, pointStyle: 'circle', padding: 16, boxHeight: 7 },
        },
        tooltip: {
          backgroundColor: themeTokens.ink,
          padding: 10,
          usePointStyle: true,
          callbacks: {
            label: ({ parsed, dataset, dataIndex, datasetIndex }) => {
              const value = round
                ? Number(parsed)
                : (parsed as { x: number; y: number })[isHorizontal ? 'x' : 'y']
              const name = round ? labels[dataIndex] : (dataset.label ?? '')
              return ` ${tip?.(value, datasetIndex, dataIndex) ?? `${name}: ${number(value)}`}`
            },
          },
        },
      },
      ...(round && { cutout: '60%' }),
    } as ChartConfiguration['options'],
  }
}

/** Draws a chart of the box's size. `fit` follows the box, `end` destroys the chart. */
export function drawChart(canvas: HTMLCanvasElement, box: HTMLElement, facts: ChartFacts) {
  // Axes and legends read their font size only from here. It changes with the page zoom.
  const measure = () => (Chart.defaults.font.size = parseFloat(getComputedStyle(box).fontSize) || 12)
  measure()
  const chart = new Chart(canvas, configuration(facts))
  function fit() {
    measure()
    chart.options.devicePixelRatio = (devicePixelRatio || 1) * readDocumentZoom()
    chart.resize(box.clientWidth, box.clientHeight)
  }
  fit()
  return { fit, end: () => chart.destroy() }
}
