import { escapeHtml } from './dialog-html'
import { $format } from './format'
import { printHtml } from './print'
import { mayExport, saveFile, type Export } from './save-file'
import { savePdf } from './save-pdf'

export interface ExportColumn {
  header: string
  /** In characters; 18 when none is given. */
  width?: number
  /** Numbers in won. */
  isAmount?: boolean
  /** Long texts take several lines. */
  wrap?: boolean
}

/** A table that leaves the program: as a workbook, on paper or as a PDF. */
export interface ExportTable {
  /** Of the sheet; on paper the title, unless there is one. */
  name: string
  title?: string
  /** What stands below the title on paper: conditions, the day, whose table it is. */
  facts?: readonly string[]
  /** Lines above the head of a workbook's table; the first is its title, over the whole width. */
  above?: readonly (readonly string[])[]
  columns: readonly ExportColumn[]
  rows: readonly (readonly (string | number | null | undefined)[])[]
  /** Rows in red letters, counted from 0. */
  redRows?: readonly number[]
  /** Black lines around centred cells, in place of a head that stays and filters. */
  isBoxed?: boolean
}

/** A workbook in the Downloads folder, with a sheet for each table; answers whether it was saved. */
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

/** More characters than this beside each other, and the paper lies on its side. */
const UPRIGHT = 100

/** The table as a document of its own. */
export function tableHtml({ name, title = name, facts = [], columns, rows }: ExportTable): string {
  const isWide = columns.reduce((sum, { width = 18 }) => sum + width, 0) > UPRIGHT
  const cells = (row: ExportTable['rows'][number]) =>
    columns.map(({ isAmount }, index) => {
      const value = row[index] ?? ''
      return isAmount && value !== ''
        ? `<td class="amount">${$format.price(value)}원</td>`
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

/** Opens the system's print dialog with the table; answers whether it did. */
export async function printTable(table: ExportTable): Promise<boolean> {
  if (!mayExport()) return false
  await printHtml(tableHtml(table))
  return true
}

/** The table as a PDF in the Downloads folder; answers whether it was saved. */
export async function saveTablePdf(fileName: string, table: ExportTable): Promise<boolean> {
  return savePdf(fileName, tableHtml(table))
}
