import { bytes, takes } from './path'

/** A list as the central server makes a workbook of it. */
export interface SheetExportRequest {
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

export const workbookPaths = {
  'POST /downloadCareDashboardExcel': takes<SheetExportRequest>().gives(bytes()),
}
