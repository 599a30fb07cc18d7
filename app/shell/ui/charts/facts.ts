export interface ChartSeries {
  label: string
  values: readonly number[]
  colour?: string
  /** The ground under a line is tinted. */
  area?: boolean
}

export interface ChartFacts {
  /** `bars` stand, `rows` lie. */
  kind: 'line' | 'bars' | 'rows' | 'doughnut'
  labels: readonly string[]
  series: readonly ChartSeries[]
  /** What stands beside the pointer, for the value at a place of a series. */
  tip?: (value: number, series: number, place: number) => string
  /** How the value axis writes its numbers. */
  axis?: (value: number) => string
}
