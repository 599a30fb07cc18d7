import { cleanText } from './clean-text'
import { dayText } from './day'
import { readQuickly, type MergedRange, type RawSheet } from './quick-xlsx'

/** A row of a sheet with formatted values. */
export interface SheetRow {
  /** Row number in the sheet, from 1. */
  rowIndex: number
  /** Begins at column A. */
  cells: string[]
  /** Texts of merged cells that reach into this row from above, by column. */
  above?: Record<number, string>
  /** Texts of merged cells that begin further left in this row, by column. */
  left?: Record<number, string>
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

const isFilled = ({ cells }: SheetRow) => cells.some(Boolean)

/** Adds the texts of merged cells, and drops hidden and empty rows. */
function contentOf({ rows, merges, otherSheets }: RawSheet): SheetContent {
  const read = rows.map(({ index, isHidden, cells }) => ({
    isHidden,
    row: { rowIndex: index + 1, cells: Array.from(cells, (cell) => cleanText(cell ?? '')) } as SheetRow,
  }))
  const filled = read.filter(({ row }) => isFilled(row))
  const rowAt = new Map(filled.map(({ row }) => [row.rowIndex - 1, row]))
  const end = { r: filled.at(-1)?.row.rowIndex ?? 0, c: Math.max(0, ...merges.map(({ s }) => s.c)) + 100 }
  for (const { s: start, e: last } of merges) {
    const first = rowAt.get(start.r)
    const text = first?.cells[start.c]
    if (!first || !text) continue
    for (let at = start.c + 1; at <= Math.min(last.c, end.c); at++) (first.left ??= {})[at] = text
    for (let at = start.r + 1; at <= Math.min(last.r, end.r); at++) {
      const row = rowAt.get(at)
      if (row) (row.above ??= {})[start.c] = text
    }
  }
  const shown = filled.filter(({ isHidden }) => !isHidden).map(({ row }) => row)
  return { rows: shown, hiddenRows: filled.length - shown.length, otherSheets }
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

/** "* 고객명", "고객 명(필수)" → "고객명". Other brackets belong to the name: "연락처(보호자)". */
export const plainHeader = (header: string): string => header.replace(/[\s*]|\((필수|선택)\)/g, '')

/** How the cells of a column are read. */
export interface ColumnKind {
  /** Joins several cells that belong together; by default a blank. */
  separator?: string
  /** Amounts and quantities count once: merged cells are not copied, and cells are not joined. */
  isAmount?: boolean
  /** The rows of a merged cell are one record. */
  isRecord?: boolean
}

/**
 * Index of the header row: the one of the first `within` rows with the most known headers; -1 if none has `least`. Headers
 * merged from above count, too.
 */
export function headerRow(
  rows: readonly SheetRow[],
  known: readonly string[],
  least = Math.min(3, known.length),
  within = 5,
): number {
  const names = new Set(known.map(plainHeader))
  const counts = rows
    .slice(0, within)
    .map(({ cells, above = {} }) => [...cells, ...Object.values(above)].map(plainHeader))
    .map((texts) => new Set(texts.filter((text) => names.has(text))).size)
  const most = Math.max(...counts)
  return most >= least ? counts.indexOf(most) : -1
}

interface Column {
  header: string
  at: number
  /** The header is merged with the one on the left. */
  isMerged: boolean
}

/**
 * The columns of a table and the index of its first row. Merged cells can connect several header lines: "연락처" above
 * "본인" and "자녀", "고객" above "성명" and "주소". The upper text counts if it is known, else the lower one. Merged cells of an
 * approval box can cross the header, too: only known headers that begin in its line extend it downwards.
 */
function columnsFrom(rows: readonly SheetRow[], start: number, known: readonly string[]): [Column[], number] {
  const names = new Set(known.map(plainHeader))
  const isKnown = (text = '') => names.has(plainHeader(text))
  const columns: Column[] = []
  let line = start
  while (line > 0 && rows[line].above) line--
  const continues = ({ above = {} }: SheetRow) =>
    Object.entries(above).some(([at, text]) => isKnown(text) && rows[start].cells[Number(at)] === text)
  for (; line <= start || (rows[line] && continues(rows[line])); line++) {
    const { cells = [], left = {} } = rows[line] ?? {}
    const width = Math.max(cells.length, ...Object.keys(left).map((at) => Number(at) + 1))
    for (let at = 0; at < width; at++) {
      const header = cells[at] || left[at]
      const isTitle = line < start && ![left[at], left[at + 1], rows[line + 1].above?.[at]].includes(header)
      if (header && !isTitle && !isKnown(columns[at]?.header))
        columns[at] = { header, at, isMerged: !cells[at] }
    }
  }
  const isOfTable = ({ header, at }: Column) =>
    isKnown(header) || rows[start]?.cells[at] || rows.slice(line).some(({ cells }) => cells[at])
  return [columns.filter(isOfTable), line]
}

/** 0 → "A열(제목 없음)" */
function nameOfColumn(at: number): string {
  let letters = ''
  for (let rest = at; rest >= 0; rest = Math.floor(rest / 26) - 1)
    letters = String.fromCharCode(65 + (rest % 26)) + letters
  return `${letters}열(제목 없음)`
}

/** "이하여백" closes a table. */
const isEnd = ({ cells }: SheetRow) =>
  cells.some((cell) => /^[^가-힣]*이\s*하\s*여\s*백[^가-힣]*$/.test(cell))

/** Adds a cell to a record. Equal headers stay apart by blanks, which `plainHeader` ignores. */
function put(
  record: SheetRecord,
  header: string,
  cell: string,
  joint: string | null,
  kind?: ColumnKind,
): void {
  const before = record[header]
  if (before === undefined || before === cell || !cell) record[header] = before || cell
  else if (!before && !kind?.isAmount) record[header] = cell
  else if (joint !== null && !kind?.isAmount) record[header] = before + joint + cell
  else put(record, `${header} `, cell, joint, kind)
}

/**
 * Rows by header. Titles can precede the headers: the header row is the one of the first `within` rows with most `known`
 * headers, else the first row. `kindOf` describes the column of a header; without it, merged cells are not copied down.
 * `headers` also names filled columns without a header.
 */
export function underHeaders(
  rows: readonly SheetRow[],
  known: readonly string[],
  kindOf: (header: string) => ColumnKind | undefined = () => undefined,
  within?: number,
): { headers: string[]; records: SheetRecord[]; rowsBelow: number } {
  const start = Math.max(0, headerRow(rows, known, 1, within))
  const [found, first] = rows.length ? columnsFrom(rows, start, known) : [[], 0]
  const columns = found.map((column) => ({ ...column, kind: kindOf(column.header) }))
  const end = rows.findIndex((row, at) => at >= first && isEnd(row))
  const body = rows.slice(first, end < 0 ? undefined : end)
  const records: SheetRecord[] = []
  /** Printed lists repeat the headers on each page. */
  const isRepeated = ({ cells }: SheetRow) =>
    cells.every((cell, at) => !cell || cell === rows[start].cells[at])
  for (const row of body) {
    if (isRepeated(row)) continue
    const { rowIndex, cells, above } = row
    const before = records.at(-1)
    const isContinued = before && above && columns.some(({ at, kind }) => kind?.isRecord && above[at])
    const record = isContinued ? before : ({ rowIndex } as SheetRecord)
    for (const { header, at, isMerged, kind } of columns) {
      const copied = above && !isContinued && kind && !kind.isAmount ? above[at] : ''
      const joint = isMerged || isContinued ? (kind?.separator ?? ' ') : null
      put(record, header, cells[at] || copied || '', joint, kind)
    }
    if (!isContinued) records.push(record)
  }
  const headed = new Set(columns.map(({ at }) => at))
  const unnamed = new Set<number>()
  for (const { cells } of body) cells.forEach((cell, at) => cell && !headed.has(at) && unnamed.add(at))
  const headers = [...new Set([...columns.map(({ header }) => header), ...[...unnamed].map(nameOfColumn)])]
  return { headers, records, rowsBelow: end < 0 ? 0 : rows.length - end - 1 }
}
