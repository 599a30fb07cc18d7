import { dayText } from './day'
import { readQuickly } from './quick-xlsx'

/** A row of a sheet as people see it. */
export interface SheetRow {
  /** Its number in the sheet, from 1. */
  rowIndex: number
  /** From column A on. */
  cells: string[]
}

/** A row under its headers. */
export type SheetRecord = Record<string, string> & { rowIndex: number }

interface Cell {
  /** "n" a number, "s" a text, "d" a date, "e" a fault such as "#N/A", "z" nothing. */
  t: string
  v?: unknown
  /** The format of a number. */
  z?: string
}
interface Book {
  SheetNames: string[]
  Sheets: Record<string, { '!data'?: Cell[][]; '!rows'?: { hidden?: boolean }[] } | undefined>
  Workbook?: { WBProps?: { date1904?: boolean } }
}

/** What is used of the workbook library, which each side loads when it is first needed. */
interface WorkbookLibrary {
  read(data: unknown, options: object): unknown
  SSF: {
    format(format: string, value: number): string
    is_date(format: string): boolean
    parse_date_code(value: number, options: { date1904: boolean }): { y: number; m: number; d: number } | null
  }
}

/** Days as "YYYY-MM-DD"; telephone numbers with the zero that only their format shows; amounts without separators. */
function textReader({ SSF }: WorkbookLibrary, date1904: boolean) {
  const dates = new Map<string, boolean>()
  const isDate = (format: string) => {
    if (!dates.has(format)) dates.set(format, SSF.is_date(format))
    return dates.get(format)
  }
  return ({ t: type, v: value, z: format }: Cell): string => {
    if (type === 'e' || type === 'z') return ''
    if (typeof value !== 'number') return String(value ?? '').trim()
    if (!format || format === 'General') return String(value)
    if (isDate(format)) {
      const day = value >= 1 && SSF.parse_date_code(value, { date1904 })
      return day ? dayText(day.y, day.m, day.d) : SSF.format(format, value)
    }
    const shown = SSF.format(format, value).trim()
    return /^(0\d|\d+-\d)/.test(shown) ? shown : String(value)
  }
}

/** Old programs write Korean text files in a code page of their own. */
function textOf(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('euc-kr').decode(bytes)
  }
}

/** Whether these are a zip archive, as xlsx files are: "PK". A text may begin with its first letter, too. */
export const isZip = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

/** The rows of an ordinary xlsx file without the library; null where only that can read it. */
export const quickRows = (bytes: Uint8Array): SheetRow[] | null =>
  readQuickly(bytes)
    ?.filter(({ isHidden }) => !isHidden)
    .map(({ index, cells }) => ({ rowIndex: index + 1, cells: Array.from(cells, (cell) => cell ?? '') }))
    .filter(({ cells }) => cells.some(Boolean)) ?? null

/** The rows of the first sheet of an xlsx, xls or csv file; hidden and empty ones are left out. */
export function readRows(library: WorkbookLibrary, bytes: Uint8Array): SheetRow[] {
  const isBook = isZip(bytes) || (bytes[0] === 0xd0 && bytes[1] === 0xcf)
  const options = { dense: true, cellStyles: true, cellText: false, cellHTML: false, cellFormula: false }
  const book = (
    isBook
      ? library.read(bytes, { ...options, type: 'array' })
      : library.read(textOf(bytes), { ...options, type: 'string', raw: true })
  ) as Book
  const sheet = book.Sheets[book.SheetNames[0]]
  const textOfCell = textReader(library, book.Workbook?.WBProps?.date1904 === true)
  const rows: SheetRow[] = []
  sheet?.['!data']?.forEach((line, index) => {
    if (!line || sheet['!rows']?.[index]?.hidden) return
    const cells = Array.from(line, (cell) => (cell ? textOfCell(cell) : ''))
    if (cells.some(Boolean)) rows.push({ rowIndex: index + 1, cells })
  })
  return rows
}

/** Where the headers stand: in the first of five rows that has `least` of the known ones; -1 where none has. */
export function headerRow(
  rows: readonly SheetRow[],
  known: readonly string[],
  least = Math.min(3, known.length),
): number {
  return rows
    .slice(0, 5)
    .findIndex(({ cells }) => new Set(cells.filter((text) => known.includes(text))).size >= least)
}

/**
 * Rows under their headers. Titles may stand above the headers: those of `known` are looked for in the first five rows,
 * else the first row has them.
 */
export function underHeaders(
  rows: readonly SheetRow[],
  known: readonly string[],
): { headers: string[]; records: SheetRecord[] } {
  const start = Math.max(0, headerRow(rows, known))
  const headers = rows[start]?.cells ?? []
  const columns = headers.flatMap((header, at) => (header ? [[header, at] as const] : []))
  const records = rows.slice(start + 1).map(({ rowIndex, cells }) => {
    const record: Record<string, string | number> = { rowIndex }
    for (const [header, at] of columns) record[header] = cells[at] ?? ''
    return record as SheetRecord
  })
  return { headers: headers.filter(Boolean), records }
}
