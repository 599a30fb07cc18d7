import { accepts, bytes } from './path'

/** A list as the central server makes a workbook of it. */
interface SheetExportRequest {
  /** The sheet's name. */
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
  /** Rows in red letters, counted from 0 without the header. */
  redRows?: number[]
}

/** What became of the rows of a workbook that the server has read. */
export interface ImportResult {
  rowsProcessed?: number
  rowsFailed?: number
  rowsInserted?: number
  rowsUpdated?: number
  rowsSkipped?: number
  /** Rows that were not stored: their number in the sheet, why, and what the server read in them. */
  failedRows?: { rowIndex: number; error?: string; data?: unknown }[]
}

export const workbookPaths = {
  'POST /downloadCareDashboardExcel': accepts<SheetExportRequest>().returns(bytes()),
}
