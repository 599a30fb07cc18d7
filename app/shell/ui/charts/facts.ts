export interface ChartSeries {
  label: string
  values: readonly number[]
  colour?: string
  /** Fills the area under a line. */
  area?: boolean
}

export interface ChartFacts {
  /** `bars` are vertical, `rows` horizontal. */
  kind: 'line' | 'bars' | 'rows' | 'doughnut'
  labels: readonly string[]
  series: readonly ChartSeries[]
  /** Tooltip text of a value, by series and index. */
  tip?: (value: number, series: number, index: number) => string
  /** Formats the numbers of the value axis. */
  axis?: (value: number) => string
}
