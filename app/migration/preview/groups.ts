import type { Column } from '@/shell/ui'
import type { Tone, ToneName } from '@/shell/theme/tones'

/** A column whose words may be badges. */
export interface PreviewColumn extends Column {
  tone?: (value: string) => Tone | ToneName | undefined
}

/** Rows that fare alike, under one name. */
export interface RowGroup {
  label: string
  tone: ToneName
  /** What it means for them. */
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
  /** Marks what needs somebody. */
  tone?: 'amber' | 'red'
}

/** What becomes of the rows of a workbook. */
export type Preview = {
  tiles?: readonly Tile[]
  /** What is to be known before. */
  lines?: readonly Line[]
  groups: readonly RowGroup[]
  /** The rules by which the rows are sorted. */
  notes?: readonly string[]
}

/** Of the columns of an order workbook; what is left is for the names of products. */
export const HEADER_WIDTHS: Record<string, string> = {
  주문일자: '104px',
  고객명: '90px',
  인정번호: '120px',
  구분: '60px',
  바코드: '124px',
  수량: '60px',
  배송방법: '80px',
  배송상태: '80px',
}

export const shown = (value: unknown): string => String(value ?? '').trim() || '-'

/** Columns of texts, in which nothing is a dash; a width where they do not share what is left. */
export const textColumns = (
  labels: Record<string, string | [label: string, width: string]>,
): PreviewColumn[] =>
  Object.entries(labels).map(([key, named]) => {
    const [label, width] = [named].flat()
    return { key, label, width, format: shown, blur: true }
  })

/** A reason has a column only where some row has one. */
export const whereSaid = <Row extends object>(
  rows: readonly Row[],
  key: keyof Row & string,
  column: Omit<PreviewColumn, 'key'>,
): PreviewColumn[] => (rows.some((row) => row[key]) ? [{ key, format: shown, ...column }] : [])
