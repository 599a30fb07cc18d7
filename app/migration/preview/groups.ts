import type { Column } from '@/shell/ui'
import type { Tone, ToneName } from '@/shell/theme/tones'

/** `tone` turns values into badges. */
export interface PreviewColumn extends Column {
  tone?: (value: string) => Tone | ToneName | undefined
}

/** Rows with the same outcome. */
export interface RowGroup {
  label: string
  tone: ToneName
  /** Explains the outcome. */
  note?: string
  rows: readonly object[]
  columns: readonly PreviewColumn[]
}

interface Tile {
  label: string
  count: number
  tone: ToneName
}

export interface Line {
  text: string
  /** Marks a warning. */
  tone?: 'amber' | 'red'
}

/** The outcome of the rows of a workbook. */
export type Preview = {
  tiles?: readonly Tile[]
  /** Remarks and warnings. */
  lines?: readonly Line[]
  groups: readonly RowGroup[]
  /** Explains how rows are grouped. */
  notes?: readonly string[]
}

/** Column widths of an order workbook. Product names take the remaining width. */
export const HEADER_WIDTHS: Record<string, string> = {
  주문일자: '104px',
  고객명: '90px',
  인정번호: '140px',
  구분: '60px',
  바코드: '124px',
  수량: '60px',
  배송방법: '80px',
  배송상태: '80px',
}

export const shown = (value: unknown): string => String(value ?? '').trim() || '-'

/** Text columns. Columns without a width share the remaining space. */
export const textColumns = (
  labels: Record<string, string | [label: string, width: string]>,
): PreviewColumn[] =>
  Object.entries(labels).map(([key, named]) => {
    const [label, width] = [named].flat()
    return { key, label, width, format: shown, blur: true }
  })

/** The column, if any row has a value for it. */
export const columnIfUsed = <Row extends object>(
  rows: readonly Row[],
  key: keyof Row & string,
  column: Omit<PreviewColumn, 'key'>,
): PreviewColumn[] => (rows.some((row) => row[key]) ? [{ key, format: shown, ...column }] : [])
