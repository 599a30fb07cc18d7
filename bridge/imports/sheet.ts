import { dayText } from './day'
import { readQuickly } from './quick-xlsx'

/** A row of a sheet as people see it. */
export interface SheetRow {
  /** Its number in the sheet, from 1. */
  rowIndex: number
  /** From column A on. */
  cells: string[]
}

/** The first sheet of a workbook, and what is left out. */
export interface SheetContent {
  /** Without hidden and empty ones. */
  rows: SheetRow[]
  hiddenRows: number
  /** Further sheets with something in them. */
  otherSheets: string[]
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
  Workbook?: { WBProps?: { date1904?: boolean }; Sheets?: { Hidden?: number }[] }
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

type Decode = (bytes: Uint8Array) => string

/** Excel writes Korean text files in code page 949, and "Unicode text" in UTF-16. */
function textOf(bytes: Uint8Array, decodeKorean: Decode): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return decodeKorean(bytes)
  }
}

/** Whether these are a zip archive, as xlsx files are: "PK". A text may begin with its first letter, too. */
export const isZip = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

const isFilled = ({ cells }: SheetRow) => cells.some(Boolean)

/** The first sheet of an ordinary xlsx file without the library; null where only that can read it. */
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
 * The first sheet of an xlsx, xls or csv file. `decodeKorean` reads code page 949: the decoder of browsers knows all of
 * it under the name "euc-kr", that of Node does not.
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

/** Where the headers stand: of the first five rows the one with most of the known ones; -1 if none has `least`. */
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
 * Rows under their headers. Titles may stand above the headers: those of `known` are looked for in the first five rows,
 * else the first row has them. Of equal headers the first counts, or the last with something below it.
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
