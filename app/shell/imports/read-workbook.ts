import type { CellObject } from '@e965/xlsx'

/** A row of a sheet as people see it. */
export interface SheetRow {
  /** Its number in the sheet, from 1. */
  rowIndex: number
  cells: string[]
}

/** Old programs write Korean text files in a code page of their own. */
function textOfCsv(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('euc-kr').decode(bytes)
  }
}

const two = (part: number) => String(part).padStart(2, '0')

/** Days as "YYYY-MM-DD"; telephone numbers with the zero that only their format shows; amounts without separators. */
function cellText({ v: value, w: shown = '' }: CellObject): string {
  if (value instanceof Date)
    return `${value.getFullYear()}-${two(value.getMonth() + 1)}-${two(value.getDate())}`
  if (typeof value === 'number' && /^(0\d|\d+-\d)/.test(shown)) return shown.trim()
  return String(value ?? '').trim()
}

/** The rows of the first sheet of an xlsx, xls or csv file; hidden and empty ones are left out. */
export async function readSheet(file: Blob): Promise<SheetRow[]> {
  // It is large, and most days nobody imports a workbook.
  const { read, utils } = await import('@e965/xlsx')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const isBook = bytes[0] === 0x50 || bytes[0] === 0xd0
  const options = { cellDates: true, cellStyles: true }
  const book = isBook ? read(bytes, options) : read(textOfCsv(bytes), { ...options, type: 'string' })
  const sheet = book.Sheets[book.SheetNames[0]]
  if (!sheet?.['!ref']) return []
  const { s: first, e: last } = utils.decode_range(sheet['!ref'])
  const rows: SheetRow[] = []
  for (let r = first.r; r <= last.r; r++) {
    if (sheet['!rows']?.[r]?.hidden) continue
    const cells: string[] = []
    for (let c = first.c; c <= last.c; c++) {
      const cell = sheet[utils.encode_cell({ r, c })] as CellObject | undefined
      cells.push(cell ? cellText(cell) : '')
    }
    if (cells.some(Boolean)) rows.push({ rowIndex: r + 1, cells })
  }
  return rows
}

/**
 * Rows under their headers, with their number as `rowIndex`. Titles may stand above the headers: those of `known` are
 * looked for in the first five rows, as the server does it.
 */
export function underHeaders(rows: readonly SheetRow[], known: readonly string[]) {
  const isHeader = ({ cells }: SheetRow) => cells.filter((text) => known.includes(text)).length >= 3
  const start = Math.max(0, rows.slice(0, 5).findIndex(isHeader))
  const headers = rows[start]?.cells ?? []
  const records = rows.slice(start + 1).map(({ rowIndex, cells }) => ({
    ...Object.fromEntries(headers.flatMap((header, at) => (header ? [[header, cells[at]]] : []))),
    rowIndex,
  }))
  return {
    headers: headers.filter(Boolean),
    records: records as (Record<string, string> & { rowIndex: number })[],
  }
}
