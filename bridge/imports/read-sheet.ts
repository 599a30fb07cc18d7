import { cleanText } from './clean-text'
import { dayText } from './day'
import { readQuickly, type MergedRange, type RawSheet } from './quick-xlsx'

/** A merged cell; columns count from 0. */
interface MergedCell {
  first: number
  last: number
  /** Joins several filled rows. */
  isShared: boolean
}

/** A filled row of a sheet with formatted values. */
export interface SheetRow {
  /** Row number in the sheet, from 1. */
  rowIndex: number
  /** Begins at column A. A merged cell counts for each of its rows. */
  cells: string[]
  merged?: MergedCell[]
}

/** A workbook that must not be imported. The message is for the user. */
export class RefusedWorkbook extends Error {}

/** The first sheet of a workbook. */
export interface SheetContent {
  /** Without hidden and empty rows. */
  rows: SheetRow[]
  hiddenRows: number
  /** Names of further sheets that are not empty. */
  otherSheets: string[]
}

interface Cell {
  /** "n" number, "s" text, "d" date, "e" error such as "#N/A", "z" empty. */
  t: string
  v?: unknown
  /** Number format. */
  z?: string
}
interface Book {
  SheetNames: string[]
  Sheets: Record<
    string,
    { '!data'?: Cell[][]; '!rows'?: { hidden?: boolean }[]; '!merges'?: MergedRange[] } | undefined
  >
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

/** Copies merged cells down, and drops hidden and empty rows. */
function contentOf({ rows, merges, otherSheets }: RawSheet): SheetContent {
  const filled: SheetRow[] = []
  const hidden = new Set<SheetRow>()
  for (const { index, isHidden, cells } of rows) {
    const row: SheetRow = { rowIndex: index + 1, cells: Array.from(cells, (cell) => cleanText(cell ?? '')) }
    if (!row.cells.some(Boolean)) continue
    filled.push(row)
    if (isHidden) hidden.add(row)
  }
  const rowAt = new Map(filled.map((row) => [row.rowIndex - 1, row]))
  const end = filled.at(-1)?.rowIndex ?? 0
  for (const { s: start, e: last } of merges) {
    const text = rowAt.get(start.r)?.cells[start.c]
    if (!text) continue
    const joined: SheetRow[] = []
    for (let at = start.r; at <= Math.min(last.r, end); at++) joined.push(...[rowAt.get(at) ?? []].flat())
    for (const { cells } of joined) while (cells.length <= start.c) cells.push('')
    for (const row of joined) {
      row.cells[start.c] = text
      ;(row.merged ??= []).push({ first: start.c, last: last.c, isShared: joined.length > 1 })
    }
  }
  const shown = filled.filter((row) => !hidden.has(row))
  return { rows: shown, hiddenRows: hidden.size, otherSheets }
}

/** Reads an ordinary xlsx file without the library; null for any other file. */
export function readQuickSheet(bytes: Uint8Array): SheetContent | null {
  const sheet = readQuickly(bytes)
  return sheet && contentOf(sheet)
}

const LOCKED = '암호가 걸린 파일입니다. 암호를 풀고 저장한 뒤 다시 올려주세요.'
const HIDDEN_FIRST =
  '첫 번째 시트가 숨겨져 있어 어느 시트를 읽을지 알 수 없습니다. 숨긴 시트를 삭제하거나 맨 뒤로 옮긴 뒤 다시 올려주세요.'

function readBook(library: WorkbookLibrary, data: unknown, options: object): Book {
  try {
    return library.read(data, options) as Book
  } catch (error) {
    throw (error as Error).message.includes('password') ? new RefusedWorkbook(LOCKED) : error
  }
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
  const book = isBook
    ? readBook(library, bytes, { ...options, type: 'array' })
    : readBook(library, textOf(bytes, decodeKorean), { ...options, type: 'string', raw: true })
  const isHidden = (at: number) => Boolean(book.Workbook?.Sheets?.[at]?.Hidden)
  if (isHidden(0)) throw new RefusedWorkbook(HIDDEN_FIRST)
  const [first, ...others] = book.SheetNames
  const sheet = book.Sheets[first]
  const textOfCell = textReader(library, book.Workbook?.WBProps?.date1904 === true)
  // `Array.from` also visits the gaps of sparse lists.
  const rows = Array.from(sheet?.['!data'] ?? [], (line, index) => ({
    index,
    isHidden: Boolean(sheet?.['!rows']?.[index]?.hidden),
    cells: Array.from(line ?? [], (cell) => (cell ? textOfCell(cell) : '')),
  }))
  const otherSheets = others.filter(
    (name, at) => !isHidden(at + 1) && book.Sheets[name]?.['!data']?.some(Boolean),
  )
  return contentOf({ rows, merges: sheet?.['!merges'] ?? [], otherSheets })
}
