import { createRequire } from 'node:module'
import { fileReply, type Reply } from './call'
import type { Row } from './store'

export interface Sheet {
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
  /** Rows in red letters, counted from 0 without the header. */
  redRows?: number[]
}

const xlsx = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Makes an xlsx file with a marked header row that stays in view. */
export async function writeWorkbook({
  name,
  headers,
  rows,
  widths = [],
  redRows = [],
}: Sheet): Promise<Buffer> {
  const { default: excel } = await import('exceljs')
  const book = new excel.Workbook()
  const sheet = book.addWorksheet(name.replace(/[\\/?*[\]:]/g, ' ').slice(0, 31) || 'Sheet1', {
    views: [{ state: 'frozen', ySplit: 1 }],
  })
  sheet.columns = headers.map((header, index) => ({ header, width: widths[index] ?? 18 }))
  sheet.getRow(1).font = { bold: true }
  sheet.getRow(1).fill = { type: 'pattern', pattern: 'solid', fgColor: { argb: 'FFE8F4F6' } }
  const red = new Set(redRows)
  rows.forEach((cells, index) => {
    const row = sheet.addRow(cells)
    if (red.has(index)) row.font = { color: { argb: 'FFDC2626' } }
  })
  return Buffer.from(await book.xlsx.writeBuffer())
}

/** Answers a request with a workbook. */
export function workbookReply(fileName: string, sheet: Sheet): Reply {
  return fileReply(fileName, xlsx, writeWorkbook(sheet))
}

/** The rows of a workbook's first sheet (xlsx, xls, csv) under their headers; `rowIndex` is the row's number in the sheet. */
export function readWorkbook(bytes: Uint8Array): Row[] {
  // Loaded on first use: it is large, and most days nobody imports a workbook.
  const { read, utils } = createRequire(import.meta.url)('@e965/xlsx') as typeof import('@e965/xlsx')
  const book = read(bytes, { cellDates: true })
  const sheet = book.Sheets[book.SheetNames[0]]
  const [headers = [], ...rows] = utils.sheet_to_json<unknown[]>(sheet, {
    header: 1,
    raw: true,
    defval: null,
  })
  return rows
    .map((cells, index) => ({
      rowIndex: index + 2,
      ...Object.fromEntries(headers.map((header, column) => [String(header ?? '').trim(), cells[column]])),
    }))
    .filter((row) => Object.entries(row).some(([name, value]) => name !== 'rowIndex' && value !== null))
}
