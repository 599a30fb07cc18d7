import { escapeHtml } from '../dialogs/dialog-html'
import { $format } from '../text/format'
import { printHtml } from './print'
import { mayExport, saveFile, type Export } from './save-file'
import { savePdf } from './save-pdf'

export interface ExportColumn {
  header: string
  /** In characters; default 18. */
  width?: number
  isAmount?: boolean
  wrap?: boolean
}

/** A table that leaves the program: as a workbook, on paper or as a PDF. */
export interface ExportTable {
  /** The sheet's name, and the printed title if `title` is missing. */
  name: string
  title?: string
  /** Printed below the title, for instance the filters and the day. */
  facts?: readonly string[]
  /** Rows above the table's header in a workbook. The first is a title across all columns. */
  above?: readonly (readonly string[])[]
  columns: readonly ExportColumn[]
  rows: readonly (readonly (string | number | null | undefined)[])[]
  /** Indexes of the rows in red. */
  redRows?: readonly number[]
  /** Black borders and centred cells, without a frozen header and filters. */
  isBoxed?: boolean
}

/** Saves a workbook in the Downloads folder, one sheet per table; false for the demo login. */
export async function saveWorkbook(
  fileName: string,
  tables: ExportTable | readonly ExportTable[],
  { openToAll = false }: Export = {},
): Promise<boolean> {
  if (!openToAll && !mayExport()) return false
  const { writeWorkbook } = await import('./xlsx')
  const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
  const workbook = new Blob([writeWorkbook([tables].flat())], { type })
  return (await saveFile(fileName, workbook, { openToAll: true })) !== false
}

/** In characters. Wider tables are printed in landscape. */
const MAX_PORTRAIT_WIDTH = 100

/** The table as a printable HTML document. */
export function tableHtml({ name, title = name, facts = [], columns, rows }: ExportTable): string {
  const isWide = columns.reduce((sum, { width = 18 }) => sum + width, 0) > MAX_PORTRAIT_WIDTH
  const cells = (row: ExportTable['rows'][number]) =>
    columns.map(({ isAmount }, index) => {
      const value = row[index] ?? ''
      return isAmount && value !== ''
        ? `<td class="amount">${$format.won(value)}</td>`
        : `<td>${escapeHtml(value)}</td>`
    })
  const none = `<tr><td class="none" colspan="${columns.length}">표시할 내역이 없습니다</td></tr>`
  return `<!doctype html>
<html lang="ko"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>
@page { size: A4${isWide ? ' landscape' : ''}; margin: 10mm }
* { print-color-adjust: exact; -webkit-print-color-adjust: exact }
body { margin: 0; color: #1e293b; font: ${isWide ? 9 : 11}px Pretendard, 'Malgun Gothic', sans-serif }
h1 { margin: 0 0 4px; color: #0f4c5c; font-size: 16px }
p { margin: 0 0 8px; color: #475569; font-size: 10px }
p i { margin: 0 6px; color: #94a3b8; font-style: normal }
table { width: 100%; border-collapse: collapse }
thead { display: table-header-group }
tr { break-inside: avoid }
th { padding: 4px 5px; border: 1px solid #0f4c5c; background: #0f4c5c; color: white; white-space: nowrap }
td { padding: 3px 5px; border: 1px solid #e2e8f0; vertical-align: top; word-break: keep-all }
tbody tr:nth-child(even) td { background: #f8fafc }
.amount { text-align: right; white-space: nowrap }
.none { color: #94a3b8; text-align: center }
</style></head><body>
<h1>${escapeHtml(title)}</h1>
<p>${facts.map(escapeHtml).join('<i>·</i>')}</p>
<table><thead><tr>${columns.map(({ header }) => `<th>${escapeHtml(header)}</th>`).join('')}</tr></thead>
<tbody>${rows.map((row) => `<tr>${cells(row).join('')}</tr>`).join('') || none}</tbody></table>
</body></html>`
}

/** False for the demo login. */
export async function printTable(table: ExportTable): Promise<boolean> {
  if (!mayExport()) return false
  await printHtml(tableHtml(table))
  return true
}

/** Saves the table as a PDF in the Downloads folder; false for the demo login. */
export async function saveTablePdf(fileName: string, table: ExportTable): Promise<boolean> {
  return savePdf(fileName, tableHtml(table))
}
