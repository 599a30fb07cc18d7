import { accepts, bytes } from './path'

/** A list from which the central server makes a workbook. */
interface SheetExportRequest {
  /** The sheet's name. */
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
  /** Indexes of the rows in red, without the header. */
  redRows?: number[]
}

/** The result of importing a workbook. */
export interface ImportResult {
  rowsProcessed?: number
  rowsFailed?: number
  rowsInserted?: number
  rowsUpdated?: number
  rowsSkipped?: number
  /** Rows that were not stored: their number in the sheet, the reason, and the data that was read. */
  failedRows?: { rowIndex: number; error?: string; data?: unknown }[]
  /** Values that were not stored or that replaced others, and parts of the file that were not read. */
  remarks?: string[]
}

export const workbookPaths = {
  'POST /downloadCareDashboardExcel': accepts<SheetExportRequest>().returns(bytes()),
}
