import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { inflateRawSync } from 'node:zlib'
import {
  readRows,
  type FieldsOf,
  type Reading,
  type ReadRow,
  type Sheet as ImportSheet,
} from '@bridge/imports/read-rows'
import {
  isZip,
  readAnySheet,
  readQuickSheet,
  RefusedWorkbook,
  type SheetContent,
} from '@bridge/imports/read-sheet'
import { fileReply, Refusal, refuse, type Call, type Reply } from './call'
import type { Row } from './store'

interface Sheet {
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
}

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Loaded on first use, because it is large and rarely needed. */
const xlsx = () => createRequire(import.meta.url)('@e965/xlsx') as typeof import('@e965/xlsx')

export function writeWorkbook({ name, headers, rows, widths = [] }: Sheet): Buffer {
  const { utils, write } = xlsx()
  const book = utils.book_new()
  const sheet = utils.aoa_to_sheet([headers, ...rows])
  sheet['!cols'] = headers.map((_, index) => ({ wch: widths[index] ?? 18 }))
  utils.book_append_sheet(book, sheet, name.replace(/[\\/?*[\]:]|^'|'$/g, ' ').slice(0, 31) || 'Sheet1')
  return write(book, { type: 'buffer', bookType: 'xlsx', compression: true })
}

export function workbookReply(fileName: string, sheet: Sheet): Reply {
  return fileReply(fileName, TYPE, writeWorkbook(sheet))
}

/** Any list of a whole year is far smaller. A few kilobytes can unpack to more than the memory holds. */
const MAX_UNPACKED_BYTES = 100 * 1024 ** 2

/** Throws if a workbook unpacks to more than the limit. Unpacks it, because the sizes that it states may be wrong. */
function assertUnpackedSize(bytes: Uint8Array): void {
  const book = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const end = book.lastIndexOf('PK\x05\x06')
  let room = MAX_UNPACKED_BYTES
  let entry = book.readUInt32LE(end + 16)
  for (let count = book.readUInt16LE(end + 10); count > 0; count--) {
    const [packed, start] = [book.readUInt32LE(entry + 20), book.readUInt32LE(entry + 42)]
    const data = start + 30 + book.readUInt16LE(start + 26) + book.readUInt16LE(start + 28)
    if (book.readUInt16LE(entry + 10) !== 0)
      room -= inflateRawSync(book.subarray(data, data + packed), { maxOutputLength: room }).length
    entry += 46 + [28, 30, 32].reduce((sum, place) => sum + book.readUInt16LE(entry + place), 0)
  }
}

/** Node's own decoder for Korean lacks the letters that code page 949 adds. */
const decodeKorean = (bytes: Uint8Array): string =>
  createRequire(import.meta.url)('@e965/xlsx/dist/cpexcel.js').utils.decode(949, bytes)

/** The first sheet of a workbook (xlsx, xls, csv). Pages use the same parser. */
function readSheet(bytes: Uint8Array): SheetContent {
  if (isZip(bytes)) assertUnpackedSize(bytes)
  return readQuickSheet(bytes) ?? readAnySheet(xlsx(), bytes, decodeKorean)
}

/** The rows of a workbook that this program has made, by header. */
export function readWorkbook(bytes: Uint8Array): Row[] {
  const [{ cells: headers }, ...rows] = readSheet(bytes).rows
  return rows.map(({ cells }) => Object.fromEntries(headers.map((name, at) => [name, cells[at] ?? ''])))
}

/** Reads an uploaded file. Refuses a missing or unreadable one, and one without rows. */
export function readUpload<Of extends ImportSheet>(call: Call, sheet: Of): Reading<Of> {
  const [file] = call.uploads
  if (!file) refuse(400, '엑셀 파일을 선택해주세요.')
  try {
    const reading = readRows(sheet, readSheet(readFileSync(file.path)))
    if (reading.rows.length) return reading
  } catch (error) {
    if (error instanceof RefusedWorkbook) refuse(400, error.message)
    const isHuge = (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE'
    refuse(400, isHuge ? '엑셀 파일의 내용이 너무 큽니다.' : '엑셀 파일을 읽을 수 없습니다.')
  }
  return refuse(400, '엑셀 파일에 등록할 행이 없습니다.')
}

const plain = (value: unknown) => String(value ?? '').replace(/[\s-]/g, '')

/** The fields whose values differ from those of a record by more than blanks and hyphens. */
export const differing = (fields: Row, record: Row): Row =>
  Object.fromEntries(Object.entries(fields).filter(([name, value]) => plain(record[name]) !== plain(value)))

/** The first row of each record in a file. Its values count. */
export function firstRows({ fields }: ImportSheet) {
  const rows = new Map<unknown, { rowIndex: number; fields: Row }>()
  return {
    has: (id: unknown) => rows.has(id),
    /** Adds a row. Returns the first row of the record, if there is one, and the names of the values that differ from it. */
    add(id: unknown, row: { rowIndex: number; fields: Row }): { rowIndex: number; others: string } | null {
      const first = rows.get(id)
      if (!first) return rows.set(id, row) && null
      const others = Object.keys(differing(row.fields, first.fields)).map((name) => fields[name].headers[0])
      return { rowIndex: first.rowIndex, others: others.join(', ') }
    },
  }
}

export const repeats = ({ rowIndex, others }: { rowIndex: number; others: string }): string =>
  `${rowIndex}행과 같은 대상이지만 값이 다릅니다: ${others}. 한 행으로 합친 뒤 다시 올려주세요.`

/**
 * Stores an uploaded workbook row by row and counts the results. A refused row is rolled back; the others are stored. `tell`
 * adds a remark on the row.
 */
export function importRows<Of extends ImportSheet>(
  call: Call,
  sheet: Of,
  store: (
    fields: FieldsOf<Of>,
    row: ReadRow<Of>,
    tell: (text: string) => void,
  ) => 'inserted' | 'updated' | 'skipped',
) {
  const counts = { inserted: 0, updated: 0, skipped: 0 }
  const failedRows: { rowIndex: number; error: string; data: Row }[] = []
  const { rows, remarks } = readUpload(call, sheet)
  for (const row of rows) {
    const { rowIndex, fields, fault, cells } = row
    const told: string[] = []
    try {
      if (fault) refuse(400, fault)
      counts[
        call.records.transaction(() => store(fields, row, (text) => told.push(`${rowIndex}행: ${text}`)))
      ]++
      remarks.push(...told)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      failedRows.push({ rowIndex, error: error.message, data: cells })
    }
  }
  return {
    rowsProcessed: counts.inserted + counts.updated,
    rowsInserted: counts.inserted,
    rowsUpdated: counts.updated,
    rowsSkipped: counts.skipped,
    rowsFailed: failedRows.length,
    failedRows,
    remarks,
  }
}
