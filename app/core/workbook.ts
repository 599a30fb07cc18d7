import type { Border, Cell } from 'exceljs'
import { isDemoAccount } from './global-state'
import { $toast } from './notify'
import { saveFile } from './save-file'

export interface BookColumn {
  header: string
  /** In characters. */
  width: number
  /** "#,##0" for amounts; the cells then hold numbers. */
  format?: string
  wrap?: boolean
}
export interface BookSheet {
  name: string
  columns: readonly BookColumn[]
  rows: readonly (readonly (string | number | null)[])[]
  look?: Partial<typeof PLAIN>
}
const PLAIN = {
  headHeight: 22,
  headLine: 'thin' as 'thin' | 'thick',
  /** Of lines between cells, alpha first. */
  line: 'FFE2E8F0',
  centred: false,
  /** The head stays in sight, and its columns can be filtered. */
  frozen: true,
}
const HEAD_FILL = 'FF0F4C5C'

/** What a workbook does not take in the name of a sheet. */
const sheetName = (name: string) => name.replace(/[\\/*?:[\]]/g, ' ').slice(0, 31)

/** The bytes of a workbook with one table on each sheet. Its writer loads on first use. */
export async function writeWorkbook(sheets: readonly BookSheet[]): Promise<Blob> {
  const { default: excel } = await import('exceljs')
  const book = new excel.Workbook()
  for (const { name, columns, rows, look } of sheets) {
    const { headHeight, headLine, line, centred, frozen } = { ...PLAIN, ...look }
    const sheet = book.addWorksheet(sheetName(name), {
      views: frozen ? [{ state: 'frozen', ySplit: 1 }] : [],
    })
    sheet.columns = columns.map(({ header, width }) => ({ header, width }))
    if (frozen && columns.length)
      sheet.autoFilter = { from: { row: 1, column: 1 }, to: { row: 1, column: columns.length } }
    const frame = (cell: Cell, style: Border['style']) => {
      const side = { style, color: { argb: line } }
      cell.border = { top: side, left: side, bottom: side, right: side }
    }
    const head = sheet.getRow(1)
    head.height = headHeight
    head.eachCell((cell) => {
      cell.font = { bold: true, size: 10, color: { argb: 'FFFFFFFF' } }
      cell.fill = { type: 'pattern', pattern: 'solid', fgColor: { argb: HEAD_FILL } }
      cell.alignment = { horizontal: 'center', vertical: 'middle', wrapText: true }
      frame(cell, headLine)
    })
    for (const values of rows) {
      const row = sheet.addRow([...values])
      columns.forEach(({ format, wrap = centred }, index) => {
        const cell = row.getCell(index + 1)
        cell.alignment = { vertical: 'middle', wrapText: wrap, ...(centred && { horizontal: 'center' }) }
        if (format) cell.numFmt = format
        frame(cell, 'thin')
      })
    }
  }
  return new Blob([await book.xlsx.writeBuffer()], {
    type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  })
}

/** Hands tables to the user as a workbook; answers whether it did. The demonstration login is refused. */
export async function saveWorkbook(fileName: string, sheets: readonly BookSheet[]): Promise<boolean> {
  if (isDemoAccount()) {
    $toast.warning('시연용 계정에서는 내보낼 수 없습니다')
    return false
  }
  await saveFile(fileName, await writeWorkbook(sheets))
  return true
}
