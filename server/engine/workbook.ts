import { createRequire } from 'node:module'
import { inflateRawSync } from 'node:zlib'
import { fileReply, type Reply } from './call'
import type { Row } from './store'

export interface Sheet {
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
}

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Loaded on first use: it is large, and most days nobody needs a workbook of the server's. */
const xlsx = () => createRequire(import.meta.url)('@e965/xlsx') as typeof import('@e965/xlsx')

export function writeWorkbook({ name, headers, rows, widths = [] }: Sheet): Buffer {
  const { utils, write } = xlsx()
  const book = utils.book_new()
  const sheet = utils.aoa_to_sheet([headers, ...rows])
  sheet['!cols'] = headers.map((_, index) => ({ wch: widths[index] ?? 18 }))
  utils.book_append_sheet(book, sheet, name.replace(/[\\/?*[\]:]|^'|'$/g, ' ').slice(0, 31) || 'Sheet1')
  return write(book, { type: 'buffer', bookType: 'xlsx', compression: true })
}

/** Answers a request with a workbook. */
export function workbookReply(fileName: string, sheet: Sheet): Reply {
  return fileReply(fileName, TYPE, writeWorkbook(sheet))
}

/** Old programs write Korean text files in a code page of their own. */
function textOfCsv(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('euc-kr').decode(bytes)
  }
}

/** A year of every list stays far below; a few kilobytes can unpack to more than the computer has. */
const LARGEST_BOOK = 100 * 1024 ** 2

/** Unpacks every part of a workbook, one after the other, up to the limit: what it says about its own size counts for nothing. */
function refuseHuge(bytes: Uint8Array): void {
  const book = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const end = book.lastIndexOf('PK\x05\x06')
  let room = LARGEST_BOOK
  let entry = book.readUInt32LE(end + 16)
  for (let count = book.readUInt16LE(end + 10); count > 0; count--) {
    const [packed, start] = [book.readUInt32LE(entry + 20), book.readUInt32LE(entry + 42)]
    const data = start + 30 + book.readUInt16LE(start + 26) + book.readUInt16LE(start + 28)
    if (book.readUInt16LE(entry + 10) !== 0)
      room -= inflateRawSync(book.subarray(data, data + packed), { maxOutputLength: room }).length
    entry += 46 + [28, 30, 32].reduce((sum, place) => sum + book.readUInt16LE(entry + place), 0)
  }
}

const dateText = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')

/** Telephone numbers keep the zero that only their format shows. */
const isShownWithZero = (shown = '') => /^(0\d|\d+-\d)/.test(shown)

/**
 * The rows of a workbook's first sheet (xlsx, xls, csv) under their headers; `rowIndex` is the row's number in the sheet,
 * a day is "YYYY-MM-DD", hidden rows are left out. Titles may stand above the headers: those of `known` are looked for in
 * the first five rows.
 */
export function readWorkbook(bytes: Uint8Array, known: string[] = []): Row[] {
  const { read, utils } = xlsx()
  const isBook = bytes[0] === 0x50 || bytes[0] === 0xd0
  const options = { cellDates: true, cellStyles: true }
  if (bytes[0] === 0x50) refuseHuge(bytes)
  const book = isBook ? read(bytes, options) : read(textOfCsv(bytes), { ...options, type: 'string' })
  const sheet = book.Sheets[book.SheetNames[0]]
  const all = utils.sheet_to_json<unknown[]>(sheet, {
    header: 1,
    range: 0,
    raw: true,
    defval: null,
    blankrows: true,
  })
  const firstColumn = utils.decode_range(sheet['!ref'] ?? 'A1').s.c
  const valueOf = (value: unknown, r: number, column: number) => {
    if (value instanceof Date) return dateText(value)
    if (typeof value !== 'number') return value
    const shown: string | undefined = sheet[utils.encode_cell({ r, c: firstColumn + column })]?.w
    return isShownWithZero(shown) ? shown : value
  }
  const isHidden = (index: number) => Boolean(sheet['!rows']?.[index]?.hidden)
  const texts = (cells: unknown[] = []) => cells.map((cell) => String(cell ?? '').trim())
  const isHeader = (cells: unknown[]) => texts(cells).filter((text) => known.includes(text)).length >= 3
  const start = Math.max(0, all.slice(0, 5).findIndex(isHeader))
  const headers = texts(all[start])
  return all
    .map((cells, index) => ({
      rowIndex: index + 1,
      ...Object.fromEntries(
        headers.flatMap((header, column) => {
          return header ? [[header, valueOf(cells[column], index, column)]] : []
        }),
      ),
    }))
    .filter((_, index) => index > start && !isHidden(index))
    .filter((row) =>
      Object.entries(row).some(([name, value]) => name !== 'rowIndex' && String(value ?? '') !== ''),
    )
}
