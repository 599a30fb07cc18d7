import { dayText } from './day'
import { readQuickly } from './quick-xlsx'

/** A row of a sheet with formatted values. */
export interface SheetRow {
  /** Row number in the sheet, from 1. */
  rowIndex: number
  /** Begins at column A. */
  cells: string[]
}

/** The first sheet of a workbook. */
export interface SheetContent {
  /** Without hidden and empty rows. */
  rows: SheetRow[]
  hiddenRows: number
  /** Names of further sheets that are not empty. */
  otherSheets: string[]
}

/** The cells of a row by header. */
export type SheetRecord = Record<string, string> & { rowIndex: number }

interface Cell {
  /** "n" number, "s" text, "d" date, "e" error such as "#N/A", "z" empty. */
  t: string
  v?: unknown
  /** Number format. */
  z?: string
}
interface Book {
  SheetNames: string[]
  Sheets: Record<string, { '!data'?: Cell[][]; '!rows'?: { hidden?: boolean }[] } | undefined>
  Workbook?: { WBProps?: { date1904?: boolean }; Sheets?: { Hidden?: number }[] }
}

/** The part of the workbook library in use. Page and server load it on demand. */
interface WorkbookLibrary {
  read(data: unknown, options: object): unknown
  SSF: {
    format(format: string, value: number): string
    is_date(format: string): boolean
    parse_date_code(value: number, options: { date1904: boolean }): { y: number; m: number; d: number } | null
  }
}

/** Formats cells: days as "YYYY-MM-DD", telephone numbers with the zero of their format, amounts without separators. */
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

type Decode = (bytes: Uint8Array) => string

/** Excel saves Korean text files in code page 949 and "Unicode text" in UTF-16. */
function textOf(bytes: Uint8Array, decodeKorean: Decode): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return decodeKorean(bytes)
  }
}

/** xlsx files are zip archives, which begin with "PK". */
export const isZip = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

const isFilled = ({ cells }: SheetRow) => cells.some(Boolean)

/** Reads an ordinary xlsx file without the library; null for any other file. */
export function readQuickSheet(bytes: Uint8Array): SheetContent | null {
  const book = readQuickly(bytes)
  if (!book) return null
  const rows = book.rows.map(({ index, isHidden, cells }) => ({
    isHidden,
    row: { rowIndex: index + 1, cells: Array.from(cells, (cell) => cell ?? '') },
  }))
  const filled = rows.filter(({ row }) => isFilled(row))
  const shown = filled.filter(({ isHidden }) => !isHidden).map(({ row }) => row)
  return { rows: shown, hiddenRows: filled.length - shown.length, otherSheets: book.otherSheets }
}

/**
 * Reads the first sheet of an xlsx, xls or csv file. `decodeKorean` decodes code page 949: the "euc-kr" decoder of browsers
 * knows all its letters, that of Node does not.
 */
export function readAnySheet(
  library: WorkbookLibrary,
  bytes: Uint8Array,
  decodeKorean: Decode = (text) => new TextDecoder('euc-kr').decode(text),
): SheetContent {
  const isBook = isZip(bytes) || (bytes[0] === 0xd0 && bytes[1] === 0xcf)
  const options = { dense: true, cellStyles: true, cellText: false, cellHTML: false, cellFormula: false }
  const book = (
    isBook
      ? library.read(bytes, { ...options, type: 'array' })
      : library.read(textOf(bytes, decodeKorean), { ...options, type: 'string', raw: true })
  ) as Book
  const [first, ...others] = book.SheetNames
  const sheet = book.Sheets[first]
  const textOfCell = textReader(library, book.Workbook?.WBProps?.date1904 === true)
  const content: SheetContent = { rows: [], hiddenRows: 0, otherSheets: [] }
  sheet?.['!data']?.forEach((line, index) => {
    const row = {
      rowIndex: index + 1,
      cells: Array.from(line ?? [], (cell) => (cell ? textOfCell(cell) : '')),
    }
    if (!isFilled(row)) return
    if (sheet['!rows']?.[index]?.hidden) content.hiddenRows++
    else content.rows.push(row)
  })
  content.otherSheets = others.filter(
    (name, at) => !book.Workbook?.Sheets?.[at + 1]?.Hidden && book.Sheets[name]?.['!data']?.some(Boolean),
  )
  return content
}

/** "* 고객명", "고객 명" → "고객명" */
export const plainHeader = (header: string): string => header.replace(/[\s*]/g, '')

/** Index of the header row: the one of the first five with the most known headers; -1 if none has `least`. */
export function headerRow(
  rows: readonly SheetRow[],
  known: readonly string[],
  least = Math.min(3, known.length),
): number {
  const names = new Set(known.map(plainHeader))
  const counts = rows
    .slice(0, 5)
    .map(({ cells }) => new Set(cells.map(plainHeader).filter((text) => names.has(text))).size)
  const most = Math.max(...counts)
  return most >= least ? counts.indexOf(most) : -1
}

/**
 * Rows by header. Titles can precede the headers: the header row is the one of the first five with most `known` headers,
 * else the first row. `repeated` selects one of several equal headers.
 */
export function underHeaders(
  rows: readonly SheetRow[],
  known: readonly string[],
  repeated: 'first' | 'last filled' = 'first',
): { headers: string[]; records: SheetRecord[] } {
  const start = Math.max(0, headerRow(rows, known, 1))
  const headers = rows[start]?.cells ?? []
  const columns = headers.flatMap((header, at) => (header ? [[header, at] as const] : []))
  const records = rows.slice(start + 1).map(({ rowIndex, cells }) => {
    const record: Record<string, string | number> = { rowIndex }
    for (const [header, at] of columns) {
      const cell = cells[at] ?? ''
      if (!(header in record) || (repeated === 'last filled' && cell)) record[header] = cell
    }
    return record as SheetRecord
  })
  return { headers: [...new Set(headers.filter(Boolean))], records }
}
