/* eslint-disable @typescript-eslint/no-explicit-any -- what a cell holds is known to its column alone */
import { $format } from '@/core'
import type { Option } from './options'

export type Key = string | number

/** What a column holds. It sets the width, where the cells stand and how they are written. */
export type ColumnType = keyof typeof columnTypes

/** One column of a `DataTable`. */
export interface Column<Row = any> {
  key: (keyof Row & string) | (string & {})
  label: string
  /** Stands above the heads of neighbours that share it. */
  group?: string
  type?: ColumnType
  /** What stands in the cell, where it is not the field of the column's name. */
  value?: (row: Row) => unknown
  /** A CSS length or share in place of the type's; texts without one share what is left. */
  width?: string
  /** What a text without a width needs at least, in pixels; 140 unless told otherwise. */
  least?: number
  align?: 'left' | 'center' | 'right'
  /** The head becomes a button. */
  sort?: boolean
  /** Hidden from the demonstration account. */
  blur?: boolean
  /** The text of a cell that has no slot, where the type does not say it all. */
  format?: (value: any, row: Row) => string | number
  /** Explains the column; shown below its head. */
  tip?: string
  /** Lines may break; else a long text is cut and shown in full as tooltip. */
  wrap?: boolean
  /** People type here, in a field that suits the type, or choose; for all rows, or as each of them says. */
  edit?: Editing | ((row: Row) => Editing)
  /** What else changes when it does; the row has the new value already. */
  also?: (row: Row) => Partial<Row>
  /** More about its field: `maxlength`, `placeholder`, `min`, `max` ... */
  field?: Record<string, unknown>
}

/** Whether a cell can be changed, or what can be chosen in it. */
export type Editing = boolean | readonly Option<string | number>[]

const isNothing = (value: unknown) =>
  value === null || value === undefined || value === '' || (Array.isArray(value) && !value.length)
const grouped = (value: unknown) =>
  typeof value === 'number' ? value.toLocaleString('ko-KR') : isNothing(value) ? '' : String(value)

/** Only what is surely a telephone number gets hyphens; "010-1234-5678 (아들)" stays as it was written. */
const phone = (value: unknown) =>
  /^[\d -]{8,14}$/.test(String(value)) ? $format.phone(value) : grouped(value)

/** Widths are what the longest usual value needs at `--font-base`. */
export const columnTypes = {
  text: { align: 'left', format: grouped },
  name: { width: 88, align: 'left', format: grouped },
  date: { width: 96, align: 'center', format: (value: any) => $format.dateString(value) },
  phone: { width: 118, align: 'center', format: phone },
  money: {
    width: 104,
    align: 'right',
    format: (value: any) => (isNothing(value) ? '' : $format.price(value)),
  },
  count: { width: 64, align: 'right', format: grouped },
  status: { width: 108, align: 'center', format: grouped },
} as const satisfies Record<string, { width?: number; align: string; format: (value: any) => string }>

/** What columns of this width need when letters grow in a small window: the gaps between the texts shrink then. */
const GAPS = 40
const scaled = (width: number, columns = 1) => {
  const gaps = Math.round(GAPS * columns)
  return `calc(${gaps}px + ${width - gaps}px * var(--type-scale, 1))`
}

/** The CSS width of a column; undefined where it takes what is left. */
export function columnWidth({ type = 'text', width }: Column): string | undefined {
  const typical = columnTypes[type] as { width?: number }
  if (width && !width.endsWith('px')) return width
  const pixels = width ? parseFloat(width) : typical.width
  return pixels ? scaled(pixels) : undefined
}

/** Below this width a table scrolls sideways: fixed columns as they are, shares of the whole, and room for the others. */
export function leastTableWidth(columns: readonly Column[], besides: number): string {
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

/** What a cell without a slot shows. */
export function cellText<Row extends object>(column: Column<Row>, row: Row): string | number {
  const { type = 'text', format = columnTypes[type].format } = column
  return format(cellValue(column, row), row)
}

export interface Sorting {
  key: string
  dir: 'asc' | 'desc'
  /** What rows are sorted by here, where it is not the field of that name. */
  by?: (row: any) => unknown
}

/** A press on a head: ascending, descending, none. */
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

const isTold = (value: unknown) => typeof value === 'string' || typeof value === 'number'

/** What a row is searched in, put together once for many searches. */
export const searchText = (values: readonly unknown[]): string => plain(values.filter(isTold).join('\n'))

/** Whether every one of the words is found in the text of a row. */
export function findsAll(search: string): (text: string) => boolean {
  const words = search.trim().split(/\s+/).map(plain)
  return (text) => words.every((word) => text.includes(word))
}
