/* eslint-disable @typescript-eslint/no-explicit-any -- what a cell holds is known to its column alone */
import { $format } from '@/core'
import type { Option } from './options'

export type Key = string | number

/** Type of a column's values: sets width, alignment and format. */
export type ColumnType = keyof typeof columnTypes

export interface Column<Row = any> {
  key: (keyof Row & string) | (string & {})
  label: string
  /** Heading above neighbouring columns with the same `group`. */
  group?: string
  type?: ColumnType
  /** Cell value; default is the field named `key`. */
  value?: (row: Row) => unknown
  /** CSS width instead of the type's; text columns without one share the rest. */
  width?: string
  /** Minimum width of a text column without `width`, in pixels; default 140. */
  least?: number
  align?: 'left' | 'center' | 'right'
  /** Sortable by a click on the header. */
  sort?: boolean
  /** Blurred for the demo account. */
  blur?: boolean
  /** Cell text instead of the type's format, for cells without a slot. */
  format?: (value: any, row: Row) => string | number
  /** Tooltip in the header. */
  tip?: string
  /** Wraps long text, which is otherwise cut and shown in full as a tooltip. */
  wrap?: boolean
  /** True: a field of the column's type. A list: a select with these options. A function decides for each row. */
  edit?: Editing | ((row: Row) => Editing)
  /** Other fields that an edit changes; `row` has the new value already. */
  also?: (row: Row) => Partial<Row>
  /** Attributes of the edit field: `maxlength`, `placeholder`, `min`, `max` ... */
  field?: Record<string, unknown>
}

/** Whether a cell is editable, or its options. */
export type Editing = boolean | readonly Option<string | number>[]

const isNothing = (value: unknown) =>
  value === null || value === undefined || value === '' || (Array.isArray(value) && !value.length)
/** A server may write codes and other digits as numbers. */
const written = (value: unknown) => (isNothing(value) ? '' : String(value))
const grouped = (value: unknown) =>
  typeof value === 'number' ? value.toLocaleString('ko-KR') : written(value)

/** Widths fit the longest usual value at `--font-base`. */
export const columnTypes = {
  text: { align: 'left', format: written },
  name: { width: 88, align: 'left', format: written },
  date: { width: 96, align: 'center', format: (value: any) => $format.dateString(value) },
  phone: { width: 118, align: 'center', format: $format.phone },
  money: {
    width: 104,
    align: 'right',
    format: (value: any) => (isNothing(value) ? '' : $format.price(value)),
  },
  count: { width: 64, align: 'right', format: grouped },
  status: { width: 108, align: 'center', format: grouped },
} as const satisfies Record<string, { width?: number; align: string; format: (value: any) => string }>

/** Pixels of a column's width that are gaps: they do not grow with the letters of a small window. */
const GAPS = 40
const scaled = (width: number, columns = 1) => {
  const gaps = Math.round(GAPS * columns)
  return `calc(${gaps}px + ${width - gaps}px * var(--type-scale, 1))`
}

/** CSS width of a column; undefined takes the remaining space. */
export function columnWidth({ type = 'text', width }: Column): string | undefined {
  const typical = columnTypes[type] as { width?: number }
  if (width && !width.endsWith('px')) return width
  const pixels = width ? parseFloat(width) : typical.width
  return pixels ? scaled(pixels) : undefined
}

/** CSS width below which a table scrolls sideways. `besides`: pixels of cells that are not columns. */
export function minTableWidth(columns: readonly Column[], besides: number): string {
  let fixed = besides
  let share = 0
  for (const { type = 'text', width, least = 140 } of columns) {
    const typical = columnTypes[type] as { width?: number }
    if (width?.endsWith('%')) share += parseFloat(width) / 100
    else fixed += width?.endsWith('px') ? parseFloat(width) : (typical.width ?? least)
  }
  const rest = Math.max(0.2, 1 - share)
  return scaled(Math.round(fixed / rest), columns.filter(({ width }) => !width?.endsWith('%')).length / rest)
}

export const cellValue = <Row extends object>({ key, value }: Column<Row>, row: Row): any =>
  value ? value(row) : row[key as keyof Row]

export function cellText<Row extends object>(column: Column<Row>, row: Row): string | number {
  const { type = 'text', format = columnTypes[type].format } = column
  return format(cellValue(column, row), row)
}

export interface Sorting {
  key: string
  dir: 'asc' | 'desc'
  /** Sort value of a row; default is the field named `key`. */
  by?: (row: any) => unknown
}

/** After a click on a header: ascending, descending, none. */
export function nextSorting(now: Sorting | null, { key, value: by }: Column): Sorting | null {
  if (now?.key !== key) return { key, dir: 'asc', by }
  return now.dir === 'asc' ? { key, dir: 'desc', by } : null
}

const words = new Intl.Collator('ko-KR', { numeric: true })

/** Sorts by one field, empty values last in both directions. Rows that are equal keep their order. */
export function sortRows<Row extends object>(
  rows: readonly Row[],
  { key, dir, by = (row: Row) => row[key as keyof Row] }: Sorting,
): Row[] {
  const sign = dir === 'asc' ? 1 : -1
  return rows
    .map((row) => ({ row, value: by(row) }))
    .sort((a, b) => {
      if (isNothing(a.value) || isNothing(b.value))
        return Number(isNothing(a.value)) - Number(isNothing(b.value))
      return (
        sign *
        (typeof a.value === 'number' && typeof b.value === 'number'
          ? a.value - b.value
          : words.compare(String(a.value), String(b.value)))
      )
    })
    .map(({ row }) => row)
}

/** Case, blanks and hyphens make no difference: 01012345678 finds 010-1234-5678. */
const plain = (text: string) => text.toLowerCase().replace(/[- ]/g, '')

const isText = (value: unknown) => typeof value === 'string' || typeof value === 'number'

/** Normalized text of a row, built once for many searches. */
export const searchText = (values: readonly unknown[]): string => plain(values.filter(isText).join('\n'))

/** Returns a test whether a row's text contains every word. */
export function findsAll(search: string): (text: string) => boolean {
  const words = search.trim().split(/\s+/).map(plain)
  return (text) => words.every((word) => text.includes(word))
}
