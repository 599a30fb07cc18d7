/** One column of a `DataTable`. */
export interface Column<Row = any> {
  key: (keyof Row & string) | (string & {})
  label: string
  /** A CSS length or share; columns without one share what is left. */
  width?: string
  align?: 'left' | 'center' | 'right'
  /** The head becomes a button. */
  sort?: boolean
  /** Hidden from the demonstration account. */
  blur?: boolean
  /** The text of a cell that has no slot; numbers come with thousands separators by themselves. */
  format?: (value: any, row: Row) => string | number
  /** Explains the column; shown below its head. */
  tip?: string
  /** Lines may break; else a long text is cut and shown in full as tooltip. */
  wrap?: boolean
}

export interface Sorting {
  key: string
  dir: 'asc' | 'desc'
}

/** A press on a head: ascending, descending, none. */
export function nextSorting(now: Sorting | null | undefined, key: string): Sorting | null {
  if (now?.key !== key) return { key, dir: 'asc' }
  return now.dir === 'asc' ? { key, dir: 'desc' } : null
}

const words = new Intl.Collator('ko-KR', { numeric: true })

/** Sorts by one field, empty values last in both directions. Rows that are equal keep their order. */
export function sortRows<Row extends object>(
  rows: readonly Row[],
  sorting: Sorting | null | undefined,
  valueOf: (row: Row, key: string) => unknown = (row, key) => (row as Record<string, unknown>)[key],
): Row[] {
  if (!sorting) return [...rows]
  const sign = sorting.dir === 'asc' ? 1 : -1
  const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
  return rows
    .map((row) => ({ row, value: valueOf(row, sorting.key) }))
    .sort((a, b) => {
      if (isEmpty(a.value) || isEmpty(b.value)) return Number(isEmpty(a.value)) - Number(isEmpty(b.value))
      return (
        sign *
        (typeof a.value === 'number' && typeof b.value === 'number'
          ? a.value - b.value
          : words.compare(String(a.value), String(b.value)))
      )
    })
    .map(({ row }) => row)
}

/** What a cell without a slot shows. */
export function cellText(value: unknown): string {
  if (value === null || value === undefined || value === '') return ''
  return typeof value === 'number' ? value.toLocaleString('ko-KR') : String(value)
}
